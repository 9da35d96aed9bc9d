// PDFContentByte follows the position of the text as a viewer does. It needs this position for artificially
// slanted text: such text gets a matrix of its own, and the line has to continue behind it.

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>

#include "contents/contentWriter.h"
#include "contents/shownText.h"
#include "contents/textEffects.h"
#include "contents/textFonts.h"
#include "pdfbase/fonts/font.h"
#include "pdfbase/fonts/textPiece.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/page/pageResources.h"
#include "pdfbase/syntax/stringText.h"
#include "platform/hexText.h"

namespace PDF_Base {

namespace {

void requireFont(const void* font) {
    if (!font) {
        throw Failure(Failure::DRAWING, "Font and size must be set before writing any text");
    }
}

// The text as the font shows it, with blanks in place of all characters that the font lacks.
icu::UnicodeString withBlanks(const BaseFont& font, const icu::UnicodeString& text) {
    icu::UnicodeString shown = text;
    for (int index = 0; index < shown.length(); ++index) {
        if (!font.charExists(shown[index])) {
            shown.setCharAt(index, u' ');
        }
    }
    return shown;
}

bool hasAll(const BaseFont& font, const icu::UnicodeString& text) {
    for (int i = 0; i < text.length(); i = text.moveIndex32(i, 1)) {
        const UChar32 character = text.char32At(i);
        if (character != u' ' && !font.hasCharacter(static_cast<char32_t>(character))) {
            return false;
        }
    }
    return true;
}

// The number of places behind which character spacing is added. Where the font arranges letters, none is
// added between a letter and its marks.
int letterCount(const BaseFont& font, const icu::UnicodeString& text) {
    int count = 0;
    for (int begin = 0; begin < text.length();) {
        const TextPiece piece = pieceAt(text, begin);
        if (piece.isArranged) {
            const std::vector<int> widths = letterWidths(font, readable(text, begin, piece));
            count += static_cast<int>(widths.size()) - static_cast<int>(std::ranges::count(widths, 0));
        } else {
            count += piece.end - begin;
        }
        begin = piece.end;
    }
    return count;
}

// `bytes` holds a byte-order mark, and then codes of two bytes. Returns only the codes, as hexadecimal text.
// A line of this text stands for up to 80 bytes, the first line for up to 78.
std::string hexadecimal(std::string_view bytes) {
    constexpr std::size_t markLength = 2;
    constexpr std::size_t bytesInLine = 80;
    std::string text = "<";
    for (std::size_t index = markLength; index < bytes.size(); ++index) {
        if (index % bytesInLine == 0) {
            text += '\n';
        }
        quillmark::appendHex(text, static_cast<unsigned char>(bytes[index]), quillmark::HexCase::upper);
    }
    return text + '>';
}

}  // namespace

void PDFContentByte::TextPosition::move(double x, double y) {
    auto& [a, b, c, d, e, f] = matrix;
    e += x * a + y * c;
    f += x * b + y * d;
}

void PDFContentByte::beginText() {
    state_.xTLM = 0;
    state_.yTLM = 0;
    position_ = TextPosition();
    writeLine("BT");
}

void PDFContentByte::endText() {
    writeLine("ET");
}

void PDFContentByte::beginTextState() {
    writeLine("/Tx BMC");
}

void PDFContentByte::endTextState() {
    writeLine("EMC");
}

void PDFContentByte::setCharacterSpacing(float spacing) {
    writeLine({spacing}, " Tc");
    state_.charSpace = spacing;
}

void PDFContentByte::setWordSpacing(float spacing) {
    writeLine({spacing}, " Tw");
    state_.wordSpace = spacing;
}

void PDFContentByte::setHorizontalScaling(float percent) {
    writeLine({percent}, " Tz");
    state_.scale = percent;
}

void PDFContentByte::setLeading(float leading) {
    writeLine({leading}, " TL");
    state_.leading = leading;
}

void PDFContentByte::setTextRenderingMode(int mode) {
    writeLine({static_cast<double>(mode)}, " Tr");
    paint_.textMode = mode;
}

void PDFContentByte::setTextRise(float rise) {
    writeLine({rise}, " Ts");
    paint_.textRise = rise;
}

void PDFContentByte::setTextMatrix(float a, float b, float c, float d, float x, float y) {
    writeLine({a, b, c, d, x, y}, " Tm");
    state_.xTLM = x;
    state_.yTLM = y;
    position_ = TextPosition();
    position_.matrix = {a, b, c, d, x, y};
}

void PDFContentByte::setTextMatrix(float x, float y) {
    setTextMatrix(1, 0, 0, 1, x, y);
}

void PDFContentByte::moveLine(float x, float y, std::string_view word) {
    const double moveX = x - position_.gapX;
    const double moveY = y - position_.gapY;
    if (word == "T*") {
        writeLine(word);
    } else {
        writeLine({moveX, moveY}, word);
    }
    position_.move(moveX, moveY);
    position_.shownX = position_.shownY = position_.gapX = position_.gapY = 0;
    state_.xTLM += x;
    state_.yTLM += y;
}

void PDFContentByte::moveText(float x, float y) {
    moveLine(x, y, " Td");
}

void PDFContentByte::moveTextWithLeading(float x, float y) {
    if (position_.gapY != 0) {
        // The text matrix isn't at the beginning of the line. From there, the operator TD would set a wrong
        // leading.
        setLeading(-y);
        moveLine(x, y, " Td");
        return;
    }
    moveLine(x, y, " TD");
    state_.leading = -y;
}

void PDFContentByte::newlineText() {
    const bool isAhead = position_.gapX != 0 || position_.gapY != 0;
    moveLine(0, -state_.leading, isAhead ? " Td" : "T*");
}

void PDFContentByte::setFont(Font* font) {
    state_.font = font;
    state_.fontDetails = font ? font->getFontDetail() : nullptr;
    if (font) {
        state_.size = font->getSize();
    }
}

void PDFContentByte::setFontAndSize(FontDetails* font, float size) {
    requireFont(font);
    PageResources& resources = needResources();
    const PDFSmartPtr<PDFIndirect> reference = font->getIndirectReference();
    if (!reference || reference->getDoc() != document_) {
        throw Failure(Failure::DRAWING, "The font belongs to another document");
    }
    const PDFName name = resources.addFont("/F", reference.get());
    writeLine({size}, " Tf", " " + name.text() + " ");
    state_.size = size;
    state_.fontDetails = font;
}

void PDFContentByte::showText2(const icu::UnicodeString& text) {
    requireFont(state_.fontDetails);
    const BaseFont& font = *state_.fontDetails->getBaseFont();
    const icu::UnicodeString shown = withBlanks(font, text);
    const PDFString string = state_.fontDetails->convertToBytes(shown);
    // The kind of font decides how the text is written. The bytes can't decide this, because text in a simple
    // font may begin like a byte-order mark.
    if (font.getFontType() == BaseFont::COMPOSITE_FONT) {
        string.getBigEndianUniStr();
        content_.append(std::string_view(hexadecimal(string.bytes())));
    } else {
        const std::string_view bytes = string.bytes();
        content_.append(
            std::string_view(string.isNoEdit() ? '(' + std::string(bytes) + ')' : literalString(bytes)));
    }
    advance(shown, string.bytes());
}

// Writes a piece of text whose letters the font arranges. Returns false when the font can't.
bool PDFContentByte::showArranged(const icu::UnicodeString& piece) {
    const ArrangedText arranged = arrange(*state_.fontDetails->getBaseFont(), piece);
    if (arranged.glyphs.empty() || state_.size == 0) {
        return false;
    }
    // All lengths are in thousandths of the font size.
    const double spacing = state_.charSpace * 1000 / state_.size;
    const double usualRise = paint_.textRise;
    double position = 0;  // where viewers would draw the next glyph
    int rise = 0;
    std::string line;
    const auto moveTo = [&](double place) {
        const auto back = std::lround(position - place);
        if (std::abs(back) > 1) {  // less comes from rounding, and nobody sees it
            line += std::to_string(back);
            position -= static_cast<double>(back);
        }
    };
    const auto finishLine = [&] {
        if (!line.empty()) {
            writeLine("[" + line + "] TJ");
            line.clear();
        }
    };
    const auto riseTo = [&](int height) {
        if (height != rise) {
            finishLine();
            setTextRise(static_cast<float>(usualRise + height * 0.001 * state_.size));
            rise = height;
        }
    };
    const auto draw = [&](const std::vector<ArrangedText::Glyph>& glyphs) {
        for (const auto& glyph : glyphs) {
            riseTo(glyph.y);
            moveTo(glyph.x + glyph.letter * spacing);
            line += '<';
            for (const int byte : {glyph.code >> 8, glyph.code & 0xFF}) {
                quillmark::appendHex(line, static_cast<unsigned char>(byte), quillmark::HexCase::upper);
            }
            line += '>';
            position += glyph.width + spacing;
        }
        finishLine();
    };
    // Viewers that know /ActualText take `text` for what the glyphs say.
    const auto drawAs = [&](const icu::UnicodeString& text, const auto& glyphs) {
        const PDFString string(text.getBuffer(), text.length(), std::endian::native == std::endian::big);
        string.getBigEndianUniStr();
        writeLine("/Span <</ActualText " + hexadecimalString(string.bytes()) + ">> BDC");
        draw(glyphs);
        writeLine("EMC");
    };

    if (!pieceAt(piece, 0).isFromTheRight) {
        drawAs(piece, arranged.glyphs);
    } else {
        // Viewers turn text from the right around, also /ActualText, which has the right order already. So
        // the codes alone tell the text. The signs come last, since viewers would see a new line in each
        // raised one.
        draw(arranged.glyphs);
        if (!arranged.signs.empty()) {
            drawAs(icu::UnicodeString(u' '), arranged.signs);
        }
    }
    const double end = arranged.width + arranged.letters * spacing;
    moveTo(end);
    finishLine();
    riseTo(0);
    position_.shownX += end * 0.001 * state_.size * state_.scale / 100;
    return true;
}

// Moves the position as a viewer does: spacing is added behind every code, also behind the last one.
void PDFContentByte::advance(const icu::UnicodeString& text, std::string_view codes) {
    const BaseFont& font = *state_.fontDetails->getBaseFont();
    const bool isComposite = font.getFontType() == BaseFont::COMPOSITE_FONT;
    const auto count = static_cast<double>(
        isComposite ? codes.size() / 2 - std::min<std::size_t>(codes.size() / 2, 1) : codes.size());
    if (isComposite && state_.font && state_.font->isVertical()) {
        position_.shownY += count * (state_.charSpace - state_.size);
        return;
    }
    const auto blanks = isComposite ? 0 : std::count(codes.begin(), codes.end(), ' ');
    position_.shownX += (font.getWidthPoint(text, state_.size) + count * state_.charSpace +
                         static_cast<double>(blanks) * state_.wordSpace) *
                        state_.scale / 100;
}

// When the font from setFont() lacks a character of the text, returns the fonts in which the text can be
// shown. A missing blank doesn't count. Returns null when no character is missing, when the font is vertical
// or can't be used, and when no font is set.
TextFonts* PDFContentByte::otherFontsFor(const icu::UnicodeString& text) const {
    const Font* const own = state_.font;
    if (!own || !own->good() || own->isVertical() ||
        hasAll(*own->getFontDetail()->getBaseFont(), printable(text))) {
        return nullptr;
    }
    const std::u16string family(own->getFontFamily().getBuffer(),
                                static_cast<std::size_t>(own->getFontFamily().length()));
    std::shared_ptr<TextFonts>& fonts = otherFonts_[{family, own->getWeight(), own->isItalic()}];
    if (!fonts) {
        fonts = std::make_shared<TextFonts>(family, own->getWeight(), own->isItalic());
    }
    return fonts.get();
}

void PDFContentByte::showText(const icu::UnicodeString& text) {
    requireFont(state_.font);
    requireFont(state_.font->getFontDetail());
    if (TextFonts* const others = otherFontsFor(text)) {
        Font* const own = state_.font;
        others->show(printable(text), own->getSize(), *this);
        setFont(own);
        return;
    }
    TextEffectList effects(*this);
    effects.apply(text);
    for (const auto& [font, part] : state_.font->parseText(text)) {
        setFontAndSize(font, state_.font->getSize());
        int begin = 0;
        do {  // once also for an empty text
            const TextPiece piece = pieceAt(part, begin);
            if (!piece.isArranged || !showArranged(readable(part, begin, piece))) {
                showText2(part.tempSubStringBetween(begin, piece.end));
                writeLine("Tj");
            }
            begin = piece.end;
        } while (begin < part.length());
    }
    effects.finish();
}

void PDFContentByte::showTextAligned(int alignment, const icu::UnicodeString& text, float x, float y,
                                     float rotation) {
    requireFont(state_.fontDetails);
    const float width = getEffectiveStringWidth(text);
    const float before = alignment == 1 ? width / 2 : alignment == 2 ? width : 0;
    if (rotation == 0) {
        setTextMatrix(x - before, y);
        showText(text);
        return;
    }
    const double angle = rotation * PI / 180;
    const auto cosine = static_cast<float>(std::cos(angle));
    const auto sine = static_cast<float>(std::sin(angle));
    setTextMatrix(cosine, sine, -sine, cosine, x - before * cosine, y - before * sine);
    showText(text);
    setTextMatrix(0, 0);
}

float PDFContentByte::getEffectiveStringWidth(const icu::UnicodeString& text) const {
    requireFont(state_.fontDetails);
    const bool isFromSetFont = state_.font && state_.font->getFontDetail() == state_.fontDetails;
    if (TextFonts* const others = isFromSetFont ? otherFontsFor(text) : nullptr) {
        return others->widthOf(printable(text), state_.size, state_.charSpace, state_.wordSpace) *
               state_.scale / 100;
    }
    const BaseFont& font = *state_.fontDetails->getBaseFont();
    const icu::UnicodeString shown = withBlanks(font, text);
    float width = font.getWidthPoint(shown, state_.size);
    if (state_.charSpace != 0 && shown.length() > 1) {
        width += static_cast<float>(letterCount(font, shown) - 1) * state_.charSpace;
    }
    if (font.getFontType() != BaseFont::COMPOSITE_FONT) {
        for (int index = 0; index + 1 < shown.length(); ++index) {
            width += shown[index] == u' ' ? state_.wordSpace : 0;
        }
    }
    return width * state_.scale / 100;
}

}  // namespace PDF_Base
