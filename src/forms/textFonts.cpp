#include "forms/textFonts.h"

#include <unicode/normalizer2.h>

#include "pdfbase/document/document.h"
#include "pdfbase/object/failure.h"
#include "platform/language.h"

namespace PDF_Acroform {

using PDF_Base::Font;

namespace {

constexpr char32_t noBreakSpace = 0xA0;
constexpr int regular = 400, bold = 600;

// The letter behind one of the forms that it takes in a word, or behind another variant; else 0.
char32_t plainForm(char32_t character) {
    UErrorCode error = U_ZERO_ERROR;
    const icu::Normalizer2* const forms = icu::Normalizer2::getNFKCInstance(error);
    icu::UnicodeString plain;
    return U_SUCCESS(error) && forms->getDecomposition(static_cast<UChar32>(character), plain) &&
                   plain.countChar32() == 1
               ? static_cast<char32_t>(plain.char32At(0))
               : 0;
}

}  // namespace

TextFonts::TextFonts(const std::u16string& family, int weight) : weight_(weight < bold ? regular : weight) {
    if (!family.empty()) {
        open(family, weight_);
    }
    open(quillmark::isJapaneseUser() ? u"ＭＳ 明朝" : u"Times New Roman", weight_);
}

void TextFonts::open(const std::u16string& family, int weight) {
    const Font font(nullptr, family.c_str(), weight, false, false, true);
    if (font.good()) {
        faces_.push_back({family, weight, font});
    }
}

bool TextFonts::findIn(std::size_t face, char32_t character, Shown& found) const {
    const PDF_Base::BaseFont& font = *faces_[face].font.getFontDetail()->getBaseFont();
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
    if (const auto family = PDF_Base::familyWith(character)) {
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
        throw PDF_Base::Failure(PDF_Base::Failure::DRAWING, "There is no font");
    }
    lacksCharacters_ = true;
    return shown(U'?');
}

const TextFonts::Shown& TextFonts::shown(char32_t character) {
    const char32_t wanted = character == noBreakSpace ? U' ' : character;
    const auto known = shown_.find(wanted);
    return known != shown_.end() ? known->second : shown_.emplace(wanted, find(wanted)).first->second;
}

std::vector<TextFonts::Run> TextFonts::runs(const icu::UnicodeString& text, PDF_Base::PDFDocument& document) {
    std::vector<Run> runs;
    for (int i = 0; i < text.length(); i = text.moveIndex32(i, 1)) {
        const Shown& next = shown(static_cast<char32_t>(text.char32At(i)));
        const Face& face = faces_[next.face];
        Font* const font = document.createFont(face.family.c_str(), face.weight, false, false, true);
        if (!font) {
            throw PDF_Base::Failure(PDF_Base::Failure::DRAWING, "A font has gone");
        }
        if (runs.empty() || runs.back().font != font) {
            runs.push_back({font, {}});
        }
        runs.back().text.append(static_cast<UChar32>(next.character));
    }
    return runs;
}

}  // namespace PDF_Acroform
