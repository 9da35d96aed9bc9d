#include "operations/watermarks/waterMarkInfo.h"

#include "operations/watermarks/waterMarkRecord.h"
#include "portability/narrowText.h"

namespace QMPlexaCP {

QmWaterMarkInfo::QmWaterMarkInfo() : record_(new qm_WaterMarkInfo) {}
QmWaterMarkInfo::QmWaterMarkInfo(const QmWaterMarkInfo& other)
    : record_(new qm_WaterMarkInfo(*other.record_)) {}
QmWaterMarkInfo& QmWaterMarkInfo::operator=(const QmWaterMarkInfo& other) {
    *record_ = *other.record_;
    return *this;
}
QmWaterMarkInfo::~QmWaterMarkInfo() {
    delete record_;
}

void QmWaterMarkInfo::setBlockType(WATERMARK_BLOCK_TYPE type) {
    record_->block = type;
}
void QmWaterMarkInfo::setOrderType(WATERMARK_ORDER_TYPE type) {
    record_->order = type;
}
void QmWaterMarkInfo::setOutputPageType(WATERMARK_PAGE_TYPE type) {
    record_->pageType = type;
}
void QmWaterMarkInfo::setNotInFirstPage(bool isLeftOut) {
    record_->notInFirstPage = isLeftOut;
}
void QmWaterMarkInfo::setNotInLastPage(bool isLeftOut) {
    record_->notInLastPage = isLeftOut;
}
void QmWaterMarkInfo::setOutputPageNo(const std::string& pages) {
    record_->pages = pages;
}
void QmWaterMarkInfo::setOutputPageNo(const char* pages) {
    record_->pages = pages ? pages : "";
}
void QmWaterMarkInfo::setOutputPageNoW(const std::u16string& pages) {
    record_->pages = quillmark::utf16ToNarrow(pages);
}
void QmWaterMarkInfo::setOutputPageNoW(const char16_t* pages) {
    record_->pages = pages ? quillmark::utf16ToNarrow(pages) : std::string();
}

void QmWaterMarkInfo::setMargin(float left, float bottom, float right, float top) {
    record_->left = left;
    record_->bottom = bottom;
    record_->right = right;
    record_->top = top;
}
// The rectangle takes the place of the margins, and the other way round. Callers rely on it.
void QmWaterMarkInfo::setImageRect(const QmPDFRect& rectangle) {
    float x1, y1, x2, y2;
    rectangle.getRect(&x1, &y1, &x2, &y2);
    setMargin(x1, y1, x2, y2);
}

void QmWaterMarkInfo::setStencilMaskColor(const QmPDFColor& color) {
    record_->stencilColor = color;
}
void QmWaterMarkInfo::setTiling(bool isTiled) {
    record_->isTiled = isTiled;
}
void QmWaterMarkInfo::setScale(int percent) {
    record_->scale = percent;
}
void QmWaterMarkInfo::setTransparence(float opacity) {
    record_->transparence = opacity;
}
void QmWaterMarkInfo::setViewWaterMark(bool isViewed) {
    record_->isViewed = isViewed;
}
void QmWaterMarkInfo::setPrintWaterMark(bool isPrinted) {
    record_->isPrinted = isPrinted;
}
void QmWaterMarkInfo::setTilingPatternSize(float width, float height) {
    record_->tileWidth = width;
    record_->tileHeight = height;
}
void QmWaterMarkInfo::setXObjectAppDataString(const std::string& application, const std::string& key,
                                              const std::string& text) {
    record_->application = application;
    record_->applicationKey = key;
    record_->applicationText = text;
}

}  // namespace QMPlexaCP
