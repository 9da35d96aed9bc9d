#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Functions for the text files that define the charsets. ruleFiles.cpp describes these files.

namespace quillmark {

enum class TableEncoding { utf16, ucs4, ucs2 };

struct TableTextForm {
    TableEncoding encoding = TableEncoding::utf16;
    bool bigEndian = false;
};

// Returns the content of the file, or nothing when the file cannot be opened or read completely.
std::optional<std::string> readTableFile(const std::string& path);

// Returns the code points of the text, with the byte-order mark if there is one. When the text ends in the
// middle of a unit of 2 or 4 bytes, the bytes of this unit are left out.
std::u32string decodeTableText(std::string_view bytes, TableTextForm form);

// Returns the path of a file in the folder of the tables. `folder` must end with a slash. The part of `name`
// behind the last slash becomes lower case.
std::string tablePath(const std::string& folder, std::string_view name);

}  // namespace quillmark
