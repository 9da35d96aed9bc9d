#include "forms/signaturePlaceholder.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "pdfbase/signature/placeholder.h"

namespace PDF_Acroform {

using PDF_Base::makePlaceholder;

namespace {

constexpr std::string_view contentsKey = "/Contents";

// Takes a number off the text, and one blank behind it.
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
    const auto placeholder = makePlaceholder();
    // Read as far as needed: the key, one byte, the placeholder, and one byte more.
    std::string bytes;
    std::size_t key = std::string::npos;
    const auto isComplete = [&] {
        return key != std::string::npos &&
               bytes.size() > key + contentsKey.size() + 1 + placeholder->view().size();
    };
    for (char block[32768]; !isComplete() && file;) {
        file.read(block, sizeof block);
        const std::size_t searched = bytes.size() - std::min(bytes.size(), contentsKey.size());
        bytes.append(block, static_cast<std::size_t>(file.gcount()));
        key = key == std::string::npos ? bytes.find(contentsKey, searched) : key;
    }
    file.clear();

    std::string_view start = bytes;
    return isComplete() && skipNumber(start) && skipNumber(start) && start.starts_with("obj") &&
           bytes.compare(key + contentsKey.size() + 1, placeholder->view().size(), placeholder->view()) == 0;
}

}  // namespace PDF_Acroform
