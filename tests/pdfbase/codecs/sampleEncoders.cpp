#include "sampleEncoders.h"

#include <cstdlib>
#include <map>
#include <string>

namespace {

class CodeWriter {
public:
    explicit CodeWriter(bool lowestBitFirst) : lowestBitFirst_(lowestBitFirst) {}

    void write(unsigned code, int width) {
        for (int i = 0; i < width; ++i) {
            const unsigned bit = code >> (lowestBitFirst_ ? i : width - 1 - i) & 1;
            if (count_ % 8 == 0) {
                bytes.push_back(0);
            }
            bytes.back() |= static_cast<std::uint8_t>(bit << (lowestBitFirst_ ? count_ % 8 : 7 - count_ % 8));
            ++count_;
        }
    }
    Bytes bytes;

private:
    bool lowestBitFirst_;
    std::size_t count_ = 0;
};

}  // namespace

Bytes encodeLzw(const Bytes& data, LzwSample sample) {
    const unsigned clear = 1U << sample.minimumCodeSize;
    std::map<std::string, unsigned> table;
    unsigned next = 0;
    int width = 0;
    const auto reset = [&] {
        table.clear();
        for (unsigned i = 0; i < clear; ++i) {
            table[std::string(1, static_cast<char>(i))] = i;
        }
        next = clear + 2;
        width = sample.minimumCodeSize + 1;
    };
    CodeWriter writer(sample.lowestBitFirst);
    reset();
    writer.write(clear, width);
    std::string text;
    for (const std::uint8_t byte : data) {
        std::string longer = text;
        longer.push_back(static_cast<char>(byte));
        if (table.count(longer) != 0) {
            text = longer;
            continue;
        }
        writer.write(table[text], width);
        // The decoder learns this entry one code later, so the width doesn't depend on this entry yet.
        if (next < 4096) {
            if (next + (sample.earlyChange ? 1U : 0U) == 1U << width && width < 12) {
                ++width;
            }
            table[longer] = next++;
        } else if (sample.clearFullTable) {
            writer.write(clear, width);
            reset();
        }
        text = static_cast<char>(byte);
    }
    if (!text.empty()) {
        writer.write(table[text], width);
        if (next + (sample.earlyChange ? 1U : 0U) == 1U << width && width < 12) {
            ++width;
        }
    }
    writer.write(clear + 1, width);
    return writer.bytes;
}

Bytes predictPng(const Bytes& data, Samples samples, int filter) {
    const int length = samples.rowBytes();
    const int pixel = (samples.colors * samples.bits + 7) / 8;
    Bytes result;
    for (int row = 0; (row + 1) * length <= static_cast<int>(data.size()); ++row) {
        const int type = filter == 5 ? row % 5 : filter;
        result.push_back(static_cast<std::uint8_t>(type));
        const auto at = [&](int r, int i) -> int {
            return r < 0 || i < 0 ? 0 : data[static_cast<std::size_t>(r * length + i)];
        };
        for (int i = 0; i < length; ++i) {
            const int left = at(row, i - pixel);
            const int up = at(row - 1, i);
            const int corner = i < pixel ? 0 : at(row - 1, i - pixel);
            const int p = left + up - corner;
            const int a = std::abs(p - left), b = std::abs(p - up), c = std::abs(p - corner);
            const int paeth = a <= b && a <= c ? left : b <= c ? up : corner;
            const int predicted[] = {0, left, up, (left + up) / 2, paeth};
            result.push_back(static_cast<std::uint8_t>(at(row, i) - predicted[type]));
        }
    }
    return result;
}

Bytes predictTiff(const Bytes& data, Samples samples) {
    const auto length = static_cast<std::size_t>(samples.rowBytes());
    Bytes result(data.size() / length * length);
    for (std::size_t row = 0; row < result.size(); row += length) {
        const auto sample = [&](int index) {
            unsigned value = 0;
            for (int bit = index * samples.bits; bit < (index + 1) * samples.bits; ++bit) {
                value = value << 1 | (data[row + static_cast<std::size_t>(bit / 8)] >> (7 - bit % 8) & 1);
            }
            return value;
        };
        for (int i = 0; i < samples.columns * samples.colors; ++i) {
            const unsigned value = sample(i) - (i < samples.colors ? 0 : sample(i - samples.colors));
            for (int bit = 0; bit < samples.bits; ++bit) {
                const int at = i * samples.bits + bit;
                result[row + static_cast<std::size_t>(at / 8)] |=
                    static_cast<std::uint8_t>((value >> (samples.bits - 1 - bit) & 1) << (7 - at % 8));
            }
        }
    }
    return result;
}
