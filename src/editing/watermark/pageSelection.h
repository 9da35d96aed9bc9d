#pragma once

// For the library's own sources.

#include <string_view>
#include <vector>

namespace PDFWaterMark {

struct DestPageInfoTD;

// The chosen pages of a document of so many, in their order; none for a list that cannot be read.
std::vector<int> selectedPages(const DestPageInfoTD& wanted, int pageCount);

}  // namespace PDFWaterMark
