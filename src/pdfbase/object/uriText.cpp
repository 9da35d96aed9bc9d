/*
 * Converts addresses between their escaped UTF-8 form and the narrow encoding by way of decoded
 * text, and refuses characters that the target encoding can't hold.
 */
#include "pdfbase/object/uriText.h"

#include "platform/hexText.h"
#include "platform/textEncoding.h"

namespace PDF_Base {

namespace {

using quillmark::narrowEncoding;

std::optional<std::string> convert(std::string_view bytes, std::string_view from, std::string_view to) {
    const auto text = quillmark::decodeText(bytes, from, quillmark::Unmappable::refuse);
    return text ? quillmark::encodeText(*text, to, quillmark::Unmappable::refuse) : std::nullopt;
}

}  // namespace

std::string uriToText(std::string_view uri) {
    // The escapes become bytes first, since "%C3%A4" is one character only when both bytes are
    // decoded together.
    return convert(quillmark::withoutEscapes(uri, 0x80), "UTF-8", narrowEncoding())
        .value_or(std::string(uri));
}

std::optional<std::string> decodeUri(std::string_view uri) {
    return convert(quillmark::withoutEscapes(uri), "UTF-8", narrowEncoding());
}

std::string textToUri(std::string_view text) {
    const auto utf8 = convert(text, narrowEncoding(), "UTF-8");
    if (!utf8) {
        return std::string(text);
    }
    std::string uri;
    for (char c : *utf8) {
        const auto byte = static_cast<unsigned char>(c);
        // ASCII bytes pass unchanged, even '%', so escapes that are already in the text aren't
        // escaped twice.
        if (byte < 0x80) {
            uri += c;
        } else {
            uri += '%';
            quillmark::appendHex(uri, byte, quillmark::HexCase::upper);
        }
    }
    return uri;
}

}  // namespace PDF_Base
