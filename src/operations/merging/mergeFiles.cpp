// Collects pages of several documents and writes them as one document.

#include <algorithm>

#include "editing/join/joinPages.h"
#include "forms/fieldDrawing.h"
#include "operations/documentFrame.h"
#include "operations/merging/mergeState.h"
#include "pdfbase/object/failure.h"
#include "platform/textEncoding.h"

namespace QMPlexaCP {

using PDF_Acroform::UncertainForm;
using PDF_Base::Failure;
using PLEXO_MERGE::JoinedBookmarks;

namespace {

void requireRoom(const MergeState& state) {
    if (state.selections.size() >= MergeState::mostSelections) {
        throwError(QM_ERROR_TOO_MANY_FILES);
    }
}

// Tells what a viewer may show otherwise than in the input; usually empty.
std::string warningOf(const PDF_Acroform::DrawnForm& form) {
    std::string text = form.hasStoredValues
                           ? "Some fields show their values as they are stored, perhaps in another format."
                           : "";
    if (!form.undrawnFields.empty()) {
        const std::size_t others = form.undrawnFields.size() - 1;
        const auto name = quillmark::encodeText(quillmark::printableText(form.undrawnFields.front()),
                                                quillmark::narrowEncoding());
        text += (text.empty() ? "The field \"" : " The field \"") + name.value() + '"' +
                (others > 0 ? " and " + std::to_string(others) + " more" : "") +
                " couldn't be drawn, perhaps for lack of a font. Some programs show another value there, or "
                "none.";
    }
    return text;
}

}  // namespace

void MergeState::append(const OpenInput& open, const std::string& password, const std::string& pages) {
    requireRoom(*this);
    const std::shared_ptr<InputDocument> source = open();
    const auto document =
        openDocument(source->fromStart(), password, NeededPassword::OF_OWNER, failures::checkInput);
    if (document->pageCount() < 1) {
        throwError(QM_ERROR_NO_PDF);
    }
    auto selection = selectPages(inputs.size() + 1, pages, document->pageCount());
    inputs.reserve(inputs.size() + 1);
    selections.push_back(std::move(selection));
    inputs.push_back(
        {source,
         document,
         PDF_Acroform::hasValues(document->document()) && !PDF_Acroform::asksForDrawing(document->document()),
         {}});
}

void MergeState::appendMore(int input, const std::string& pages) {
    if (inputs.empty()) {
        throwError(QM_ERROR_PAGE_RANGE);
    }
    requireRoom(*this);
    if (input < 1 || static_cast<std::size_t>(input) > inputs.size()) {
        throwError(QM_ERROR_PAGE_RANGE);
    }
    const auto number = static_cast<std::size_t>(input);
    selections.push_back(selectPages(number, pages, inputs[number - 1].document->pageCount()));
}

void MergeState::merge(std::ostream& result, const QmFileInfo& settings) {
    if (inputs.empty() || selections.empty()) {
        throwError(QM_ERROR_NO_INPUT_FILE);
    }
    std::vector<SharedDocument> documents;
    // A form may ask viewers to draw its fields anew. In the merged document, this request applies to the
    // fields of all inputs. So it stays only where that changes no looks; otherwise the fields are drawn
    // here.
    const bool mayAsk = std::ranges::none_of(inputs, &Input::keepsLooks);
    for (Input& input : inputs) {
        input.drawingWarning += warningOf(
            drawFields(input.document->document(), mayAsk ? UncertainForm::STAYS : UncertainForm::DRAWN));
        documents.push_back(input.document);
    }
    std::vector<PLEXO_MERGE::SelectedPage> selection;
    for (const auto& part : selections) {
        selection.insert(selection.end(), part.begin(), part.end());
    }
    if (selection.empty()) {
        throwError(QM_ERROR_NO_INPUT_FILE);
    }
    const JoinedBookmarks bookmarks = !settings.getCanOutlines()            ? JoinedBookmarks::NONE
                                      : settings.getRemoveInvalidOutlines() ? JoinedBookmarks::TO_JOINED_PAGES
                                                                            : JoinedBookmarks::ALL;
    const PDF_Base::OutputRequest request = requestFor(settings, documents.front()->document());
    withFailures(failures::join, [&] {
        try {
            const auto stopped = PLEXO_MERGE::joinPages(documents, selection, bookmarks, request, result);
            for (Input& input : inputs) {
                input.hasStopped = stopped.contains(&input.document->document());
            }
        } catch (const Failure& failure) {
            if (failure.kind() == Failure::READING) {
                throwAsToolException(failures::checkInput);
            }
            throw;
        }
    });
}

std::string MergeState::warning() const {
    const std::string stopped =
        "The form no longer calculates, because some of its fields are left out, or another input has fields "
        "or "
        "scripts with the same names.";
    std::string text;
    for (std::size_t index = 0; index < inputs.size(); ++index) {
        const Input& input = inputs[index];
        for (const std::string& lack :
             {input.document->warning(), input.drawingWarning, input.hasStopped ? stopped : std::string()}) {
            if (!lack.empty()) {
                text += (text.empty() ? "Input " : " Input ") + std::to_string(index + 1) + ": " + lack;
            }
        }
    }
    return text;
}

}  // namespace QMPlexaCP
