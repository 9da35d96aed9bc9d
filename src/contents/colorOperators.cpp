// The writer remembers the colours that it sets, because artificially bold text needs them again.

#include <algorithm>

#include "contents/contentWriter.h"
#include "pdfbase/document/addedOnce.h"
#include "pdfbase/document/archiveMetadata.h"
#include "pdfbase/document/document.h"
#include "pdfbase/document/documentVersion.h"
#include "pdfbase/page/pageResources.h"

namespace PDF_Base {

namespace {

// Infinity becomes 1 here, so it passes the check in writeLine().
double component(float value) {
    return std::clamp(value, 0.0F, 1.0F);
}

// Maps 0 to 255 onto 0 to 1. Higher bits are dropped, so 256 gives 0, and -1 gives 1.
float lowByte(int value) {
    return static_cast<float>(value & 255) / 255;
}

}  // namespace

// The components are compared after they were limited. So (1.5, 2, 3) becomes (1, 1, 1) and is
// stored as the single gray component 1, for which fillWith() writes "g" instead of "rg".
PDFContentByte::Paint PDFContentByte::rgb(float red, float green, float blue) {
    const Paint paint = {{component(red), component(green), component(blue)}, 3};
    const auto& [r, g, b, unused] = paint.components;
    return r == g && r == b ? Paint{{r}, 1} : paint;
}

PDFContentByte::Paint PDFContentByte::paintOf(const Color& color) {
    Paint paint = rgb(lowByte(color.getRed()), lowByte(color.getGreen()), lowByte(color.getBlue()));
    // Alpha 0 counts as opaque. An alpha of 128 gives an opacity of about 0.5. This has to follow
    // rgb(), whose result has the opacity 1.
    paint.opacity = color.getAlpha() == 0 ? 1 : lowByte(color.getAlpha());
    return paint;
}

PDFContentByte::Paint PDFContentByte::cmyk(float cyan, float magenta, float yellow, float black) {
    return {{component(cyan), component(magenta), component(yellow), component(black)}, 4};
}

// Opacity has no operator of its own in PDF. It is put into a graphics state dictionary, which
// gets a name in the resources and is selected with "gs". The dictionary holds only the given key,
// so setting the opacity for filling leaves that for strokes as it was, and the reverse.
void PDFContentByte::writeOpacity(const char* key, float opacity) {
    PageResources* const resources = getResources();
    // Without a document or resources, the opacity is left out silently, and the colour is still
    // set.
    if (!document_ || !resources || archivePart(*document_) == 1) {
        return;
    }
    // The version is only ever raised here. A document that is already at 1.4 or later keeps its
    // version.
    if (outputVersion(*document_) < PdfCommon::PdfVersion::V1_4) {
        document_->setVersion("%PDF-1.4");
    }
    const auto state = makeObject<PDFDictionary>("/ExtGState");
    state->setValue(key, opacity);
    const PDFName name = resources->addGraphicsState("/GS", addOnce(*document_, state.get()).get());
    writeLine(name.text() + " gs");
}

// An opacity is written only when it changes. Two fills in a row with alpha 128 write one "gs",
// and an opaque colour after them writes another one that sets 1 again. The comparison needs the
// previous paint, so paint_.fill is replaced last.
void PDFContentByte::setFill(const Paint& paint) {
    if (paint.opacity != paint_.fill.opacity) {
        writeOpacity("/ca", paint.opacity);
    }
    paint_.fill = paint;
}

void PDFContentByte::setStroke(const Paint& paint) {
    if (paint.opacity != paint_.stroke.opacity) {
        writeOpacity("/CA", paint.opacity);
    }
    paint_.stroke = paint;
}

// The number of components chooses the operator. The colour is written first: when writeLine()
// throws, setFill() isn't reached, and the remembered paint still matches the stream.
void PDFContentByte::fillWith(const Paint& paint) {
    writeLine(std::span(paint.components).first(paint.count), paint.count == 1   ? " g"
                                                              : paint.count == 3 ? " rg"
                                                                                 : " k");
    setFill(paint);
}

void PDFContentByte::strokeWith(const Paint& paint) {
    writeLine(std::span(paint.components).first(paint.count), paint.count == 1   ? " G"
                                                              : paint.count == 3 ? " RG"
                                                                                 : " K");
    setStroke(paint);
}

void PDFContentByte::setColorFill(const Color& color) {
    fillWith(paintOf(color));
}

void PDFContentByte::setColorStroke(const Color& color) {
    strokeWith(paintOf(color));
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

// The braces bypass component(), so nothing limits the number. The opacity is left at its default
// of 1, which ends the effect of an earlier translucent colour.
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

// Paint() is gray 0 with opacity 1, the same colour as in the line above it. The two have to stay
// in step, because setFill() doesn't write the colour.
void PDFContentByte::resetGrayFill() {
    writeLine("0 g");
    setFill(Paint());
}

void PDFContentByte::resetGrayStroke() {
    writeLine("0 G");
    setStroke(Paint());
}

// Remembers four components, not a gray, so that a later fillWith() with this paint writes "k"
// again.
void PDFContentByte::resetCMYKColorFill() {
    writeLine("0 0 0 1 k");
    setFill(cmyk(0, 0, 0, 1));
}

void PDFContentByte::resetCMYKColorStroke() {
    writeLine("0 0 0 1 K");
    setStroke(cmyk(0, 0, 0, 1));
}

// Goes straight to the buffer and leaves paint_ alone, so these numbers don't count as the current
// colour. The caller has to add a blank and an operator.
void PDFContentByte::outputColorNumbers(const Color& color, float) {
    content_.append(lowByte(color.getRed())).append(ByteBuffer::SPACE);
    content_.append(lowByte(color.getGreen())).append(ByteBuffer::SPACE);
    content_.append(lowByte(color.getBlue()));
}

}  // namespace PDF_Base
