#pragma once

#include <cstdint>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "contents/image.h"
#include "pdfbase/document/document.h"
#include "support/pictureFiles.h"

// Tests compare what a page shows of a picture with what other programs read from the picture's file.

// Points of 8-bit red, green and blue, from the top left one on.
struct Points {
    int columns = 0;
    int rows = 0;
    std::vector<std::uint8_t> values;

    bool operator==(const Points&) const = default;
};

// The points of a PBM, PGM or PPM picture in its text or binary form.
Points pointsOf(const std::string& pnm);
// The largest difference between two values; 256 when the sizes differ.
int differenceOf(const Points& first, const Points& second);

// A document with one page, which the picture fills. Each pixel of the picture is 1/72 inch wide and high.
class PicturePage {
public:
    explicit PicturePage(const std::string& picture, const char* version = "%PDF-1.7");
    PicturePage(qmgs::GS_Graphic picture, const char* version);

    PDF_Base::PDFDocument document;
    std::unique_ptr<PDF_Base::PDFImage> image;

    // Returns the bytes of the document. `before` may hold operators that draw something behind the picture.
    std::string save(const std::string& before = {});

private:
    std::istringstream source_;
};

Points shownBy(const std::string& pdf);
