#include "operations/values/geometry.h"

#include <utility>

namespace QMPlexaCP {
QmPDFSize::QmPDFSize() = default;
QmPDFSize::QmPDFSize(float width, float height) : width_(width), height_(height) {}

void QmPDFSize::setSize(float width, float height) {
    width_ = width;
    height_ = height;
}
void QmPDFSize::setWidth(float width) {
    width_ = width;
}
void QmPDFSize::setHeight(float height) {
    height_ = height;
}
void QmPDFSize::getSize(float* width, float* height) const {
    *width = width_;
    *height = height_;
}
float QmPDFSize::getWidth() const {
    return width_;
}
float QmPDFSize::getHeight() const {
    return height_;
}

QmPDFPoint::QmPDFPoint() = default;
QmPDFPoint::QmPDFPoint(float x, float y) : x_(x), y_(y) {}

void QmPDFPoint::setPoint(float x, float y) {
    x_ = x;
    y_ = y;
}
void QmPDFPoint::setPointX(float x) {
    x_ = x;
}
void QmPDFPoint::setPointY(float y) {
    y_ = y;
}
void QmPDFPoint::getPoint(float* x, float* y) const {
    *x = x_;
    *y = y_;
}
float QmPDFPoint::getPointX() const {
    return x_;
}
float QmPDFPoint::getPointY() const {
    return y_;
}

QmPDFRect::QmPDFRect() = default;

void QmPDFRect::setRect(float x1, float y1, float x2, float y2) {
    left_ = x1;
    bottom_ = y1;
    right_ = x2;
    top_ = y2;
}
void QmPDFRect::setRect(const QmPDFPoint& leftBottom, const QmPDFPoint& rightTop) {
    setRectLeftBottom(leftBottom);
    setRectRightTop(rightTop);
}
void QmPDFRect::setRectLeftBottom(const QmPDFPoint& corner) {
    corner.getPoint(&left_, &bottom_);
}
void QmPDFRect::setRectRightTop(const QmPDFPoint& corner) {
    corner.getPoint(&right_, &top_);
}
void QmPDFRect::setRectLeft(float x) {
    left_ = x;
}
void QmPDFRect::setRectBottom(float y) {
    bottom_ = y;
}
void QmPDFRect::setRectRight(float x) {
    right_ = x;
}
void QmPDFRect::setRectTop(float y) {
    top_ = y;
}
void QmPDFRect::getRect(float* x1, float* y1, float* x2, float* y2) const {
    *x1 = left_;
    *y1 = bottom_;
    *x2 = right_;
    *y2 = top_;
}
void QmPDFRect::getRect(QmPDFPoint& leftBottom, QmPDFPoint& rightTop) const {
    getRectLeftBottom(leftBottom);
    getRectRightTop(rightTop);
}
void QmPDFRect::getRectLeftBottom(QmPDFPoint& corner) const {
    corner.setPoint(left_, bottom_);
}
void QmPDFRect::getRectRightTop(QmPDFPoint& corner) const {
    corner.setPoint(right_, top_);
}
float QmPDFRect::setRectLeft() const {
    return left_;
}
float QmPDFRect::setRectBottom() const {
    return bottom_;
}
float QmPDFRect::setRectRight() const {
    return right_;
}
float QmPDFRect::setRectTop() const {
    return top_;
}

QmPDFColor::QmPDFColor() = default;
QmPDFColor::QmPDFColor(float red, float green, float blue) : red_(red), green_(green), blue_(blue) {}

void QmPDFColor::setColor(float red, float green, float blue) {
    red_ = red;
    green_ = green;
    blue_ = blue;
}
void QmPDFColor::setColorR(float red) {
    red_ = red;
}
void QmPDFColor::setColorG(float green) {
    green_ = green;
}
void QmPDFColor::setColorB(float blue) {
    blue_ = blue;
}
void QmPDFColor::getColor(float* red, float* green, float* blue) const {
    *red = red_;
    *green = green_;
    *blue = blue_;
}
float QmPDFColor::getColorR() const {
    return red_;
}
float QmPDFColor::getColorG() const {
    return green_;
}
float QmPDFColor::getColorB() const {
    return blue_;
}

QmPDFFont::QmPDFFont() = default;
QmPDFFont::QmPDFFont(const QmPDFFont&) = default;
QmPDFFont& QmPDFFont::operator=(const QmPDFFont&) = default;
QmPDFFont::~QmPDFFont() = default;

void QmPDFFont::setFontName(std::string name) {
    name_ = std::move(name);
}
void QmPDFFont::setFontSize(float size) {
    size_ = size;
}
void QmPDFFont::setFontColor(float red, float green, float blue) {
    color_.setColor(red, green, blue);
}
void QmPDFFont::setFontColor(const QmPDFColor& color) {
    color_ = color;
}
void QmPDFFont::setWordSpace(float space) {
    wordSpace_ = space;
}
void QmPDFFont::setCharSpace(float space) {
    charSpace_ = space;
}
void QmPDFFont::setEmbedFlag(bool embed) {
    embed_ = embed;
}
std::string QmPDFFont::getFontName() const {
    return name_;
}
float QmPDFFont::getFontSize() const {
    return size_;
}
void QmPDFFont::getFontColor(float* red, float* green, float* blue) const {
    color_.getColor(red, green, blue);
}
void QmPDFFont::getFontColor(QmPDFColor& color) const {
    color = color_;
}
float QmPDFFont::getWordSpace() const {
    return wordSpace_;
}
float QmPDFFont::getCharSpace() const {
    return charSpace_;
}
bool QmPDFFont::getEmbedFlag() const {
    return embed_;
}

}  // namespace QMPlexaCP
