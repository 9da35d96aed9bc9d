#pragma once

// For the library's own sources.

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "pdfbase/annotations/widgetRecords.h"

namespace PDF_Acroform {

// The operator that sets a fill colour with this number of components.
struct ColorOperator {
    std::string_view name;
    std::size_t components;
};
inline constexpr std::array<ColorOperator, 3> colorOperators = {{{"g", 1}, {"rg", 3}, {"k", 4}}};

// The colour in RGB; COLOR_NONE when no colour has this number of components.
PDF_Base::PL_ColorTD rgb(std::span<const float> components);

// The default appearance of a field's text. In a file, it looks like "/Helv 12 Tf 0 0 1 rg".
struct TextStyle {
    std::string font;  // the name of the font in the form's resources, with the slash
    float size = 0;    // 0: as large as fits
    PDF_Base::PL_ColorTD color;
};

// Reads a default appearance. Returns nothing for a text that is much longer than any real default
// appearance.
std::optional<TextStyle> readTextStyle(std::string_view text);

}  // namespace PDF_Acroform
