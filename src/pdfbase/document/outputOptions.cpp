// The font cache, and whether the document has a certifying signature.

#include <tuple>

#include "pdfbase/document/documentState.h"
#include "pdfbase/fonts/font.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

bool FontKey::operator<(const FontKey& other) const {
    const int families = family.compare(other.family);
    return families != 0
               ? families < 0
               : std::tie(weight, italic, vertical) < std::tie(other.weight, other.italic, other.vertical);
}

Font* PDFDocImpl::copyOfFont(const FontKey& key) {
    const auto found = output.fonts.find(key);
    return found == output.fonts.end() ? nullptr : &found->second.emplace_back(found->second.front());
}

Font* PDFDocImpl::keepFont(Font font) {
    FontKey key{font.getFontFamily(), font.getWeight(), font.isItalic(), font.isVertical(), font.isEmbed()};
    return &output.fonts[std::move(key)].emplace_back(std::move(font));
}

void PDFDocImpl::prepareFonts() {
    for (auto& [key, fonts] : output.fonts) {
        fonts.front().prepareFont();
    }
}

bool PDFDocImpl::hasMDPSig() {
    PDFDictionary* const catalog = getCatalog();
    PDFDictionary* const permissions = entry<PDFDictionary>(catalog, "/Perms", owner);
    return permissions && entry<PDFDictionary>(permissions, "/DocMDP", owner);
}

}  // namespace PDF_Base
