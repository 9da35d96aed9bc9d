#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The text files of the table folder: rule files, subset files and table sources.

namespace quillmark {

enum class TableEncoding { utf16, ucs4, ucs2 };

struct TableTextForm {
    TableEncoding encoding = TableEncoding::utf16;
    bool bigEndian = false;
};

// Returns the content of the file, or nothing when the file cannot be opened or read completely.
std::optional<std::string> readTableFile(const std::string& path);

// Returns one code point for each character, and also for a byte-order mark. When the last character is cut,
// its bytes are left out.
std::u32string decodeTableText(std::string_view bytes, TableTextForm form);

// Returns the path of a file that a rule file names. The part of `name` behind the last slash becomes lower
// case.
std::string tablePath(const std::string& folder, std::string_view name);

}  // namespace quillmark
