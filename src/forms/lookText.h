#pragma once

// For the library's own sources.

#include <functional>
#include <set>
#include <string>
#include <string_view>

namespace PDF_Base {
class ByteCursor;
}

namespace PDF_Acroform {

// What the operators of a look paint. A look is the appearance stream of a widget.
struct LookContent {
    float textSize = 0;             // the size of the last font
    std::set<std::string> fonts;    // the names of the fonts that it writes with
    std::set<std::string> objects;  // the names of the XObjects that it paints
    bool isSeen = false;            // whether it paints anything
};

// `addText` gets each string with the name of its font, which is empty when no font was chosen.
LookContent readLook(std::string_view operators,
                     const std::function<void(const std::string& font, const std::string& codes)>& addText);

// Returns the bytes of a hexadecimal string whose opening bracket has just been read.
std::string readHexString(PDF_Base::ByteCursor& cursor);

// Whether the operator paints a path, a shading or an XObject.
bool isPaintingOperator(std::string_view word);

}  // namespace PDF_Acroform
