#pragma once

#include <string_view>

// The pictures of notes, attached files and stamps, in PDF operators. They are made at build time from
// icons.txt and stamps.txt.

namespace PDF_Base {

struct IconDrawing {
    std::string_view name;
    int width, height;  // the drawing fills the area from (0, 0) to (width, height)
    std::string_view normal;
    std::string_view pressed;
};

struct StampDrawing {
    std::string_view name;
    bool isEnglish;
    double box[4];  // left, bottom, right, top
    std::string_view content;
};

// Return the drawing with this name; null when there is none. The name has no slash in front.
const IconDrawing* findIcon(std::string_view name);
const StampDrawing* findStamp(std::string_view name, bool isEnglish);

}  // namespace PDF_Base
