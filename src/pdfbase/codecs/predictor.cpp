#include "pdfbase/codecs/predictor.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

// The size and number of the rows are calculated first, so that all rows lie within the data. The functions
// that decode them don't check this again. Each PNG row begins with a byte that names the filter of this row.
// TIFF rows have no such byte.
namespace PDF_Base {

namespace {

constexpr int tiffPredictor = 2;

struct Layout {
    std::size_t columns;
    std::size_t colors;
    std::size_t bits;
    std::size_t rowBytes;
    std::size_t rows;
};

// `rows` is 0 when the data has no whole row or the parameters make no sense.
Layout layoutOf(std::size_t length, const FilterContTD& parameters) {
    const std::int64_t bitsPerPixel = std::int64_t{parameters.colors} * parameters.bitsPerComponent;
    if (parameters.columns <= 0 || parameters.colors <= 0 || parameters.bitsPerComponent <= 0 ||
        parameters.columns > static_cast<std::int64_t>(length) * 8 / bitsPerPixel) {
        return {};
    }
    Layout layout{static_cast<std::size_t>(parameters.columns), static_cast<std::size_t>(parameters.colors),
                  static_cast<std::size_t>(parameters.bitsPerComponent), 0, 0};
    layout.rowBytes = (layout.columns * static_cast<std::size_t>(bitsPerPixel) + 7) / 8;
    layout.rows = length / (layout.rowBytes + (parameters.predictor == tiffPredictor ? 0 : 1));
    if (parameters.rows > 0) {
        layout.rows = std::min(layout.rows, static_cast<std::size_t>(parameters.rows));
    }
    return layout;
}

std::uint8_t paeth(int left, int up, int upperLeft) {
    const int estimate = left + up - upperLeft;
    const int toLeft = std::abs(estimate - left);
    const int toUp = std::abs(estimate - up);
    const int toUpperLeft = std::abs(estimate - upperLeft);
    if (toLeft <= toUp && toLeft <= toUpperLeft) {
        return static_cast<std::uint8_t>(left);
    }
    return static_cast<std::uint8_t>(toUp <= toUpperLeft ? up : upperLeft);
}

// Adds to each byte the number that `predict` returns for its neighbours to the left, above, and above left.
// The left neighbour is `pixel` bytes away.
template <typename Predict>
void undoPngRow(const std::uint8_t* raw, const std::uint8_t* up, std::uint8_t* out, std::size_t length,
                std::size_t pixel, Predict predict) {
    const std::size_t first = std::min(pixel, length);
    for (std::size_t i = 0; i < first; ++i) {
        out[i] = static_cast<std::uint8_t>(raw[i] + predict(0, up[i], 0));
    }
    for (std::size_t i = first; i < length; ++i) {
        out[i] = static_cast<std::uint8_t>(raw[i] + predict(out[i - pixel], up[i], up[i - pixel]));
    }
}

bool undoPng(const std::uint8_t* in, const Layout& layout, std::uint8_t* out) {
    const std::size_t pixel = (layout.colors * layout.bits + 7) / 8;
    const std::size_t length = layout.rowBytes;
    const std::vector<std::uint8_t> zeros(length);
    const std::uint8_t* up = zeros.data();
    for (std::size_t row = 0; row < layout.rows; ++row) {
        const std::uint8_t filter = *in++;
        switch (filter) {
            case 0:
                std::memcpy(out, in, length);
                break;
            case 1:
                undoPngRow(in, up, out, length, pixel, [](int left, int, int) { return left; });
                break;
            case 2:
                undoPngRow(in, up, out, length, pixel, [](int, int above, int) { return above; });
                break;
            case 3:
                undoPngRow(in, up, out, length, pixel,
                           [](int left, int above, int) { return (left + above) / 2; });
                break;
            case 4:
                undoPngRow(in, up, out, length, pixel, paeth);
                break;
            default:
                return false;
        }
        up = out;
        in += length;
        out += length;
    }
    return true;
}

void undoTiffBits(const std::uint8_t* in, const Layout& layout, std::uint8_t* out) {
    const unsigned mask = (1U << layout.bits) - 1;
    unsigned sample = 0;
    for (std::size_t column = 0; column < layout.columns; ++column) {
        const std::size_t bit = column * layout.bits;
        const std::size_t shift = 8 - layout.bits - bit % 8;
        sample = (sample + (in[bit / 8] >> shift)) & mask;
        out[bit / 8] = static_cast<std::uint8_t>(out[bit / 8] | sample << shift);
    }
}

bool undoTiff(const std::uint8_t* in, const Layout& layout, std::uint8_t* out) {
    const bool packed = (layout.bits == 1 || layout.bits == 2 || layout.bits == 4) && layout.colors == 1;
    if (!packed && layout.bits != 8 && layout.bits != 16) {
        return false;
    }
    const std::size_t pixel = layout.colors * layout.bits / 8;
    for (std::size_t row = 0; row < layout.rows; ++row, in += layout.rowBytes, out += layout.rowBytes) {
        if (packed) {
            undoTiffBits(in, layout, out);
            continue;
        }
        std::memcpy(out, in, pixel);
        if (layout.bits == 8) {
            for (std::size_t i = pixel; i < layout.rowBytes; ++i) {
                out[i] = static_cast<std::uint8_t>(in[i] + out[i - pixel]);
            }
        } else {
            for (std::size_t i = pixel; i < layout.rowBytes; i += 2) {
                const unsigned low = in[i + 1] + out[i + 1 - pixel];
                out[i + 1] = static_cast<std::uint8_t>(low);
                out[i] = static_cast<std::uint8_t>(in[i] + out[i - pixel] + (low >> 8));
            }
        }
    }
    return true;
}

}  // namespace

int FtCPredictDecode(ByteView data, const FilterContTD& parameters, FilterOutput& output) {
    const Layout layout = layoutOf(data.size(), parameters);
    if (layout.rows == 0) {
        return FILTER_DATA_ERROR;
    }
    std::uint8_t* out = output.extend(layout.rows * layout.rowBytes);
    const bool undone = parameters.predictor == tiffPredictor ? undoTiff(data.data(), layout, out)
                                                              : undoPng(data.data(), layout, out);
    if (!undone) {
        output.clear();
    }
    return undone ? FILTER_SUCCESS : FILTER_DATA_ERROR;
}

}  // namespace PDF_Base
