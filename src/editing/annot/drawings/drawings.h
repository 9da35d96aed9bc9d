#pragma once

#include <string_view>

// The pictures of notes, attached files and stamps, in PDF operators. They are made at build time from the
// texts beside this file.

namespace PDF_Base {

struct IconDrawing {
    std::string_view name;
    int width, height;  // it fills the area from (0, 0) to there
    std::string_view normal;
    std::string_view pressed;
};

struct StampDrawing {
    std::string_view name;
    bool isEnglish;
    double box[4];  // left, bottom, right, top
    std::string_view content;
};

// Null for a name without a picture. Names come without their slash.
const IconDrawing* findIcon(std::string_view name);
const StampDrawing* findStamp(std::string_view name, bool isEnglish);

}  // namespace PDF_Base
