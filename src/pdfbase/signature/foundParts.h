#pragma once

// For the library's own sources.

#include <cstdint>
#include <iosfwd>
#include <vector>

namespace PDF_Base {

// What somebody finds who searches the file for objects, whether or not anything refers to them.
struct FoundObject {
    std::int64_t start;       // behind the keyword
    std::int64_t head = -1;   // of the first digits of "1 0 obj"; without one readers see other numbers
    unsigned number = 0;      // of those that have a head
    unsigned generation = 0;  // likewise
};

struct FoundParts {
    std::vector<FoundObject> objects;  // in the file's order
    std::vector<std::int64_t> tables;  // behind the keyword "xref"
    std::vector<std::int64_t> ranges;  // behind the name "/ByteRange"
};

enum class PartsToFind { ALL, OBJECTS };

// False when the file cannot be read.
[[nodiscard]] bool findParts(std::istream& file, FoundParts& found, PartsToFind wanted = PartsToFind::ALL);

}  // namespace PDF_Base
