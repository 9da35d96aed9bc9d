#include "contents/textFonts.h"

#include <unicode/normalizer2.h>

#include <algorithm>

#include "contents/drawnForm.h"
#include "contents/shownText.h"
#include "pdfbase/document/document.h"
#include "pdfbase/fonts/textPiece.h"
#include "pdfbase/object/failure.h"
#include "platform/language.h"

namespace PDF_Base {

namespace {

constexpr char32_t noBreakSpace = 0xA0;
// The regular weight is 401 and not 400. A document keeps one font for each family and weight, and other code
// may have made the font of weight 400 without embedding it. The weight 401 gives a separate font.
constexpr int regular = 401, bold = 600;

// Returns the plain letter for a special form of it, such as the form that an Arabic letter has within a
// word. Returns 0 when there is no plain letter.
char32_t plainForm(char32_t character) {
    UErrorCode error = U_ZERO_ERROR;
    const icu::Normalizer2* const forms = icu::Normalizer2::getNFKCInstance(error);
    icu::UnicodeString plain;
    return U_SUCCESS(error) && forms->getDecomposition(static_cast<UChar32>(character), plain) &&
                   plain.countChar32() == 1
               ? static_cast<char32_t>(plain.char32At(0))
               : 0;
}

// Whether a letter that the font doesn't arrange may have marks far above or below it. Some Vietnamese
// letters have two marks.
bool mayReachFar(UChar32 character) {
    constexpr UChar32 firstVietnamese = 0x1E00, lastVietnamese = 0x1EFF;
    return (character >= firstVietnamese && character <= lastVietnamese) || isFromTheRight(character);
}

}  // namespace

Font* embeddedFont(PDFDocument& document, const char16_t* family, int weight, bool italic) {
    Font* font = document.createFont(family, weight, italic, false, true);
    // The document keeps one font for each weight. The next weight finds the same face, and gives a separate
    // font.
    while (font && !font->isEmbed()) {
        font = document.createFont(family, ++weight, italic, false, true);
    }
    return font;
}

TextFonts::TextFonts(const std::u16string& family, int weight, bool italic, bool isForFields)
    : weight_(weight < bold ? regular : weight), italic_(italic), isForFields_(isForFields) {
    if (!family.empty()) {
        open(family, weight_);
    }
    open(quillmark::isJapaneseUser() ? u"ＭＳ 明朝" : u"Times New Roman", weight_);
}

void TextFonts::open(const std::u16string& family, int weight) {
    const Font font(nullptr, family.c_str(), weight, italic_, false, true);
    if (font.good()) {
        faces_.push_back({family, weight, font});
    }
}

bool TextFonts::findIn(std::size_t face, char32_t character, Shown& found) const {
    const BaseFont& font = *faces_[face].font.getFontDetail()->getBaseFont();
    if (!font.hasCharacter(character)) {
        return false;
    }
    const icu::UnicodeString text(static_cast<UChar32>(character));
    found = {face, character, static_cast<int>(font.getWidth(text))};
    return true;
}

TextFonts::Shown TextFonts::find(char32_t character) {
    Shown found{};
    for (std::size_t face = 0; face < faces_.size(); ++face) {
        if (face + 1 != helvetica_ && findIn(face, character, found)) {
            return found;
        }
    }
    if (const auto family = familyWith(character)) {
        for (const int weight : {weight_, regular}) {  // the bold face may have fewer letters
            open(*family, weight);
            if (!faces_.empty() && findIn(faces_.size() - 1, character, found)) {
                return found;
            }
        }
    }
    if (helvetica_ == 0) {
        open(u"Helvetica", weight_);
        helvetica_ = faces_.size();
    }
    if (findIn(helvetica_ - 1, character, found)) {
        return found;
    }
    if (const char32_t plain = plainForm(character)) {
        return shown(plain);
    }
    if (character == U'?') {
        throw Failure(Failure::DRAWING, "There is no font");
    }
    found = shown(U'?');
    found.isMissing = true;
    return found;
}

const TextFonts::Shown& TextFonts::shown(char32_t character) {
    const char32_t wanted = character == noBreakSpace ? U' ' : character;
    const auto known = shown_.find(wanted);
    return known != shown_.end() ? known->second : shown_.emplace(wanted, find(wanted)).first->second;
}

icu::UnicodeString TextFonts::missingFrom(const icu::UnicodeString& text) {
    icu::UnicodeString missing;
    for (int i = 0; i < text.length(); i = text.moveIndex32(i, 1)) {
        const UChar32 character = text.char32At(i);
        if (isJoiner(character) || !shown(static_cast<char32_t>(character)).isMissing) {
            continue;
        }
        const char32_t plain = plainForm(static_cast<char32_t>(character));
        const UChar32 named = plain != 0 ? static_cast<UChar32>(plain) : character;
        if (missing.indexOf(named) < 0) {
            missing.append(named);
        }
    }
    return missing;
}

// Some viewers take the text out of a field's look, and turn each piece of Hebrew or Arabic around by itself.
// Words would change places if a blank, a number or a name between them had another font.
std::optional<std::size_t> TextFonts::faceFromTheRight(const icu::UnicodeString& text) {
    for (int i = 0; isForFields_ && i < text.length(); i = text.moveIndex32(i, 1)) {
        if (isFromTheRight(text.char32At(i))) {
            return shown(static_cast<char32_t>(text.char32At(i))).face;
        }
    }
    return std::nullopt;
}

// Returns a face for all letters of a piece that the font arranges, since it can't do that with the letters
// of another font; nothing when no face has all of them. `common` is tried first.
std::optional<std::size_t> TextFonts::faceForAll(const icu::UnicodeString& piece,
                                                 std::optional<std::size_t> common) {
    const auto hasAll = [&](std::size_t face) {
        Shown found{};
        for (int i = 0; i < piece.length(); i = piece.moveIndex32(i, 1)) {
            const UChar32 character = piece.char32At(i);
            if (!isJoiner(character) && !findIn(face, static_cast<char32_t>(character), found)) {
                return false;
            }
        }
        return true;
    };
    if (common && hasAll(*common)) {
        return common;
    }
    for (int i = 0; i < piece.length(); i = piece.moveIndex32(i, 1)) {
        const UChar32 character = piece.char32At(i);
        if (isJoiner(character)) {
            continue;
        }
        if (const std::size_t face = shown(static_cast<char32_t>(character)).face; hasAll(face)) {
            return face;
        }
    }
    return std::nullopt;
}

std::vector<int> TextFonts::widthsOf(const icu::UnicodeString& text) {
    std::vector<int> widths;
    const std::optional<std::size_t> common = faceFromTheRight(text);
    for (int begin = 0; begin < text.length();) {
        const TextPiece piece = pieceAt(text, begin);
        const icu::UnicodeString part(text, begin, piece.end - begin);
        begin = piece.end;
        if (const auto face = piece.isArranged ? faceForAll(part, common) : std::nullopt) {
            const std::vector<int> letters =
                letterWidths(*faces_[*face].font.getFontDetail()->getBaseFont(), part);
            widths.insert(widths.end(), letters.begin(), letters.end());
            continue;
        }
        for (int i = 0; i < part.length(); i = part.moveIndex32(i, 1)) {
            const Shown& usual = shown(static_cast<char32_t>(part.char32At(i)));
            Shown other = usual;
            if (common) {
                findIn(*common, usual.character, other);
            }
            widths.push_back(std::max(usual.width, other.width));
            widths.resize(widths.size() + static_cast<std::size_t>(part.moveIndex32(i, 1) - i - 1));
        }
    }
    return widths;
}

std::vector<TextFonts::Run> TextFonts::runs(const icu::UnicodeString& text) {
    std::vector<Run> runs;
    const auto runIn = [&runs](std::size_t face) -> icu::UnicodeString& {
        if (runs.empty() || runs.back().face != face) {
            runs.push_back({face, {}});
        }
        return runs.back().text;
    };
    const std::optional<std::size_t> common = faceFromTheRight(text);
    for (int begin = 0; begin < text.length();) {
        const TextPiece piece = pieceAt(text, begin);
        const icu::UnicodeString part(text, begin, piece.end - begin);
        begin = piece.end;
        if (const auto face = piece.isArranged ? faceForAll(part, common) : std::nullopt) {
            runIn(*face).append(part);
            continue;
        }
        for (int i = 0; i < part.length(); i = part.moveIndex32(i, 1)) {
            Shown next = shown(static_cast<char32_t>(part.char32At(i)));
            if (common) {
                findIn(*common, next.character, next);
            }
            runIn(next.face).append(static_cast<UChar32>(next.character));
        }
    }
    return runs;
}

Reach TextFonts::reachOf(const icu::UnicodeString& text) {
    Reach reach;
    for (const Run& run : isForFields_ ? std::vector<Run>() : runs(text)) {
        const BaseFont& font = *faces_[run.face].font.getFontDetail()->getBaseFont();
        for (int begin = 0; begin < run.text.length();) {
            const TextPiece piece = pieceAt(run.text, begin);
            while (begin < piece.end) {
                const int end = piece.isArranged ? piece.end : run.text.moveIndex32(begin, 1);
                if (piece.isArranged || mayReachFar(run.text.char32At(begin))) {
                    const Reach part = PDF_Base::reachOf(font, {run.text, begin, end - begin});
                    reach = {std::max(reach.above, part.above), std::max(reach.below, part.below)};
                }
                begin = end;
            }
        }
    }
    return reach;
}

float TextFonts::widthOf(const icu::UnicodeString& text, float size, float charSpace, float wordSpace) {
    DrawnForm ruler(nullptr);
    ruler.setCharacterSpacing(charSpace);
    ruler.setWordSpacing(wordSpace);
    float width = 0;
    const std::vector<Run> parts = runs(text);
    for (const Run& run : parts) {
        Font& font = faces_[run.face].font;
        font.setSize(size);
        ruler.setFont(&font);
        // The spacing behind the last character of a run counts only when another run follows.
        width += &run == &parts.back()
                     ? ruler.getEffectiveStringWidth(run.text)
                     : ruler.getEffectiveStringWidth(run.text + u' ') - ruler.getEffectiveStringWidth(u" ");
    }
    return width;
}

void TextFonts::show(const icu::UnicodeString& text, float size, PDFContentByte& canvas) {
    for (const Run& run : runs(text)) {
        const Face& face = faces_[run.face];
        Font* const font = embeddedFont(*canvas.getDocument(), face.family.c_str(), face.weight, italic_);
        if (!font) {
            throw Failure(Failure::DRAWING, "A font has gone");
        }
        font->setSize(size);
        canvas.setFont(font);
        canvas.showText(run.text);
    }
}

}  // namespace PDF_Base
