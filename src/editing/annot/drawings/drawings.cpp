#include "editing/annot/drawings/drawings.h"

#include <algorithm>
#include <iterator>

namespace PDF_Base {

namespace {

#include "editing/annot/drawingTexts.h"

}  // namespace

const IconDrawing* findIcon(std::string_view name) {
    const auto* const found = std::find_if(std::begin(iconDrawings), std::end(iconDrawings),
                                           [name](const IconDrawing& icon) { return icon.name == name; });
    return found == std::end(iconDrawings) ? nullptr : found;
}

const StampDrawing* findStamp(std::string_view name, bool isEnglish) {
    const auto* const found = std::find_if(
        std::begin(stampDrawings), std::end(stampDrawings),
        [&](const StampDrawing& stamp) { return stamp.name == name && stamp.isEnglish == isEnglish; });
    return found == std::end(stampDrawings) ? nullptr : found;
}

}  // namespace PDF_Base
