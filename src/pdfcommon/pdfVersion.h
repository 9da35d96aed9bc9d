#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace PdfCommon {

// The versions that an output can get. A source with a later version counts as 1.7, but the output keeps the
// header of this source.
enum class PdfVersion : std::uint8_t { UNKNOWN, V1_0, V1_1, V1_2, V1_3, V1_4, V1_5, V1_6, V1_7 };

inline constexpr std::array<const char*, 9> versionHeaders = {
    "", "%PDF-1.0", "%PDF-1.1", "%PDF-1.2", "%PDF-1.3", "%PDF-1.4", "%PDF-1.5", "%PDF-1.6", "%PDF-1.7"};

constexpr const char* headerOf(PdfVersion version) {
    return versionHeaders[static_cast<std::size_t>(version)];
}

// The lowest of these versions that the text names, as in "%PDF-1.4". UNKNOWN when the text names none of
// them.
constexpr PdfVersion versionIn(std::string_view text) {
    for (std::size_t i = 1; i < versionHeaders.size(); ++i) {
        if (text.find(std::string_view(versionHeaders[i]).substr(1)) != std::string_view::npos) {
            return static_cast<PdfVersion>(i);
        }
    }
    return PdfVersion::UNKNOWN;
}

}  // namespace PdfCommon
