#include "pdfbase/codecs/flate.h"

#include <zlib.h>

#include <array>
#include <memory>

#include "pdfbase/codecs/filterTypes.h"

// zlib gets the whole input at once and writes into a small buffer, which is passed on each time that it was
// filled. Input left over is no reason to go on, nor is its end one to stop: a full buffer may hide more.
namespace PDF_Base {

namespace {

using Buffer = std::array<std::uint8_t, 65536>;

z_stream streamOver(ByteView input) {
    z_stream stream{};
    stream.next_in = const_cast<Bytef*>(input.data());
    stream.avail_in = static_cast<uInt>(input.size());
    return stream;
}

// Runs `step` once with an empty buffer and passes on what it wrote.
template <typename Step>
int runStep(z_stream& stream, Buffer& buffer, FilterOutput& output, Step step) {
    stream.next_out = buffer.data();
    stream.avail_out = static_cast<uInt>(buffer.size());
    const int result = step(&stream);
    output.append(ByteView(buffer.data(), buffer.size() - stream.avail_out));
    return result;
}

}  // namespace

int FtCFlateDecode(ByteView input, FilterOutput& output) {
    if (input.empty()) {
        return FILTER_SUCCESS;
    }
    z_stream stream = streamOver(input);
    if (inflateInit(&stream) != Z_OK) {
        return FILTER_DATA_ERROR;
    }
    const std::unique_ptr<z_stream, int (*)(z_stream*)> guard(&stream, inflateEnd);

    Buffer buffer;
    int result = Z_OK;
    while (result == Z_OK) {
        result = runStep(stream, buffer, output, [](z_stream* s) { return inflate(s, Z_NO_FLUSH); });
    }
    // With a fresh output buffer each time, "no progress" can only mean that the input has run out.
    return result == Z_STREAM_END || result == Z_BUF_ERROR ? FILTER_SUCCESS
           : result == Z_MEM_ERROR                         ? FILTER_NO_MEMORY
                                                           : FILTER_DATA_ERROR;
}

int FtCFlateEncode(ByteView input, int level, FilterOutput& output) {
    z_stream stream = streamOver(input);
    if (deflateInit(&stream, level >= 1 && level <= 9 ? level : Z_BEST_COMPRESSION) != Z_OK) {
        return FILTER_DATA_ERROR;
    }
    const std::unique_ptr<z_stream, int (*)(z_stream*)> guard(&stream, deflateEnd);

    Buffer buffer;
    int result = Z_OK;
    while (result == Z_OK) {
        result = runStep(stream, buffer, output, [](z_stream* s) { return deflate(s, Z_FINISH); });
    }
    return result == Z_STREAM_END ? FILTER_SUCCESS : FILTER_DATA_ERROR;
}

}  // namespace PDF_Base
