#pragma once

#include <cstddef>
#include <cstdint>
#include <iosfwd>
#include <memory>
#include <string>
#include <vector>

#include "editing/join/export.h"
#include "pdfcommon/documentInformation.h"
#include "pdfcommon/protection.h"
#include "pdfcommon/viewSettings.h"

namespace PDF_Base {
class OpenedDocument;
struct OutputRequest;
}  // namespace PDF_Base

namespace PLEXO_MERGE {

// What SetProcessingMode() adds up.
enum ProcessingMode : std::uint32_t {
    MERGE_OUTLINES = 1,                // else the result has no bookmarks
    MERGE_REMOVE_INVALID_OUTLINES = 4  // only those that lead to one of its pages
};

// A page of an input, both from 1; page 0 is all pages.
struct SelectedPage {
    std::size_t input;
    int page;
};

// Makes one new document of chosen pages of others, which stay as they are. Bookmarks, form fields and
// articles come along. No signature survives: what the page shows of one stays as a picture, and its field is
// gone. The files that are attached to an input come with any of its pages, once for a file that is named
// twice; where two have the same name, the second becomes "invoice (2).xml". What else belongs to a whole
// input stays behind: its scripts and structure tree.
//
// Call InitInputFile(), then SetSourcePassword() once for each input, then the settings, SetPageSelection()
// and MergeSelectFile(). The streams must stay open until then. The result is unprotected unless asked
// otherwise, and its version is at least that of every input.
class PDFJOIN_EXPORT CPlexaMerge {
public:
    CPlexaMerge();
    ~CPlexaMerge();
    CPlexaMerge(const CPlexaMerge&) = delete;
    CPlexaMerge& operator=(const CPlexaMerge&) = delete;

    void SetProcessingMode(std::uint32_t mode);
    // 0, or 1005 when a stream is missing. There is one output.
    [[nodiscard]] int InitInputFile(std::istream* const* inputs, std::uint16_t inputCount,
                                    std::ostream* const* outputs, int outputCount);
    // Opens this input: 1, or 0 when it needs another password. An input that is no document also gives 1; it
    // shows in the result of MergeSelectFile().
    [[nodiscard]] int SetSourcePassword(std::istream* input, const unsigned char* password,
                                        unsigned int length);
    // In place of these two, the next input, and below in place of the settings.
    void AddInput(std::shared_ptr<PDF_Base::OpenedDocument> input);

    void SetDestInfo(const PdfCommon::PdfInfoDic& information);
    bool SetDestEncryptOption(const PdfCommon::EncryptOptionTD& request);  // whether it will be protected
    void SetViewPrefer(const PdfCommon::ViewPreference& preference);
    void SetPageLayout(const PdfCommon::PDFPageLayout& layout);
    void SetPageMode(const PdfCommon::PDFPageMode& mode);
    void SetFirstPage(unsigned int page);
    void SetDisplayPos(const PdfCommon::DisplayPos* position);
    void SetUriEntry(const PdfCommon::URIEntry& entry);
    void SetPDFVersion(const char* header);  // "%PDF-1.5"
    bool setPDFUserInfo(const std::string& bytes);

    // In the order of the result, as a list or a text: "2:1 2:5 3:0 ".
    void SetPageSelection(std::vector<SelectedPage> selection);
    void SetPageSelection(const std::string& selection);
    // 0, or why there is no result: 131 nothing is selected, 5006 there is no such input or page, 1000 an
    // input can't be read, 1003 the output failed. Other failures are exceptions.
    [[nodiscard]] int MergeSelectFile();
    [[nodiscard]] int MergeSelectFile(std::ostream& output, const PDF_Base::OutputRequest& request);

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace PLEXO_MERGE
