#pragma once

#include <string>
#include <vector>

// Runs the programs of the pipeline one after the other. Each program gets the output of the one before it as
// its input. For programs that read or write files, "@in" and "@out" stand for the names of these files.
using Pipeline = std::vector<std::vector<std::string>>;
std::string runPipeline(const Pipeline& pipeline, const std::string& input);

// A small picture as PGM (1 component) or PPM (3 components). Its colours change slowly, except at some hard
// edges.
std::string pnmPicture(int components, int largest = 255);
// A picture of 20 x 10 dots as PPM. Two corners show whether it was turned: the picture is red, but green in
// the upper left corner and blue in the lower right corner.
std::string flagPicture();
// The size of the pictures that pnmPicture() makes.
inline constexpr int pictureColumns = 37;  // no multiple of 8
inline constexpr int pictureRows = 23;

// A picture file made by another program, and how others read it.
struct PictureFile {
    std::string name;
    std::string source;  // the picture as PNM
    Pipeline makes;
    Pipeline reads;     // turns the file into PNM again
    int tolerance = 0;  // the largest allowed difference between two readers, for samples from 0 to 255

    std::string bytes() const { return runPipeline(makes, source); }
};
// Picture files in the formats BMP, GIF, JPEG, PNG and TIFF, made with many different options. None is
// transparent.
std::vector<PictureFile> pictureFiles();
