/*
 * Writes the value that keeps room for a signature, and measures such a room again in a written
 * text.
 */
#include "pdfbase/signature/placeholder.h"

#include <string>

namespace PDF_Base {

std::optional<SignatureRoom> SignatureRoom::in(std::string_view text) {
    if (!text.empty() && text.front() != '<') {
        return SignatureRoom();
    }
    // Begins behind the "<". An empty text or "<000" gives no value, since more zeros may follow.
    const std::size_t end = text.find_first_not_of('0', 1);
    if (end == std::string_view::npos) {
        return std::nullopt;
    }
    if (text[end] != '>' || end == 1) {
        return SignatureRoom();
    }
    const std::size_t behind = text.find_first_not_of(' ', end + 1);
    // In "<0000>   /" the hole has 6 bytes and the range field 3.
    return behind == std::string_view::npos ? std::nullopt
                                            : std::optional(SignatureRoom{end + 1, behind - end - 1});
}

PDFSmartPtr<PDFOriginObj> makePlaceholder(std::size_t zeros) {
    constexpr std::size_t roomForRange = 72;  // enough for three numbers of 18 digits
    const std::string bytes = '<' + std::string(zeros, '0') + '>' + std::string(roomForRange, ' ');
    return makeObject<PDFOriginObj>(bytes.data(), static_cast<long>(bytes.size()));
}

}  // namespace PDF_Base
