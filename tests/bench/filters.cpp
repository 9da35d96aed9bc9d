// Measures filters with 100 MB of text that looks like the contents of pages. The functions of zlib are
// measured, too, so that the Flate filter can be compared with them. Of the LZW filter, only decoding is
// measured.

#include <zlib.h>

#include <chrono>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include "pdfbase/codecs/filterEngine.h"

using PDF_Base::ByteView;
using PDF_Base::FilterContTD;
using PDF_Base::FilterOutput;

namespace {

using Bytes = std::vector<std::uint8_t>;

constexpr std::size_t total = 100'000'000;

template <typename Work>
void measure(const char* what, Work work) {
    const auto start = std::chrono::steady_clock::now();
    const bool right = work();
    const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    std::printf("%-22s %6.2f s %6.0f MB/s%s\n", what, seconds, static_cast<double>(total) / 1e6 / seconds,
                right ? "" : "  WRONG RESULT");
}

Bytes pageText() {
    std::mt19937 random(1);
    std::string text;
    text.reserve(total + 100);
    while (text.size() < total) {
        char line[80];
        text.append(line, static_cast<std::size_t>(std::snprintf(
                              line, sizeof line, "%u.%u %u Td (%x) Tj\n", unsigned(random() % 600),
                              unsigned(random() % 10), unsigned(random() % 800), unsigned(random()))));
    }
    return {text.begin(), text.begin() + total};
}

FilterContTD filterOf(int type) {
    FilterContTD filter;
    filter.type = type;
    return filter;
}

// A simple encoder, only for measuring decoders. Each code stands for one or two bytes. The table of codes is
// cleared before a code would need more than 9 bits.
Bytes packLzw(const Bytes& data) {
    Bytes packed;
    unsigned bits = 0;
    int count = 0;
    const auto write = [&](unsigned code) {
        bits = bits << 9 | code;
        for (count += 9; count >= 8; count -= 8) {
            packed.push_back(static_cast<std::uint8_t>(bits >> (count - 8)));
        }
    };
    std::vector<unsigned> pairs(65536);
    std::vector<std::size_t> used;
    unsigned next = 0;
    const auto clear = [&] {
        write(256);
        for (const std::size_t pair : used) {
            pairs[pair] = 0;
        }
        used.clear();
        next = 258;
    };
    clear();
    for (std::size_t i = 0; i < data.size();) {
        const std::size_t pair = i + 1 < data.size() ? data[i] * std::size_t{256} + data[i + 1] : 0;
        const unsigned known = pairs[pair];
        write(known != 0 ? known : data[i]);
        i += known != 0 ? 2 : 1;
        if (known == 0) {
            pairs[pair] = next;
            used.push_back(pair);
        }
        if (++next == 510) {
            clear();
        }
    }
    write(257);
    packed.push_back(static_cast<std::uint8_t>(bits << (8 - count)));
    return packed;
}

}  // namespace

int main() {
    const Bytes text = pageText();
    Bytes packed(compressBound(total));
    uLongf length = packed.size();
    measure("zlib compress", [&] {
        return compress2(packed.data(), &length, text.data(), total, Z_BEST_COMPRESSION) == Z_OK;
    });
    packed.resize(length);
    measure("Flate encoding", [&] {
        FilterOutput output;
        return encodeFilter(text, filterOf(FILTER_FLATE), false, output) == 0 && output.take() == packed;
    });
    measure("zlib uncompress", [&] {
        // The memory is allocated here and not before, because the Flate filter also allocates its output
        // while it is measured.
        Bytes unpacked(total);
        length = total;
        return uncompress(unpacked.data(), &length, packed.data(), packed.size()) == Z_OK && unpacked == text;
    });
    const auto decodes = [&](const Bytes& input, const FilterContTD& filter, const Bytes& expected) {
        FilterOutput output;
        return decodeFilter(input, filter, output) == 0 && output.take() == expected;
    };
    measure("Flate decoding", [&] { return decodes(packed, filterOf(FILTER_FLATE), text); });

    FilterContTD lzw = filterOf(FILTER_LZW);
    lzw.earlyChange = 1;
    const Bytes codes = packLzw(text);
    measure("LZW decoding", [&] { return decodes(codes, lzw, text); });
}
