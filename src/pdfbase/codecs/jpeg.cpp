/*
 * Turns JPEG data into rows of samples and back with libjpeg. In both directions the library calls
 * go through JpegCalls::run(), whose result tells whether they came to their end, and the code
 * behind it cleans up and picks the return code. Reading and Writing tie the library's state to a
 * scope, so an early return frees it too. One table of colour spaces serves both ways.
 */
#include "pdfbase/codecs/jpeg.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory>

#include "pdfbase/codecs/jpegCalls.h"
#include "pdfbase/codecs/pictureInput.h"

// Decoding knows the size of the picture when it has read the header. So it reserves memory for the whole
// output, and libjpeg writes the samples directly there.
namespace PDF_Base {

namespace {

constexpr int mostScans = 500;
constexpr int unknownQuality = 50;

constexpr struct {
    FILTER_COLOR_SPACE code;
    J_COLOR_SPACE library;
} colorSpaces[] = {{COLOR_SPACE_GRAY, JCS_GRAYSCALE},
                   {COLOR_SPACE_RGB, JCS_RGB},
                   {COLOR_SPACE_CMYK, JCS_CMYK},
                   {COLOR_SPACE_YCBCR, JCS_YCbCr},
                   {COLOR_SPACE_YCCK, JCS_YCCK}};

// Returns an estimate of the quality. With this quality, libjpeg would write nearly the same first value into
// its first quantisation table.
int qualityOf(const jpeg_decompress_struct& info) {
    // libjpeg's standard table begins with 16, which it scales by a percentage, and this reverses
    // that step. A first value of 8 gives scale 46 and quality 77; a first value of 40 gives scale
    // 246 and quality 20.
    const JQUANT_TBL* const table = info.quant_tbl_ptrs[0];
    if (table == nullptr) {
        return unknownQuality;
    }
    const int scale = (table->quantval[0] * 100 - 50) / 16;
    // Scales above 100 belong to qualities below 50, where libjpeg takes 5000 / quality; the
    // others come from 200 - 2 * quality. The outer cases keep the result between 1 and 100: a
    // first value of 0, for example, gives scale -3.
    return scale > 5000 ? 1 : scale < 1 ? 100 : scale > 100 ? 5000 / scale : (200 - scale) / 2;
}

// `info` starts as zeros, so the destructor may run even when jpeg_create_decompress() has failed.
struct Reading {
    jpeg_decompress_struct info{};
    JpegCalls calls{info};
    ~Reading() { jpeg_destroy_decompress(&info); }
};
struct Writing {
    jpeg_compress_struct info{};
    JpegCalls calls{info};
    ~Writing() { jpeg_destroy_compress(&info); }
};

}  // namespace

int FtCDctDecode(ByteView input, FtCParamTD& parameters, FilterOutput& output) {
    parameters.quality = unknownQuality;
    Reading reading;
    jpeg_decompress_struct& info = reading.info;
    const bool begun = reading.calls.run([&] {
        jpeg_create_decompress(&info);
        jpeg_mem_src(&info, input.data(), input.size());
        jpeg_read_header(&info, TRUE);
        jpeg_calc_output_dimensions(&info);
    });
    if (!begun) {
        return FILTER_JPEG_ERROR;
    }
    parameters.quality = qualityOf(info);
    const std::size_t rowBytes =
        std::size_t{info.output_width} * static_cast<std::size_t>(info.output_components);
    output.reserve(rowBytes * info.output_height);
    // A progressive picture may have many scans, and each costs time for little data. The limit
    // must be set before jpeg_start_decompress(), which already reads such scans.
    reading.calls.refuseScansAfter(info, mostScans);
    const bool done = reading.calls.run([&] {
        jpeg_start_decompress(&info);
        while (info.output_scanline < info.output_height) {
            // Each row is added just before its use, so that it is still in the processor's cache.
            JSAMPROW row = output.extend(rowBytes);
            jpeg_read_scanlines(&info, &row, 1);
        }
        jpeg_finish_decompress(&info);
    });
    if (!done) {
        output.clear();
        return FILTER_JPEG_ERROR;
    }
    // This is the colour space of the samples, not of the file: by libjpeg's defaults, a YCbCr
    // file comes out as RGB and a YCCK file as CMYK.
    const auto* const found =
        std::find_if(std::begin(colorSpaces), std::end(colorSpaces),
                     [&info](const auto& one) { return one.library == info.out_color_space; });
    parameters.colorSpace = found == std::end(colorSpaces) ? COLOR_SPACE_UNKNOWN : found->code;
    return FILTER_SUCCESS;
}

int FtCDctEncode(ByteView input, const FtCParamTD& parameters, FilterOutput& output) {
    if (!holdsPicture(input, parameters)) {
        return FILTER_JPEG_ERROR;
    }
    const auto* const found =
        std::find_if(std::begin(colorSpaces), std::end(colorSpaces),
                     [&parameters](const auto& one) { return one.code == parameters.colorSpace; });
    const J_COLOR_SPACE colorSpace = found == std::end(colorSpaces) ? JCS_RGB : found->library;

    // The library takes a larger buffer from malloc when `start` is full.
    std::array<std::uint8_t, 4096> start;
    std::uint8_t* data = start.data();
    unsigned long size = start.size();
    Writing writing;
    jpeg_compress_struct& info = writing.info;
    const bool done = writing.calls.run([&] {
        jpeg_create_compress(&info);
        jpeg_mem_dest(&info, &data, &size);
        info.image_width = static_cast<JDIMENSION>(parameters.columns);
        info.image_height = static_cast<JDIMENSION>(parameters.rows);
        info.input_components = parameters.colors;
        info.in_color_space = colorSpace;
        // Derives the file's colour space from in_color_space and resets the quality, so the calls
        // that change these two must follow it.
        jpeg_set_defaults(&info);
        if (parameters.forceYCbCr != 0) {
            jpeg_set_colorspace(&info, JCS_YCbCr);
        }
        jpeg_set_quality(&info, parameters.quality, TRUE);
        jpeg_start_compress(&info, TRUE);
        const std::size_t rowBytes =
            std::size_t{info.image_width} * static_cast<std::size_t>(parameters.colors);
        while (info.next_scanline < info.image_height) {
            auto* row = const_cast<JSAMPROW>(input.data() + info.next_scanline * rowBytes);
            jpeg_write_scanlines(&info, &row, 1);
        }
        jpeg_finish_compress(&info);
    });
    // Without this call, a larger buffer taken before the failure would leak. `dest` is null when
    // the failure came before jpeg_mem_dest().
    if (!done && info.dest != nullptr) {
        info.dest->term_destination(&info);  // sets `data` to the buffer that the library uses now
    }
    // `start` lies on the stack and mustn't reach free(), so nothing is owned while the data fits
    // in it.
    const std::unique_ptr<std::uint8_t, decltype(&std::free)> owned(data == start.data() ? nullptr : data,
                                                                    std::free);
    if (!done) {
        return FILTER_JPEG_ERROR;
    }
    output.append(ByteView(data, size));
    return FILTER_SUCCESS;
}

}  // namespace PDF_Base
