#include "pdfbase/io/fileRange.h"

#include <algorithm>
#include <istream>
#include <memory>

namespace PDF_Base {

std::int64_t lengthOf(std::istream& file) {
    try {
        file.clear();
        file.seekg(0, std::ios::end);
        return file.tellg();
    } catch (const std::exception&) {  // the stream is set to throw
        return -1;
    }
}

bool readRange(std::istream& file, std::int64_t offset, std::int64_t length, const TakeBlock& take) {
    constexpr std::int64_t blockSize = 256 * 1024;
    if (offset < 0 || length < 0) {
        return false;
    }
    const auto block =
        std::make_unique_for_overwrite<char[]>(static_cast<std::size_t>(std::min(length, blockSize)));
    try {
        file.clear();
        file.seekg(offset);
        while (length > 0) {
            const std::int64_t size = std::min(length, blockSize);
            if (!file.read(block.get(), size) || !take({block.get(), static_cast<std::size_t>(size)})) {
                return false;
            }
            length -= size;
        }
        return file.good();
    } catch (const std::ios_base::failure&) {  // the stream is set to throw
        return false;
    }
}

std::optional<std::string> textAt(std::istream& file, std::int64_t offset, std::int64_t length) {
    std::string text;
    const bool isRead = readRange(file, offset, length, [&text](std::string_view bytes) {
        text += bytes;
        return true;
    });
    return isRead ? std::optional(text) : std::nullopt;
}

}  // namespace PDF_Base
