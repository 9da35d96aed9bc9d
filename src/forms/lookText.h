#pragma once

// For the library's own sources.

#include <set>
#include <string>
#include <string_view>

namespace PDF_Acroform {

// Returns the text in the strings of a look, which is the appearance stream of a widget. `content` holds the
// operators of this stream. The text is right only when each byte of the strings is the code of its character
// in Latin-1.
std::u16string textOfLook(std::string_view content);

// The names of the fonts that a look writes with.
std::set<std::string> fontsOfLook(std::string_view content);

// Whether the text of a look shows the value. The text may differ from the value, because the field's script
// formats it, and only viewers can run that script. For example, "1 Mar 2024" shows the value "2024-03-01"
// when the script formats dates. In cases of doubt, the result is false.
bool showsFormatted(std::u16string_view look, std::u16string_view value, std::u16string_view script);

}  // namespace PDF_Acroform
