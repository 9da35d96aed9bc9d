// The writer remembers the colours that it sets, because artificially bold text needs them again.

#include <algorithm>

#include "contents/contentWriter.h"

namespace PDF_Base {

namespace {

double component(float value) {
    return std::clamp(value, 0.0F, 1.0F);
}

float lowByte(int value) {
    return static_cast<float>(value & 255) / 255;
}

}  // namespace

PDFContentByte::Paint PDFContentByte::rgb(float red, float green, float blue) {
    const Paint paint = {{component(red), component(green), component(blue)}, 3};
    const auto& [r, g, b, unused] = paint.components;
    return r == g && r == b ? Paint{{r}, 1} : paint;
}

PDFContentByte::Paint PDFContentByte::cmyk(float cyan, float magenta, float yellow, float black) {
    return {{component(cyan), component(magenta), component(yellow), component(black)}, 4};
}

void PDFContentByte::fillWith(const Paint& paint) {
    writeLine(std::span(paint.components).first(paint.count), paint.count == 1   ? " g"
                                                              : paint.count == 3 ? " rg"
                                                                                 : " k");
    paint_.fill = paint;
}

void PDFContentByte::strokeWith(const Paint& paint) {
    writeLine(std::span(paint.components).first(paint.count), paint.count == 1   ? " G"
                                                              : paint.count == 3 ? " RG"
                                                                                 : " K");
    paint_.stroke = paint;
}

void PDFContentByte::setColorFill(const Color& color) {
    setRGBColorFill(color.getRed(), color.getGreen(), color.getBlue());
}

void PDFContentByte::setColorStroke(const Color& color) {
    setRGBColorStroke(color.getRed(), color.getGreen(), color.getBlue());
}

void PDFContentByte::setRGBColorFill(int red, int green, int blue) {
    fillWith(rgb(lowByte(red), lowByte(green), lowByte(blue)));
}

void PDFContentByte::setRGBColorStroke(int red, int green, int blue) {
    strokeWith(rgb(lowByte(red), lowByte(green), lowByte(blue)));
}

void PDFContentByte::setRGBColorFillF(float red, float green, float blue) {
    fillWith(rgb(red, green, blue));
}

void PDFContentByte::setRGBColorStrokeF(float red, float green, float blue) {
    strokeWith(rgb(red, green, blue));
}

void PDFContentByte::setGrayFill(float gray) {
    fillWith({{gray}, 1});
}

void PDFContentByte::setGrayStroke(float gray) {
    strokeWith({{gray}, 1});
}

void PDFContentByte::setCMYKColorFillF(float cyan, float magenta, float yellow, float black) {
    fillWith(cmyk(cyan, magenta, yellow, black));
}

void PDFContentByte::setCMYKColorStrokeF(float cyan, float magenta, float yellow, float black) {
    strokeWith(cmyk(cyan, magenta, yellow, black));
}

void PDFContentByte::resetGrayFill() {
    writeLine("0 g");
    paint_.fill = Paint();
}

void PDFContentByte::resetGrayStroke() {
    writeLine("0 G");
    paint_.stroke = Paint();
}

void PDFContentByte::resetCMYKColorFill() {
    writeLine("0 0 0 1 k");
    paint_.fill = cmyk(0, 0, 0, 1);
}

void PDFContentByte::resetCMYKColorStroke() {
    writeLine("0 0 0 1 K");
    paint_.stroke = cmyk(0, 0, 0, 1);
}

void PDFContentByte::outputColorNumbers(const Color& color, float) {
    content_.append(lowByte(color.getRed())).append(ByteBuffer::SPACE);
    content_.append(lowByte(color.getGreen())).append(ByteBuffer::SPACE);
    content_.append(lowByte(color.getBlue()));
}

}  // namespace PDF_Base
