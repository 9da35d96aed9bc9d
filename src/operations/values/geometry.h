#pragma once

#include <string>

#include "operations/export.h"

// Small values for places, colours and fonts. They keep exactly what they are given.
namespace QMPlexaCP {

class QMPLEXACP_EXPORT QmPDFSize {
public:
    QmPDFSize();
    QmPDFSize(float width, float height);

    void setSize(float width, float height);
    void setWidth(float width);
    void setHeight(float height);
    void getSize(float* width, float* height) const;
    float getWidth() const;
    float getHeight() const;

private:
    float width_ = 0;
    float height_ = 0;
};

class QMPLEXACP_EXPORT QmPDFPoint {
public:
    QmPDFPoint();
    QmPDFPoint(float x, float y);

    void setPoint(float x, float y);
    void setPointX(float x);
    void setPointY(float y);
    void getPoint(float* x, float* y) const;
    float getPointX() const;
    float getPointY() const;

private:
    float x_ = 0;
    float y_ = 0;
};

// A rectangle with the left bottom corner (x1, y1) and the right top corner (x2, y2). Nothing checks that x1
// is less than x2, or y1 less than y2.
class QMPLEXACP_EXPORT QmPDFRect {
public:
    QmPDFRect();

    void setRect(float x1, float y1, float x2, float y2);
    void setRect(const QmPDFPoint& leftBottom, const QmPDFPoint& rightTop);
    void setRectLeftBottom(const QmPDFPoint& corner);
    void setRectRightTop(const QmPDFPoint& corner);
    void setRectLeft(float x);
    void setRectBottom(float y);
    void setRectRight(float x);
    void setRectTop(float y);

    void getRect(float* x1, float* y1, float* x2, float* y2) const;
    void getRect(QmPDFPoint& leftBottom, QmPDFPoint& rightTop) const;
    void getRectLeftBottom(QmPDFPoint& corner) const;
    void getRectRightTop(QmPDFPoint& corner) const;
    // In spite of their names, the next four functions read a coordinate. Callers rely on it.
    float setRectLeft() const;
    float setRectBottom() const;
    float setRectRight() const;
    float setRectTop() const;

private:
    float top_ = 0;
    float left_ = 0;
    float bottom_ = 0;
    float right_ = 0;
};

// A colour, with components from 0 to 1.
class QMPLEXACP_EXPORT QmPDFColor {
public:
    QmPDFColor();
    QmPDFColor(float red, float green, float blue);

    void setColor(float red, float green, float blue);
    void setColorR(float red);
    void setColorG(float green);
    void setColorB(float blue);
    void getColor(float* red, float* green, float* blue) const;
    float getColorR() const;
    float getColorG() const;
    float getColorB() const;

private:
    float red_ = 0;
    float green_ = 0;
    float blue_ = 0;
};

class QMPLEXACP_EXPORT QmPDFFont {
public:
    QmPDFFont();
    QmPDFFont(const QmPDFFont&);
    QmPDFFont& operator=(const QmPDFFont&);
    ~QmPDFFont();

    void setFontName(std::string name);
    void setFontSize(float size);
    void setFontColor(float red, float green, float blue);
    void setFontColor(const QmPDFColor& color);
    void setWordSpace(float space);
    void setCharSpace(float space);
    void setEmbedFlag(bool embed);  // the default is true

    std::string getFontName() const;
    float getFontSize() const;
    void getFontColor(float* red, float* green, float* blue) const;
    void getFontColor(QmPDFColor& color) const;
    float getWordSpace() const;
    float getCharSpace() const;
    bool getEmbedFlag() const;

private:
    std::string name_;
    float size_ = 10;
    QmPDFColor color_;
    float wordSpace_ = 0;
    float charSpace_ = 0;
    bool embed_ = true;
};

}  // namespace QMPlexaCP
