#pragma once

#include <string>
#include <vector>

#include "sampleEncoders.h"

// A picture of black and white dots. In `bits`, 1 is black, and each row begins with a new byte. The unused
// bits at the end of a row are 0.
struct DotPicture {
    int columns = 0;
    int rows = 0;
    Bytes bits;

    DotPicture() = default;
    DotPicture(int width, int height)
        : columns(width), rows(height), bits(rowBytes() * std::size_t(height)) {}
    // Takes samples with any padding. `black` is the value of a black dot: 0 or 1.
    DotPicture(int width, int height, const Bytes& samples, int black);

    std::size_t rowBytes() const { return (std::size_t(columns) + 7) / 8; }
    bool at(int x, int y) const {
        return x >= 0 && x < columns && y >= 0 && y < rows &&
               (bits[std::size_t(y) * rowBytes() + std::size_t(x) / 8] >> (7 - x % 8) & 1) != 0;
    }
    void set(int x, int y, bool black);
    // The samples, in which black dots have the value `black`. The padding is white.
    Bytes samples(int black) const;
    bool operator==(const DotPicture&) const = default;
};

// Something like a page: rows of small shapes, a line across the page, and a few rows of random dots.
DotPicture drawnPage(int columns, int rows);

std::string pbmOf(const DotPicture& picture);
DotPicture readPbm(const std::string& text);

// Returns the picture as `tiffcp -c method` compresses it, without the rest of the TIFF file.
Bytes faxDataOf(const DotPicture& picture, const std::string& method);

// Returns the black and white pictures that `pdfimages` finds in a PDF file.
std::vector<DotPicture> pdfImages(const std::string& path);

// Makes bytes from digits such as "0011 01". The missing bits of the last byte are 0.
Bytes bits(const std::string& text);
