#pragma once

// For the library's own sources.

#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace PDF_Base {
class ByteCursor;
}

namespace PDF_Acroform {

// What the operators of a look paint. A look is the appearance stream of a widget.
struct LookContent {
    struct Text {
        std::string font;   // its name; empty when none was chosen
        std::string codes;  // the bytes of the strings: codes of this font
    };

    std::vector<Text> texts;        // none of them is empty
    float textSize = 0;             // the size of the last font
    std::set<std::string> fonts;    // the names of the fonts that it writes with
    std::set<std::string> objects;  // the names of the XObjects that it paints
    bool isSeen = false;            // whether it paints anything
};
LookContent readLook(std::string_view operators);

// Returns the bytes of a hexadecimal string whose opening bracket has just been read.
std::string readHexString(PDF_Base::ByteCursor& cursor);

// Whether the operator paints a path, a shading or an XObject.
bool isPaintingOperator(std::string_view word);

}  // namespace PDF_Acroform
