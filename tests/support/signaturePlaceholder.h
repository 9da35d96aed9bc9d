#pragma once

#include <cstdint>
#include <string>

// A one-page PDF with a signature field that is ready to be signed. Its value has a placeholder for the
// signature, as the form library writes it: "/Contents", a blank, "<", 19,998 zeros, ">", 40 blanks.
struct PlaceholderPdf {
    std::string bytes;
    std::int64_t position = 0;  // a search for "/Contents" from this offset finds the placeholder
    std::int64_t hole = 0;      // the offset of the placeholder's "<"
};

constexpr std::int64_t placeholderHoleSize = 20000;

PlaceholderPdf makePlaceholderPdf();
