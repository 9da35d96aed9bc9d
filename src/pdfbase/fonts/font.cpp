#include "pdfbase/fonts/font.h"

#include "fonts/fontInfo.h"

namespace PDF_Base {

Font::Font(PDFDocument* document, const char16_t* family, int weight, bool italic, bool vertical, bool embed)
    : family_(family), weight_(weight), italic_(italic), vertical_(vertical), embed_(embed) {
    if (const auto font = BaseFont::createFont(document, family, weight, italic, vertical, embed)) {
        details_ = std::make_shared<FontDetails>(font.get());
    }
}

std::vector<std::pair<FontDetails*, icu::UnicodeString>> Font::parseText(
    const icu::UnicodeString& text) const {
    if (!details_) {
        return {};
    }
    return {{details_.get(), text}};
}

void Font::prepareFont() {
    if (details_) {
        details_->prepareFont();
    }
}

std::optional<std::u16string> familyWith(char32_t character) {
    std::u16string family = qmf::familyWith(character);
    return family.empty() ? std::nullopt : std::optional(std::move(family));
}

}  // namespace PDF_Base
