/*
 * Decodes and encodes JPEG 2000 through OpenJPEG, whose streams call back into memory buffers kept
 * here. Decoding first reads the header with separate code and refuses numbers that the input is
 * too short for; then the library decodes, and Samples checks the image before it interleaves the
 * components. Encoding goes the other way: imageOf() splits the pixels into components, the
 * library writes into a Target, and the colour space is set in the finished bytes. Data that the
 * library refuses gives FILTER_JPX_ERROR, while a library object that can't be created throws
 * std::bad_alloc.
 */
#include "pdfbase/codecs/jpeg2000.h"

#include <openjpeg.h>

#include <algorithm>
#include <array>
#include <bit>
#include <memory>

#include "pdfbase/codecs/jpeg2000File.h"
#include "pdfbase/codecs/pictureInput.h"
#include "platform/lateFunction.h"

// OpenJPEG returns each component as 32-bit samples, and each component may have a different size. Decoding
// brings all components to one size, shortens the samples to one or two bytes, and puts the components of a
// pixel side by side.
namespace PDF_Base {

namespace {

QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_create_compress);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_create_decompress);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_decode);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_destroy_codec);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_encode);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_end_compress);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_end_decompress);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_image_create);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_image_destroy);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_read_header);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_set_default_decoder_parameters);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_set_default_encoder_parameters);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_set_error_handler);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_set_info_handler);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_set_warning_handler);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_setup_decoder);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_setup_encoder);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_start_compress);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_stream_create);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_stream_destroy);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_stream_set_read_function);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_stream_set_seek_function);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_stream_set_skip_function);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_stream_set_user_data);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_stream_set_user_data_length);
QUILLMARK_LATE_FUNCTION(QUILLMARK_OPENJPEG, opj_stream_set_write_function);

// The function is part of the type, so the deleter holds no data. A unique_ptr doesn't call it for
// a null pointer.
template <const auto& Destroy>
struct Release {
    template <typename Object>
    void operator()(Object* object) const {
        Destroy(object);
    }
};
using Codec = std::unique_ptr<opj_codec_t, Release<opj_destroy_codec>>;
using Image = std::unique_ptr<opj_image_t, Release<opj_image_destroy>>;
using Stream = std::unique_ptr<opj_stream_t, Release<opj_stream_destroy>>;

// The bytes that the library reads or writes, and its position in them.
struct Source {
    ByteView data;
    std::size_t position = 0;
};
// Unlike in a Source, `position` may lie beyond the end of `data` after a seek. The next write
// fills the gap with zeros.
struct Target {
    std::vector<std::uint8_t> data;
    std::size_t position = 0;
};

// Gives fewer bytes than asked for near the end, and then -1, which tells the library that the
// stream has ended. With 10 bytes left, a request for 65536 returns 10 and the next one -1.
// subspan() needs a position within the data, which this function and seekTo() keep.
OPJ_SIZE_T readBytes(void* buffer, OPJ_SIZE_T count, void* object) {
    auto& source = *static_cast<Source*>(object);
    const ByteView bytes = source.data.subspan(source.position);
    if (bytes.empty()) {
        return static_cast<OPJ_SIZE_T>(-1);
    }
    count = std::min(count, bytes.size());
    std::copy_n(bytes.begin(), count, static_cast<std::uint8_t*>(buffer));
    source.position += count;
    return count;
}

// The data grows but doesn't shrink, so the library can go back and fill in a length: with 100
// bytes written, 4 bytes at position 20 leave the size at 100. The exception is caught because it
// mustn't pass through the library's C code.
OPJ_SIZE_T writeBytes(void* buffer, OPJ_SIZE_T count, void* object) {
    auto& target = *static_cast<Target*>(object);
    try {
        target.data.resize(std::max(target.data.size(), target.position + count));
    } catch (const std::exception&) {
        return static_cast<OPJ_SIZE_T>(-1);
    }
    std::copy_n(static_cast<const std::uint8_t*>(buffer), count,
                target.data.begin() + static_cast<std::ptrdiff_t>(target.position));
    target.position += count;
    return count;
}

template <typename Bytes>
OPJ_BOOL seekTo(OPJ_OFF_T position, void* object) {
    auto& bytes = *static_cast<Bytes*>(object);
    // When writing, the library leaves gaps that it fills later.
    constexpr bool mayLeaveEnd = std::is_same_v<Bytes, Target>;
    if (position < 0 || (!mayLeaveEnd && static_cast<std::size_t>(position) > bytes.data.size())) {
        return OPJ_FALSE;
    }
    bytes.position = static_cast<std::size_t>(position);
    return OPJ_TRUE;
}

// Moves relative to the present position. A target before the beginning, or beyond the end of a
// Source, gives -1 and leaves the position unchanged.
template <typename Bytes>
OPJ_OFF_T skipBytes(OPJ_OFF_T count, void* object) {
    const auto position = static_cast<OPJ_OFF_T>(static_cast<Bytes*>(object)->position);
    return seekTo<Bytes>(position + count, object) == OPJ_TRUE ? count : -1;
}

// The stream keeps a pointer to `bytes`, so `bytes` must outlive it; the null argument means that
// the stream doesn't free them. readBytes() takes the object for a Source and writeBytes() takes
// it for a Target, so `isInput` must match the type.
template <typename Bytes>
Stream streamOver(Bytes& bytes, bool isInput) {
    constexpr OPJ_SIZE_T bufferSize = 65536;
    Stream stream(opj_stream_create(bufferSize, isInput ? OPJ_TRUE : OPJ_FALSE));
    if (!stream) {
        throw std::bad_alloc();
    }
    opj_stream_set_user_data(stream.get(), static_cast<void*>(&bytes), nullptr);
    opj_stream_set_user_data_length(stream.get(), OPJ_UINT64{bytes.data.size()});
    opj_stream_set_seek_function(stream.get(), seekTo<Bytes>);
    opj_stream_set_skip_function(stream.get(), skipBytes<Bytes>);
    opj_stream_set_read_function(stream.get(), readBytes);
    opj_stream_set_write_function(stream.get(), writeBytes);
    return stream;
}

void beSilent(opj_codec_t* codec) {
    const auto nothing = [](const char*, void*) {};
    const opj_msg_callback callback = nothing;
    opj_set_info_handler(codec, callback, nullptr);
    opj_set_warning_handler(codec, callback, nullptr);
    opj_set_error_handler(codec, callback, nullptr);
}

// Returns a null image when the library refuses the data. `source` is declared before the stream
// that points to it, so it's destroyed after it.
Image readImage(ByteView data, bool isFile) {
    Source source{data};
    const Stream stream = streamOver(source, true);
    const Codec codec(opj_create_decompress(isFile ? OPJ_CODEC_JP2 : OPJ_CODEC_J2K));
    if (!codec) {
        throw std::bad_alloc();
    }
    beSilent(codec.get());
    opj_dparameters_t settings;
    opj_set_default_decoder_parameters(&settings);
    opj_image_t* read = nullptr;
    if (!opj_setup_decoder(codec.get(), &settings) || !opj_read_header(stream.get(), codec.get(), &read)) {
        return {};
    }
    // Takes ownership before decoding, so that a failure below frees the image.
    Image image(read);
    if (!opj_decode(codec.get(), stream.get(), image.get()) ||
        !opj_end_decompress(codec.get(), stream.get())) {
        return {};
    }
    return image;
}

// The components of a picture may have different numbers of samples. An Axis describes the columns, or the
// rows, of the component that has the most of them. indexIn() finds the sample that another component has at
// the same place.
struct Axis {
    std::uint64_t start = 0;  // the position of the first sample, counted in steps
    std::uint64_t step = 1;   // the distance between two samples, in units of the picture's grid
    std::size_t count = 0;

    // Rounds both ends up to whole steps and counts the samples between them. From 1 to 10 with a
    // step of 2, `start` is 1, the end is 5 and `count` is 4: the positions 2, 4, 6 and 8.
    Axis(std::uint64_t from, std::uint64_t to, std::uint64_t finest)
        : start((from + finest - 1) / finest), step(finest) {
        const std::uint64_t end = (to + finest - 1) / finest;
        count = static_cast<std::size_t>(end - std::min(start, end));
    }
    // Goes from the place to the picture's grid and from there to the component's own steps. With
    // start 0, step 1 and a component step of 2, the places 0, 1, 2, 3 give the samples 0, 0, 1,
    // 1. Both ends are clamped, since rounding can lead just outside the component. The
    // component's step and count mustn't be 0, which Samples::usable() checks.
    std::size_t indexIn(std::size_t place, std::uint64_t componentStart, std::uint64_t componentStep,
                        std::uint64_t componentCount) const {
        const std::uint64_t sample = (start + place) * step / componentStep;
        return static_cast<std::size_t>(
            std::min(sample - std::min(sample, componentStart), componentCount - 1));
    }
};

// A view of a decoded image, which must outlive it. `components_` has to stay the first member,
// because finest() reads it while the two axes are being initialised. Call usable() before
// appendTo(), which relies on its checks.
class Samples {
public:
    explicit Samples(const opj_image_t& image)
        : components_(image.comps, image.numcomps),
          columns_(image.x0, image.x1, finest(&opj_image_comp_t::dx)),
          rows_(image.y0, image.y1, finest(&opj_image_comp_t::dy)) {}

    bool usable() const {
        const std::size_t count = components_.size();
        return (count == 1 || count == 3 || count == 4) &&
               std::all_of(components_.begin(), components_.end(), [this](const opj_image_comp_t& one) {
                   return one.data != nullptr && one.prec >= 1 && one.prec <= 31 &&
                          covers(one.w, one.dx, columns_) && covers(one.h, one.dy, rows_);
               });
    }

    // Handles one component after the other and writes its samples at a distance of one pixel:
    // with three components of one byte, they start at the bytes 0, 1 and 2 and go on in steps of
    // 3. The columns are looked up once for each component, as they are the same in all its rows.
    void appendTo(FilterOutput& output) const {
        const bool wide = components_.size() == 3 && components_[0].prec == 16;
        const std::size_t sampleBytes = wide ? 2 : 1;
        const std::size_t pixelBytes = components_.size() * sampleBytes;
        std::uint8_t* const samples = output.extend(columns_.count * rows_.count * pixelBytes);
        std::vector<std::size_t> places(columns_.count);
        for (std::size_t i = 0; i < components_.size(); ++i) {
            const opj_image_comp_t& component = components_[i];
            for (std::size_t x = 0; x < places.size(); ++x) {
                places[x] = columns_.indexIn(x, component.x0, component.dx, component.w);
            }
            // Moves signed samples up to begin at 0: with 8 bits, -128 to 127 becomes 0 to 255.
            const std::int64_t lift = component.sgnd != 0 ? std::int64_t{1} << (component.prec - 1) : 0;
            // Drops the lowest bits beyond 8, so a 12-bit 4095 becomes 255. Samples with fewer
            // than 8 bits keep their value and aren't stretched.
            const int cut = !wide && component.prec > 8 ? static_cast<int>(component.prec) - 8 : 0;
            std::uint8_t* target = samples + i * sampleBytes;
            for (std::size_t y = 0; y < rows_.count; ++y) {
                const std::int32_t* const row =
                    component.data +
                    rows_.indexIn(y, component.y0, component.dy, component.h) * std::size_t{component.w};
                for (const std::size_t place : places) {
                    const std::int64_t sample = (row[place] + lift) >> cut;
                    target[0] = static_cast<std::uint8_t>(sample);
                    if (wide) {
                        target[1] = static_cast<std::uint8_t>(sample >> 8);
                    }
                    target += pixelBytes;
                }
            }
        }
    }

private:
    // `step` picks dx or dy. The result is at least 1, because Axis divides by it before usable()
    // can refuse a step of 0.
    std::uint64_t finest(OPJ_UINT32 opj_image_comp_t::*step) const {
        std::uint64_t smallest = UINT32_MAX;
        for (const opj_image_comp_t& component : components_) {
            smallest = std::min<std::uint64_t>(smallest, component.*step);
        }
        return std::max<std::uint64_t>(smallest, 1);
    }
    // Lets a component be about one sample short, as rounding at the edges can cause, and
    // indexIn() then repeats its last sample. For 101 columns and a component step of 2, 50
    // samples are enough (51 * 2 = 102), but 49 aren't (100).
    static bool covers(std::uint64_t count, std::uint64_t step, const Axis& axis) {
        return count > 0 && step > 0 && (count + 1) * step >= axis.count * axis.step;
    }

    std::span<const opj_image_comp_t> components_;
    Axis columns_;
    Axis rows_;
};

// The part of the uncompressed size that the file may take. The result 1 means no limit.
float rateOf(int quality) {
    // The first row whose quality isn't above the given one counts, so 80 takes the row of 75 and
    // gives 0.05. The rows must stay in falling order. A negative quality would find no row;
    // FtCJpxEncode() refuses it beforehand.
    constexpr struct {
        int quality;
        float rate;
    } rates[] = {{100, 1.0F}, {85, 0.1F},   {75, 0.05F},   {65, 0.033F},  {55, 0.025F},
                 {45, 0.01F}, {35, 0.005F}, {25, 0.0033F}, {15, 0.0025F}, {0, 0.001F}};
    return std::find_if(std::begin(rates), std::end(rates),
                        [quality](const auto& one) { return quality >= one.quality; })
        ->rate;
}

// Needs 1 to 4 colours, since `components` has four places, and an input that holds the whole
// picture. FtCJpxEncode() checks both. CMYK gets the label of sRGB here, which is replaced in the
// finished file.
Image imageOf(ByteView input, const FtCParamTD& parameters) {
    const auto width = static_cast<OPJ_UINT32>(parameters.columns);
    const auto height = static_cast<OPJ_UINT32>(parameters.rows);
    const auto count = static_cast<std::size_t>(parameters.colors);
    std::array<opj_image_cmptparm_t, 4> components{};
    for (opj_image_cmptparm_t& component : components) {
        component.dx = component.dy = 1;
        component.w = width;
        component.h = height;
        component.prec = 8;
    }
    const OPJ_COLOR_SPACE colorSpace = parameters.colorSpace == COLOR_SPACE_GRAY    ? OPJ_CLRSPC_GRAY
                                       : parameters.colorSpace == COLOR_SPACE_YCBCR ? OPJ_CLRSPC_SYCC
                                                                                    : OPJ_CLRSPC_SRGB;
    Image image(opj_image_create(static_cast<OPJ_UINT32>(count), components.data(), colorSpace));
    if (!image) {
        throw std::bad_alloc();
    }
    image->x1 = width;
    image->y1 = height;
    for (std::size_t i = 0; i < count; ++i) {
        std::int32_t* const samples = image->comps[i].data;
        for (std::size_t pixel = 0; pixel < std::size_t{width} * height; ++pixel) {
            // With three colours, component 1 of pixel 2 comes from byte 7.
            samples[pixel] = input[pixel * count + i];
        }
    }
    return image;
}

}  // namespace

int FtCJpxDecode(ByteView input, FtCParamTD& parameters, FilterOutput& output) {
    // The library takes memory for all tiles and precincts before it reads them, so their numbers are checked
    // here. Complete data has a header of 14 bytes for each tile, and at least a byte for each precinct.
    constexpr std::size_t smallestTile = 14;
    // Zero columns mean that the codestream's header couldn't be used. The division sets the limit
    // without a product that could overflow: 1400 bytes allow 100 tiles.
    const std::optional<jpeg2000::Header> header = jpeg2000::readHeader(input);
    if (!header || header->columns == 0 || header->components == 0 || header->components > 4 ||
        header->tiles > input.size() / smallestTile || header->precincts > input.size()) {
        return FILTER_JPX_ERROR;
    }
    // The library holds every sample in four bytes.
    const std::uint64_t pixels = std::min<std::uint64_t>(header->columns * header->rows, maximumFilterOutput);
    // This has to come before readImage(), during which the library takes that memory.
    output.requireRoom(pixels * header->components * sizeof(std::int32_t));
    const Image image = readImage(input, header->isFile);
    if (!image) {
        return FILTER_JPX_ERROR;
    }
    const Samples samples(*image);
    if (!samples.usable()) {
        return FILTER_JPX_ERROR;
    }
    samples.appendTo(output);
    // A colour space named in the file wins over the guess from the number of components, which
    // usable() has limited to 1, 3 or 4.
    parameters.colorSpace = header->colorSpace.value_or(image->numcomps == 1   ? COLOR_SPACE_GRAY
                                                        : image->numcomps == 4 ? COLOR_SPACE_CMYK
                                                                               : COLOR_SPACE_RGB);
    return FILTER_SUCCESS;
}

int FtCJpxEncode(ByteView input, const FtCParamTD& parameters, FilterOutput& output) {
    const int colors = parameters.colors;
    if (!holdsPicture(input, parameters) || (colors != 1 && colors != 3 && colors != 4) ||
        parameters.quality < 0 || parameters.quality > 100) {
        return FILTER_JPX_ERROR;
    }
    opj_cparameters_t settings;
    opj_set_default_encoder_parameters(&settings);
    const float rate = rateOf(parameters.quality);
    settings.tcp_numlayers = 1;
    settings.cp_disto_alloc = 1;
    // The library wants the ratio by which to compress, so a rate of 0.05 becomes 20.
    settings.tcp_rates[0] = rate == 1.0F ? 0.0F : 1 / rate;  // 0 is without loss
    // Each further resolution halves the picture. The library refuses to make a side shorter than one pixel.
    const auto shorterSide = static_cast<unsigned>(std::min(parameters.columns, parameters.rows));
    // A shorter side of 20 has a bit width of 5 and gives five resolutions, with sides of 20, 10,
    // 5, 3 and 2. From 32 on, the limit of 6 applies.
    settings.numresolution = std::min(static_cast<int>(std::bit_width(shorterSide)), 6);
    // The library's colour transform separates brightness from colour in RGB. YCbCr samples are
    // separated already.
    settings.tcp_mct = colors == 3 && parameters.colorSpace == COLOR_SPACE_RGB ? 1 : 0;

    const Image image = imageOf(input, parameters);
    Target target;
    {
        // The block ends the life of the codec and the stream before the bytes in `target` are
        // read and changed. The calls below must keep their order, and the first failure skips the
        // rest.
        const Codec codec(opj_create_compress(OPJ_CODEC_JP2));
        if (!codec) {
            throw std::bad_alloc();
        }
        beSilent(codec.get());
        const Stream stream = streamOver(target, false);
        if (!opj_setup_encoder(codec.get(), &settings, image.get()) ||
            !opj_start_compress(codec.get(), image.get(), stream.get()) ||
            !opj_encode(codec.get(), stream.get()) || !opj_end_compress(codec.get(), stream.get())) {
            return FILTER_JPX_ERROR;
        }
    }
    // A JP2 file names its colour space by a number. The library can't write this number for CMYK and some
    // other colour spaces, so this code does it.
    const auto written = jpeg2000::readHeader(target.data);
    // 0 means that there is no number for this colour space, and then the library's own choice
    // stays. The new number replaces four bytes in place, highest byte first, so no length in the
    // file changes.
    const std::uint32_t number = jpeg2000::jp2NumberOf(parameters.colorSpace);
    if (number != 0 && written && written->colorSpaceField != 0) {
        for (std::size_t i = 0; i < 4; ++i) {
            target.data[written->colorSpaceField + i] = static_cast<std::uint8_t>(number >> (24 - 8 * i));
        }
    }
    output.append(target.data);
    return FILTER_SUCCESS;
}

}  // namespace PDF_Base
