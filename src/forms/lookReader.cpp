#include "forms/lookReader.h"

#include <algorithm>

#include "fonts/standardWidths.h"
#include "forms/fewNumbers.h"
#include "forms/lookText.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/documentEncoding.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "platform/textEncoding.h"

namespace PDF_Acroform {

using namespace PDF_Base;

namespace {

// Whether every viewer shows the characters of a look's font. Some show no marks of ZapfDingbats when the
// font names an encoding, because such an encoding has only letters.
bool isShownEverywhere(PDFDictionary* font, PDFDocument& document) {
    return font &&
           (nameOf(font, "/BaseFont", &document) != "/ZapfDingbats" || !nameOf(font, "/Encoding", &document));
}

bool isLarge(PDFDictionary* font, PDFDocument& document) {
    return nameOf(font, "/Subtype", &document) == "/Type0";
}

// What explains the codes of a large font. Null for the fonts that viewers have themselves.
const PDFStream* mapOf(PDFDictionary* font, PDFDocument& document) {
    return isLarge(font, document) ? entry<PDFStream>(font, "/ToUnicode", &document) : nullptr;
}

// How wide a text of the size 1 is. A font that doesn't tell its widths is a standard font, or most viewers
// show it like Helvetica.
float widthOf(PDFDictionary* font, const std::string& codes, PDFDocument& document) {
    const std::vector<float> own = fewNumbers(font, "/Widths", &document);
    const std::int64_t first = integerOf(font, "/FirstChar", &document).value_or(0);
    const std::string name = nameOf(font, "/BaseFont", &document).value_or("");
    const auto* standard = std::ranges::find_if(
        qmf::standardFonts, [&](const auto& known) { return name.ends_with(known.name); });
    standard = standard == qmf::standardFonts.end() ? qmf::standardFonts.begin() : standard;
    float thousandths = 0;
    for (const char c : codes) {
        const auto code = static_cast<unsigned char>(c);
        if (code >= first && code - first < std::ssize(own)) {
            thousandths += own[static_cast<std::size_t>(code - first)];
        } else if (code >= ' ') {
            thousandths += static_cast<float>(standard->widths[code - std::size_t{' '}]);
        }
    }
    return thousandths / 1000;
}

}  // namespace

PDFFilter filtersOf(const PDFStream& stream) {
    PDFFilter filters;
    if (!stream.isDecodedStream()) {
        filters.read(stream.getParam());
    }
    return filters;
}

std::optional<std::string> contentOf(const PDFStream& stream, std::size_t limit) {
    std::vector<std::uint8_t> bytes;
    const bool isDecoded = filtersOf(stream).decode(stream.bytes(), bytes, limit) == 0;
    return isDecoded ? std::optional(std::string(bytes.begin(), bytes.end())) : std::nullopt;
}

// The text that the codes show in this font. U+FFFD stands for codes that may show something else.
std::u16string LookReader::textIn(PDFDictionary* font, std::string_view codes) {
    constexpr std::size_t longestMap = 1 << 20;
    constexpr char16_t unknown = u'\uFFFD';
    auto* const encoding = entry<PDFDictionary>(font, "/Encoding", &document_);
    const std::optional<std::string> name =
        encoding ? nameOf(encoding, "/BaseEncoding", &document_) : nameOf(font, "/Encoding", &document_);
    if (isLarge(font, document_)) {
        const PDFStream* const stream = mapOf(font, document_);
        if (!stream || name != "/Identity-H") {
            return std::u16string(codes.size(), unknown);
        }
        auto known = maps_.find(stream);
        if (known == maps_.end()) {
            const std::string map = contentOf(*stream, longestMap).value_or("");
            left_ -= static_cast<std::int64_t>(map.size());
            known = maps_.emplace(stream, UnicodeMap(map)).first;
        }
        return known->second.textOf(codes);
    }
    if (name == "/WinAnsiEncoding") {
        return quillmark::decodeText(codes, "windows-1252").value();
    }
    // Viewers write text into forms in PDFDocEncoding, which they describe without a name.
    const char16_t last = encoding && !name ? u'\uFFFF' : u'~';
    std::u16string text;
    for (const char code : codes) {
        const char16_t character = CDocCode().getUnicode(static_cast<unsigned char>(code));
        const bool isKnown = character <= last && (character != u'?' || code == '?');
        text += isKnown ? character : unknown;
    }
    return text;
}

const Look& LookReader::at(const PDFStream* stream) {
    constexpr std::size_t longestLook = 1 << 16;
    static const Look none;
    if (!stream || left_ <= 0) {
        return none;
    }
    const auto [known, isNew] = known_.try_emplace(stream);
    Look& look = known->second;
    if (isNew) {
        const std::optional<std::string> operators = contentOf(*stream, longestLook);
        const LookContent content = operators ? readLook(*operators) : LookContent();
        auto* const resources = entry<PDFDictionary>(stream->getParam(), "/Resources", &document_);
        auto* const fonts = entry<PDFDictionary>(resources, "/Font", &document_);
        auto* const objects = entry<PDFDictionary>(resources, "/XObject", &document_);
        float width = 0;
        for (const auto& [name, codes] : content.texts) {
            auto* const font = entry<PDFDictionary>(fonts, name, &document_);
            look.text += textIn(font, codes);
            look.hasLargeFont |= mapOf(font, document_) != nullptr;
            width += widthOf(font, codes, document_);
            look.isMark = look.text.size() == 1 && codes[0] >= '3' && codes[0] <= '8' &&
                          nameOf(font, "/BaseFont", &document_) == "/ZapfDingbats";
        }
        const std::vector<float> box = edgesOf(stream->getParam(), "/BBox", &document_);
        look.isWhole = box.size() == 4 && box[2] > std::max(box[0], 0.0F) &&
                       box[3] > std::max(box[1], 0.0F) && (look.text.empty() || content.textSize != 0) &&
                       std::ranges::all_of(content.fonts, [&](const std::string& name) {
                           return isShownEverywhere(entry<PDFDictionary>(fonts, name, &document_), document_);
                       });
        look.isSeen = content.isSeen || !operators;
        if (!operators) {
            look.text += u'\uFFFD';
        }
        if (look.isWhole) {
            // Most viewers show no text there. It is a bit less than 2 points on each side, because viewers
            // round the size of a text that just fits.
            constexpr float usualMargins = 3.9F;
            look.textWidth = width * content.textSize / std::max(box[2] - box[0] - usualMargins, 1.0F);
        }
        for (const std::string& name : content.objects) {
            const auto* const object = entry<PDFStream>(objects, name, &document_);
            const bool isPicture = object && nameOf(object->getParam(), "/Subtype", &document_) == "/Image";
            (isPicture ? look.hasPicture : look.hasForm) = true;
        }
        left_ -= static_cast<std::int64_t>(operators.value_or("").size());
    }
    left_ -= static_cast<std::int64_t>(look.text.size());
    return look;
}

}  // namespace PDF_Acroform
