/*
 * Looks up single codes in two generated arrays, one for each direction. Strings go through a
 * cconv context, which is set up for the destination charset, then gets the source charset and the
 * buffers, and is released at the end. The string functions receive no buffer size: they derive a
 * capacity from the source length, and the caller must provide that much room.
 */
#include <algorithm>
#include <iterator>
#include <string>

#include "portability/cconv.h"
#include "portability/kvl.h"
#include "portability/shiftJisPairs.h"

// Single codes are converted by built-in tables, strings by the conversion engine.

namespace {

// The binary search needs pairs in ascending order of their first number, which generateCharsets
// ensures by writing them from a std::map. For 0xA1, shiftJisToUnicode gives 0xFF61; a key that is
// absent gives 0.
template <std::size_t size>
std::uint16_t find(const std::uint16_t (&pairs)[size][2], std::uint16_t key) {
    const auto* place =
        std::lower_bound(std::begin(pairs), std::end(pairs), key,
                         [](const auto& pair, std::uint16_t wanted) { return pair[0] < wanted; });
    return place != std::end(pairs) && (*place)[0] == key ? (*place)[1] : 0;
}

bool convert(void* destination, std::size_t capacity, const char* to, bool toBigEndian, const void* source,
             std::size_t length, const char* from) {
    // The context takes both sizes as signed 32-bit numbers, so larger ones wouldn't survive the
    // casts below.
    if (capacity > INT32_MAX || length > INT32_MAX) {
        return false;
    }
    CconvDestAttr destAttributes = {};
    destAttributes.bigEndian = toBigEndian;
    destAttributes.substitute = 1;
    destAttributes.normaliseLineEnds = 1;
    destAttributes.lineEnd = 1;
    const CconvSourceAttr sourceAttributes = {0, 0, 1};
    CconvContext context = {};
    if (cconvInitConvert(&context, &destAttributes, to) != CCONV_DONE) {
        return false;
    }
    // The context is set up from here on, so even a failure to select the source charset must
    // reach cconvTermConvert().
    bool isConverted = false;
    if (cconvChgCharset(&context, &sourceAttributes, from) == CCONV_DONE) {
        context.source = source;
        context.sourceLength = static_cast<std::int32_t>(length);
        context.dest = destination;
        context.destCapacity = static_cast<std::int32_t>(capacity);
        isConverted = cconvConvert(&context) == CCONV_DONE;
    }
    cconvTermConvert(&context);
    return isConverted;
}

}  // namespace

uint16_t KVL_sjistounicode(uint16_t code) {
    return find(shiftJisToUnicode, code);
}

uint16_t KVL_unicodetosjis(uint16_t codePoint) {
    return find(unicodeToShiftJis, codePoint);
}

int KVL_ucs2sjisstr(char* destination, const char16_t* source) {
    const std::size_t length = 2 * std::char_traits<char16_t>::length(source);
    return convert(destination, length + 1, "WINDOWS31J", true, source, length, "ISO-10646-UCS-2");
}

int KVL_sjis2ucsstr(char16_t* destination, const char* source) {
    const std::size_t length = std::char_traits<char>::length(source);
    return convert(destination, 2 * length + 1, "ISO-10646-UCS-2", false, source, length + 1, "WINDOWS31J");
}
