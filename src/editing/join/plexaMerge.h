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

// Flags for SetProcessingMode().
enum ProcessingMode : std::uint32_t {
    MERGE_OUTLINES = 1,                // without this flag the result has no bookmarks
    MERGE_REMOVE_INVALID_OUTLINES = 4  // leaves out bookmarks that lead to no page of the result
};

// A page of an input. Inputs and pages count from 1; page 0 stands for all pages.
struct SelectedPage {
    std::size_t input;
    int page;
};

// Makes one new document with chosen pages of other documents, which stay as they are. Form fields and
// articles come along, and bookmarks when SetProcessingMode() asks for them. Signatures don't come along:
// what a page shows of a signature stays as a picture, but its field is gone. When a page of an input is
// selected, all files that are attached to this input come along. When the same document is given twice, its
// attached files come only once. When two attached files have the same name, the second gets a number, as in
// "invoice (2).xml". Scripts that belong to a whole document, and the structure tree, stay behind.
//
// Call InitInputFile(), then SetSourcePassword() once for each input, then the settings, SetPageSelection()
// and MergeSelectFile(). The streams must stay open until the last call of MergeSelectFile() has returned.
// The result is unprotected unless protection is set, and its version is at least that of every input.
class PDFJOIN_EXPORT CPlexaMerge {
public:
    CPlexaMerge();
    ~CPlexaMerge();
    CPlexaMerge(const CPlexaMerge&) = delete;
    CPlexaMerge& operator=(const CPlexaMerge&) = delete;

    void SetProcessingMode(std::uint32_t mode);
    // Adds inputs, and sets the stream of the output. Returns 0, or 1005 when a stream is missing or there
    // isn't exactly one output.
    [[nodiscard]] int InitInputFile(std::istream* const* inputs, std::uint16_t inputCount,
                                    std::ostream* const* outputs, int outputCount);
    // Opens an input. Returns 0 when the input needs another password, and otherwise 1. The result is also 1
    // when the input can't be opened for another reason. MergeSelectFile() then fails if a page of this input
    // is selected.
    [[nodiscard]] int SetSourcePassword(std::istream* input, const unsigned char* password,
                                        unsigned int length);
    // Adds an input that is open already. Such an input needs neither of the two functions above.
    void AddInput(std::shared_ptr<PDF_Base::OpenedDocument> input);

    void SetDestInfo(const PdfCommon::PdfInfoDic& information);
    // Returns whether the result will be protected. `request.sourcePasswords` has no effect: the result never
    // keeps a password of an input.
    bool SetDestEncryptOption(const PdfCommon::EncryptOptionTD& request);
    void SetViewPrefer(const PdfCommon::ViewPreference& preference);
    void SetPageLayout(const PdfCommon::PDFPageLayout& layout);
    void SetPageMode(const PdfCommon::PDFPageMode& mode);
    void SetFirstPage(unsigned int page);
    void SetDisplayPos(const PdfCommon::DisplayPos* position);
    void SetUriEntry(const PdfCommon::URIEntry& entry);
    void SetPDFVersion(const char* header);  // "%PDF-1.5"
    bool setPDFUserInfo(const std::string& bytes);

    // Selects the pages, in the order of the result. As a text, "2:1 2:5 3:0" selects the pages 1 and 5 of
    // the second input and all pages of the third.
    void SetPageSelection(std::vector<SelectedPage> selection);
    void SetPageSelection(const std::string& selection);
    // Writes the result. Returns 0, or the reason of a failure: 131 nothing is selected, 5006 the selection
    // can't be read or names an input or page that doesn't exist, 1000 an input can't be read, 1003 the
    // output failed. Other failures are exceptions.
    [[nodiscard]] int MergeSelectFile();
    // Writes the result to `output`. The values in `request` replace those that were set by SetDestInfo() and
    // the functions below it, up to setPDFUserInfo().
    [[nodiscard]] int MergeSelectFile(std::ostream& output, const PDF_Base::OutputRequest& request);

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace PLEXO_MERGE
