#include <gtest/gtest.h>

#include <sstream>

#include "pdfbase/document/document.h"
#include "shownPicture.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

namespace {

constexpr int columns = 37;  // no multiple of 8
constexpr int rows = 23;

std::string pnmHeader(const char* kind, int largest) {
    std::ostringstream header;
    header << kind << ' ' << columns << ' ' << rows << '\n' << largest << '\n';
    return header.str();
}

// Ramps in both directions, with some hard edges.
int valueAt(int component, int column, int row, int largest) {
    const int ramp = component == 0   ? column * largest / (columns - 1)
                     : component == 1 ? row * largest / (rows - 1)
                                      : (column + row) * largest / (columns + rows - 2);
    return column % 12 == 5 ? largest - ramp : ramp;
}

std::string pnm(int components, int largest) {
    std::string text = pnmHeader(components == 1 ? "P5" : "P6", largest);
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            for (int i = 0; i < components; ++i) {
                const int value = valueAt(i, column, row, largest);
                if (largest > 255) {
                    text += static_cast<char>(value >> 8);
                }
                text += static_cast<char>(value);
            }
        }
    }
    return text;
}

const std::string colors = pnm(3, 255);
const std::string deepColors = pnm(3, 65535);
const std::string greys = pnm(1, 255);
const std::string deepGreys = pnm(1, 65535);

struct Case {
    std::string name;
    std::string source;
    Pipeline makes;
    std::string reader;  // of netpbm
    int tolerance = 0;
};

std::string greysOf(int bits) {
    return pnm(1, (1 << bits) - 1);
}

std::vector<Case> cases() {
    const std::vector<std::string> palette = {"pnmremap", "-mapfile", "-"};
    std::vector<Case> all = {
        {"baseline", colors, {{"cjpeg", "-quality", "90"}}, "jpegtopnm", 2},
        {"progressive", colors, {{"cjpeg", "-progressive"}}, "jpegtopnm", 2},
        {"grey JPEG", greys, {{"cjpeg", "-grayscale"}}, "jpegtopnm", 2},
        {"RGB JPEG", colors, {{"cjpeg", "-rgb"}}, "jpegtopnm", 2},
        {"arithmetic", colors, {{"cjpeg", "-arithmetic"}}, "jpegtopnm", 2},
        {"restarts", colors, {{"cjpeg", "-restart", "1"}}, "jpegtopnm", 2},
        {"PNG", colors, {{"pnmtopng"}}, "pngtopam"},
        {"interlaced PNG", colors, {{"pnmtopng", "-interlace"}}, "pngtopam"},
        {"16-bit PNG", deepColors, {{"pnmtopng"}}, "pngtopam", 2},
        {"16-bit grey PNG", deepGreys, {{"pnmtopng"}}, "pngtopam", 2},
        {"palette PNG", colors, {{"pnmquant", "200"}, {"pnmtopng"}}, "pngtopam"},
        {"interlaced palette PNG", colors, {{"pnmquant", "12"}, {"pnmtopng", "-interlace"}}, "pngtopam"},
        {"interlaced grey PNG", greysOf(2), {{"pnmtopng", "-interlace"}}, "pngtopam"},
        {"GIF", colors, {{"pnmquant", "256"}, {"pamtogif"}}, "giftopnm"},
        {"GIF, 12 colours", colors, {{"pnmquant", "12"}, {"pamtogif"}}, "giftopnm"},
        {"GIF, 2 colours", colors, {{"pnmquant", "2"}, {"pamtogif"}}, "giftopnm"},
        {"interlaced GIF", colors, {{"pnmquant", "99"}, {"pamtogif", "-interlace"}}, "giftopnm"},
        {"BMP", colors, {{"ppmtobmp", "-bpp", "24"}}, "bmptopnm"},
        {"8-bit BMP", colors, {{"pnmquant", "200"}, {"ppmtobmp"}}, "bmptopnm"},
        {"4-bit BMP", colors, {{"pnmquant", "16"}, {"ppmtobmp", "-bpp", "4"}}, "bmptopnm"},
        {"1-bit BMP", colors, {{"pnmquant", "2"}, {"ppmtobmp", "-bpp", "1"}}, "bmptopnm"},
        {"old BMP", colors, {{"pnmquant", "200"}, {"ppmtobmp", "-os2"}}, "bmptopnm"},
    };
    for (const int bits : {1, 2, 4, 8}) {
        const std::string name = std::to_string(bits) + " bits, ";
        all.push_back({name + "grey PNG", greysOf(bits), {{"pnmtopng"}}, "pngtopam"});
    }
    const std::vector<std::string> toTiff = {"pamtotiff", "-truecolor", "-output=@out"};
    const auto add = [&](const std::string& name, const std::string& source, std::vector<std::string> options,
                         int tolerance = 0) {
        options.insert(options.begin(), "tiffcp");
        options.insert(options.end(), {"@in", "@out"});
        all.push_back({"TIFF, " + name, source, {toTiff, options}, "tifftopnm", tolerance});
    };
    for (const char* const method :
         {"none", "lzw", "lzw:2", "zip", "zip:2", "packbits", "lzma", "zstd", "lerc"}) {
        add(method, colors, {"-c", method});
    }
    all.push_back({"TIFF, jpeg", colors, {toTiff, {"tiffcp", "-c", "jpeg", "@in", "@out"}}, "tiff2rgba", 2});
    add("jpeg of RGB", colors, {"-c", "jpeg:r"}, 2);
    add("webp", colors, {"-c", "webp"}, 2);
    for (const char* const method : {"g3:1d", "g3:2d:fill", "g4"}) {
        add(method, greysOf(1), {"-c", method});
    }
    add("tiles", colors, {"-t", "-w", "16", "-l", "16"});
    add("tiles of bits", greysOf(1), {"-t", "-w", "16", "-l", "16"});
    add("planes", colors, {"-p", "separate"});
    add("other byte order", deepColors, {"-B"}, 2);
    add("other bit order", greysOf(1), {"-f", "lsb2msb"});
    add("large offsets", colors, {"-8", "-r", "2"});
    add("16 bits", deepColors, {"-c", "zip:2"}, 2);
    add("16 bits in tiles", deepColors, {"-t", "-w", "16", "-l", "16"}, 2);
    for (const int bits : {1, 2, 4, 8, 16}) {
        add(std::to_string(bits) + " bits of grey", greysOf(bits), {}, bits == 16 ? 2 : 0);
    }
    const std::vector<std::string> lightIsZero = {"pamtotiff", "-miniswhite", "-output=@out"};
    all.push_back({"TIFF, light is 0", greys, {lightIsZero}, "tifftopnm"});
    all.push_back({"TIFF, bits, light is 0", greysOf(1), {lightIsZero}, "tifftopnm"});
    for (const char* const count : {"2", "12", "200"}) {
        const std::vector<std::string> indexed = {"pamtotiff", "-output=@out"};
        all.push_back({"TIFF, " + std::string(count) + " colours",
                       colors,
                       {{"pnmquant", count}, indexed},
                       "tifftopnm"});
    }
    const std::vector<std::string> turned = {"sh", "-c", "tiffset -s 274 6 $0 && cat $0", "@in"};
    all.push_back({"TIFF, to be turned", colors, {toTiff, turned}, "tifftopnm"});
    return all;
}

TEST(Pictures, ShowWhatTheirFilesHold) {
    for (const Case& one : cases()) {
        SCOPED_TRACE(one.name);
        const std::string file = runPipeline(one.makes, one.source);
        Pipeline reader = {{one.reader}};
        if (one.reader == "tiff2rgba") {
            reader = {{"tiff2rgba", "@in", "@out"}};  // tifftopnm cannot read them all
        }
        if (one.reader == "tifftopnm") {
            reader.pop_back();
        }
        if (one.name.starts_with("TIFF")) {
            reader.push_back({"tifftopnm", "-orientraw", "@in"});
        }
        const Points expected = pointsOf(runPipeline(reader, file));
        for (const char* const version : {"%PDF-1.4", "%PDF-1.7"}) {
            EXPECT_LE(differenceOf(shownBy(PicturePage(file, version).save()), expected), one.tolerance)
                << version;
        }
    }
}

}  // namespace
