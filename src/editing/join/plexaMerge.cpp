// Checks what callers give, and turns the failures of joinPages() into codes.

#include "editing/join/plexaMerge.h"

#include <algorithm>
#include <charconv>
#include <istream>
#include <optional>
#include <ostream>
#include <utility>

#include "editing/guard/callerRecords.h"
#include "editing/join/joinPages.h"
#include "pdfbase/object/failure.h"
#include "pdfcommon/resultCodes.h"

namespace PLEXO_MERGE {

using PDF_Base::OpenedDocument;
using PDF_Base::OutputRequest;

namespace {

struct Input {
    std::istream* stream;
    std::shared_ptr<OpenedDocument> document = {};  // null unless it opened
};

// The pages that a text such as "2:1 2:5 " selects; nothing for a text of another form.
std::optional<std::vector<SelectedPage>> parseSelection(const std::string& text) {
    std::vector<SelectedPage> selection;
    const char* at = text.data();
    const char* const end = at + text.size();
    while (at != end) {
        SelectedPage next{};
        const auto input = std::from_chars(at, end, next.input);
        if (input.ec != std::errc() || input.ptr == end || *input.ptr != ':') {
            return std::nullopt;
        }
        const auto page = std::from_chars(input.ptr + 1, end, next.page);
        if (page.ec != std::errc() || (page.ptr != end && *page.ptr != ' ')) {
            return std::nullopt;
        }
        selection.push_back(next);
        at = std::find_if(page.ptr, end, [](char c) { return c != ' '; });
    }
    return selection;
}

}  // namespace

struct CPlexaMerge::State {
    std::vector<Input> inputs;
    std::ostream* output = nullptr;
    std::optional<std::vector<SelectedPage>> selection = std::vector<SelectedPage>();
    JoinedBookmarks bookmarks = JoinedBookmarks::NONE;
    OutputRequest request;

    int checkSelection() const;
};

int CPlexaMerge::State::checkSelection() const {
    if (!selection) {
        return PdfCommon::RESULT_PAGE_NUMBER;
    }
    for (const SelectedPage& item : *selection) {
        if (item.input < 1 || item.input > inputs.size()) {
            return PdfCommon::RESULT_PAGE_NUMBER;
        }
        const auto& source = inputs[item.input - 1].document;
        const int count = source ? source->pageCount() : 0;
        if (count == 0) {
            return PdfCommon::RESULT_NO_PDF;
        }
        if (item.page < 0 || item.page > count) {
            return PdfCommon::RESULT_PAGE_NUMBER;
        }
    }
    return selection->empty() ? PdfCommon::RESULT_NOTHING_SELECTED : PdfCommon::RESULT_DONE;
}

CPlexaMerge::CPlexaMerge() : state_(std::make_unique<State>()) {}
CPlexaMerge::~CPlexaMerge() = default;

void CPlexaMerge::SetProcessingMode(std::uint32_t mode) {
    state_->bookmarks = !(mode & MERGE_OUTLINES)                 ? JoinedBookmarks::NONE
                        : (mode & MERGE_REMOVE_INVALID_OUTLINES) ? JoinedBookmarks::TO_JOINED_PAGES
                                                                 : JoinedBookmarks::ALL;
}

int CPlexaMerge::InitInputFile(std::istream* const* inputs, std::uint16_t inputCount,
                               std::ostream* const* outputs, int outputCount) {
    if (!inputs || !outputs || outputCount != 1 || !outputs[0] ||
        std::count(inputs, inputs + inputCount, nullptr) != 0) {
        return PdfCommon::RESULT_NOT_OPENED;
    }
    for (std::uint16_t i = 0; i < inputCount; ++i) {
        state_->inputs.push_back({inputs[i]});
    }
    state_->output = outputs[0];
    return 0;
}

int CPlexaMerge::SetSourcePassword(std::istream* input, const unsigned char* password, unsigned int length) {
    const auto found =
        std::find_if(state_->inputs.begin(), state_->inputs.end(),
                     [input](const Input& known) { return known.stream == input && !known.document; });
    if (found == state_->inputs.end()) {
        return 1;
    }
    auto document = std::make_shared<OpenedDocument>(*input, PLEXO_ENCRYPT::keyOf(password, length),
                                                     PDF_Base::OpenedFor::REWRITING);
    const bool needsPassword = document->result() == PDF_Base::LOAD_WRONG_PASSWORD;
    found->document = document->isOpen() ? std::move(document) : nullptr;
    return needsPassword ? 0 : 1;
}

void CPlexaMerge::AddInput(std::shared_ptr<OpenedDocument> input) {
    state_->inputs.push_back({nullptr, std::move(input)});
}

void CPlexaMerge::SetDestInfo(const PdfCommon::PdfInfoDic& information) {
    state_->request.information = std::make_shared<const PdfCommon::PdfInfoDic>(information);
}
bool CPlexaMerge::SetDestEncryptOption(const PdfCommon::EncryptOptionTD& request) {
    state_->request.protection = PLEXO_ENCRYPT::protectionFor(request);
    return !state_->request.protection->isPlain();
}
void CPlexaMerge::SetViewPrefer(const PdfCommon::ViewPreference& preference) {
    state_->request.view.preference = preference;
}
void CPlexaMerge::SetPageLayout(const PdfCommon::PDFPageLayout& layout) {
    state_->request.view.pageLayout = layout;
}
void CPlexaMerge::SetPageMode(const PdfCommon::PDFPageMode& mode) {
    state_->request.view.pageMode = mode;
}
void CPlexaMerge::SetFirstPage(unsigned int page) {
    state_->request.view.firstPage = static_cast<int>(page);
}
void CPlexaMerge::SetDisplayPos(const PdfCommon::DisplayPos* position) {
    if (position) {
        state_->request.view.displayPosition = *position;
    }
}
void CPlexaMerge::SetUriEntry(const PdfCommon::URIEntry& entry) {
    if (const auto uri = PLEXO_ENCRYPT::baseUriOf(entry)) {
        state_->request.view.baseUri = uri;
    }
}
void CPlexaMerge::SetPDFVersion(const char* header) {
    state_->request.version = PdfCommon::versionIn(header ? header : "");
}
bool CPlexaMerge::setPDFUserInfo(const std::string& bytes) {
    return PLEXO_ENCRYPT::setPreamble(state_->request, bytes);
}

void CPlexaMerge::SetPageSelection(std::vector<SelectedPage> selection) {
    state_->selection = std::move(selection);
}
void CPlexaMerge::SetPageSelection(const std::string& selection) {
    state_->selection = parseSelection(selection);
}

int CPlexaMerge::MergeSelectFile() {
    return state_->output ? MergeSelectFile(*state_->output, state_->request)
                          : static_cast<int>(PdfCommon::RESULT_NOT_WRITTEN);
}

int CPlexaMerge::MergeSelectFile(std::ostream& output, const OutputRequest& request) {
    if (const int code = state_->checkSelection(); code != PdfCommon::RESULT_DONE) {
        return code;
    }
    std::vector<std::shared_ptr<OpenedDocument>> documents;
    for (const Input& input : state_->inputs) {
        documents.push_back(input.document);
    }
    try {
        joinPages(documents, *state_->selection, state_->bookmarks, request, output);
    } catch (const PDF_Base::Failure& failure) {
        if (failure.kind() == PDF_Base::Failure::READING) {
            return PdfCommon::RESULT_NO_PDF;
        }
        if (output) {
            throw;
        }
    }
    return output ? PdfCommon::RESULT_DONE : PdfCommon::RESULT_NOT_WRITTEN;
}

}  // namespace PLEXO_MERGE
