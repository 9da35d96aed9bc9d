#pragma once

#include <cstdint>
#include <string>

// A one-page PDF with a signature field whose value waits for its signature, as the form library writes it:
// "/Contents", a blank, "<", 19,998 zeros, ">", 40 blanks.
struct PlaceholderPdf {
    std::string bytes;
    std::int64_t position = 0;  // an offset before the placeholder's "/Contents" and after any other
    std::int64_t hole = 0;      // the offset of the "<" behind it
};

constexpr std::int64_t placeholderHoleSize = 20000;

PlaceholderPdf makePlaceholderPdf();
