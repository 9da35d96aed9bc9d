// The members of the toolkit that collect pages of documents and write them as one.

#include "editing/join/plexaMerge.h"
#include "operations/documentFrame.h"
#include "operations/merging/mergeState.h"
#include "operations/toolkit.h"

namespace QMPlexaCP {

using PLEXO_MERGE::CPlexaMerge;

namespace {

void requireRoom(const MergeState& state) {
    if (state.selections.size() >= MergeState::mostSelections) {
        throwError(QM_ERROR_TOO_MANY_FILES);
    }
}

template <typename Input, typename Password, typename Pages>
void append(MergeState& state, Input& input, const Password& password, const Pages& pages) {
    withFailures(failures::merge, [&] {
        requireRoom(state);
        const auto source = std::make_shared<InputDocument>(input);
        const auto document = openDocument(source->fromStart(), callerText(password),
                                           NeededPassword::OF_OWNER, failures::checkInput);
        throwError(document->pageCount() > 0 ? 0 : QM_ERROR_NO_PDF);
        std::string selection =
            selectPages(state.inputs.size() + 1, callerText(pages), document->pageCount());
        state.inputs.reserve(state.inputs.size() + 1);
        state.selections.push_back(std::move(selection));
        state.inputs.push_back({source, document});
    });
}

template <typename Pages>
void appendMore(MergeState& state, int input, const Pages& pages) {
    withFailures(failures::merge, [&] {
        if (state.inputs.empty()) {
            throwError(QM_ERROR_PAGE_RANGE);
        }
        requireRoom(state);
        if (input < 1 || static_cast<std::size_t>(input) > state.inputs.size()) {
            throwError(QM_ERROR_PAGE_RANGE);
        }
        const auto number = static_cast<std::size_t>(input);
        state.selections.push_back(
            selectPages(number, callerText(pages), state.inputs[number - 1].document->pageCount()));
    });
}

// The work of the exported members.
auto mergeWith(const MergeState& state, const QmFileInfo& settings) {
    return [&](std::ostream& result) {
        if (state.inputs.empty() || state.selections.empty()) {
            throwError(QM_ERROR_NO_INPUT_FILE);
        }
        CPlexaMerge engine;
        engine.SetProcessingMode(
            (settings.getCanOutlines() ? PLEXO_MERGE::MERGE_OUTLINES : 0U) |
            (settings.getRemoveInvalidOutlines() ? PLEXO_MERGE::MERGE_REMOVE_INVALID_OUTLINES : 0U));
        for (const MergeState::Input& input : state.inputs) {
            engine.AddInput(input.document);
        }
        std::string selection;
        for (const std::string& part : state.selections) {
            selection += part;
        }
        engine.SetPageSelection(selection);
        const PDF_Base::OutputRequest request = requestFor(settings);
        withFailures(failures::join, [&] { throwError(engine.MergeSelectFile(result, request)); });
    };
}

}  // namespace

void QmToolkit::appendMergeFile(const char* path, const char* password, const char* pages) {
    append(*merging_, path, password, pages);
}
void QmToolkit::appendMergeFile(const char16_t* path, const char16_t* password, const char16_t* pages) {
    append(*merging_, path, password, pages);
}
void QmToolkit::appendMergeFile(const std::string& path, const std::string& password,
                                const std::string& pages) {
    append(*merging_, path, password, pages);
}
void QmToolkit::appendMergeFile(const std::u16string& path, const std::u16string& password,
                                const std::u16string& pages) {
    append(*merging_, path, password, pages);
}
void QmToolkit::appendMergeFile(std::istream& input, const std::string& password, const std::string& pages) {
    append(*merging_, input, password, pages);
}
void QmToolkit::appendMergeFile(std::istream& input, const std::u16string& password,
                                const std::u16string& pages) {
    append(*merging_, input, password, pages);
}
void QmToolkit::appendMergeFile(std::istream& input, const char* password, const char* pages) {
    append(*merging_, input, password, pages);
}
void QmToolkit::appendMergeFile(std::istream& input, const char16_t* password, const char16_t* pages) {
    append(*merging_, input, password, pages);
}
void QmToolkit::appendMergeFile(const char* path, const unsigned char* password, int length,
                                const char* pages) {
    append(*merging_, path, PasswordBytes{password, length}, pages);
}
void QmToolkit::appendMergeFile(const char16_t* path, const unsigned char* password, int length,
                                const char16_t* pages) {
    append(*merging_, path, PasswordBytes{password, length}, pages);
}
void QmToolkit::appendMergeFile(std::istream& input, const unsigned char* password, int length,
                                const char* pages) {
    append(*merging_, input, PasswordBytes{password, length}, pages);
}

void QmToolkit::appendMergeFile(int input, const char* pages) {
    appendMore(*merging_, input, pages);
}
void QmToolkit::appendMergeFile(int input, const char16_t* pages) {
    appendMore(*merging_, input, pages);
}
void QmToolkit::appendMergeFile(int input, const std::string& pages) {
    appendMore(*merging_, input, pages);
}
void QmToolkit::appendMergeFile(int input, const std::u16string& pages) {
    appendMore(*merging_, input, pages);
}

void QmToolkit::clearMergeFile() {
    *merging_ = MergeState();
}

void QmToolkit::mergeFile(const char* path, const QmFileInfo& settings) {
    writeDocument(failures::merge, path, mergeWith(*merging_, settings));
}
void QmToolkit::mergeFile(const char16_t* path, const QmFileInfo& settings) {
    writeDocument(failures::merge, path, mergeWith(*merging_, settings));
}
void QmToolkit::mergeFile(const std::string& path, const QmFileInfo& settings) {
    writeDocument(failures::merge, path, mergeWith(*merging_, settings));
}
void QmToolkit::mergeFile(const std::u16string& path, const QmFileInfo& settings) {
    writeDocument(failures::merge, path, mergeWith(*merging_, settings));
}
void QmToolkit::mergeFile(std::ostream& output, const QmFileInfo& settings) {
    writeDocument(failures::merge, output, mergeWith(*merging_, settings));
}

}  // namespace QMPlexaCP
