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

// Decodes a text into one element for each character; a byte-order mark is a character, too. A last character
// that is cut is left out.
std::u32string decodeTableText(std::string_view bytes, TableTextForm form);

// The path of a file that a rule file names. The folder in the name stays as it is, the rest becomes lower
// case.
std::string tablePath(const std::string& folder, std::string_view name);

}  // namespace quillmark
