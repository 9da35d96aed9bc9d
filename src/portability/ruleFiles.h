#pragma once

#include <string>

namespace quillmark {

class CharsetRegistry;

// Adds the charset that a rule file of the folder defines, with its code sets. Returns true also for a
// charset that is already registered. Returns false for a file that defines no charset or cannot be used.
bool readRuleFile(CharsetRegistry& registry, const std::string& folder, const std::string& fileName);

}  // namespace quillmark
