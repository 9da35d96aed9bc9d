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

// The kind of the mark: a PDF file, or a picture for any other value. The format of a picture is found out
// from its data.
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
    char pages[256] = {};  // for LISTED_PAGES, such as "1,3-5"; "0" means all
};

// The area of the page where the mark is placed. The members are the distances of this area from the edges of
// the page, as a viewer shows the page. For IN_RECTANGLE, the members are two opposite corners of the area
// instead: (left, top) and (right, bottom), in the coordinates of the PDF file, where the page isn't turned.
struct MarginInfoTD {
    float left = 0;
    float right = 0;
    float top = 0;
    float bottom = 0;
};

enum BlockType : std::int32_t {
    CENTRED = 0,       // in the mark's own size, times the scale
    FITTED = 1,        // as large as fits into the area; the proportions stay
    IN_RECTANGLE = 2,  // like FITTED, in the rectangle that MarginInfoTD gives
    STRETCHED = 3,     // fills the area; the proportions change
    CENTRED_TOO = 4,
};
enum OrderType : std::int32_t { ABOVE_CONTENTS = 0, BELOW_CONTENTS = 1 };

// Stamps a picture, or the first page of a PDF file, onto pages of a document. Call InitPDF(), then the
// setters, then AddWaterMark(). The mark stands upright on turned pages, too. The file holds the mark only
// once.
//
// The whole document is written anew, which ends the validity of its signatures. Its protection, information
// and view settings stay, unless a setter changes them.
class PDFSTAMP_EXPORT CWaterMark {
public:
    CWaterMark();
    ~CWaterMark();
    CWaterMark(const CWaterMark&) = delete;
    CWaterMark& operator=(const CWaterMark&) = delete;

    // Returns false when the document can't be opened with its password, or when the picture can't be read.
    // When the mark is a PDF file that can't be opened, InitPDF() returns true, but AddWaterMark() fails.
    // Both streams must stay open until the last AddWaterMark().
    bool InitPDF(std::istream& document, const PdfCommon::PassWordTD& password, std::istream& source,
                 const PdfCommon::PassWordTD& sourcePassword, const ImageType& type);
    // Like InitPDF() above, for a document that is open already. The mark is a picture, or the first page of
    // an open PDF file.
    bool InitPDF(std::shared_ptr<PDF_Base::OpenedDocument> document, std::istream& picture);
    bool InitPDF(std::shared_ptr<PDF_Base::OpenedDocument> document,
                 std::shared_ptr<PDF_Base::OpenedDocument> markFile);
    // Tells which password opened the document, or the PDF file that is the mark.
    PdfCommon::PassWordTypeOU SetSourcePassword(const PDFType& which) const;
    // Returns false when `which` stands for no open PDF file. There is one exception: when the mark is a PDF
    // file that needs another password, the function returns true and `info` becomes empty.
    bool GetSourceFileInfo(const PDFType& which, PdfCommon::SFileInfo& info) const;

    // --- the mark

    void SetDestPage(const DestPageInfoTD& pages) { pages_ = pages; }
    void SetBlock(const BlockType& block) { block_ = block; }
    void SetMargin(const MarginInfoTD& margin) { margin_ = margin; }
    void SetOrder(const OrderType& order) { order_ = order; }
    void SetScale(const int& percent) { scale_ = percent; }       // below 1 counts as 100
    void SetTransp(const float& opacity) { opacity_ = opacity; }  // 0 to 1
    // Whether the mark is repeated until it fills its area, from the lower left corner on.
    void SetBgTiling(const bool& isTiled) { isTiled_ = isTiled; }
    // The size of a tile. By default, a tile is as large as the mark, times the scale.
    void setPatternSize(const float& width, const float& height);
    // Whether the mark is seen on the screen, and on paper. Viewers that can't tell the two apart show it
    // when either is set.
    void SetView(const bool& isViewed) { isViewed_ = isViewed; }
    void SetPrint(const bool& isPrinted) { isPrinted_ = isPrinted; }
    // Sets the colour that replaces black in pictures that have 1 bit for each pixel and no palette. When a
    // picture has 1 bit for each pixel, its white parts aren't drawn, so that the page shows through. They
    // are drawn only when the picture's other colour is transparent.
    void SetStencilMaskColor(const unsigned char& red, const unsigned char& green, const unsigned char& blue);
    // Texts that an application leaves in the mark, or in the document's catalog; see
    // CPDFEncryptFile::GetCatalogAppData().
    void setXObjectAppData(const std::string& application, const std::string& key, const std::string& text);
    void setCatalogAppData(const std::string& application, const std::string& key, const std::string& text);

    // --- the document. These functions work as in CPDFEncryptFile, with two exceptions. SetViewPrefer() has
    // no effect when no flag of `preference` is true and its page mode is none of 0 to 4. SetDisplayPos() has
    // no effect when no field of `position` is true.

    void SetPDFVersion(const char* header);  // the output has at least version 1.5
    void SetDestInfo(const PdfCommon::PdfInfoDic& information);
    // Returns whether the output will be encrypted. `option` may ask to keep a password that can't be kept:
    // an owner's password that isn't known, or any password when the document is encrypted for certificates.
    // Then this function returns false, and AddWaterMark() fails.
    bool SetDestEncryptOption(const PdfCommon::EncryptOptionTD& option);
    long SetViewPrefer(const PdfCommon::ViewPreference& preference);
    void SetPageLayout(const PdfCommon::PDFPageLayout& layout);
    void SetPageMode(const PdfCommon::PDFPageMode& mode);
    void SetFirstPage(const unsigned& page);
    void SetDisplayPos(PdfCommon::DisplayPos* position);
    void SetUriEntry(const PdfCommon::URIEntry& entry);
    bool setPDFUserInfo(const std::string& bytes);

    // Marks the pages and writes the document; true when the whole document was written. Later calls write
    // the document again, with the same marks. `option` and `flag` have no effect.
    [[nodiscard]] bool AddWaterMark(std::ostream& output, const int& option, bool flag);
    // Marks the pages, but doesn't write the document. The caller writes it later.
    [[nodiscard]] bool markOpenDocument();
    // Marks the pages and writes the document. `request` takes the place of all settings that were made with
    // the functions from SetPDFVersion() to setPDFUserInfo().
    [[nodiscard]] bool AddWaterMark(std::ostream& output, const PDF_Base::OutputRequest& request);
    // Why the last InitPDF(), AddWaterMark() or markOpenDocument() returned false. The text may be empty, for
    // example when the output stream failed.
    const std::string& failure() const { return failure_; }

private:
    struct Sources;
    struct Settings;
    struct Area;
    template <typename Step>
    bool tryTo(Step&& step);
    void markPages();
    // The steps of markPages().
    Area areaOn(int page) const;
    std::vector<Area> areasToMark() const;
    Size sizeOfMark() const;
    std::unique_ptr<PDF_Base::DrawnForm> drawMark(const std::vector<Area>& areas) const;
    void describeMark(PDF_Base::PDFIndirect& form) const;
    void placeMark(PDF_Base::PDFContents& canvas, PDF_Base::DrawnForm& form,
                   const PDF_Base::Rectangle& box) const;
    PDF_Base::OpenedDocument* fileOf(PDFType which) const;

    std::unique_ptr<Sources> sources_;    // null unless the last InitPDF() succeeded
    std::unique_ptr<Settings> settings_;  // each InitPDF() clears them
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
