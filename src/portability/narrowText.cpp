#include "portability/narrowText.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "platform/textEncoding.h"
#include "portability/cconv.h"

// UTF-8 is the normal case, and needs no charset tables. For the other encodings, the conversion engine
// converts the text, and its output is collected piece by piece.

namespace quillmark {

namespace {

// The engine takes less than 2 GB in one call.
constexpr std::size_t longestPiece = std::size_t{1} << 30;

constexpr std::uint32_t hostIsBigEndian = std::endian::native == std::endian::big;

std::string convert(const void* source, std::size_t length, const char* from, bool fromBigEndian,
                    const char* to, bool toBigEndian) {
    CconvDestAttr destAttributes = {};
    destAttributes.bigEndian = toBigEndian;
    destAttributes.substitute = 1;
    const CconvSourceAttr sourceAttributes = {fromBigEndian, 0, 1};
    CconvContext context = {};
    std::string result;
    if (cconvInitConvert(&context, &destAttributes, to) != CCONV_DONE ||
        cconvChgCharset(&context, &sourceAttributes, from) != CCONV_DONE) {
        return result;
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
        // When the text ends inside a character, the bytes of this character are skipped, because no more
        // bytes will come.
        const bool isStuck = context.sourceUsed == 0 || context.sourceLength == end - rest;
        rest += context.sourceUsed + (status == CCONV_SOURCE_CUT && isStuck ? 1 : 0);
    }
    while (cconvTermConvert(&context) == CCONV_DEST_FULL) {
        collect();
    }
    collect();
    return result;
}

}  // namespace

std::string utf16ToNarrow(std::u16string_view text) {
    text = text.substr(0, text.find(u'\0'));
    const std::string encoding = narrowEncoding();
    if (encoding == "UTF-8") {
        return encodeText(text, encoding).value_or(std::string());
    }
    return convert(text.data(), 2 * text.size(), "UTF-16", hostIsBigEndian, encoding.c_str(), true);
}

std::u16string narrowToUtf16(std::string_view text) {
    text = text.substr(0, text.find('\0'));
    const std::string encoding = narrowEncoding();
    if (encoding == "UTF-8") {
        return decodeText(text, encoding).value_or(std::u16string());
    }
    const std::string bytes =
        convert(text.data(), text.size(), encoding.c_str(), true, "UTF-16", hostIsBigEndian);
    std::u16string result(bytes.size() / 2, u'\0');
    std::memcpy(result.data(), bytes.data(), bytes.size());
    return result;
}

}  // namespace quillmark
