#pragma once

#include <array>
#include <cstdint>
#include <iosfwd>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "editing/watermark/export.h"
#include "pdfcommon/documentInformation.h"
#include "pdfcommon/sourceSummary.h"
#include "pdfcommon/viewSettings.h"

namespace PDF_Base {
class DrawnForm;
class OpenedDocument;
class PDFContents;
class PDFIndirect;
class Rectangle;
struct OutputRequest;
}  // namespace PDF_Base

namespace PDFWaterMark {

struct Size;

// Only tells pictures from PDF files: the picture itself shows its format.
enum ImageType : std::int32_t { PDF_FILE = 0x2000 };
enum PDFType : std::int32_t { MARKED_DOCUMENT = 0, MARK_SOURCE = 1 };

enum PageType : std::int32_t {
    ALL_PAGES = 0,
    FIRST_PAGE = 1,
    LAST_PAGE = 2,
    ODD_PAGES = 3,
    EVEN_PAGES = 4,
    LISTED_PAGES = 5,
};

struct DestPageInfoTD {
    std::int32_t type = ALL_PAGES;
    std::int32_t notOnFirst = 0;
    std::int32_t notOnLast = 0;
    char pages[256] = {};  // "1,3-5"; "0" for all
};

// From the edges of the page as its reader sees it; for IN_RECTANGLE two corners in the page's own
// coordinates, x in the first pair and y in the second.
struct MarginInfoTD {
    float left = 0;
    float right = 0;
    float top = 0;
    float bottom = 0;
};

enum BlockType : std::int32_t {
    CENTRED = 0,  // in its size times the scale
    FITTED = 1,   // keeps its proportions
    IN_RECTANGLE = 2,
    STRETCHED = 3,
    CENTRED_TOO = 4,
};
enum OrderType : std::int32_t { ABOVE_CONTENTS = 0, BELOW_CONTENTS = 1 };

// Stamps a picture, or the first page of a PDF file, onto pages of a document: InitPDF(), the setters, and
// AddWaterMark(). The mark stands upright for the reader of a turned page, and is in the file once.
//
// The whole document is written anew, which ends the validity of its signatures. Its protection, information
// and view settings stay unless others are set.
class PDFSTAMP_EXPORT CWaterMark {
public:
    CWaterMark();
    ~CWaterMark();
    CWaterMark(const CWaterMark&) = delete;
    CWaterMark& operator=(const CWaterMark&) = delete;

    // False when the document cannot be opened with its password, or the source is no picture. Both streams
    // must stay open until the last AddWaterMark().
    bool InitPDF(std::istream& document, const PdfCommon::PassWordTD& password, std::istream& source,
                 const PdfCommon::PassWordTD& sourcePassword, const ImageType& type);
    // The same with what is open already: the document, and a picture or a PDF file whose first page is the
    // mark.
    bool InitPDF(std::shared_ptr<PDF_Base::OpenedDocument> document, std::istream& picture);
    bool InitPDF(std::shared_ptr<PDF_Base::OpenedDocument> document,
                 std::shared_ptr<PDF_Base::OpenedDocument> markFile);
    // What is known of the PDF file that is the mark, or of the document.
    PdfCommon::PassWordTypeOU SetSourcePassword(const PDFType& which) const;
    bool GetSourceFileInfo(const PDFType& which, PdfCommon::SFileInfo& info) const;

    // --- the mark

    void SetDestPage(const DestPageInfoTD& pages) { pages_ = pages; }
    void SetBlock(const BlockType& block) { block_ = block; }
    void SetMargin(const MarginInfoTD& margin) { margin_ = margin; }
    void SetOrder(const OrderType& order) { order_ = order; }
    void SetScale(const int& percent) { scale_ = percent; }       // below 1 counts as 100
    void SetTransp(const float& opacity) { opacity_ = opacity; }  // 0 to 1
    // Repeats the mark over its area, from the lower left on.
    void SetBgTiling(const bool& isTiled) { isTiled_ = isTiled; }
    void setPatternSize(const float& width, const float& height);  // of a tile; else that of the mark
    // On the screen, and on paper. Viewers that can't tell the two apart show a mark that either wants.
    void SetView(const bool& isViewed) { isViewed_ = isViewed; }
    void SetPrint(const bool& isPrinted) { isPrinted_ = isPrinted; }
    // Pictures of two colours, one of them white, let the page show through the white. This colour takes the
    // place of black in those without colours of their own.
    void SetStencilMaskColor(const unsigned char& red, const unsigned char& green, const unsigned char& blue);
    // Texts of an application, in the mark or for the document; see CPDFEncryptFile::GetCatalogAppData().
    void setXObjectAppData(const std::string& application, const std::string& key, const std::string& text);
    void setCatalogAppData(const std::string& application, const std::string& key, const std::string& text);

    // --- the document, as in CPDFEncryptFile. Empty view settings leave the document's own.

    void SetPDFVersion(const char* header);  // at least 1.5
    void SetDestInfo(const PdfCommon::PdfInfoDic& information);
    bool SetDestEncryptOption(const PdfCommon::EncryptOptionTD& option);
    long SetViewPrefer(const PdfCommon::ViewPreference& preference);
    void SetPageLayout(const PdfCommon::PDFPageLayout& layout);
    void SetPageMode(const PdfCommon::PDFPageMode& mode);
    void SetFirstPage(const unsigned& page);
    void SetDisplayPos(PdfCommon::DisplayPos* position);
    void SetUriEntry(const PdfCommon::URIEntry& entry);
    bool setPDFUserInfo(const std::string& bytes);

    // Marks the pages and writes the document; true when all of it arrived. Later calls write the same again.
    // The option and the flag have no effect.
    [[nodiscard]] bool AddWaterMark(std::ostream& output, const int& option, bool flag);
    // Only marks them, in a document that its owner writes.
    [[nodiscard]] bool markOpenDocument();
    // With these settings instead of those above.
    [[nodiscard]] bool AddWaterMark(std::ostream& output, const PDF_Base::OutputRequest& request);
    // Why the last call gave false; may be empty.
    const std::string& failure() const { return failure_; }

private:
    struct Sources;
    struct Settings;
    struct Area;
    template <typename Step>
    bool tryTo(Step&& step);
    void markPages();
    // Its steps.
    Area areaOn(int page) const;
    std::vector<Area> areasToMark() const;
    Size sizeOfMark() const;
    std::unique_ptr<PDF_Base::DrawnForm> drawMark(const std::vector<Area>& areas) const;
    void describeMark(PDF_Base::PDFIndirect& form) const;
    void placeMark(PDF_Base::PDFContents& canvas, PDF_Base::DrawnForm& form,
                   const PDF_Base::Rectangle& box) const;
    PDF_Base::OpenedDocument* fileOf(PDFType which) const;

    std::unique_ptr<Sources> sources_;    // null before InitPDF()
    std::unique_ptr<Settings> settings_;  // begin anew with each InitPDF()
    enum { UNMARKED, MARKED, FAILED } state_ = UNMARKED;
    std::string failure_;

    DestPageInfoTD pages_;
    BlockType block_ = CENTRED_TOO;
    MarginInfoTD margin_;
    OrderType order_ = ABOVE_CONTENTS;
    int scale_ = 100;
    float opacity_ = 1;
    bool isTiled_ = false;
    float tileWidth_ = 0;
    float tileHeight_ = 0;
    bool isViewed_ = true;
    bool isPrinted_ = true;
    std::array<unsigned char, 3> ink_{};
};

}  // namespace PDFWaterMark
