// Callers give coordinates on the page as a viewer shows it: turned, and without the parts that are cut off.
// A matrix in front of each drawing converts them to the page's own coordinates.

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <exception>

#include "contents/drawnForm.h"
#include "contents/pageContents.h"
#include "contents/shownText.h"
#include "contents/textFonts.h"
#include "editing/pages/pageEdit.h"
#include "editing/pages/quarterTurns.h"
#include "pdfbase/document/document.h"
#include "pdfbase/fonts/font.h"
#include "pdfbase/page/page.h"
#include "pdfbase/page/pageGeometry.h"

namespace PDFPageEdit {

using PDF_Base::Color;
using PDF_Base::Font;
using PDF_Base::PageGeometry;
using PDF_Base::PDFContentByte;
using PDF_Base::PDFContents;
using PDF_Base::Rectangle;
using PDF_Base::TextFonts;

namespace {

constexpr int regular = 400;

const char16_t* familyOf(const CFontInfo& font) {
    return font.name.empty() ? u"Helvetica" : font.name.c_str();
}

struct Line {
    icu::UnicodeString text;
    bool isInFont = true;  // the font has all characters of the text
};

Line lineOf(const char16_t* text, const Font& font) {
    const PDF_Base::BaseFont& face = *font.getFontDetail()->getBaseFont();
    Line line{PDF_Base::inOrderOfPage(PDF_Base::shownText(text ? text : u""), UBIDI_DEFAULT_LTR)};
    for (int i = 0; i < line.text.length(); i = line.text.moveIndex32(i, 1)) {
        const UChar32 character = line.text.char32At(i);
        line.isInFont &= character == u' ' || face.hasCharacter(static_cast<char32_t>(character));
    }
    return line;
}

Rectangle sorted(const Rectangle& box) {
    const auto [left, right] = std::minmax(box.llx, box.urx);
    const auto [bottom, top] = std::minmax(box.lly, box.ury);
    return {left, bottom, right, top, 0};
}

// Writes only spacing that isn't 0, because every drawing begins with 0.
void setSpacing(PDFContentByte& writer, const CFontInfo& font) {
    if (font.charSpace != 0) {
        writer.setCharacterSpacing(font.charSpace);
    }
    if (font.wordSpace != 0) {
        writer.setWordSpacing(font.wordSpace);
    }
}

// Places a line in the box. The rotation decides in which corner the line begins, and which edge the tops of
// its letters touch.
void placeLine(PDFContentByte& writer, const Rectangle& box, int degrees, float ascent) {
    switch (degrees) {
        case 90:
            writer.setTextMatrix(0, -1, 1, 0, box.urx - ascent, box.ury);
            break;
        case 180:
            writer.setTextMatrix(-1, 0, 0, -1, box.urx, box.lly + ascent);
            break;
        case 270:
            writer.setTextMatrix(0, 1, -1, 0, box.llx + ascent, box.lly);
            break;
        default:
            writer.setTextMatrix(box.llx, box.ury - ascent);
    }
}

// Writes the spacing and the position of a line into a drawing that nobody sees. Returns false when one of
// these numbers isn't finite.
bool canPlaceLine(const Rectangle& box, const CFontInfo& font, int degrees) {
    PDF_Base::DrawnForm trial(nullptr);
    try {
        setSpacing(trial, font);
        placeLine(trial, box, degrees, font.size);
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

}  // namespace

template <typename Draw>
bool CPDFPageEdit::drawOn(int page, Draw draw) {
    PDF_Base::PDFPage* const found = document_.getPage(page);
    if (!found) {
        return false;
    }
    try {
        PDFContents contents(&document_, page, Rectangle(0, 0, 0, 0, 0));
        const PageGeometry geometry(found);
        std::array<float, 6> m{};
        std::copy(geometry.toPageMatrix().begin(), geometry.toPageMatrix().end(), m.begin());
        contents.concatCTM(m[0], m[1], m[2], m[3], m[4], m[5]);
        draw(contents);
        if (!fenced_.contains(found)) {
            found->savePageContentState();
            fenced_.insert(found);
        }
        contents.outputContents();
        return true;
    } catch (const std::exception&) {  // for example, a number isn't finite
        return false;
    }
}

bool CPDFPageEdit::WriteString(int page, Rectangle rectangle, const CFontInfo& info, int rotation,
                               const char16_t* text) {
    missingCharacters_.clear();
    const std::optional<int> degrees = degreesOf(rotation);
    // Each save writes the fonts of the document, also unused ones. So the font is made after these checks.
    if (!degrees || !document_.getPage(page) || !canPlaceLine(sorted(rectangle), info, *degrees)) {
        return false;
    }
    Font*& font = fonts_[{info.name, info.embed}];
    if (!font) {
        font = info.embed ? PDF_Base::embeddedFont(document_, familyOf(info), regular, false)
                          : document_.createFont(familyOf(info), regular, false, false, false);
    }
    if (!font || !font->good()) {
        return false;
    }
    font->setSize(info.size);
    const Line line = lineOf(text, *font);
    return drawOn(page, [&](PDFContents& contents) {
        contents.beginText();
        contents.setColorFill(info.color);
        contents.setFont(font);
        setSpacing(contents, info);
        const float ascent = font->getFontDetail()->getBaseFont()->ascentPoint(info.size);
        placeLine(contents, sorted(rectangle), *degrees, ascent);
        if (line.isInFont) {
            contents.showText(line.text);
        } else {
            std::unique_ptr<TextFonts>& fonts = textFonts_[info.name];
            if (!fonts) {
                fonts = std::make_unique<TextFonts>(familyOf(info), regular);
            }
            fonts->show(line.text, info.size, contents);
            const icu::UnicodeString missing = fonts->missingFrom(line.text);
            missingCharacters_.assign(missing.getBuffer(), static_cast<std::size_t>(missing.length()));
        }
        contents.endText();
    });
}

float CPDFPageEdit::getStringWidth(const char16_t* text, const CFontInfo& info) {
    Font font(nullptr, familyOf(info), regular, false, false, info.embed);
    if (!font.good()) {
        return 0;
    }
    font.setSize(info.size);
    const Line line = lineOf(text, font);
    try {
        if (!line.isInFont) {
            return TextFonts(familyOf(info), regular)
                .widthOf(line.text, info.size, info.charSpace, info.wordSpace);
        }
        PDF_Base::DrawnForm ruler(nullptr);
        ruler.setFont(&font);
        setSpacing(ruler, info);
        return ruler.getEffectiveStringWidth(line.text);
    } catch (const std::exception&) {
        return 0;
    }
}

bool CPDFPageEdit::FillRect(int page, Rectangle rectangle, Color fill, Color edge) {
    return drawOn(page, [&](PDFContents& contents) {
        const Rectangle box = sorted(rectangle);
        const float width = box.urx - box.llx, height = box.ury - box.lly;
        contents.setColorFill(fill);
        contents.rectangle(box.llx, box.lly, width, height);
        contents.fill();
        const float line = std::min({1.0F, width / 2, height / 2});
        if (!fill.equals(edge) && line > 0) {
            contents.setColorStroke(edge);
            contents.setLineWidth(line);
            contents.rectangle(box.llx + line / 2, box.lly + line / 2, width - line, height - line);
            contents.stroke();
        }
    });
}

}  // namespace PDFPageEdit
