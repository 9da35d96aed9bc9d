#include <tiffio.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <memory>

#include "imaging/pictureFormats.h"
#include "imaging/samples.h"
#include "platform/lateFunction.h"

// directColorSpace() tells whether the samples can be taken over without a conversion of their colours. If
// so, samples with an unusual number of bits are widened to 8 or 16 bits. The indices of a palette are
// replaced by colours when they have an unusual number of bits, or when alpha or other samples stand beside
// them. When the samples can't be taken over, libtiff converts the picture to red, green, blue and alpha.
namespace qmgs {

namespace {

QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFClientOpenExt);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFClose);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFGetBitRevTable);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFGetField);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFGetFieldDefaulted);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFGetStrileOffset);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFIsTiled);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFOpenOptionsAlloc);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFOpenOptionsFree);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFOpenOptionsSetErrorHandlerExtR);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFOpenOptionsSetMaxSingleMemAlloc);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFOpenOptionsSetWarningHandlerExtR);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFReadEncodedStrip);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFReadRGBAImageOriented);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFReadScanline);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFReadTile);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFScanlineSize64);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFTileRowSize64);
QUILLMARK_LATE_FUNCTION(QUILLMARK_TIFF, TIFFTileSize64);

// The file in memory as libtiff sees it, and the first error that libtiff reported.
class TiffFile {
public:
    explicit TiffFile(ByteView bytes) : bytes_(bytes), largestPiece_(plausibleSize(bytes.size())) {}
    ~TiffFile() {
        if (tiff_ != nullptr) {
            TIFFClose(tiff_);
        }
    }
    TiffFile(const TiffFile&) = delete;
    TiffFile& operator=(const TiffFile&) = delete;

    void open() {
        TIFFOpenOptions* const options = TIFFOpenOptionsAlloc();
        if (options == nullptr) {
            throw std::bad_alloc();
        }
        TIFFOpenOptionsSetMaxSingleMemAlloc(options, static_cast<tmsize_t>(largestPiece_));
        TIFFOpenOptionsSetErrorHandlerExtR(options, &TiffFile::keepError, static_cast<void*>(this));
        TIFFOpenOptionsSetWarningHandlerExtR(options, &TiffFile::keepWarning, static_cast<void*>(this));
        tiff_ = TIFFClientOpenExt("picture", "r", static_cast<thandle_t>(this), &TiffFile::read,
                                  &TiffFile::write, &TiffFile::seek, &TiffFile::close, &TiffFile::size,
                                  &TiffFile::map, &TiffFile::unmap, options);
        TIFFOpenOptionsFree(options);
        check(tiff_ != nullptr);
    }

    TIFF* get() const { return tiff_; }
    std::size_t largestPiece() const { return largestPiece_; }

    // An error counts even when the call succeeded: some decoders only report it, and go on with rows that
    // they made up.
    void check(bool succeeded) const {
        if (!succeeded || !error_.empty()) {
            if (error_.starts_with("Sorry")) {  // the file is sound, but libtiff doesn't support it
                refuse("TIFF files of this kind are not supported: " + error_);
            }
            refuse("The TIFF file is damaged: " + (error_.empty() ? "it cannot be read" : error_));
        }
    }

    template <typename Number>
    Number number(std::uint32_t tag, Number absent) const {
        Number value = absent;
        return TIFFGetFieldDefaulted(tiff_, tag, &value) == 1 ? value : absent;
    }

private:
    static int keepError(TIFF*, void* self, const char*, const char* format, va_list arguments) {
        std::string& error = static_cast<TiffFile*>(self)->error_;
        if (error.empty()) {
            std::array<char, 300> text{};
            std::vsnprintf(text.data(), text.size(), format, arguments);
            error = text.data();
        }
        return 1;
    }
    static int keepWarning(TIFF* tiff, void* self, const char* module, const char* format,
                           va_list arguments) {
        const bool isMissingData =
            std::strstr(format, "Premature EO") != nullptr || std::strstr(format, "IO error") != nullptr;
        return isMissingData ? keepError(tiff, self, module, format, arguments) : 1;
    }
    static tmsize_t read(thandle_t handle, void* to, tmsize_t count) {
        auto& file = *static_cast<TiffFile*>(handle);
        const std::size_t start = std::min<std::size_t>(file.position_, file.bytes_.size());
        const std::size_t length = std::min(static_cast<std::size_t>(count), file.bytes_.size() - start);
        std::copy_n(file.bytes_.data() + start, length, static_cast<std::uint8_t*>(to));
        file.position_ = start + length;
        return static_cast<tmsize_t>(length);
    }
    static tmsize_t write(thandle_t, void*, tmsize_t) { return -1; }
    static toff_t seek(thandle_t handle, toff_t offset, int from) {
        auto& file = *static_cast<TiffFile*>(handle);
        file.position_ = offset + (from == SEEK_CUR   ? file.position_
                                   : from == SEEK_END ? file.bytes_.size()
                                                      : 0);
        return file.position_;
    }
    static int close(thandle_t) { return 0; }
    static toff_t size(thandle_t handle) { return static_cast<TiffFile*>(handle)->bytes_.size(); }
    static int map(thandle_t handle, void** start, toff_t* length) {
        const ByteView bytes = static_cast<TiffFile*>(handle)->bytes_;
        *start = const_cast<std::uint8_t*>(bytes.data());
        *length = bytes.size();
        return 1;
    }
    static void unmap(thandle_t, void*, toff_t) {}

    ByteView bytes_;
    std::size_t largestPiece_;
    toff_t position_ = 0;
    std::string error_;
    TIFF* tiff_ = nullptr;
};

bool isJbig(const TiffFile& file) {
    return file.number<std::uint16_t>(TIFFTAG_COMPRESSION, 1) == COMPRESSION_JBIG;
}

// The JBIG decoder takes memory for the size that the header of the data states. When it gets no memory, it
// ends the whole program. So the header must state the width of the picture, and no more rows than the
// picture has. Only a fax may state more rows, because the right number follows at the end of its data. In
// this case, the number of the picture's rows is written into the header.
void checkJbigSize(const TiffFile& file, const Picture& picture, Bytes& bytes) {
    constexpr std::size_t headerSize = 20;
    const std::uint64_t start = TIFFGetStrileOffset(file.get(), std::uint32_t{0});
    const ByteView stored = part(bytes, start, headerSize);
    // libtiff turns the bits of each byte round when the file has the usual order.
    const bool isTurned =
        file.number<std::uint16_t>(TIFFTAG_FILLORDER, FILLORDER_MSB2LSB) == FILLORDER_MSB2LSB;
    const unsigned char* const turned = TIFFGetBitRevTable(isTurned ? 1 : 0);
    Bytes header;
    std::transform(stored.begin(), stored.end(), std::back_inserter(header),
                   [turned](std::uint8_t byte) { return turned[byte]; });
    const std::uint32_t rows = static_cast<std::uint32_t>(picture.rows);
    const bool hasMoreRows = bigEndian(header, 8, 4) > rows;
    const bool isFax = (header[19] & 0x20) != 0;
    const std::size_t rowLength = (std::size_t{bigEndian(header, 4, 4)} + 7) / 8;
    if (header[2] != 1 || rowLength != rowBytes(picture.columns, 1) || (hasMoreRows && !isFax)) {
        refuse("The TIFF file is damaged: its data has another size");
    }
    for (std::size_t i = 0; hasMoreRows && i < 4; ++i) {
        bytes[start + 8 + i] = turned[rows >> (24 - 8 * i) & 0xFF];
    }
}

struct Layout {
    int bits = 1;
    int samples = 1;
    int photometric = -1;
    bool isContiguous = true;
    std::vector<std::uint16_t> extras;

    explicit Layout(const TiffFile& file)
        : bits(file.number<std::uint16_t>(TIFFTAG_BITSPERSAMPLE, 1)),
          samples(file.number<std::uint16_t>(TIFFTAG_SAMPLESPERPIXEL, 1)),
          isContiguous(samples == 1 ||
                       file.number<std::uint16_t>(TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG) ==
                           PLANARCONFIG_CONTIG) {
        std::uint16_t value = 0;
        if (TIFFGetField(file.get(), std::uint32_t{TIFFTAG_PHOTOMETRIC}, &value) == 1) {
            photometric = value;
        }
        std::uint16_t count = 0;
        std::uint16_t* kinds = nullptr;
        if (TIFFGetFieldDefaulted(file.get(), std::uint32_t{TIFFTAG_EXTRASAMPLES}, &count, &kinds) == 1) {
            extras.assign(kinds, kinds + count);
        }
    }
};

// Returns the colour space of the samples. Returns nothing when libtiff has to convert the picture.
std::optional<GS_ColorSpace> directColorSpace(const TiffFile& file, const Layout& layout) {
    const bool isUnsigned =
        file.number<std::uint16_t>(TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_UINT) == SAMPLEFORMAT_UINT;
    if (!isUnsigned || !layout.isContiguous || layout.bits < 1 || layout.bits > 16) {
        return std::nullopt;
    }
    std::optional<GS_ColorSpace> colorSpace;
    switch (layout.photometric) {
        case PHOTOMETRIC_MINISWHITE:
        case PHOTOMETRIC_MINISBLACK:
            colorSpace = GS_GREY;
            break;
        case PHOTOMETRIC_PALETTE:
            if (layout.bits <= 8) {
                colorSpace = GS_INDEXED;
            }
            break;
        case PHOTOMETRIC_RGB:
            colorSpace = GS_RGB;
            break;
        case PHOTOMETRIC_SEPARATED:
            if (file.number<std::uint16_t>(TIFFTAG_INKSET, INKSET_CMYK) == INKSET_CMYK) {
                colorSpace = GS_CMYK;
            }
            break;
        case PHOTOMETRIC_CIELAB:
            if (layout.bits == 8 && layout.samples == 3) {
                colorSpace = GS_LAB;
            }
            break;
        default:
            break;
    }
    if (colorSpace && componentsOf(*colorSpace) + static_cast<int>(layout.extras.size()) != layout.samples) {
        return std::nullopt;
    }
    return colorSpace;
}

Bytes paletteOf(const TiffFile& file, int bits) {
    std::array<std::uint16_t*, 3> colors{};
    if (TIFFGetField(file.get(), std::uint32_t{TIFFTAG_COLORMAP}, &colors[0], &colors[1], &colors[2]) != 1) {
        refuse("The TIFF file has no colours");
    }
    const std::size_t count = std::size_t{1} << bits;
    // The colours of a palette should have 16 bits, but old programs stored only 8 bits. A value above 255
    // shows that there are 16 bits.
    const bool isWide = std::any_of(colors.begin(), colors.end(), [count](const std::uint16_t* values) {
        return std::any_of(values, values + count, [](auto value) { return value > 255; });
    });
    Bytes palette;
    for (std::size_t i = 0; i < count; ++i) {
        for (const std::uint16_t* const values : colors) {
            palette.push_back(static_cast<std::uint8_t>(isWide ? values[i] >> 8 : values[i]));
        }
    }
    return palette;
}

// Whether the rows are used as they are stored. Otherwise widen() changes them first.
bool isPlain(const Layout& layout, GS_ColorSpace colorSpace) {
    const bool isSmall = layout.bits == 1 || layout.bits == 2 || layout.bits == 4;
    return layout.samples == 1 ? isSmall || layout.bits == 8 || layout.bits == 16
                               : colorSpace != GS_INDEXED && (layout.bits == 8 || layout.bits == 16);
}

// Widens a row of samples with any number of bits to 8 or 16 bits. With a palette, the indices are replaced
// by colours.
void widen(const std::uint8_t* row, int columns, const Layout& layout, int wideBits, ByteView palette,
           Bytes& wide) {
    const std::uint32_t largest = (1U << layout.bits) - 1;
    const std::uint32_t wideLargest = (1U << wideBits) - 1;
    wide.clear();
    std::uint32_t ahead = 0;
    int aheadBits = 0;
    for (int column = 0; column < columns; ++column) {
        for (int i = 0; i < layout.samples; ++i) {
            for (; aheadBits < layout.bits; aheadBits += 8) {
                ahead = ahead << 8 | *row++;
            }
            aheadBits -= layout.bits;
            const std::uint32_t value = ahead >> aheadBits & largest;
            if (i == 0 && !palette.empty()) {
                const ByteView color = palette.subspan(std::size_t{3} * value, 3);
                wide.insert(wide.end(), color.begin(), color.end());
                continue;
            }
            const std::uint32_t sample = (value * wideLargest + largest / 2) / largest;
            if (wideBits == 16) {
                wide.push_back(static_cast<std::uint8_t>(sample >> 8));
            }
            wide.push_back(static_cast<std::uint8_t>(sample));
        }
    }
}

void setLab(const TiffFile& file, Picture& picture) {
    picture.range = {-128, 127, -128, 127};
    picture.whitePoint = {0.9642F, 1, 0.8249F};
    float* white = nullptr;
    if (TIFFGetField(file.get(), std::uint32_t{TIFFTAG_WHITEPOINT}, &white) == 1 && white[0] > 0 &&
        white[1] > 0 && white[0] + white[1] < 1) {
        picture.whitePoint = {white[0] / white[1], 1, (1 - white[0] - white[1]) / white[1]};
    }
}

// Calls `take` for each row, in the order in which the rows are stored.
template <typename Take>
void eachRow(const TiffFile& file, const Picture& picture, int bitsPerPoint, const Take& take) {
    TIFF* const tiff = file.get();
    const std::size_t length = rowBytes(picture.columns, bitsPerPoint);
    const std::uint32_t rows = static_cast<std::uint32_t>(picture.rows);
    if (isJbig(file)) {  // JBIG data can only be unpacked as a whole
        // Memory from calloc() costs nothing until the decoder has found data for it.
        const std::unique_ptr<void, void (*)(void*)> strip(std::calloc(rows, length), std::free);
        if (!strip) {
            throw std::bad_alloc();
        }
        const tmsize_t size = static_cast<tmsize_t>(length * rows);
        file.check(TIFFReadEncodedStrip(tiff, std::uint32_t{0}, strip.get(), size) == size);
        for (std::uint32_t i = 0; i < rows; ++i) {
            take(static_cast<const std::uint8_t*>(strip.get()) + i * length);
        }
        return;
    }
    if (TIFFIsTiled(tiff) == 0) {
        file.check(TIFFScanlineSize64(tiff) == length);
        Bytes row(length);
        for (std::uint32_t i = 0; i < rows; ++i) {
            file.check(TIFFReadScanline(tiff, row.data(), i, std::uint16_t{0}) == 1);
            take(row.data());
        }
        return;
    }

    const std::uint32_t tileColumns = file.number<std::uint32_t>(TIFFTAG_TILEWIDTH, 0);
    const std::uint32_t tileRows = file.number<std::uint32_t>(TIFFTAG_TILELENGTH, 0);
    const std::uint64_t tileRow = TIFFTileRowSize64(tiff);
    const std::uint64_t tileSize = TIFFTileSize64(tiff);
    const std::uint32_t across =
        tileColumns == 0 ? 0 : (static_cast<std::uint32_t>(picture.columns) - 1) / tileColumns + 1;
    // Tiles that stand side by side can only be joined when their rows end at a whole byte. That is so for
    // every width that the format allows, because these widths are multiples of 16.
    const bool canBeJoined =
        across == 1 || tileRow * 8 == std::uint64_t{tileColumns} * static_cast<std::uint64_t>(bitsPerPoint);
    const bool isSound = tileRows > 0 && across > 0 && canBeJoined && tileSize > 0 &&
                         tileSize == tileRow * tileRows && tileSize <= file.largestPiece() &&
                         tileRow * across >= length &&
                         length * std::min(tileRows, rows) <= file.largestPiece();
    if (!isSound) {
        refuse("The TIFF file has tiles of a wrong size");
    }
    const std::unique_ptr<std::uint8_t[]> tile(new std::uint8_t[tileSize]);
    Bytes band;
    for (std::uint32_t top = 0; top < rows; top += tileRows) {
        const std::uint32_t height = std::min(tileRows, rows - top);
        for (std::uint32_t i = 0; i < across; ++i) {
            file.check(TIFFReadTile(tiff, tile.get(), i * tileColumns, top, std::uint32_t{0},
                                    std::uint16_t{0}) >= 0);
            band.resize(length * height);
            const std::size_t start = i * tileRow;
            for (std::uint32_t row = 0; row < height; ++row) {
                std::copy_n(&tile[row * tileRow], std::min<std::size_t>(tileRow, length - start),
                            &band[row * length + start]);
            }
        }
        for (std::uint32_t row = 0; row < height; ++row) {
            take(&band[row * length]);
        }
        if (rows - top <= tileRows) {
            return;
        }
    }
}

void readDirectly(const TiffFile& file, const Layout& layout, std::size_t limit, Picture& picture) {
    const bool widens = !isPlain(layout, picture.colorSpace);
    picture.bits = !widens ? layout.bits : layout.bits <= 8 ? 8 : 16;
    picture.zeroIsWhite = layout.photometric == PHOTOMETRIC_MINISWHITE;
    Bytes palette = picture.colorSpace == GS_INDEXED ? paletteOf(file, layout.bits) : Bytes();
    PointLayout points{layout.samples};
    if (widens && !palette.empty()) {
        picture.colorSpace = GS_RGB;
        points.samples += 2;
    } else {
        picture.palette = std::move(palette);
        palette.clear();
    }
    setSize(picture, picture.columns, picture.rows, picture.bits * points.samples, limit);
    const int colors = componentsOf(picture.colorSpace);
    points.swapsBytes = layout.bits == 16 && std::endian::native == std::endian::little;
    const auto alpha = std::find_if(layout.extras.begin(), layout.extras.end(),
                                    [](auto kind) { return kind != EXTRASAMPLE_UNSPECIFIED; });
    if (alpha != layout.extras.end()) {
        points.alpha = colors + static_cast<int>(alpha - layout.extras.begin());
        points.divides = *alpha == EXTRASAMPLE_ASSOCALPHA && palette.empty();
    }
    Bytes wide;
    eachRow(file, picture, layout.bits * layout.samples, [&](const std::uint8_t* row) {
        if (widens) {
            widen(row, picture.columns, layout, picture.bits, palette, wide);
        }
        appendRow(picture, widens ? wide.data() : row, points);
    });
    if (picture.colorSpace == GS_LAB) {
        setLab(file, picture);
        // The file has a* and b* as numbers from -128 to 127. They become numbers from 0 to 255.
        for (std::size_t i = 0; i < picture.samples.size(); ++i) {
            picture.samples[i] ^= i % 3 == 0 ? 0 : 0x80;
        }
    }
}

void readConverted(const TiffFile& file, std::size_t limit, Picture& picture) {
    setSize(picture, picture.columns, picture.rows, 32, limit);
    const std::size_t columns = static_cast<std::size_t>(picture.columns);
    const std::size_t count = columns * static_cast<std::size_t>(picture.rows);
    // Refuses a short file with very many pixels. Each pixel takes at least one bit after unpacking, and with
    // the usual compressions, the file unpacks to largestPiece() bytes at most.
    if (count / 8 > file.largestPiece()) {
        refuseCutFile();
    }
    // A vector would write to all of the memory at once, before it is known whether the file has so much
    // data.
    const std::unique_ptr<std::uint32_t[]> points(new std::uint32_t[count]);
    // libtiff doesn't turn the picture when the file's own orientation is asked for.
    const int orientation = file.number<std::uint16_t>(TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
    file.check(TIFFReadRGBAImageOriented(file.get(), static_cast<std::uint32_t>(picture.columns),
                                         static_cast<std::uint32_t>(picture.rows), points.get(), orientation,
                                         1) == 1);
    picture.samples.reserve(count * 3);
    Bytes row(columns * 4);
    for (std::size_t start = 0; start < count; start += columns) {
        for (std::size_t i = 0; i < columns; ++i) {
            const std::uint32_t point = points[start + i];
            row[4 * i] = TIFFGetR(point);
            row[4 * i + 1] = TIFFGetG(point);
            row[4 * i + 2] = TIFFGetB(point);
            row[4 * i + 3] = TIFFGetA(point);
        }
        appendRow(picture, row.data(), {.samples = 4, .alpha = 3, .divides = true});
    }
}

}  // namespace

Picture readTiff(Bytes bytes, std::size_t limit) {
    TiffFile file(bytes);
    file.open();
    Picture picture;
    picture.type = GS_TIFF;
    setSize(picture, file.number<std::uint32_t>(TIFFTAG_IMAGEWIDTH, 0),
            file.number<std::uint32_t>(TIFFTAG_IMAGELENGTH, 0), 1, limit);
    picture.orientation = usableOrientation(file.number<std::uint16_t>(TIFFTAG_ORIENTATION, 1));
    if (isJbig(file)) {
        checkJbigSize(file, picture, bytes);
    }
    const Layout layout(file);
    if (const auto colorSpace = directColorSpace(file, layout)) {
        picture.colorSpace = *colorSpace;
        readDirectly(file, layout, limit, picture);
    } else {
        readConverted(file, limit, picture);
    }
    finishAlpha(picture);
    return picture;
}

}  // namespace qmgs
