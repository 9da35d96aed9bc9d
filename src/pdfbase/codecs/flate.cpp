#include "pdfbase/codecs/flate.h"

#include <zlib.h>

#include <array>
#include <limits>
#include <memory>

#include "pdfbase/codecs/filterTypes.h"
#include "platform/inflater.h"

namespace PDF_Base {

using quillmark::Inflater;

int FtCFlateDecode(ByteView input, FilterOutput& output) {
    if (input.empty()) {
        return FILTER_SUCCESS;
    }
    // The inflater gets no limit, because the output has one.
    Inflater inflater(Inflater::Format::ZLIB, std::numeric_limits<std::uint64_t>::max());
    inflater.give(input);
    for (ByteView piece = inflater.next(); !piece.empty(); piece = inflater.next()) {
        output.append(piece);
    }
    switch (inflater.state()) {
        case Inflater::State::END:
        case Inflater::State::HUNGRY:
            return FILTER_SUCCESS;
        case Inflater::State::NO_MEMORY:
            return FILTER_NO_MEMORY;
        default:
            return FILTER_DATA_ERROR;
    }
}

int FtCFlateEncode(ByteView input, int level, FilterOutput& output) {
    z_stream stream{};
    if (input.size() > std::numeric_limits<uInt>::max() ||
        deflateInit(&stream, level >= 1 && level <= 9 ? level : Z_BEST_COMPRESSION) != Z_OK) {
        return FILTER_DATA_ERROR;
    }
    const std::unique_ptr<z_stream, int (*)(z_stream*)> guard(&stream, deflateEnd);
    stream.next_in = const_cast<Bytef*>(input.data());
    stream.avail_in = static_cast<uInt>(input.size());

    std::array<std::uint8_t, 65536> buffer;
    int result = Z_OK;
    while (result == Z_OK) {
        stream.next_out = buffer.data();
        stream.avail_out = static_cast<uInt>(buffer.size());
        result = deflate(&stream, Z_FINISH);
        output.append(ByteView(buffer.data(), buffer.size() - stream.avail_out));
    }
    return result == Z_STREAM_END ? FILTER_SUCCESS : FILTER_DATA_ERROR;
}

}  // namespace PDF_Base
