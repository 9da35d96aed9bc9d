#include "imaging/graphic.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <string_view>

#include "imaging/pictureFormats.h"
#include "imaging/samples.h"
#include "platform/silentStream.h"

namespace qmgs {

namespace {

struct Format {
    std::string_view firstBytes;
    Picture (*read)(Bytes file, std::size_t limit);
};

using namespace std::string_view_literals;
constexpr std::array formats = {
    Format{"\xFF\xD8\xFF"sv, readJpeg},
    Format{"\x89PNG\r\n\x1A\n"sv, readPng},
    Format{"GIF87a"sv, readGif},
    Format{"GIF89a"sv, readGif},
    Format{"II*\0"sv, readTiff},
    Format{"MM\0*"sv, readTiff},
    Format{"II+\0"sv, readTiff},
    Format{"MM\0+"sv, readTiff},
    Format{"BM"sv, readBmp},
};

Bytes readStream(std::istream& stream, std::size_t expected) {
    constexpr std::size_t blockSize = 1 << 20;
    const quillmark::SilentStream silent(stream);
    Bytes file;
    file.reserve(expected);
    while (stream) {
        const std::size_t start = file.size();
        if (start > largestPicture) {
            refuse("The file is too large");
        }
        const std::size_t count = expected > start ? expected - start : blockSize;
        file.resize(start + count);
        stream.read(reinterpret_cast<char*>(file.data() + start), static_cast<std::streamsize>(count));
        file.resize(start + static_cast<std::size_t>(stream.gcount()));
    }
    if (stream.bad() || !stream.eof()) {
        refuse("The file cannot be read");
    }
    return file;
}

Bytes readPath(const char* path) {
    // Only regular files are opened: a pipe or a device could make us wait for ever.
    std::error_code failed;
    if (path == nullptr || !std::filesystem::is_regular_file(path, failed)) {
        refuse("There is no such file");
    }
    const std::uintmax_t size = std::filesystem::file_size(path, failed);
    if (!failed && size > largestPicture) {
        refuse("The file is too large");
    }
    std::ifstream stream(path, std::ios::binary);
    if (!stream) {
        refuse("The file cannot be read");
    }
    // The size is one byte more than the file has, so that reading also notices the end of the file.
    return readStream(stream, failed ? 0 : static_cast<std::size_t>(size) + 1);
}

}  // namespace

Picture readPicture(Bytes file, std::size_t limit) {
    const std::string_view bytes(reinterpret_cast<const char*>(file.data()), file.size());
    const auto format = std::find_if(formats.begin(), formats.end(), [bytes](const Format& candidate) {
        return bytes.starts_with(candidate.firstBytes);
    });
    if (format == formats.end()) {
        refuse("The file is no picture of a known format");
    }
    if (file.size() > limit) {
        refuse("The file is too large");
    }
    return format->read(std::move(file), limit);
}

GS_RasterImage::GS_RasterImage(Picture picture) : picture_(std::move(picture)) {}
GS_RasterImage::~GS_RasterImage() = default;

void GS_RasterImage::blendWithWhite() {
    qmgs::blendWithWhite(picture_);
}

void GS_RasterImage::setBPC16Opt(bool allowed) {
    if (!allowed && picture_.bits == 16) {
        reduceTo8Bits(picture_);
    }
}

template <typename ReadFile>
void GS_Graphic::load(const ReadFile& readFile) {
    try {
        raster_ = std::make_unique<GS_RasterImage>(readPicture(readFile()));
    } catch (const std::bad_alloc&) {
        failure_ = "There is not enough memory for the picture";
    } catch (const std::exception& failure) {
        failure_ = failure.what();
    }
}

GS_Graphic::GS_Graphic(const char* path, float) {
    load([path] { return readPath(path); });
}

GS_Graphic::GS_Graphic(std::istream& stream, float) {
    load([&stream] { return readStream(stream, 0); });
}

GS_Graphic::GS_Graphic(Picture picture) : raster_(std::make_unique<GS_RasterImage>(std::move(picture))) {}

}  // namespace qmgs
