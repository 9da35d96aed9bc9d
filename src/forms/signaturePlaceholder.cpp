#include "forms/signaturePlaceholder.h"

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>

#include "pdfbase/signature/placeholder.h"

namespace PDF_Acroform {

using PDF_Base::makePlaceholder;
using PDF_Base::SignatureRoom;

namespace {

constexpr std::string_view contentsKey = "/Contents";

// Removes a number and the blank behind it from the start of the text. Returns false when the text doesn't
// begin with both.
bool skipNumber(std::string_view& text) {
    const std::size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
    if (digits == 0 || digits == text.size() || text[digits] != ' ') {
        return false;
    }
    text.remove_prefix(digits + 1);
    return true;
}

}  // namespace

bool hasPlaceholder(std::istream& file, std::int64_t offset) {
    file.clear();
    if (offset < 0 || !file.seekg(offset)) {
        file.clear();
        return false;
    }
    // Blocks are read until the size of the room behind /Contents is known, or until the file ends.
    std::string bytes;
    std::size_t key = std::string::npos;
    std::optional<SignatureRoom> room;
    const auto value = [&] {
        return std::string_view(bytes).substr(std::min(bytes.size(), key + contentsKey.size() + 1));
    };
    for (char block[32768]; !room && file;) {
        file.read(block, sizeof block);
        const std::size_t searched = bytes.size() - std::min(bytes.size(), contentsKey.size());
        bytes.append(block, static_cast<std::size_t>(file.gcount()));
        if (key == std::string::npos) {
            key = bytes.find(contentsKey, searched);
        }
        room = key == std::string::npos ? std::nullopt : SignatureRoom::in(value());
    }
    file.clear();

    std::string_view start = bytes;
    return room && room->hole >= SignatureRoom().hole && skipNumber(start) && skipNumber(start) &&
           start.starts_with("obj") && value().starts_with(makePlaceholder(room->hole - 2)->view());
}

}  // namespace PDF_Acroform
