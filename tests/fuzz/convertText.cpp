// Converts any bytes between any two charsets, in pieces of any size. How often the destination is emptied
// must not change the result.
#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <string>
#include <vector>

#include "portability/cconv.h"
#include "portability/kvl.h"

namespace {

struct Choice {
    char from[260], to[260];
    CconvSourceAttr source;
    CconvDestAttr dest;
    std::size_t sourcePiece;
};

std::string convert(const Choice& choice, const std::uint8_t* data, std::size_t size, std::int32_t capacity) {
    CconvContext context = {};
    if (cconvInitConvert(&context, &choice.dest, choice.to) != CCONV_DONE ||
        cconvChgCharset(&context, &choice.source, choice.from) != CCONV_DONE) {
        std::abort();
    }
    std::string result;
    context.dest = KVL_malloc(static_cast<std::size_t>(capacity));
    context.destCapacity = capacity;
    const auto takeOut = [&] {
        result.append(static_cast<char*>(context.dest), static_cast<std::size_t>(context.destUsed));
        context.destUsed = 0;
    };
    std::vector<std::uint8_t> left;
    for (std::size_t fed = 0; fed < size;) {
        const std::size_t count = std::min(choice.sourcePiece, size - fed);
        left.insert(left.end(), data + fed, data + fed + count);
        left.shrink_to_fit();
        fed += count;
        context.source = left.data();
        context.sourceUsed = 0;
        context.sourceLength = static_cast<std::int32_t>(left.size());
        int status;
        while ((status = cconvConvert(&context)) == CCONV_DEST_FULL || status == CCONV_UNMAPPABLE) {
            if (status == CCONV_DEST_FULL && context.destUsed == 0) {
                std::abort();  // every character fits into an empty destination
            }
            takeOut();
        }
        // The caller of cconvConvert() decides what happens to an invalid byte. This test skips the byte.
        context.sourceUsed +=
            status == CCONV_SOURCE_INVALID && context.sourceUsed < context.sourceLength ? 1 : 0;
        left.erase(left.begin(), left.begin() + context.sourceUsed);
    }
    while (cconvTermConvert(&context) == CCONV_DEST_FULL) {
        takeOut();
    }
    takeOut();
    KVL_free(context.dest);
    return result;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size < 5) {
        return 0;
    }
    Choice choice = {};
    cconvEnumGroup(data[0] % 15, choice.from);
    cconvEnumGroup(data[1] % 15, choice.to);
    const unsigned flags = data[2] | data[3] << 8;
    choice.source = {flags & 1, flags >> 1 & 1, flags >> 2 & 1};
    choice.dest.bigEndian = flags >> 3 & 1;
    choice.dest.writeBom = flags >> 4 & 1;
    choice.dest.substitute = flags >> 5 & 1;
    choice.dest.normaliseLineEnds = flags >> 6 & 1;
    choice.dest.lineEnd = flags >> 7 & 7;
    choice.dest.charRefMode = flags >> 10 & 3;
    choice.dest.language[0] = flags >> 12 & 1 ? 'x' : '\0';
    choice.sourcePiece = data[4] == 0 ? size : data[4];
    data += 5;
    size -= 5;
    if (convert(choice, data, size, 40) != convert(choice, data, size, 100000)) {
        std::abort();
    }
    return 0;
}
