// Everything is drawn upright into a box from 0 0 to width height; the form's matrix turns it into the
// widget.

#include "forms/widgetAppearance.h"

#include <algorithm>
#include <array>
#include <initializer_list>
#include <string_view>

#include "forms/textLayout.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/numberText.h"

namespace PDF_Acroform {

using namespace PDF_Base;

namespace {

constexpr float largestSide = 20000;  // beyond it nothing is laid out

struct Box {
    float left, bottom, right, top;

    float width() const { return right - left; }
    float height() const { return top - bottom; }
    Box inset(float by) const { return {left + by, bottom + by, right - by, top - by}; }
};

class Drawing {
public:
    Drawing& add(std::initializer_list<float> operands, std::string_view name) {
        for (const float operand : operands) {
            text_ += numberText(operand) + ' ';
        }
        text_ += name;
        text_ += '\n';
        return *this;
    }
    Drawing& add(std::string_view name) { return add({}, name); }
    Drawing& color(const PL_ColorTD& c, std::string_view name) { return add({c.c1, c.c2, c.c3}, name); }
    Drawing& rectangle(const Box& box) {
        return add({box.left, box.bottom, box.width(), box.height()}, "re");
    }
    Drawing& show(std::string_view text) {
        text_ += '(';
        for (const char character : text) {
            if (character == '(' || character == ')' || character == '\\') {
                text_ += '\\';
            }
            text_ += character;
        }
        text_ += ") Tj\n";
        return *this;
    }
    const std::string& text() const { return text_; }

private:
    std::string text_;
};

// --- border

// The two edges that meet in the upper left corner, or those in the lower right one.
void drawEdges(Drawing& drawing, const Box& box, float width, bool isUpperLeft, float gray) {
    const Box inner = box.inset(width);
    const float x = isUpperLeft ? box.left : box.right;
    const float y = isUpperLeft ? box.top : box.bottom;
    const float innerX = isUpperLeft ? inner.left : inner.right;
    const float innerY = isUpperLeft ? inner.top : inner.bottom;
    drawing.add({gray}, "g")
        .add({box.left, box.bottom}, "m")
        .add({x, y}, "l")
        .add({box.right, box.top}, "l")
        .add({inner.right, inner.top}, "l")
        .add({innerX, innerY}, "l")
        .add({inner.left, inner.bottom}, "l")
        .add("f");
}

// Gives the box inside the border.
Box drawBorder(Drawing& drawing, const WidgetAppearance& appearance, const Box& box) {
    const PL_BorderSubtype style = appearance.border.subtype;
    const float width =
        std::min(appearance.border.width, std::min(box.width(), box.height()) / 4);  // leaves place inside
    if (appearance.borderColor.type == COLOR_NONE || style == BORDER_OFF || width <= 0) {
        return box;
    }
    drawing.add("q").color(appearance.borderColor, "RG").add({width}, "w");
    if (style == BORDER_UNDERLINED) {
        drawing.add({box.left, box.bottom + width / 2}, "m").add({box.right, box.bottom + width / 2}, "l");
        drawing.add("S").add("Q");
        return {box.left, box.bottom + width, box.right, box.top};
    }
    if (style == BORDER_DASHED) {
        std::vector<float> dashes = appearance.border.pattern.dashes;
        // Lengths that are negative or all 0 are an error for viewers.
        if (std::none_of(dashes.begin(), dashes.end(), [](float dash) { return dash > 0; }) ||
            std::any_of(dashes.begin(), dashes.end(), [](float dash) { return dash < 0; })) {
            dashes = {3};
        }
        std::string pattern = "[";
        for (const float dash : dashes) {
            pattern += numberText(dash) + ' ';
        }
        drawing.add(pattern + "] 0 d");
    }
    drawing.rectangle(box.inset(width / 2)).add("S");
    const Box inner = box.inset(width);
    const bool isRaised = style == BORDER_BEVELED;
    if (isRaised || style == BORDER_INSET) {
        drawEdges(drawing, inner, width, true, isRaised ? 1 : 0.5F);
        drawEdges(drawing, inner, width, false, isRaised ? 0.6F : 0.8F);
    }
    drawing.add("Q");
    return isRaised || style == BORDER_INSET ? inner.inset(width) : inner;
}

// --- contents

// A pen nib with its tip in the lower left, between -0.5 and 0.5 before it is placed. The slit and the hole
// at its end stay open.
void drawPen(Drawing& drawing, const Box& box) {
    const float size = 0.9F * std::min(box.width(), box.height());
    constexpr float turn = 0.7071F;
    drawing.add("q")
        .add({size * turn, -size * turn, size * turn, size * turn, (box.left + box.right) / 2,
              (box.bottom + box.top) / 2},
             "cm")
        .add({0.9F}, "g")
        .add({0, -0.6F}, "m")
        .add({0.05F, -0.4F, 0.2F, -0.2F, 0.2F, 0}, "c")
        .add({0.2F, 0.12F, 0.14F, 0.2F, 0.12F, 0.3F}, "c")
        .add({-0.12F, 0.3F}, "l")
        .add({-0.14F, 0.2F, -0.2F, 0.12F, -0.2F, 0}, "c")
        .add({-0.2F, -0.2F, -0.05F, -0.4F, 0, -0.6F}, "c")
        .add("h")
        .add({0.012F, -0.5F}, "m")
        .add({0.012F, -0.045F}, "l")
        .add({0.07F, -0.03F, 0.07F, 0.06F, 0, 0.06F}, "c")
        .add({-0.07F, 0.06F, -0.07F, -0.03F, -0.012F, -0.045F}, "c")
        .add({-0.012F, -0.5F}, "l")
        .add("h")
        .rectangle({-0.12F, 0.33F, 0.12F, 0.6F})
        .add("f*")
        .add("Q");
}

void drawText(Drawing& drawing, const WidgetAppearance& appearance, const Box& box, const TextBlock& text) {
    // Centred when it fits, else cut at the end.
    const float top = box.top - std::max(0.0F, box.height() - text.height()) / 2;
    drawing.add("q").rectangle(box).add("W n").add("BT").color(appearance.textColor, "rg");
    drawing.add("/Helv " + numberText(text.size) + " Tf").add({text.size * TextBlock::lineDistance}, "TL");
    drawing.add({box.left, top - text.size * TextBlock::ascent}, "Td");
    for (std::size_t index = 0; index < text.lines.size(); ++index) {
        if (index > 0) {
            drawing.add("T*");
        }
        drawing.show(text.lines[index]);
    }
    drawing.add("ET").add("Q");
}

FontSizes sizes(float asked, float largest, bool keepsWords) {
    if (asked > 0) {
        const float size = std::clamp(asked, 1.0F, 1000.0F);
        return {size, size, keepsWords};
    }
    return {4, largest, keepsWords};
}

void drawContents(Drawing& drawing, const WidgetAppearance& appearance, const Box& inner) {
    if (appearance.hasPen) {
        drawPen(drawing, inner);
    }
    const Box box = inner.inset(std::min(4.0F, 0.06F * std::min(inner.width(), inner.height())));
    const bool hasBoth = !appearance.name.empty() && !appearance.lines.empty();
    const float gap = hasBoth ? std::min(6.0F, box.width() / 20) : 0;
    const float middle = (box.left + box.right) / 2;
    if (!appearance.name.empty()) {
        const Box place{box.left, box.bottom, hasBoth ? middle - gap / 2 : box.right, box.top};
        drawText(
            drawing, appearance, place,
            fitText({appearance.name}, place.width(), place.height(), sizes(appearance.fontSize, 36, true)));
    }
    if (!appearance.lines.empty()) {
        const Box place{hasBoth ? middle + gap / 2 : box.left, box.bottom, box.right, box.top};
        drawText(
            drawing, appearance, place,
            fitText(appearance.lines, place.width(), place.height(), sizes(appearance.fontSize, 12, false)));
    }
}

void putName(PDFDictionary& dictionary, const char* key, const char* name) {
    dictionary.setValue(key, name, true);
}

void putFont(PDFDictionary& resources, PDFDocument& document) {
    const auto font = makeObject<PDFDictionary>("/Font");
    putName(*font, "/Subtype", "/Type1");
    putName(*font, "/BaseFont", "/Helvetica");
    putName(*font, "/Encoding", "/WinAnsiEncoding");
    const auto fonts = makeObject<PDFDictionary>();
    fonts->put("/Helv", document.addObject(font.get()).get());
    resources.put("/Font", fonts.get());
}

}  // namespace

void drawAppearance(const WidgetAppearance& appearance, PDFStream& form, PDFDocument& document) {
    const float w = std::clamp(appearance.width, 0.0F, largestSide);
    const float h = std::clamp(appearance.height, 0.0F, largestSide);
    const int turn = (appearance.rotation % 360 + 360) % 360;
    const bool isOnSide = turn == 90 || turn == 270;
    const Box box{0, 0, isOnSide ? h : w, isOnSide ? w : h};

    Drawing drawing;
    if (w > 0 && h > 0) {
        if (appearance.background.type != COLOR_NONE) {
            drawing.add("q").color(appearance.background, "rg").rectangle(box).add("f").add("Q");
        }
        drawContents(drawing, appearance, drawBorder(drawing, appearance, box));
    }

    PDFDictionary& parameters = *form.getParam();
    putName(parameters, "/Type", "/XObject");
    putName(parameters, "/Subtype", "/Form");
    putNumbers(parameters, "/BBox", {0.0F, 0.0F, box.right, box.top});
    const std::array<float, 6> matrix = turn == 90    ? std::array<float, 6>{0, 1, -1, 0, w, 0}
                                        : turn == 180 ? std::array<float, 6>{-1, 0, 0, -1, w, h}
                                        : turn == 270 ? std::array<float, 6>{0, -1, 1, 0, 0, h}
                                                      : std::array<float, 6>{1, 0, 0, 1, 0, 0};
    putNumbers(parameters, "/Matrix", matrix);
    if (!parameters.getValueOf("/Resources")) {
        parameters.put("/Resources", new PDFDictionary);
    }
    auto& resources = *objectAs<PDFDictionary>(parameters.getValueOf("/Resources"));
    if (!(appearance.name.empty() && appearance.lines.empty()) && resources.size() == 0) {
        putFont(resources, document);
    }
    form.setContent(drawing.text().data(), static_cast<long>(drawing.text().size()));
}

}  // namespace PDF_Acroform
