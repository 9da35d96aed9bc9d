#include "forms/valueDrawing.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <vector>

#include "contents/contentWriter.h"
#include "contents/shownText.h"
#include "pdfbase/fonts/textPiece.h"

namespace PDF_Acroform {

using namespace PDF_Base;
using icu::UnicodeString;

namespace {

constexpr float smallestText = 1, usualText = 12;
constexpr float halfOfCapitals = 0.35F;  // half the height of capital letters at a font size of 1

// Returns the requested font size, or a smaller size if the text doesn't fit: an amount without its last
// digits would be another amount. When `asked` is 0, the text becomes as large as fits.
float sizeOfLine(const UnicodeString& text, TextFonts& fonts, const Box& box, float asked) {
    const float highest = box.height() / (asked > 0 ? 0.92F : 1.5F);
    const float largest = asked > 0 ? std::min(asked, highest) : highest;
    const float width = fonts.widthOf(text, 1, 0, 0);
    return width > 0 ? std::min(largest, box.width() / width) : largest;
}

void drawLine(PDFContentByte& canvas, const Box& box, const UnicodeString& text, TextFonts& fonts,
              const TextStyle& style, Alignment alignment) {
    const TextBlock line = inOneLine(text, fonts, sizeOfLine(text, fonts, box, style.size));
    const float top = (box.top + box.bottom) / 2 + line.size * (line.ascent() - halfOfCapitals);
    drawText(canvas, style.color, fonts, box, line, top, alignment);
}

// Divides a line, whose characters are in the order of the page, into letters with their marks.
std::vector<UnicodeString> lettersOf(const UnicodeString& line) {
    std::vector<UnicodeString> letters;
    UnicodeString marks;  // those since the last letter
    for (std::int32_t at = 0; at < line.length(); at = line.moveIndex32(at, 1)) {
        const UChar32 character = line.char32At(at);
        if ((U_GET_GC_MASK(character) & U_GC_M_MASK) != 0 || isJoiner(character)) {
            marks.append(character);
            continue;
        }
        // Where people write from the right, the marks of a letter stand in front of it.
        const bool areOfThis = letters.empty() || isFromTheRight(character);
        if (!areOfThis) {
            letters.back().append(marks);
        }
        letters.push_back((areOfThis ? marks : UnicodeString()).append(character));
        marks.remove();
    }
    if (!marks.isEmpty()) {
        letters.resize(std::max<std::size_t>(letters.size(), 1));
        letters.back().append(marks);
    }
    return letters;
}

void drawComb(PDFContentByte& canvas, const Box& box, const ShownValue& value, TextFonts& fonts) {
    const std::vector<UnicodeString> characters =
        lettersOf(inOneLine(value.texts.front(), fonts, 1).lines.front());
    const std::size_t cells = std::max(value.cells, characters.size());
    const std::size_t free = cells - characters.size();
    const Box cell{0, box.bottom, box.width() / static_cast<float>(cells), box.top};
    float size = value.style.size;
    for (const UnicodeString& character : characters) {
        size = sizeOfLine(character, fonts, cell, size);
    }
    const float middle = (box.bottom + box.top) / 2;
    float left = box.left + cell.right * static_cast<float>(value.alignment == 1   ? free / 2
                                                            : value.alignment == 2 ? free
                                                                                   : 0);
    canvas.beginText();
    canvas.setRGBColorFillF(value.style.color.c1, value.style.color.c2, value.style.color.c3);
    for (const UnicodeString& character : characters) {
        canvas.setTextMatrix(left + (cell.right - fonts.widthOf(character, size, 0, 0)) / 2,
                             middle - size * halfOfCapitals);
        fonts.show(character, size, canvas);
        left += cell.right;
    }
    canvas.endText();
}

// Draws the list from the row to which somebody has scrolled. If there are chosen rows, but none of them can
// be seen there, the list begins with the first chosen row instead.
void drawList(PDFContentByte& canvas, const Box& box, const ShownValue& value, TextFonts& fonts,
              Alignment alignment) {
    TextStyle style = value.style;
    if (style.size <= 0) {
        style.size = usualText;
    }
    // The rows move closer together when all of them fit in this way.
    const float height = std::clamp(box.height() / static_cast<float>(value.texts.size()), style.size,
                                    style.size * TextBlock::lineDistance);
    const auto seen = static_cast<std::size_t>(std::max(box.height() / height + 0.01F, 1.0F));
    const auto firstChosen =
        static_cast<std::size_t>(std::ranges::find(value.isChosen, true) - value.isChosen.begin());
    const auto isSeen = [&](std::size_t row) { return row >= value.firstRow && row - value.firstRow < seen; };
    bool isAnySeen = false;
    for (std::size_t row = firstChosen; row < value.texts.size(); ++row) {
        isAnySeen = isAnySeen || (value.isChosen[row] && isSeen(row));
    }
    // Below the last row nothing stays empty.
    const std::size_t lastStart = value.texts.size() - std::min(seen, value.texts.size());
    std::size_t row =
        isAnySeen || firstChosen == value.texts.size() ? value.firstRow : std::min(firstChosen, lastStart);
    canvas.saveState();
    canvas.rectangle(box.left, box.bottom, box.width(), box.height());
    canvas.clip();
    canvas.newPath();
    for (float top = box.top; top > box.bottom && row < value.texts.size(); top -= height, ++row) {
        const Box place{box.left, top - height, box.right, top};
        if (value.isChosen[row]) {
            canvas.saveState();
            canvas.setRGBColorFillF(0.6F, 0.75F, 0.85F);
            canvas.rectangle(place.left, place.bottom, place.width(), place.height());
            canvas.fill();
            canvas.restoreState();
        }
        drawLine(canvas, place, value.texts[row], fonts, style, alignment);
    }
    canvas.restoreState();
}

// Draws the mark with lines, since not every machine has a font with such marks.
void drawMark(PDFContentByte& canvas, const Box& box, const ShownValue& value) {
    const float half = std::min(box.width(), box.height()) / 2;
    const float x = (box.left + box.right) / 2, y = (box.bottom + box.top) / 2;
    const PL_ColorTD& color = value.style.color;
    const auto draw = [&](std::initializer_list<std::array<float, 2>> corners) {
        for (const auto& corner : corners) {
            const float toX = x + half * corner[0], toY = y + half * corner[1];
            &corner == corners.begin() ? canvas.moveTo(toX, toY) : canvas.lineTo(toX, toY);
        }
    };
    canvas.saveState();
    canvas.setRGBColorFillF(color.c1, color.c2, color.c3);
    canvas.setRGBColorStrokeF(color.c1, color.c2, color.c3);
    canvas.setLineWidth(half / 4);
    switch (value.mark) {
        case u'l':
            canvas.circle(x, y, half * 0.6F);
            canvas.fill();
            break;
        case u'n':
            draw({{-0.6F, -0.6F}, {-0.6F, 0.6F}, {0.6F, 0.6F}, {0.6F, -0.6F}});
            canvas.fill();
            break;
        case u'u':
            draw({{-0.8F, 0}, {0, 0.8F}, {0.8F, 0}, {0, -0.8F}});
            canvas.fill();
            break;
        case u'H':
            draw({{0, 0.8F}, {0.47F, -0.65F}, {-0.76F, 0.25F}, {0.76F, 0.25F}, {-0.47F, -0.65F}});
            canvas.fill();
            break;
        case u'8':
            draw({{-0.7F, -0.7F}, {0.7F, 0.7F}});
            draw({{-0.7F, 0.7F}, {0.7F, -0.7F}});
            canvas.stroke();
            break;
        default:
            draw({{-0.7F, 0}, {-0.2F, -0.6F}, {0.7F, 0.7F}});
            canvas.stroke();
    }
    canvas.restoreState();
}

}  // namespace

void drawValue(PDFContentByte& canvas, const Box& inner, const ShownValue& value, TextFonts& fonts) {
    const float margin = std::min(2.0F, std::min(inner.width(), inner.height()) / 10);
    const Box box = inner.inset(margin);
    const Alignment alignment = value.alignment == 1   ? Alignment::CENTRED
                                : value.alignment == 2 ? Alignment::RIGHT
                                                       : Alignment::LEFT;
    if (value.kind == ShownValue::MARK) {
        if (value.isChosen[0]) {
            drawMark(canvas, box, value);
        }
        return;
    }
    canvas.beginTextState();
    if (value.kind == ShownValue::LIST) {
        drawList(canvas, box, value, fonts, alignment);
    } else if (value.kind == ShownValue::PARAGRAPHS) {
        const float size = value.style.size > 0 ? value.style.size : usualText;
        const TextBlock text = fitText(value.texts, fonts, box.width(), box.height(),
                                       {std::min(smallestText, size), size, false});
        const float free = std::max(0.0F, box.height() - text.height());
        drawText(canvas, value.style.color, fonts, box, text, box.top - std::min(free, text.size / 8),
                 alignment);
    } else if (value.texts.front().isEmpty()) {
        // Nobody has filled in the field.
    } else if (value.kind == ShownValue::COMB) {
        drawComb(canvas, inner, value, fonts);
    } else {
        drawLine(canvas, {box.left, inner.bottom, box.right, inner.top}, value.texts.front(), fonts,
                 value.style, alignment);
    }
    canvas.endTextState();
}

}  // namespace PDF_Acroform
