#pragma once

#include <string>
#include <vector>

// Runs one program after the other, each over the output of the one before. Programs that want files find
// them in the place of "@in" and "@out".
using Pipeline = std::vector<std::vector<std::string>>;
std::string runPipeline(const Pipeline& pipeline, const std::string& input);

// A small picture of ramps with some hard edges as PGM (1 component) or PPM (3).
std::string pnmPicture(int components, int largest = 255);
// A picture of 20 x 10 dots as PPM that shows how it lies: red, with green in the upper left corner and blue
// in the lower right one.
std::string flagPicture();
inline constexpr int pictureColumns = 37;  // no multiple of 8
inline constexpr int pictureRows = 23;

// A picture file made by another program, and how others read it.
struct PictureFile {
    std::string name;
    std::string source;  // PNM
    Pipeline makes;
    Pipeline reads;     // turns the file into PNM again
    int tolerance = 0;  // the difference allowed between two readers, of 255

    std::string bytes() const { return runPipeline(makes, source); }
};
// Every kind of picture file that the programs of the five formats can make. None is transparent.
std::vector<PictureFile> pictureFiles();
