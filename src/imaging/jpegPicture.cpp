#include <algorithm>
#include <cstring>

#include "imaging/pictureFormats.h"
#include "imaging/samples.h"
#include "pdfbase/codecs/jpegCalls.h"

// A JPEG file goes into the PDF as it is if PDF viewers can read it and show the same colours as libjpeg.
// Only its end may change: bytes behind the end mark are left out, and a missing end mark is added. All other
// files are decoded, for two reasons: many PDF viewers can't read arithmetic coding, and they recognise the
// colour space only by the number of components and by Adobe's marker.
namespace qmgs {

namespace {

constexpr std::uint8_t endMark[] = {0xFF, 0xD9};

// What findScans() finds in a JPEG file: the position of its end, the number of components in all scans
// together, and the orientation. Preview pictures within segments are skipped.
struct Scans {
    std::size_t end = 0;  // 0 when there is no end mark
    int components = 0;
    int orientation = 1;
};

// Returns the orientation that a camera has noted in an Exif segment. Returns 1 when the segment has no
// orientation or is damaged.
int orientationIn(ByteView segment) {
    constexpr std::uint8_t start[] = {'E', 'x', 'i', 'f', 0, 0};
    constexpr std::size_t entrySize = 12;
    constexpr unsigned orientationTag = 0x0112;
    if (segment.size() < sizeof start || !std::equal(std::begin(start), std::end(start), segment.begin())) {
        return 1;
    }
    const ByteView table = segment.subspan(sizeof start);
    try {
        const auto number = part(table, 0, 1)[0] == 'I' ? littleEndian : bigEndian;
        const std::size_t first = number(table, 4, 4);
        const std::size_t count = number(table, first, 2);
        for (std::size_t entry = first + 2; entry < first + 2 + count * entrySize; entry += entrySize) {
            if (number(table, entry, 2) == orientationTag) {
                return usableOrientation(number(table, entry + 8, 2));
            }
        }
    } catch (const std::runtime_error&) {  // the picture itself may be sound
    }
    return 1;
}

Scans findScans(ByteView file) {
    Scans scans;
    std::size_t position = 2;
    while (position + 1 < file.size()) {
        const std::uint8_t code = file[position + 1];
        if (file[position] != 0xFF) {
            const void* const next = std::memchr(&file[position], 0xFF, file.size() - position);
            position = next ? static_cast<std::size_t>(static_cast<const std::uint8_t*>(next) - file.data())
                            : file.size();
        } else if (code == 0xFF) {
            ++position;
        } else if (code == endMark[1]) {
            scans.end = position + 2;
            return scans;
        } else if (code <= 0x01 || (code >= 0xD0 && code <= 0xD8)) {
            position += 2;  // these segments have no length
        } else if (file.size() - position < 5) {
            return scans;
        } else {
            scans.components += code == 0xDA ? file[position + 4] : 0;
            const std::size_t length = bigEndian(file, position + 2, 2);
            if (code == 0xE1 && length > 2 && length <= file.size() - position - 2 &&
                scans.orientation == 1) {
                scans.orientation = orientationIn(file.subspan(position + 4, length - 2));
            }
            position += 2 + length;
        }
    }
    return scans;
}

class JpegDecoder {
public:
    JpegDecoder() {
        info_.err->emit_message = [](j_common_ptr info, int level) {
            // These warnings mean that data is missing or damaged. libjpeg would go on with made-up data, so
            // the file is refused.
            const int code = info->err->msg_code;
            if (level < 0 && (code == JWRN_HIT_MARKER || code == JWRN_HUFF_BAD_CODE)) {
                PDF_Base::JpegCalls::fail(info);
            }
        };
    }
    ~JpegDecoder() { jpeg_destroy_decompress(&info_); }
    JpegDecoder(const JpegDecoder&) = delete;
    JpegDecoder& operator=(const JpegDecoder&) = delete;

    void open(ByteView file) {
        run([this, file] {
            jpeg_create_decompress(&info_);
            jpeg_mem_src(&info_, file.data(), file.size());
            jpeg_read_header(&info_, TRUE);
        });
    }

    const jpeg_decompress_struct& info() const { return info_; }

    // Calls `take` for each row, from top to bottom.
    template <typename Take>
    void decode(J_COLOR_SPACE colorSpace, const Take& take) {
        info_.out_color_space = colorSpace;
        calls_.refuseScansAfter(info_, mostScans);
        run([this] { jpeg_start_decompress(&info_); });
        Bytes row(rowBytes(static_cast<int>(info_.output_width), 8 * info_.output_components));
        JSAMPROW start = row.data();
        while (info_.output_scanline < info_.output_height) {
            run([this, &start] { jpeg_read_scanlines(&info_, &start, 1); });
            take(row.data());
        }
    }

    // Returns false when a progressive file lacks some bits of its coefficients: the picture is then
    // incomplete.
    bool isRefined() const {
        if (info_.coef_bits == nullptr) {
            return true;
        }
        const int* const bits = info_.coef_bits[0];
        return std::all_of(bits, bits + info_.num_components * DCTSIZE2, [](int left) { return left == 0; });
    }

private:
    static constexpr int mostScans = 100;

    template <typename Work>
    void run(const Work& work) {
        if (!calls_.run(work)) {
            char text[JMSG_LENGTH_MAX];
            info_.err->format_message(reinterpret_cast<j_common_ptr>(&info_), text);
            refuse(std::string("The JPEG file is damaged: ") + text);
        }
    }

    jpeg_decompress_struct info_{};
    PDF_Base::JpegCalls calls_{info_};
};

bool isUnderstoodByReaders(const jpeg_decompress_struct& info) {
    const bool adobeTransforms = info.saw_Adobe_marker && info.Adobe_transform != 0;
    const bool adobeKeeps = info.saw_Adobe_marker && info.Adobe_transform == 0;
    return !info.arith_code &&
           (info.num_components == 1 ||
            (info.num_components == 3 && adobeKeeps != (info.jpeg_color_space == JCS_YCbCr)) ||
            (info.num_components == 4 && adobeTransforms == (info.jpeg_color_space == JCS_YCCK)));
}

}  // namespace

Picture readJpeg(Bytes file, std::size_t limit) {
    const Scans scans = findScans(file);
    Picture picture;
    picture.type = GS_JPEG;
    picture.orientation = scans.orientation;
    {
        JpegDecoder decoder;
        decoder.open(file);
        const jpeg_decompress_struct& info = decoder.info();
        const int components = info.num_components;
        if (components != 1 && components != 3 && components != 4) {
            refuse("The JPEG file has colours of an unknown kind");
        }
        picture.colorSpace = components == 1 ? GS_GREY : components == 3 ? GS_RGB : GS_CMYK;
        picture.zeroIsWhite = components == 4 && info.saw_Adobe_marker;
        setSize(picture, info.image_width, info.image_height, 8 * components, limit);
        // With arithmetic coding, the zeros at the end may be left out: only the end mark tells that the file
        // is complete.
        if ((!info.progressive_mode && scans.components < components) ||
            (info.arith_code && scans.end == 0)) {
            refuseCutFile();
        }

        const bool passes = isUnderstoodByReaders(info);
        if (!passes || scans.end == 0) {
            if (info.arith_code &&
                picture.columns / 8 * std::size_t(picture.rows) > plausibleSize(file.size())) {
                refuseCutFile();
            }
            decoder.decode(components == 1   ? JCS_GRAYSCALE
                           : components == 3 ? JCS_RGB
                                             : JCS_CMYK,
                           [&](const std::uint8_t* row) {
                               if (!passes) {
                                   appendRow(picture, row, {components});
                               }
                           });
            if (scans.end == 0 && !decoder.isRefined()) {
                refuseCutFile();
            }
        }
        if (!passes) {
            return picture;
        }
    }
    picture.compression = GS_DCT;
    if (scans.end > 0) {
        file.resize(scans.end);
    } else {
        while (file.back() == endMark[0]) {
            file.pop_back();  // the first half of the end mark
        }
        file.insert(file.end(), std::begin(endMark), std::end(endMark));
    }
    picture.samples = std::move(file);
    return picture;
}

}  // namespace qmgs
