#pragma once

#include <unicode/unistr.h>

#include <string_view>
#include <vector>

namespace TrelCommon {

// Splits a list of names, such as "x,y,width", at its commas. The names must be ASCII.
inline std::vector<icu::UnicodeString> splitNames(std::string_view list) {
    std::vector<icu::UnicodeString> names;
    for (std::size_t start = 0; start <= list.size();) {
        const std::size_t end = std::min(list.find(',', start), list.size());
        names.emplace_back(list.data() + start, static_cast<std::int32_t>(end - start), US_INV);
        start = end + 1;
    }
    return names;
}

}  // namespace TrelCommon
