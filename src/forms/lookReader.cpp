#include "forms/lookReader.h"

#include <algorithm>

#include "forms/fewNumbers.h"
#include "forms/lookText.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"

namespace PDF_Acroform {

using namespace PDF_Base;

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

const LookFont& LookReader::font(PDFDictionary* font) {
    const auto known = fonts_.find(font);
    return known != fonts_.end() ? known->second
                                 : fonts_.try_emplace(font, font, document_, left_).first->second;
}

const Look& LookReader::at(const PDFStream* stream) {
    constexpr std::size_t longestLook = 1 << 16;
    static const Look& none = *new Look;
    if (!stream || left_ <= 0) {
        return none;
    }
    const auto [known, isNew] = known_.try_emplace(stream);
    Look& look = known->second;
    if (isNew) {
        auto* const resources = entry<PDFDictionary>(stream->getParam(), "/Resources", &document_);
        auto* const fonts = entry<PDFDictionary>(resources, "/Font", &document_);
        auto* const objects = entry<PDFDictionary>(resources, "/XObject", &document_);
        const std::optional<std::string> operators = contentOf(*stream, longestLook);
        float width = 0;
        const auto addText = [&](const std::string& name, const std::string& codes) {
            const LookFont& font = this->font(entry<PDFDictionary>(fonts, name, &document_));
            look.text += font.textOf(codes);
            look.hasLargeFont |= font.isLarge();
            look.isMark = look.text.size() == 1 && codes[0] >= '3' && codes[0] <= '8' && font.isDingbats();
            width += font.widthOf(codes);
        };
        const LookContent content = readLook(operators.value_or(""), addText);
        const std::vector<float> box = edgesOf(stream->getParam(), "/BBox", &document_);
        look.isWhole = box.size() == 4 && box[2] > std::max(box[0], 0.0F) &&
                       box[3] > std::max(box[1], 0.0F) && (look.text.empty() || content.textSize != 0) &&
                       std::ranges::all_of(content.fonts, [&](const std::string& name) {
                           return font(entry<PDFDictionary>(fonts, name, &document_)).isShownEverywhere();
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
