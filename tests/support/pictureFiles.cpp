/*
 * Makes test pictures as PNM text and describes how command line tools turn them into picture
 * files and back. pictureFiles() just lists the cases; a tool that makes or reads a file runs when
 * a pipeline is passed to runPipeline(), as PictureFile::bytes() does with `makes`. The pictures
 * come from pnmPicture(), which takes its samples from valueAt(). The TIFF cases have a function
 * of their own, because most of them go through tiffcp with varying options.
 */
#include "support/pictureFiles.h"

#include <gtest/gtest.h>

#include "support/runTool.h"
#include "support/temporaryFolder.h"

std::string runPipeline(const Pipeline& pipeline, const std::string& input) {
    const TemporaryFolder folder;
    const std::string in = folder.file("in");
    const std::string out = folder.file("out");
    std::string data = input;
    // Copies the command, because the placeholders in it are replaced below while the pipeline is
    // const.
    for (auto command : pipeline) {
        bool writesFile = false;
        for (std::string& argument : command) {
            // "@out" may be part of an argument, as in "-output=@out", while "@in" must be the
            // whole argument.
            if (const std::size_t at = argument.find("@out"); at != std::string::npos) {
                argument.replace(at, 4, out);
                writesFile = true;
            } else if (argument == "@in") {
                writeFile(in, data);
                argument = in;
            }
        }
        // The data also goes to standard input when the program reads the file, so both kinds of
        // program run the same way.
        ToolResult result = runTool(command, data);
        // A failure is reported but doesn't end the loop: the next program then gets whatever this
        // one left.
        EXPECT_EQ(result.exitCode, 0) << command.front() << ": " << result.errors;
        // What a program prints is dropped when its result is in the file.
        data = writesFile ? readFile(out) : std::move(result.output);
    }
    return data;
}

namespace {

int valueAt(int component, int column, int row, int largest) {
    // Component 0 rises from left to right, component 1 from top to bottom and the third one
    // diagonally. The divisors are the largest column, row and sum of both (36, 22 and 58), so
    // each ramp runs from 0 to exactly `largest`.
    const int ramp = component == 0   ? column * largest / (pictureColumns - 1)
                     : component == 1 ? row * largest / (pictureRows - 1)
                                      : (column + row) * largest / (pictureColumns + pictureRows - 2);
    // Columns 5, 17 and 29 are inverted, which makes the hard edges. In column 5, component 0 has
    // a ramp of 5 * 255 / 36 = 35 and becomes 220.
    return column % 12 == 5 ? largest - ramp : ramp;
}

void addTiffFiles(std::vector<PictureFile>& files) {
    const std::string colors = pnmPicture(3);
    const std::string deepColors = pnmPicture(3, 65535);
    // With 1 as the largest value, integer division leaves 0 everywhere but in the last row or
    // column of a ramp. The inverted columns add more dots to this.
    const std::string bits = pnmPicture(1, 1);
    const Pipeline reads = {{"tifftopnm", "-orientraw", "@in"}};
    const auto add = [&](const std::string& name, const std::string& source, std::vector<std::string> options,
                         int tolerance = 0) {
        options.insert(options.begin(), "tiffcp");
        options.insert(options.end(), {"@in", "@out"});
        // pamtotiff writes a plain TIFF file first, then tiffcp rewrites it with the options under
        // test. -truecolor keeps pamtotiff from choosing a palette.
        const Pipeline makes = {{"pamtotiff", "-truecolor", "-output=@out"}, options};
        files.push_back({"TIFF, " + name, source, makes, reads, tolerance});
    };
    for (const char* const method :
         {"none", "lzw", "lzw:2", "zip", "zip:2", "packbits", "lzma", "zstd", "lerc", "jpeg:r", "webp"}) {
        // Both lossless and lossy methods run through this loop, so they share the tolerance of 2.
        add(method, colors, {"-c", method}, 2);
    }
    add("jpeg", colors, {"-c", "jpeg"}, 2);
    // Unlike "jpeg:r", this method doesn't keep the samples as RGB, so tiff2rgba converts them
    // before tifftopnm reads the file. `reads` was copied into the entry, so the other entries are
    // unaffected.
    files.back().reads.insert(files.back().reads.begin(), {"tiff2rgba", "@in", "@out"});
    for (const char* const method : {"g3:1d", "g3:2d:fill", "g4"}) {
        add(method, bits, {"-c", method});
    }
    add("tiles", colors, {"-t", "-w", "16", "-l", "16"});
    add("tiles of bits", bits, {"-t", "-w", "16", "-l", "16"});
    add("tiles of 16 bits", deepColors, {"-t", "-w", "16", "-l", "16"}, 2);
    add("planes", colors, {"-p", "separate"});
    add("other byte order", deepColors, {"-B"}, 2);
    add("other bit order", bits, {"-f", "lsb2msb"});
    add("large offsets", colors, {"-8", "-r", "2"});
    add("16 bits", deepColors, {"-c", "zip:2"}, 2);
    for (const int depth : {1, 2, 4, 8, 16}) {
        // The largest value sets the depth: 4 bits give (1 << 4) - 1 = 15.
        add(std::to_string(depth) + " bits of grey", pnmPicture(1, (1 << depth) - 1), {},
            depth == 16 ? 2 : 0);
    }
    for (const auto& [name, source] :
         {std::pair("TIFF, 0 is white", pnmPicture(1)), {"TIFF, 0 is white, 1 bit", bits}}) {
        files.push_back({name, source, {{"pamtotiff", "-miniswhite", "-output=@out"}}, reads});
    }
    for (const char* const count : {"2", "12", "200"}) {
        files.push_back({"TIFF, " + std::string(count) + " colours",
                         colors,
                         {{"pnmquant", count}, {"pamtotiff", "-output=@out"}},
                         reads});
    }
    add("to be turned", colors, {});
    // tiffset changes the file in place and prints no picture, so cat has to hand it on. The shell
    // gets the file name as $0, the first argument after the script.
    files.back().makes.push_back({"sh", "-c", "tiffset -s 274 6 $0 && cat $0", "@in"});
    // -orientraw makes tifftopnm ignore the orientation, so pamflip has to turn the picture
    // afterwards.
    files.back().reads.push_back({"pamflip", "-cw"});
}

}  // namespace

std::string pnmPicture(int components, int largest) {
    std::string text = (components == 1 ? "P5 " : "P6 ") + std::to_string(pictureColumns) + " " +
                       std::to_string(pictureRows) + "\n" + std::to_string(largest) + "\n";
    for (int row = 0; row < pictureRows; ++row) {
        for (int column = 0; column < pictureColumns; ++column) {
            for (int i = 0; i < components; ++i) {
                const int value = valueAt(i, column, row, largest);
                // PNM stores samples in two bytes, high byte first, once the largest value exceeds
                // 255: 300 becomes 1 and 44.
                if (largest > 255) {
                    text += static_cast<char>(value >> 8);
                }
                text += static_cast<char>(value);
            }
        }
    }
    return text;
}

std::string flagPicture() {
    std::string points = "P6 20 10 255\n";
    for (int y = 0; y < 10; ++y) {
        for (int x = 0; x < 20; ++x) {
            // Both corners are 5 x 5 dots: green covers x and y from 0 to 4, blue covers x from 15
            // to 19 and y from 5 to 9.
            const bool isGreen = x < 5 && y < 5;
            const bool isBlue = x >= 15 && y >= 5;
            points += isGreen || isBlue ? '\0' : '\xFF';
            points += isGreen ? '\xFF' : '\0';
            points += isBlue ? '\xFF' : '\0';
        }
    }
    return points;
}

std::vector<PictureFile> pictureFiles() {
    const std::string colors = pnmPicture(3);
    const std::string greys = pnmPicture(1);
    const Pipeline jpeg = {{"jpegtopnm"}};
    const Pipeline png = {{"pngtopam"}};
    const Pipeline gif = {{"giftopnm"}};
    const Pipeline bmp = {{"bmptopnm"}};
    // Where pnmquant reduces the colours, `source` still holds the full picture, so the file
    // differs from it even in a lossless format.
    std::vector<PictureFile> files = {
        {"JPEG", colors, {{"cjpeg", "-quality", "90"}}, jpeg, 2},
        {"JPEG, progressive", colors, {{"cjpeg", "-progressive"}}, jpeg, 2},
        {"JPEG, grey", greys, {{"cjpeg", "-grayscale"}}, jpeg, 2},
        {"JPEG, RGB", colors, {{"cjpeg", "-rgb"}}, jpeg, 2},
        {"JPEG, arithmetic", colors, {{"cjpeg", "-arithmetic"}}, jpeg, 2},
        {"JPEG, restarts", colors, {{"cjpeg", "-restart", "1"}}, jpeg, 2},
        {"PNG", colors, {{"pnmtopng"}}, png},
        {"PNG, interlaced", colors, {{"pnmtopng", "-interlace"}}, png},
        {"PNG, 16 bits", pnmPicture(3, 65535), {{"pnmtopng"}}, png, 2},
        {"PNG, 16 bits of grey", pnmPicture(1, 65535), {{"pnmtopng"}}, png, 2},
        {"PNG, 200 colours", colors, {{"pnmquant", "200"}, {"pnmtopng"}}, png},
        {"PNG, 12 colours, interlaced", colors, {{"pnmquant", "12"}, {"pnmtopng", "-interlace"}}, png},
        {"PNG, grey, interlaced", pnmPicture(1, 3), {{"pnmtopng", "-interlace"}}, png},
        {"GIF", colors, {{"pnmquant", "256"}, {"pamtogif"}}, gif},
        {"GIF, 12 colours", colors, {{"pnmquant", "12"}, {"pamtogif"}}, gif},
        {"GIF, 2 colours", colors, {{"pnmquant", "2"}, {"pamtogif"}}, gif},
        {"GIF, interlaced", colors, {{"pnmquant", "99"}, {"pamtogif", "-interlace"}}, gif},
        {"BMP", colors, {{"ppmtobmp", "-bpp", "24"}}, bmp},
        {"BMP, 8 bits", colors, {{"pnmquant", "200"}, {"ppmtobmp"}}, bmp},
        {"BMP, 4 bits", colors, {{"pnmquant", "16"}, {"ppmtobmp", "-bpp", "4"}}, bmp},
        {"BMP, 1 bit", colors, {{"pnmquant", "2"}, {"ppmtobmp", "-bpp", "1"}}, bmp},
        {"BMP, old header", colors, {{"pnmquant", "200"}, {"ppmtobmp", "-os2"}}, bmp},
    };
    for (const int depth : {1, 2, 4, 8}) {
        // pnmtopng picks the bit depth from the largest value, here 1, 3, 15 or 255.
        files.push_back({"PNG, " + std::to_string(depth) + " bits of grey",
                         pnmPicture(1, (1 << depth) - 1),
                         {{"pnmtopng"}},
                         png});
    }
    addTiffFiles(files);
    return files;
}
