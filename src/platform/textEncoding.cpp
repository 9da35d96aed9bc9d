#include "platform/textEncoding.h"

#include <unicode/ucnv.h>
#include <unicode/ucnv_cb.h>
#include <unicode/ucnv_err.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "platform/owner.h"

namespace quillmark {

namespace {

constexpr std::array<std::string_view, 4> encodingNames = {"WINDOWS31J", "EUC-JP", "ISO-2022-JP", "UTF-8"};

// Other names of the encodings, as the locales of several systems have them. Only small letters and digits
// count.
constexpr std::pair<std::string_view, std::string_view> otherNames[] = {
    {"sjis", "WINDOWS31J"},       {"shiftjis", "WINDOWS31J"}, {"pck", "WINDOWS31J"},
    {"mscode", "WINDOWS31J"},     {"cp932", "WINDOWS31J"},    {"ms932", "WINDOWS31J"},
    {"windows31j", "WINDOWS31J"}, {"ibm943", "WINDOWS31J"},   {"eucjp", "EUC-JP"},
    {"eucjpms", "EUC-JP"},        {"ibmeucjp", "EUC-JP"},     {"ujis", "EUC-JP"},
    {"ajec", "EUC-JP"},           {"jajpeuc", "EUC-JP"},      {"japaneseeuc", "EUC-JP"},
    {"iso2022jp", "ISO-2022-JP"}, {"jis", "ISO-2022-JP"},     {"jis7", "ISO-2022-JP"},
};

std::string_view knownName(std::string_view text) {
    if (const auto* const name = std::ranges::find(encodingNames, text); name != encodingNames.end()) {
        return *name;
    }
    std::string plain;
    for (const char c : text) {
        if (c >= 'A' && c <= 'Z') {
            plain += static_cast<char>(c - 'A' + 'a');
        } else if ((c >= 'a' && c <= 'z') || (c >= '0' && c <= '9')) {
            plain += c;
        }
    }
    const auto* const other = std::ranges::find(otherNames, plain, [](const auto& row) { return row.first; });
    return other == std::end(otherNames) ? std::string_view() : other->second;
}

// Returns the first piece of LANG, between its dots and "@", that names one of the four encodings. Returns an
// empty text when there is no such piece. "ja_JP.EUC" counts as a whole: other languages call their own
// encodings "EUC", too.
std::string_view nameInLanguage() {
    const char* const language = std::getenv("LANG");
    std::string_view rest = language ? language : "";
    std::string_view name = knownName(rest);
    while (name.empty() && !rest.empty()) {
        const std::size_t end = rest.find_first_of(".@");
        name = knownName(rest.substr(0, end));
        rest = end == std::string_view::npos ? std::string_view() : rest.substr(end + 1);
    }
    return name;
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

// Stands for letters that a Japanese encoding lacks. ICU's own substitute can't be decoded.
constexpr const char16_t* geta = u"\u3013";

// Unicode has two forms of some Japanese signs. For the one that the encoding lacks, writes the other one, as
// Japanese keyboards do.
void writeSubstitute(const void* context, UConverterFromUnicodeArgs* arguments, const char16_t* units,
                     std::int32_t length, UChar32 letter, UConverterCallbackReason reason,
                     UErrorCode* error) {
    constexpr std::pair<char32_t, char16_t> sameSigns[] = {
        {0x301C, 0xFF5E}, {0x2212, 0xFF0D}, {0x2016, 0x2225}, {0x2014, 0x2015}, {0xA2, 0xFFE0},
        {0xA3, 0xFFE1},   {0xA5, 0xFFE5},   {0xAC, 0xFFE2},   {0x203E, 0xFFE3}};
    const auto* const found = std::ranges::find(sameSigns, static_cast<char32_t>(letter),
                                                [](const auto& signs) { return signs.first; });
    if (reason != UCNV_UNASSIGNED || found == std::end(sameSigns)) {
        UCNV_FROM_U_CALLBACK_SUBSTITUTE(context, arguments, units, length, letter, reason, error);
        return;
    }
    *error = U_ZERO_ERROR;
    const char16_t* sign = &found->second;
    ucnv_cbFromUWriteUChars(arguments, &sign, sign + 1, 0, error);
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
        } else if (encoding != "UTF-8" && std::ranges::count(encodingNames, encoding) != 0) {
            ucnv_setSubstString(converter, geta, 1, &error);
            ucnv_setFromUCallBack(converter, writeSubstitute, nullptr, nullptr, nullptr, &error);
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
