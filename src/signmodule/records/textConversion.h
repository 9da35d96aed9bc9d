#pragma once

// Conversion of texts, and of bytes to hexadecimal digits. For the library's own sources.

#include <string>
#include <string_view>

#include "signmodule/records/wideString.h"

namespace PdfDigSigSub {

inline std::u16string_view viewOf(const WynWString& text) {
    return text.empty() ? std::u16string_view() : std::u16string_view(text.c_str());
}

// Narrow texts have the encoding that quillmark::narrowEncoding() names. File paths may have another
// encoding: never convert them with these functions.
std::string narrowOf(const WynWString& text);
WynWString wideOf(std::string_view narrow);

// Converts a text that the signer agrees to. When the encoding lacks a letter of it, throws a QmToolException
// with the code QM_ERROR_PARAMETER, whose reason names the encoding.
std::string signedTextOf(const WynWString& text);

std::u16string hexOf(std::string_view bytes);  // upper case

}  // namespace PdfDigSigSub
