#pragma once

#include <array>
#include <optional>
#include <string_view>

#include "pdfbase/document/document.h"

// The pictures that viewers show for notes, attached files and stamps. iconAppearance() and stampAppearance()
// add the drawings to the document, and return a dictionary for the entry /AP of an annotation. The names of
// icons and stamps are given without a slash, such as "Help".

namespace PDF_Base {

// The colour and opacity of a picture. Numbers outside 0 to 1 count as not given.
struct Look {
    std::optional<std::array<float, 3>> color;
    std::optional<float> opacity;

    bool operator==(const Look&) const = default;
};

// Width and height of an icon or stamp, 0 for a name without a picture.
struct PictureSize {
    float width = 0;
    float height = 0;
};
PictureSize iconSize(std::string_view name);
inline constexpr PictureSize stampSize = {199, 52};

PDFSmartPtr<PDFDictionary> iconAppearance(PDFDocument& document, std::string_view name, const Look& look);
// The picture of a stamp, in the document's language for annotations. Stamps keep their own colours.
PDFSmartPtr<PDFDictionary> stampAppearance(PDFDocument& document, std::string_view name, const Look& look);

}  // namespace PDF_Base
