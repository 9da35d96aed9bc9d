#include "portability/narrowText.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <optional>

#include "platform/passwordText.h"
#include "platform/textEncoding.h"
#include "portability/cconv.h"

// UTF-8 is the normal case, and needs no charset tables. For the other encodings, the conversion engine
// converts the text, and its output is collected piece by piece.

namespace quillmark {

namespace {

// The engine takes less than 2 GB in one call.
constexpr std::size_t longestPiece = std::size_t{1} << 30;

constexpr std::uint32_t hostIsBigEndian = std::endian::native == std::endian::big;

// Returns no value when there are no tables for the encodings. When `unmappable` is refuse, a character that
// the encoding lacks also gives no value.
std::optional<std::string> convert(const void* source, std::size_t length, const char* from,
                                   bool fromBigEndian, const char* to, bool toBigEndian,
                                   Unmappable unmappable = Unmappable::substitute) {
    CconvDestAttr destAttributes = {};
    destAttributes.bigEndian = toBigEndian;
    destAttributes.substitute = unmappable == Unmappable::substitute;
    const CconvSourceAttr sourceAttributes = {fromBigEndian, 0, 1};
    CconvContext context = {};
    std::string result;
    if (cconvInitConvert(&context, &destAttributes, to) != CCONV_DONE ||
        cconvChgCharset(&context, &sourceAttributes, from) != CCONV_DONE) {
        return std::nullopt;
    }
    std::array<char, 4096> piece;
    context.dest = piece.data();
    context.destCapacity = piece.size();
    const auto collect = [&] {
        result.append(piece.data(), static_cast<std::size_t>(context.destUsed));
        context.destUsed = 0;
    };

    const char* rest = static_cast<const char*>(source);
    const char* const end = rest + length;
    while (rest != end) {
        context.source = rest;
        context.sourceUsed = 0;
        context.sourceLength =
            static_cast<std::int32_t>(std::min(longestPiece, static_cast<std::size_t>(end - rest)));
        int status;
        while ((status = cconvConvert(&context)) == CCONV_DEST_FULL) {
            collect();
        }
        if (status == CCONV_UNMAPPABLE && unmappable == Unmappable::refuse) {
            return std::nullopt;
        }
        // The engine stops at an incomplete character and at an unknown escape sequence. One byte is skipped
        // when more text can't help.
        const bool isStuck = context.sourceUsed == 0 || context.sourceLength == end - rest;
        rest += context.sourceUsed + (status == CCONV_SOURCE_CUT && isStuck ? 1 : 0);
    }
    while (cconvTermConvert(&context) == CCONV_DEST_FULL) {
        collect();
    }
    collect();
    return result;
}

std::optional<std::string> toNarrow(std::u16string_view text, Unmappable unmappable) {
    text = text.substr(0, text.find(u'\0'));
    const std::string encoding = narrowEncoding();
    if (encoding == "UTF-8") {
        return encodeText(text, encoding);
    }
    return convert(text.data(), 2 * text.size(), "UTF-16", hostIsBigEndian, encoding.c_str(), true,
                   unmappable);
}

}  // namespace

std::string utf16ToNarrow(std::u16string_view text) {
    return toNarrow(text, Unmappable::substitute).value_or(std::string());
}

std::optional<std::string> utf16ToWholeNarrow(std::u16string_view text) {
    return toNarrow(text, Unmappable::refuse);
}

std::u16string narrowToUtf16(std::string_view text) {
    text = text.substr(0, text.find('\0'));
    const std::string encoding = narrowEncoding();
    if (encoding == "UTF-8") {
        return decodeText(text, encoding).value_or(std::u16string());
    }
    const std::string bytes =
        convert(text.data(), text.size(), encoding.c_str(), true, "UTF-16", hostIsBigEndian)
            .value_or(std::string());
    std::u16string result(bytes.size() / 2, u'\0');
    std::memcpy(result.data(), bytes.data(), bytes.size());
    return result;
}

std::string passwordToNarrow(std::u16string_view text, std::size_t limit) {
    if (const auto narrow = utf16ToWholeNarrow(text)) {
        return narrow->substr(0, limit);
    }
    std::string whole = encodeText(text.substr(0, text.find(u'\0')), "UTF-8").value_or(std::string());
    limit -= passwordMark.size();
    if (whole.size() > limit) {
        std::size_t end = limit;
        while ((whole[end] & 0xC0) == 0x80) {  // no letter is divided
            --end;
        }
        whole.resize(end);
    }
    return utf16ToNarrow(text).substr(0, limit - whole.size()).append(passwordMark) + whole;
}

std::u16string passwordToUtf16(std::string_view text) {
    const auto whole = wholePassword(text);
    return whole ? decodeText(*whole, "UTF-8").value_or(std::u16string()) : narrowToUtf16(text);
}

}  // namespace quillmark
