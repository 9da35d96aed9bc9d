// The settings go to the new document at once; only the page to open at waits until there are pages.

#include "editing/join/plexaMerge.h"

#include <algorithm>
#include <charconv>
#include <istream>
#include <optional>
#include <ostream>
#include <vector>

#include "editing/guard/outputSettings.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/page/page.h"

namespace PLEXO_MERGE {

using PDF_Base::PDFDocument;

namespace {

enum Result : int {
    MERGED = 0,
    NOTHING_SELECTED = 131,
    CANNOT_READ = 1000,
    CANNOT_WRITE = 1003,
    MISSING_STREAM = 1005,
    NO_SUCH_PAGE = 5006,
};

struct Input {
    std::istream* stream;
    std::unique_ptr<PDFDocument> document = {};  // null unless it opened
};

struct Selected {
    std::size_t input;  // from 1
    int page;           // 0: all
};

// Nothing for a text that isn't of the form "2:1 2:5 ".
std::optional<std::vector<Selected>> parseSelection(const std::string& text) {
    std::vector<Selected> selection;
    const char* at = text.data();
    const char* const end = at + text.size();
    while (at != end) {
        Selected next{};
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
    std::string selection;
    std::string version;
    int firstPage = 0;
    PDFDocument result;  // has pages of the inputs, so it must end before them

    int addPages(const std::vector<Selected>& selected);
    void raiseVersion();
};

int CPlexaMerge::State::addPages(const std::vector<Selected>& selected) {
    for (const Selected& item : selected) {
        if (item.input < 1 || item.input > inputs.size()) {
            return NO_SUCH_PAGE;
        }
        PDFDocument* const source = inputs[item.input - 1].document.get();
        if (!source) {
            return CANNOT_READ;
        }
        const int count = source->getPageNum();
        if (item.page < 0 || item.page > count) {
            return NO_SUCH_PAGE;
        }
        const int last = item.page == 0 ? count : item.page;
        for (int page = std::max(item.page, 1); page <= last; ++page) {
            if (!result.addPage(source->getPage(page))) {
                return CANNOT_READ;
            }
        }
    }
    return result.getPageNum() > 0 ? MERGED : NOTHING_SELECTED;
}

void CPlexaMerge::State::raiseVersion() {
    int highest = result.CheckPDFVersion(version.c_str());
    for (const Input& input : inputs) {
        if (input.document) {
            highest = std::max(highest, input.document->CheckSourceFilePDFVersion());
        }
    }
    if (highest >= 100) {
        result.setVersion(("%PDF-1." + std::to_string(highest - 100)).c_str());
    }
}

CPlexaMerge::CPlexaMerge() : state_(std::make_unique<State>()) {
    SetProcessingMode(0);
}
CPlexaMerge::~CPlexaMerge() = default;

void CPlexaMerge::SetProcessingMode(std::uint32_t mode) {
    enum { ALL_ITEMS = 0, ITEMS_IN_USE = 1, NO_ITEMS = 2 };
    state_->result.setWriteOutlineType(!(mode & MERGE_OUTLINES)                 ? NO_ITEMS
                                       : (mode & MERGE_REMOVE_INVALID_OUTLINES) ? ITEMS_IN_USE
                                                                                : ALL_ITEMS);
}

int CPlexaMerge::InitInputFile(std::istream* const* inputs, std::uint16_t inputCount,
                               std::ostream* const* outputs, int outputCount) {
    if (!inputs || !outputs || outputCount != 1 || !outputs[0] ||
        std::count(inputs, inputs + inputCount, nullptr) != 0) {
        return MISSING_STREAM;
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
    auto document = std::make_unique<PDFDocument>();
    document->acceptLaterVersions();
    const int result = password ? document->load(*input, password, length) : document->load(*input);
    if (result == PDF_Base::LOAD_DONE) {
        found->document = std::move(document);
    }
    return result == PDF_Base::LOAD_WRONG_PASSWORD ? 0 : 1;
}

void CPlexaMerge::SetDestInfo(const PdfCommon::PdfInfoDic& information) {
    PLEXO_ENCRYPT::applyInformation(state_->result, information);
}
bool CPlexaMerge::SetDestEncryptOption(const PdfCommon::EncryptOptionTD& request) {
    PdfCommon::EncryptOptionTD completed = request;
    const bool isProtected = PLEXO_ENCRYPT::completeRequest(completed);
    PLEXO_ENCRYPT::applySecurity(state_->result, completed);
    return isProtected;
}
void CPlexaMerge::SetViewPrefer(const PdfCommon::ViewPreference& preference) {
    state_->result.setViewPreference(preference);
}
void CPlexaMerge::SetPageLayout(const PdfCommon::PDFPageLayout& layout) {
    state_->result.setPDFPageLayout(layout);
}
void CPlexaMerge::SetPageMode(const PdfCommon::PDFPageMode& mode) {
    state_->result.setPDFPageMode(mode);
}
void CPlexaMerge::SetFirstPage(unsigned int page) {
    state_->firstPage = static_cast<int>(page);
}
void CPlexaMerge::SetDisplayPos(const PdfCommon::DisplayPos* position) {
    if (position) {
        state_->result.setDisplayPos(*position);
    }
}
void CPlexaMerge::SetUriEntry(const PdfCommon::URIEntry& entry) {
    if (entry.uriText && entry.uriLength > 0) {
        state_->result.setURIEntry(entry);
    }
}
void CPlexaMerge::SetPDFVersion(const char* header) {
    state_->version = header ? header : "";
}
bool CPlexaMerge::setPDFUserInfo(const std::string& bytes) {
    return state_->result.setPDFUserInfo(bytes);
}

void CPlexaMerge::SetPageSelection(const std::string& selection) {
    state_->selection = selection;
}

int CPlexaMerge::MergeSelectFile() {
    const auto selected = parseSelection(state_->selection);
    if (!selected || !state_->output) {
        return selected ? CANNOT_WRITE : NO_SUCH_PAGE;
    }
    if (const int code = state_->addPages(*selected); code != MERGED) {
        return code;
    }
    if (state_->firstPage != 0) {
        state_->result.setPageNo(state_->firstPage);
    }
    state_->raiseVersion();
    try {
        state_->result.save(*state_->output, false);
        state_->output->flush();
    } catch (const PDF_Base::Failure& failure) {
        if (failure.kind() == PDF_Base::Failure::READING) {
            return CANNOT_READ;
        }
        if (*state_->output) {
            throw;
        }
    }
    return *state_->output ? MERGED : CANNOT_WRITE;
}

}  // namespace PLEXO_MERGE
