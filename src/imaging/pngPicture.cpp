#include <png.h>
#include <zlib.h>

#include <algorithm>
#include <cstring>

#include "imaging/pictureFormats.h"
#include "imaging/samples.h"
#include "platform/guardedCall.h"
#include "platform/inflater.h"
#include "platform/lateFunction.h"

// PDF and PNG pack samples in the same way. So the compressed data of most files is passed on as it is.
// libpng decodes all other pictures, such as pictures with interlaced rows, with alpha or with 16 bits.
namespace qmgs {

namespace {

QUILLMARK_LATE_FUNCTION(QUILLMARK_PNG, png_create_info_struct);
QUILLMARK_LATE_FUNCTION(QUILLMARK_PNG, png_create_read_struct);
QUILLMARK_LATE_FUNCTION(QUILLMARK_PNG, png_destroy_read_struct);
QUILLMARK_LATE_FUNCTION(QUILLMARK_PNG, png_error);
QUILLMARK_LATE_FUNCTION(QUILLMARK_PNG, png_get_channels);
QUILLMARK_LATE_FUNCTION(QUILLMARK_PNG, png_get_error_ptr);
QUILLMARK_LATE_FUNCTION(QUILLMARK_PNG, png_get_io_ptr);
QUILLMARK_LATE_FUNCTION(QUILLMARK_PNG, png_get_rowbytes);
QUILLMARK_LATE_FUNCTION(QUILLMARK_PNG, png_read_info);
QUILLMARK_LATE_FUNCTION(QUILLMARK_PNG, png_read_row);
QUILLMARK_LATE_FUNCTION(QUILLMARK_PNG, png_read_update_info);
QUILLMARK_LATE_FUNCTION(QUILLMARK_PNG, png_set_expand);
QUILLMARK_LATE_FUNCTION(QUILLMARK_PNG, png_set_interlace_handling);
QUILLMARK_LATE_FUNCTION(QUILLMARK_PNG, png_set_keep_unknown_chunks);
QUILLMARK_LATE_FUNCTION(QUILLMARK_PNG, png_set_read_fn);
QUILLMARK_LATE_FUNCTION(QUILLMARK_PNG, png_set_user_limits);

constexpr std::size_t signatureSize = 8;
constexpr std::size_t chunkFrame = 12;  // length, name and checksum

struct Chunks {
    int colorType = 0;
    int depth = 0;
    bool interlaced = false;
    ByteView palette;
    ByteView transparency;
    std::vector<ByteView> data;
};

// Reads the chunks of a file. The file may end anywhere behind the last piece of picture data.
Chunks readChunks(ByteView file, Picture& picture, std::size_t limit) {
    Chunks chunks;
    for (std::size_t position = signatureSize; position < file.size();) {
        const std::size_t rest = file.size() - position;
        if (!chunks.data.empty() && (rest < chunkFrame || rest - chunkFrame < bigEndian(file, position, 4))) {
            break;
        }
        const std::size_t length = bigEndian(file, position, 4);
        const ByteView named = part(file, position + 4, length + 4);
        const std::string_view name(reinterpret_cast<const char*>(named.data()), 4);
        const ByteView content = named.subspan(4);
        const bool isHeader = name == "IHDR";
        if (isHeader != (position == signatureSize)) {
            refuse("The PNG file does not begin with its header");
        }
        if (isHeader || name == "PLTE" || name == "tRNS" || name == "IDAT") {
            const std::uint32_t sum = bigEndian(file, position + 8 + length, 4);
            if (crc32_z(0, named.data(), named.size()) != sum) {
                refuse("The PNG file is damaged: a checksum is wrong");
            }
        }
        if (isHeader) {
            chunks.depth = static_cast<int>(bigEndian(content, 8, 1));
            chunks.colorType = static_cast<int>(bigEndian(content, 9, 1));
            chunks.interlaced = bigEndian(content, 12, 1) != 0;
            setSize(picture, bigEndian(content, 0, 4), bigEndian(content, 4, 4), 1, limit);
        } else if (name == "PLTE") {
            chunks.palette = content;
        } else if (name == "tRNS") {
            chunks.transparency = content;
        } else if (name == "IDAT") {
            chunks.data.push_back(content);
        } else if (name == "IEND") {
            break;
        }
        position += chunkFrame + length;
    }
    return chunks;
}

bool isKnown(const Chunks& chunks) {
    const int depth = chunks.depth;
    const bool isWhole = depth == 8 || depth == 16;
    const bool isSmall = depth == 1 || depth == 2 || depth == 4;
    switch (chunks.colorType) {
        case PNG_COLOR_TYPE_GRAY:
            return isWhole || isSmall;
        case PNG_COLOR_TYPE_PALETTE:
            return isSmall || depth == 8;
        case PNG_COLOR_TYPE_RGB:
        case PNG_COLOR_TYPE_GRAY_ALPHA:
        case PNG_COLOR_TYPE_RGB_ALPHA:
            return isWhole;
        default:
            return false;
    }
}

// Returns the transparency as one colour, or as one run of palette entries. Returns no value when the
// transparency has another form, for example when a colour is only partly transparent.
std::optional<GS_TransColor> singleTransparency(const Chunks& chunks) {
    const ByteView values = chunks.transparency;
    if (chunks.colorType == PNG_COLOR_TYPE_PALETTE) {
        const auto isOpaque = [](std::uint8_t alpha) { return alpha == 255; };
        const auto first = std::find_if_not(values.begin(), values.end(), isOpaque);
        const auto last = std::find_if(first, values.end(), [](std::uint8_t alpha) { return alpha != 0; });
        if (first == last || !std::all_of(last, values.end(), isOpaque)) {
            return std::nullopt;
        }
        return GS_TransColor{static_cast<std::uint32_t>(first - values.begin()),
                             static_cast<std::uint32_t>(last - values.begin()) - 1};
    }
    // Each value takes two bytes. Only its lowest bits count: as many bits as a sample has.
    std::uint32_t color = 0;
    for (std::size_t i = 1; i < values.size(); i += 2) {
        color = color << 8 | (values[i] & ((1U << chunks.depth) - 1));
    }
    return GS_TransColor{color, color};
}

// Unpacks all data to check it, and doesn't keep the result. Each row begins with a byte for the kind of its
// prediction. Returns false when there is more data than the rows need. Refuses the picture for any other
// fault.
bool isExact(const Chunks& chunks, std::uint64_t rows, std::uint64_t rowLength) {
    using quillmark::Inflater;
    Inflater inflater(Inflater::Format::ZLIB, rows * rowLength);
    std::uint64_t position = 0;
    std::uint64_t nextRow = 0;
    for (const ByteView block : chunks.data) {
        inflater.give(block);
        for (ByteView piece = inflater.next(); !piece.empty(); piece = inflater.next()) {
            for (; nextRow < position + piece.size(); nextRow += rowLength) {
                if (piece[nextRow - position] > 4) {
                    refuse("The PNG file is damaged: a row is of an unknown kind");
                }
            }
            position += piece.size();
        }
    }
    switch (inflater.state()) {
        case Inflater::State::END:
            if (position < rows * rowLength) {
                refuseCutFile();
            }
            return true;
        case Inflater::State::OVER_LIMIT:
            return false;
        case Inflater::State::NO_MEMORY:
            throw std::bad_alloc();
        case Inflater::State::DAMAGED:
            refuse("The PNG file is damaged: its data cannot be unpacked");
        default:
            refuseCutFile();
    }
}

class PngDecoder {
public:
    explicit PngDecoder(ByteView file) : file_(file) {
        png_ = png_create_read_struct(
            PNG_LIBPNG_VER_STRING, this,
            [](png_structp png, png_const_charp text) {
                auto* const self = static_cast<PngDecoder*>(png_get_error_ptr(png));
                std::strncpy(self->error_, text, sizeof self->error_ - 1);
                std::longjmp(self->failed_, 1);
            },
            [](png_structp, png_const_charp) {});
        info_ = png_ == nullptr ? nullptr : png_create_info_struct(png_);
        if (info_ == nullptr) {
            png_destroy_read_struct(&png_, nullptr, nullptr);
            throw std::bad_alloc();
        }
    }
    ~PngDecoder() { png_destroy_read_struct(&png_, &info_, nullptr); }
    PngDecoder(const PngDecoder&) = delete;
    PngDecoder& operator=(const PngDecoder&) = delete;

    // `expands` turns the palette or a transparent colour into colours with alpha.
    void begin(bool expands) {
        run([this, expands] {
            png_set_keep_unknown_chunks(png_, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);
            png_set_user_limits(png_, PNG_UINT_31_MAX, PNG_UINT_31_MAX);
            png_set_read_fn(png_, this, [](png_structp png, png_bytep to, std::size_t count) {
                auto* const self = static_cast<PngDecoder*>(png_get_io_ptr(png));
                if (count > self->file_.size() - self->position_) {
                    png_error(png, "it ends early");
                }
                std::memcpy(to, self->file_.data() + self->position_, count);
                self->position_ += count;
            });
            png_read_info(png_, info_);
            if (expands) {
                png_set_expand(png_);
            }
            passes_ = png_set_interlace_handling(png_);
            png_read_update_info(png_, info_);
        });
    }

    int channels() const { return png_get_channels(png_, info_); }

    template <typename Take>
    void eachRow(int rows, const Take& take) {
        const std::size_t length = png_get_rowbytes(png_, info_);
        // Each pass over an interlaced picture fills in pixels that the earlier passes left out.
        Bytes kept(passes_ == 1 ? length : length * static_cast<std::size_t>(rows));
        for (int pass = 1; pass <= passes_; ++pass) {
            for (int i = 0; i < rows; ++i) {
                std::uint8_t* const row =
                    kept.data() + (passes_ == 1 ? 0 : static_cast<std::size_t>(i) * length);
                run([this, row] { png_read_row(png_, row, nullptr); });
                if (pass == passes_) {
                    take(row);
                }
            }
        }
    }

private:
    template <typename Work>
    void run(const Work& work) {
        if (!quillmark::runGuarded(failed_, work)) {
            refuse(std::string("The PNG file is damaged: ") + error_);
        }
    }

    ByteView file_;
    std::size_t position_ = 0;
    int passes_ = 1;
    png_structp png_ = nullptr;
    png_infop info_ = nullptr;
    char error_[200]{};
    std::jmp_buf failed_;
};

void decode(ByteView file, bool expands, Picture& picture) {
    PngDecoder decoder(file);
    decoder.begin(expands);
    const int colors = componentsOf(picture.colorSpace);
    const int channels = decoder.channels();
    const PointLayout layout{.samples = channels, .alpha = channels > colors ? colors : -1};
    decoder.eachRow(picture.rows, [&](const std::uint8_t* row) { appendRow(picture, row, layout); });
    finishAlpha(picture);
}

// Joins the pieces of picture data at the start of the file's own memory, so that no second copy is needed.
Bytes joinData(Bytes file, const std::vector<ByteView>& data) {
    std::size_t length = 0;
    for (const ByteView block : data) {
        std::memmove(file.data() + length, block.data(), block.size());
        length += block.size();
    }
    file.resize(length);
    return file;
}

}  // namespace

Picture readPng(Bytes file, std::size_t limit) {
    Picture picture;
    picture.type = GS_PNG;
    const Chunks chunks = readChunks(file, picture, limit);
    const bool isIndexed = chunks.colorType == PNG_COLOR_TYPE_PALETTE;
    if (!isKnown(chunks)) {
        refuse("The PNG file has colours of an unknown kind");
    }
    if (isIndexed && (chunks.palette.empty() || chunks.palette.size() % 3 != 0)) {
        refuse("The PNG file has no colours");
    }
    if (chunks.data.empty()) {
        refuseCutFile();
    }

    const bool hasAlphaChannel = (chunks.colorType & PNG_COLOR_MASK_ALPHA) != 0;
    const int colors = (chunks.colorType & PNG_COLOR_MASK_COLOR) != 0 && !isIndexed ? 3 : 1;
    const int bitsPerPoint = chunks.depth * (colors + (hasAlphaChannel ? 1 : 0));
    picture.bits = chunks.depth;
    picture.colorSpace = isIndexed ? GS_INDEXED : colors == 3 ? GS_RGB : GS_GREY;
    bool expands = false;
    const bool isOpaque = std::all_of(chunks.transparency.begin(), chunks.transparency.end(),
                                      [](std::uint8_t value) { return value == 255; });
    if (!hasAlphaChannel && !chunks.transparency.empty() && !(isIndexed && isOpaque)) {
        picture.transparent = chunks.depth == 16 ? std::nullopt : singleTransparency(chunks);
        expands = !picture.transparent;
    }
    if (expands && isIndexed) {
        picture.colorSpace = GS_RGB;
        picture.bits = 8;
    } else if (isIndexed) {
        const std::size_t most = std::size_t{3} << chunks.depth;
        picture.palette.assign(
            chunks.palette.begin(),
            chunks.palette.begin() + static_cast<long>(std::min(chunks.palette.size(), most)));
    }
    setSize(picture, picture.columns, picture.rows, expands ? 4 * picture.bits : bitsPerPoint, limit);

    std::size_t packed = 0;
    for (const ByteView block : chunks.data) {
        packed += block.size();
    }
    const std::size_t rowLength = rowBytes(picture.columns, bitsPerPoint);
    const std::size_t rows = static_cast<std::size_t>(picture.rows);
    if (rowLength * rows > plausibleSize(packed)) {
        refuseCutFile();  // refused before memory for a whole picture is taken
    }
    if (!chunks.interlaced && chunks.depth <= 8 && !hasAlphaChannel && !expands &&
        isExact(chunks, rows, rowLength + 1)) {
        picture.compression = GS_FLATE;
        picture.predictor = GS_PNG_PREDICTOR;
        picture.samples = joinData(std::move(file), chunks.data);
        return picture;
    }
    picture.samples.reserve(rows *
                            rowBytes(picture.columns, componentsOf(picture.colorSpace) * picture.bits));
    decode(file, expands, picture);
    return picture;
}

}  // namespace qmgs
