#pragma once

#include <array>
#include <compare>
#include <string_view>

#include "pdfbase/export.h"

namespace PDF_Base {

// Properties that tell files apart without reading them whole. Two documents with equal keys probably hold
// the same file.
struct PDFCORE_EXPORT CFileKey {
    std::array<char, 4096> fileId{};  // both strings of /ID, then zeros
    int fileLength = 0;               // 0 for a document without a source
    int filePages = 0;
    int infoHash = 0;  // made of title, author, creator, both dates and producer

    bool operator==(const CFileKey&) const = default;
};

PDFCORE_EXPORT int hashFileKey(std::string_view bytes);

}  // namespace PDF_Base
