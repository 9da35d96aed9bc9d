/*
 * Converts a whole text with a single iconv() call and a flush, into a buffer that is large enough
 * from the start or else makes the conversion fail.
 */
#include "support/iconvText.h"

#include <iconv.h>

#include <stdexcept>

std::string iconvText(const char* from, const char* to, const std::string& text) {
    const iconv_t handle = iconv_open(to, from);
    std::string source = text;
    // Three bytes get 8 * 3 + 16 = 40, which leaves room for a byte order mark.
    std::string result(8 * text.size() + 16, '\0');
    char* in = source.data();
    char* out = result.data();
    std::size_t inLeft = source.size(), outLeft = result.size();
    const bool isDone = handle != reinterpret_cast<iconv_t>(-1) &&
                        iconv(handle, &in, &inLeft, &out, &outLeft) != static_cast<std::size_t>(-1) &&
                        iconv(handle, nullptr, nullptr, &out, &outLeft) != static_cast<std::size_t>(-1);
    if (handle != reinterpret_cast<iconv_t>(-1)) {
        iconv_close(handle);
    }
    if (!isDone) {
        throw std::runtime_error(std::string("iconv cannot convert from ") + from + " to " + to);
    }
    result.resize(result.size() - outLeft);
    return result;
}
