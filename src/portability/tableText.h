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

// Nothing when the file cannot be opened or read in full.
std::optional<std::string> readTableFile(const std::string& path);

// One element for each character, a byte-order mark included. A cut last character is left out.
std::u32string decodeTableText(std::string_view bytes, TableTextForm form);

// The path of a file that a rule file names: the folder of the name is kept, the rest is lowered.
std::string tablePath(const std::string& folder, std::string_view name);

}  // namespace quillmark
