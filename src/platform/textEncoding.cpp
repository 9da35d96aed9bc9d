#include "platform/textEncoding.h"

#include <unicode/ucnv.h>
#include <unicode/ucnv_err.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdlib>

#include "platform/owner.h"

namespace quillmark {

namespace {

constexpr std::array<std::string_view, 4> encodingNames = {"WINDOWS31J", "EUC-JP", "ISO-2022-JP", "UTF-8"};

std::string_view knownName(std::string_view text) {
    for (std::string_view name : encodingNames) {
        if (text == name) {
            return name;
        }
    }
    return text == "SJIS" ? encodingNames[0] : std::string_view();  // as the system's locales call it
}

// Splits LANG at its dots, and returns the first piece that names one of the four encodings. Returns an empty
// text when there is no such piece.
std::string_view nameInLanguage() {
    const char* language = std::getenv("LANG");
    std::string_view rest = language ? language : "";
    while (!rest.empty()) {
        const std::size_t end = rest.find('.');
        if (std::string_view name = knownName(rest.substr(0, end)); !name.empty()) {
            return name;
        }
        rest = end == std::string_view::npos ? std::string_view() : rest.substr(end + 1);
    }
    return {};
}

std::atomic<bool> utf8WhenUnset = false;

using Converter = Owner<UConverter, ucnv_close>;

Converter openConverter(std::string_view encoding) {
    // The name must be complete: ICU's plain "ibm-943" is another converter, which gives other characters for
    // the wave dash and some other signs.
    const std::string name(encoding == "WINDOWS31J" ? "ibm-943_P15A-2003" : encoding);
    UErrorCode error = U_ZERO_ERROR;
    // ICU would open its default converter for an empty name.
    return Converter(name.empty() ? nullptr : ucnv_open(name.c_str(), &error));
}

// `convert` is ICU's function for one of the two directions.
template <typename To, typename From, typename Convert, typename Prepare>
std::optional<std::basic_string<To>> convertAll(std::basic_string_view<From> text, std::string_view encoding,
                                                Convert convert, Prepare prepare) {
    const Converter converter = openConverter(encoding);
    if (!converter) {
        return std::nullopt;
    }
    prepare(converter.get());
    std::basic_string<To> result;
    std::array<To, 4096> piece;
    const From* source = text.data();
    const From* const end = source + text.size();
    UErrorCode error = U_ZERO_ERROR;
    do {
        error = U_ZERO_ERROR;
        To* target = piece.data();
        convert(converter.get(), &target, piece.data() + piece.size(), &source, end, nullptr, true, &error);
        result.append(piece.data(), target);
    } while (error == U_BUFFER_OVERFLOW_ERROR);
    return U_SUCCESS(error) ? std::optional(std::move(result)) : std::nullopt;
}

}  // namespace

std::string narrowEncoding() {
    const char* chosen = std::getenv("PLX_MBCS_ENCODING");
    const std::string_view language = nameInLanguage();
    const std::string_view name = chosen ? knownName(chosen) : language;
    if (!name.empty()) {
        return std::string(name);
    }
    return utf8WhenUnset && language.empty() ? "UTF-8" : "WINDOWS31J";
}

void useUtf8WhenUnset() {
    utf8WhenUnset = true;
}

std::optional<std::string> encodeText(std::u16string_view text, std::string_view encoding,
                                      Unmappable unmappable) {
    return convertAll<char>(text, encoding, ucnv_fromUnicode, [&](UConverter* converter) {
        UErrorCode error = U_ZERO_ERROR;
        if (unmappable == Unmappable::refuse) {
            ucnv_setFromUCallBack(converter, UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &error);
        }
    });
}

std::optional<std::u16string> decodeText(std::string_view bytes, std::string_view encoding,
                                         Unmappable unmappable) {
    return convertAll<char16_t>(bytes, encoding, ucnv_toUnicode, [&](UConverter* converter) {
        UErrorCode error = U_ZERO_ERROR;
        if (unmappable == Unmappable::refuse) {
            ucnv_setToUCallBack(converter, UCNV_TO_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &error);
        }
    });
}

std::u16string printableText(std::u16string text) {
    std::ranges::replace_if(
        text,
        [](char16_t c) {
            return c < 0x20 || (c >= 0x7F && c < 0xA0) || c == 0x2028 || c == 0x2029 ||
                   (c >= 0x202A && c <= 0x202E) || (c >= 0x2066 && c <= 0x2069);
        },
        u' ');
    return text;
}

}  // namespace quillmark
