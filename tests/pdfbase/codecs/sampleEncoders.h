#pragma once

#include <cstdint>
#include <vector>

// Encoders that the product does not have. They make input for the tests of its decoders. Some of these tests
// compare the decoded data with what qpdf makes of the same input.
using Bytes = std::vector<std::uint8_t>;

struct LzwSample {
    bool lowestBitFirst = false;  // true for GIF files
    bool earlyChange = true;
    int minimumCodeSize = 8;
    bool clearFullTable = true;  // false: goes on with the full table
};
Bytes encodeLzw(const Bytes& data, LzwSample sample = {});

struct Samples {
    int columns;
    int colors;
    int bits;
    int rowBytes() const { return (columns * colors * bits + 7) / 8; }
};
// PNG has the filters 0 to 4. All rows get the one that `filter` names. When `filter` is 5, the rows get
// these five filters in turn.
Bytes predictPng(const Bytes& data, Samples samples, int filter);
Bytes predictTiff(const Bytes& data, Samples samples);
