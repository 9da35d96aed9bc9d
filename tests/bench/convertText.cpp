// Prints how long the first conversion takes. This conversion also reads the charset tables. Then prints the
// speed of later conversions, and beside it the speed of the C library's iconv.

#include <iconv.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "portability/cconv.h"

namespace {

// Converts a text between UTF-8, Windows-31J and UTF-16 with cconv and with iconv, and compares
// the speeds. The first conversion has to be timed before the others, since later ones find
// charset tables already read. The next two make the inputs for the comparison. All conversions
// write into one buffer from its start, so convert returns a copy that the next call can't change.
double secondsSince(std::chrono::steady_clock::time_point start) {
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The buffer is never enlarged, and a conversion that doesn't finish aborts the program. The sizes
// of text and buffer must fit into 32 signed bits.
std::string convert(const std::string& text, const char* from, const char* to, std::string& buffer) {
    const CconvDestAttr destAttributes = {1, 0, 1, 0, 0, {}, 0, 0, 0};
    const CconvSourceAttr sourceAttributes = {1, 0, 1};
    CconvContext context = {};
    cconvInitConvert(&context, &destAttributes, to);
    cconvChgCharset(&context, &sourceAttributes, from);
    context.source = text.data();
    context.sourceLength = static_cast<std::int32_t>(text.size());
    context.dest = buffer.data();
    context.destCapacity = static_cast<std::int32_t>(buffer.size());
    if (cconvConvert(&context) != CCONV_DONE) {
        std::abort();
    }
    return buffer.substr(0, static_cast<std::size_t>(context.destUsed));
}

void convertWithIconv(std::string text, const char* from, const char* to, std::string& buffer) {
    iconv_t handle = iconv_open(to, from);
    char *in = text.data(), *out = buffer.data();
    std::size_t inLeft = text.size(), outLeft = buffer.size();
    // iconv returns 0 only if no character had to be replaced by a similar one. An error gives -1,
    // so both cases abort.
    if (iconv(handle, &in, &inLeft, &out, &outLeft) != 0) {
        std::abort();
    }
    iconv_close(handle);
}

template <typename Work>
double megabytesPerSecond(std::size_t size, Work work) {
    constexpr int rounds = 20;
    // This run isn't timed, so that tables needed for this pair of charsets are loaded before the
    // clock starts.
    work();
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < rounds; ++i) {
        work();
    }
    // Counts the bytes of the source, not of the result: 20 rounds of 1,450,000 bytes in 0.1 s
    // give 290 MB/s.
    return rounds * static_cast<double>(size) / 1e6 / secondsSince(start);
}

}  // namespace

int main() {
    std::string text;
    for (int i = 0; i < 50000; ++i) {
        text +=
            "Signed \xE5\xA5\x91\xE7\xB4\x84\xE6\x9B\xB8\xE3\x81\xAB\xE7\xBD\xB2\xE5\x90\x8D\xE3\x80\x82\n";
    }
    // A line has 29 bytes in UTF-8, 30 in UTF-16 and 22 in Windows-31J, so four times the UTF-8
    // size leaves ample room.
    std::string buffer(4 * text.size(), '\0');
    const auto start = std::chrono::steady_clock::now();
    convert("a", "UTF-8", "WINDOWS31J", buffer);
    std::printf("first conversion: %.1f ms\n", 1000 * secondsSince(start));

    const std::string shiftJis = convert(text, "UTF-8", "WINDOWS31J", buffer);
    const std::string utf16 = convert(text, "UTF-8", "UTF-16", buffer);
    const struct {
        const std::string& source;
        const char *from, *to, *iconvFrom, *iconvTo;
    } cases[] = {{text, "UTF-8", "UTF-16", "UTF-8", "UTF-16BE"},
                 {shiftJis, "WINDOWS31J", "UTF-16", "CP932", "UTF-16BE"},
                 {utf16, "UTF-16", "WINDOWS31J", "UTF-16BE", "CP932"}};
    for (const auto& [source, from, to, iconvFrom, iconvTo] : cases) {
        std::printf(
            "%s to %s: %.0f MB/s, iconv %.0f MB/s\n", from, to,
            megabytesPerSecond(source.size(), [&] { convert(source, from, to, buffer); }),
            megabytesPerSecond(source.size(), [&] { convertWithIconv(source, iconvFrom, iconvTo, buffer); }));
    }
}
