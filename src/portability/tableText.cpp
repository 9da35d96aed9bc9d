/*
 * Reads the raw bytes of a table file and turns such bytes into code points, in the encoding and
 * byte order that the caller names. It also builds the paths of these files. The functions share
 * no state, and a failed read gives no reason.
 */
#include "portability/tableText.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "portability/charsetIds.h"

namespace quillmark {

std::optional<std::string> readTableFile(const std::string& path) {
    std::error_code error;
    const std::uintmax_t size = std::filesystem::file_size(path, error);  // this fails for folders
    if (error) {
        return std::nullopt;
    }
    // If the file has become shorter since its size was taken, read() fails, so partial content is
    // never returned.
    std::string content(size, '\0');
    if (!std::ifstream(path, std::ios::binary).read(content.data(), static_cast<std::streamsize>(size))) {
        return std::nullopt;
    }
    return content;
}

std::u32string decodeTableText(std::string_view bytes, TableTextForm form) {
    const std::size_t width = form.encoding == TableEncoding::ucs4 ? 4 : 2;
    std::u32string text;
    text.reserve(bytes.size() / width);
    for (std::size_t start = 0; start + width <= bytes.size(); start += width) {
        char32_t unit = 0;
        for (std::size_t i = 0; i < width; ++i) {
            unit =
                unit << 8 | static_cast<unsigned char>(bytes[start + (form.bigEndian ? i : width - 1 - i)]);
        }
        // Only a low surrogate directly behind a high one is joined: D83D DE00 becomes 1F600.
        // Other surrogates stay as single values, as do all units of UCS-2 and UCS-4.
        const bool isPair = form.encoding == TableEncoding::utf16 && unit >= 0xDC00 && unit <= 0xDFFF &&
                            !text.empty() && text.back() >= 0xD800 && text.back() <= 0xDBFF;
        if (isPair) {
            text.back() = 0x10000 + ((text.back() - 0xD800) << 10) + (unit - 0xDC00);
        } else {
            text.push_back(unit);
        }
    }
    return text;
}

std::string tablePath(const std::string& folder, std::string_view name) {
    const std::size_t baseStart = name.rfind('/') + 1;  // 0 when there is no slash
    // Folders within `name` keep their case: with the folder "t/", "Sub/KANA.TXT" gives
    // "t/Sub/kana.txt".
    std::string path = folder + std::string(name.substr(0, baseStart));
    std::transform(name.begin() + static_cast<std::ptrdiff_t>(baseStart), name.end(),
                   std::back_inserter(path), toAsciiLower);
    return path;
}

}  // namespace quillmark
