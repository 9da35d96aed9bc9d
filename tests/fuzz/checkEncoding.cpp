// Finds out the charset of any bytes, and cuts them as text in this charset and in some others.
#include <cstdint>
#include <cstdlib>
#include <cstring>

#include "portability/cconv.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) {
        return 0;
    }
    const int offset = data[0] >> 4;
    const int count = static_cast<int>(size - 1);
    CconvDetectBlock block = {data + 1, offset, count, {}, 0, 0, 0, 0, 0};
    const int isFound = cconvChkEncode(&block);
    if (isFound != (block.wideClass != 0) || block.offset != offset || block.count != count ||
        strnlen(block.charset, sizeof block.charset) == sizeof block.charset) {
        std::abort();
    }
    const char* const charsets[] = {block.charset, "GB18030", "ISO-2022-JP",
                                    "UTF-8",       "EUC-JP",  "ISO-10646-UCS-4"};
    const char* text = reinterpret_cast<const char*>(data + 1);
    for (const char* charset : charsets) {
        const int kept = CutStr(text, count, count / 2, charset);
        if (kept < 0 || kept > count) {
            std::abort();
        }
    }
    return 0;
}
