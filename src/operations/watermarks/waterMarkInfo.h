#pragma once

#include <cstdint>
#include <string>

#include "operations/export.h"

namespace QMPlexaCP {

class QmPDFColor;
class QmPDFRect;
struct qm_WaterMarkInfo;

enum WATERMARK_BLOCK_TYPE : std::int32_t {
    WATERMARK_CENTRED = 0,
    WATERMARK_FITTED = 1,
    WATERMARK_IN_RECTANGLE = 2,  // the rectangle of setImageRect()
    WATERMARK_STRETCHED = 3,
    WATERMARK_CENTRED_TOO = 4,
};
enum WATERMARK_ORDER_TYPE : std::int32_t { WATERMARK_ABOVE = 0, WATERMARK_BELOW = 1 };
enum WATERMARK_PAGE_TYPE : std::int32_t {
    WATERMARK_ALL_PAGES = 0,
    WATERMARK_FIRST_PAGE = 1,
    WATERMARK_LAST_PAGE = 2,
    WATERMARK_ODD_PAGES = 3,
    WATERMARK_EVEN_PAGES = 4,
    WATERMARK_LISTED_PAGES = 5,  // the pages of setOutputPageNo()
};
// The value only says whether the mark is a picture or a PDF file. The format of a picture is recognised by
// its contents. A number that isn't listed here stands for a PDF file.
enum WATERMARK_IMAGE_TYPE : std::int32_t {
    WATERMARK_PDF = 0,
    WATERMARK_RASTER = 1,
    WATERMARK_JPEG = 2,
    WATERMARK_TIFF = 3,
    WATERMARK_GIF = 4,
    WATERMARK_PNG = 5,
    WATERMARK_BMP = 6,
};

// The place and the look of a mark that QmToolkit stamps. At first the mark is centred on all pages, opaque,
// in its own size.
class QMPLEXACP_EXPORT QmWaterMarkInfo {
public:
    QmWaterMarkInfo();
    QmWaterMarkInfo(const QmWaterMarkInfo& other);
    QmWaterMarkInfo& operator=(const QmWaterMarkInfo& other);
    ~QmWaterMarkInfo();

    const qm_WaterMarkInfo* getWaterMarkInfo() const { return record_; }

    void setBlockType(WATERMARK_BLOCK_TYPE type);
    void setOrderType(WATERMARK_ORDER_TYPE type);
    void setOutputPageType(WATERMARK_PAGE_TYPE type);
    void setNotInFirstPage(bool isLeftOut);
    void setNotInLastPage(bool isLeftOut);
    // The pages to mark, as in "1,3-5"; "0" stands for all pages. This list is only used with
    // WATERMARK_LISTED_PAGES.
    void setOutputPageNo(const std::string& pages);
    void setOutputPageNo(const char* pages);
    void setOutputPageNoW(const std::u16string& pages);
    void setOutputPageNoW(const char16_t* pages);

    // Both functions set the same four numbers, so only the later call counts. The margins are distances from
    // the edges of the page as it is shown: turned and cropped. The rectangle is in the page's own
    // coordinates, and is for WATERMARK_IN_RECTANGLE.
    void setMargin(float left, float bottom, float right, float top);
    void setImageRect(const QmPDFRect& rectangle);

    // The colour that replaces black in pictures that have 1 bit for each pixel and no palette.
    void setStencilMaskColor(const QmPDFColor& color);
    void setTiling(bool isTiled);
    void setTilingPatternSize(float width, float height);
    void setScale(int percent);
    void setTransparence(float opacity);  // 1 is opaque
    // Whether the mark is seen on the screen, and on paper. Viewers that can't tell screen and paper apart
    // show the mark when at least one of the two is set. PDF/A forbids marks that aren't seen on both: a
    // PDF/A document that gets such a mark is no longer valid PDF/A.
    void setViewWaterMark(bool isViewed);
    void setPrintWaterMark(bool isPrinted);
    // Stores a text of an application in the mark, under the application's name and a key.
    void setXObjectAppDataString(const std::string& application, const std::string& key,
                                 const std::string& text);

private:
    qm_WaterMarkInfo* record_;  // owned
};

}  // namespace QMPlexaCP
