// Everything is drawn upright into a box with the lower left corner 0 0. The matrix of the form XObject then
// turns the drawing as the widget needs it.

#include "forms/widgetAppearance.h"

#include <algorithm>
#include <array>

#include "contents/mark.h"
#include "contents/xobjectTemplate.h"
#include "forms/fewNumbers.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"

namespace PDF_Acroform {

using namespace PDF_Base;

namespace {

constexpr float largestSide = 20000;  // longer sides are cut to this

void addRectangle(PDFContentByte& canvas, const Box& box) {
    canvas.rectangle(box.left, box.bottom, box.width(), box.height());
}

void setFillColor(PDFContentByte& canvas, const PL_ColorTD& color) {
    canvas.setRGBColorFillF(color.c1, color.c2, color.c3);
}

// --- border

// Draws the two edges that meet in the upper left corner, or the two edges that meet in the lower right
// corner.
void drawEdges(PDFContentByte& canvas, const Box& box, float width, bool isUpperLeft, float gray) {
    const Box inner = box.inset(width);
    canvas.setGrayFill(gray);
    canvas.moveTo(box.left, box.bottom);
    canvas.lineTo(isUpperLeft ? box.left : box.right, isUpperLeft ? box.top : box.bottom);
    canvas.lineTo(box.right, box.top);
    canvas.lineTo(inner.right, inner.top);
    canvas.lineTo(isUpperLeft ? inner.left : inner.right, isUpperLeft ? inner.top : inner.bottom);
    canvas.lineTo(inner.left, inner.bottom);
    canvas.fill();
}

std::vector<float> usableDashes(const std::vector<float>& dashes) {
    // Viewers report an error when a length is negative, or when all lengths are 0.
    const bool isUsable = std::any_of(dashes.begin(), dashes.end(), [](float dash) { return dash > 0; }) &&
                          std::none_of(dashes.begin(), dashes.end(), [](float dash) { return dash < 0; });
    return isUsable ? dashes : std::vector<float>{3};
}

// Draws the border and returns the box inside it.
Box drawBorder(PDFContentByte& canvas, const WidgetFrame& frame, const Box& box) {
    const PL_BorderSubtype style = frame.border.subtype;
    const bool isRaised = style == BORDER_BEVELED;
    // The edges inside a raised or inset border are as wide as the border itself.
    const bool hasEdges = isRaised || style == BORDER_INSET;
    // A wider border would leave too little place for the contents.
    const float widest = std::min(box.width(), box.height()) / (hasEdges ? 8 : 4);
    const float width = std::min(frame.border.width, widest);
    const PL_ColorTD& color = frame.borderColor;
    if (color.type == COLOR_NONE || style == BORDER_OFF || width <= 0) {
        return box;
    }
    canvas.saveState();
    canvas.setRGBColorStrokeF(color.c1, color.c2, color.c3);
    canvas.setLineWidth(width);
    if (style == BORDER_UNDERLINED) {
        canvas.moveTo(box.left, box.bottom + width / 2);
        canvas.lineTo(box.right, box.bottom + width / 2);
        canvas.stroke();
        canvas.restoreState();
        return {box.left, box.bottom + width, box.right, box.top};
    }
    if (style == BORDER_DASHED) {
        canvas.setLineDash(usableDashes(frame.border.pattern.dashes), 0);
    }
    addRectangle(canvas, box.inset(width / 2));
    canvas.stroke();
    const Box inner = box.inset(width);
    if (hasEdges) {
        drawEdges(canvas, inner, width, true, isRaised ? 1 : 0.5F);
        drawEdges(canvas, inner, width, false, isRaised ? 0.6F : 0.8F);
    }
    canvas.restoreState();
    return hasEdges ? inner.inset(width) : inner;
}

// --- contents

// Draws a pen that points to the lower left. The slit in its tip, and the hole at the end of the slit, aren't
// filled.
void drawPen(PDFContentByte& canvas, const Box& box) {
    const float size = 0.9F * std::min(box.width(), box.height());
    constexpr float turn = 0.7071F;
    canvas.saveState();
    canvas.concatCTM(size * turn, -size * turn, size * turn, size * turn, (box.left + box.right) / 2,
                     (box.bottom + box.top) / 2);
    canvas.setGrayFill(0.9F);
    canvas.moveTo(0, -0.6F);
    canvas.curveTo(0.05F, -0.4F, 0.2F, -0.2F, 0.2F, 0);
    canvas.curveTo(0.2F, 0.12F, 0.14F, 0.2F, 0.12F, 0.3F);
    canvas.lineTo(-0.12F, 0.3F);
    canvas.curveTo(-0.14F, 0.2F, -0.2F, 0.12F, -0.2F, 0);
    canvas.curveTo(-0.2F, -0.2F, -0.05F, -0.4F, 0, -0.6F);
    canvas.closePath();
    canvas.moveTo(0.012F, -0.5F);
    canvas.lineTo(0.012F, -0.045F);
    canvas.curveTo(0.07F, -0.03F, 0.07F, 0.06F, 0, 0.06F);
    canvas.curveTo(-0.07F, 0.06F, -0.07F, -0.03F, -0.012F, -0.045F);
    canvas.lineTo(-0.012F, -0.5F);
    canvas.closePath();
    addRectangle(canvas, {-0.12F, 0.33F, 0.12F, 0.6F});
    canvas.eoFill();
    canvas.restoreState();
}

// Returns the font sizes that a text may have. A text that doesn't fit in the requested size becomes smaller,
// so that its end isn't cut off.
FontSizes sizes(float asked, float largest, bool keepsWords) {
    constexpr float smallest = 4;
    const float size = asked > 0 ? std::clamp(asked, 1.0F, 1000.0F) : largest;
    return {std::min(smallest, size), size, keepsWords};
}

AppearanceFlaws drawContents(PDFContentByte& canvas, const WidgetAppearance& appearance, const Box& inner) {
    if (appearance.hasPen) {
        drawPen(canvas, inner);
    }
    const Box box = inner.inset(std::min(4.0F, 0.06F * std::min(inner.width(), inner.height())));
    const bool hasName = !appearance.graphic && !appearance.name.isEmpty();
    const bool hasBoth = (appearance.graphic || hasName) && !appearance.lines.empty();
    const float gap = hasBoth ? std::min(6.0F, box.width() / 20) : 0;
    const float middle = (box.left + box.right) / 2;
    const Box left{box.left, box.bottom, hasBoth ? middle - gap / 2 : box.right, box.top};
    const Box right{hasBoth ? middle + gap / 2 : box.left, box.bottom, box.right, box.top};
    if (appearance.graphic) {
        appearance.graphic->paint(canvas, appearance.graphic->fittedInto(
                                              Rectangle(left.left, left.bottom, left.right, left.top, 0)));
    }
    if (!hasName && appearance.lines.empty()) {
        return {};  // there is no text, so no fonts are needed
    }
    TextFonts fonts(appearance.fontFamily, appearance.fontWeight);
    AppearanceFlaws flaws;
    const auto draw = [&](const std::vector<icu::UnicodeString>& texts, const Box& place,
                          const FontSizes& sizes) {
        const TextBlock block = fitText(texts, fonts, place.width(), place.height(), sizes);
        flaws.isTextCut |= block.isCut;
        for (const icu::UnicodeString& text : texts) {
            const icu::UnicodeString missing = fonts.missingFrom(text);
            flaws.missingCharacters.append(missing.getBuffer(), static_cast<std::size_t>(missing.length()));
        }
        // The text stands halfway between top and bottom. A text that is too high begins at the top.
        const float top = place.top - std::max(0.0F, place.height() - block.height()) / 2;
        drawText(canvas, appearance.textColor, fonts, place, block, top, Alignment::LEFT);
    };
    if (hasName) {
        draw({appearance.name}, left, sizes(appearance.fontSize, 36, true));
    }
    if (!appearance.lines.empty()) {
        draw(appearance.lines, right, sizes(appearance.fontSize, 12, false));
    }
    return flaws;
}

}  // namespace

void drawText(PDFContentByte& canvas, const PL_ColorTD& color, TextFonts& fonts, const Box& box,
              const TextBlock& text, float top, Alignment alignment) {
    canvas.saveState();
    addRectangle(canvas, box);
    canvas.clip();
    canvas.newPath();
    canvas.beginText();
    setFillColor(canvas, color);
    float line = top - text.size * text.ascent();
    for (const icu::UnicodeString& shown : text.lines) {
        const float room =
            alignment == Alignment::LEFT ? 0 : box.width() - fonts.widthOf(shown, text.size, 0, 0);
        canvas.setTextMatrix(box.left + (alignment == Alignment::CENTRED ? room / 2 : room), line);
        line -= text.size * TextBlock::lineDistance;
        fonts.show(shown, text.size, canvas);
    }
    canvas.endText();
    canvas.restoreState();
}

WidgetFrame frameOf(const CBaseField& field) {
    WidgetFrame frame;
    PL_RectangleTD place;
    field.getRectangle(place);
    frame.width = std::abs(place.x2 - place.x1);
    frame.height = std::abs(place.y2 - place.y1);
    field.getRotate(frame.rotation);
    field.getBGcolor(frame.background);
    field.getBCcolor(frame.borderColor);
    const PDFAcroform& widget = *field.getacroform();
    const std::vector<float> border =  // [horizontal radius, vertical radius, width]
        fewNumbers(widget.getAcroformDic().get(), "/Border", widget.getDoc());
    frame.border.width = border.size() >= 3 ? border[2] : 1;
    field.getBorder(frame.border);
    return frame;
}

void drawWidget(const WidgetFrame& frame, PDFStream& form, PDFDocument& document,
                const std::function<void(PDFContentByte&, const Box&)>& draw) {
    const float w = std::clamp(frame.width, 0.0F, largestSide);
    const float h = std::clamp(frame.height, 0.0F, largestSide);
    const int turn = (frame.rotation % 360 + 360) % 360;
    const bool isOnSide = turn == 90 || turn == 270;
    const Box box{0, 0, isOnSide ? h : w, isOnSide ? w : h};

    PDFTemplate canvas(&document);
    canvas.setBoundingBox(Rectangle(box.right, box.top));
    if (w > 0 && h > 0) {
        if (frame.background.type != COLOR_NONE) {
            canvas.saveState();
            setFillColor(canvas, frame.background);
            addRectangle(canvas, box);
            canvas.fill();
            canvas.restoreState();
        }
        draw(canvas, drawBorder(canvas, frame, box));
    }
    fillForm(canvas, form);
    const std::array<float, 6> matrix = turn == 90    ? std::array<float, 6>{0, 1, -1, 0, w, 0}
                                        : turn == 180 ? std::array<float, 6>{-1, 0, 0, -1, w, h}
                                        : turn == 270 ? std::array<float, 6>{0, -1, 1, 0, 0, h}
                                                      : std::array<float, 6>{1, 0, 0, 1, 0, 0};
    putNumbers(*form.getParam(), "/Matrix", matrix);
}

AppearanceFlaws drawAppearance(const WidgetAppearance& appearance, PDFStream& form, PDFDocument& document) {
    AppearanceFlaws flaws;
    drawWidget(appearance, form, document, [&](PDFContentByte& canvas, const Box& inner) {
        flaws = drawContents(canvas, appearance, inner);
    });
    return flaws;
}

}  // namespace PDF_Acroform
