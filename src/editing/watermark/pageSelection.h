#pragma once

// For the library's own sources.

#include <string_view>
#include <vector>

namespace PDFWaterMark {

struct DestPageInfoTD;

// The numbers of the chosen pages in ascending order; none for a list that can't be read.
std::vector<int> selectedPages(const DestPageInfoTD& wanted, int pageCount);

}  // namespace PDFWaterMark
