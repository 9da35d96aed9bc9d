#include "portability/charsetRegistry.h"

#include <algorithm>
#include <cstring>
#include <filesystem>

#include "platform/paths.h"
#include "portability/charsetIds.h"
#include "portability/ruleFiles.h"

namespace quillmark {

namespace {

// Returns the first record with this ID, or null.
template <typename Pointers>
auto findById(const Pointers& records, std::uint32_t id) {
    const auto place =
        std::find_if(records.begin(), records.end(), [id](const auto& record) { return record->id == id; });
    return place == records.end() ? nullptr : &**place;
}

// The names of the XML files in the folder, sorted so that the same file comes first on every system.
std::vector<std::string> xmlFiles(const std::string& folder) {
    std::vector<std::string> names = namesIn(folder);
    std::erase_if(names, [](const std::filesystem::path& name) { return name.extension() != ".xml"; });
    return names;
}

}  // namespace

CharsetRegistry::CharsetRegistry(std::string folder) : folder_(std::move(folder)) {
    loadRules();
}

CharsetRegistry::~CharsetRegistry() = default;

// The folder also has files that only describe a part of a charset. They don't count as rule files.
bool CharsetRegistry::loadRules() {
    bool hasRules = false;
    for (const std::string& name : xmlFiles(folder_)) {
        hasRules = readRuleFile(*this, folder_, name) || hasRules;
    }
    return hasRules;
}

const CconvCharset* CharsetRegistry::findCharset(const char* name) const {
    const std::size_t length = name ? strnlen(name, 260) : 260;
    return length < 260 ? findCharset(charsetId(std::string_view(name, length))) : nullptr;
}

const CconvCharset* CharsetRegistry::findCharset(std::uint32_t id) const {
    return findById(charsets_, id);
}

const CodeSet* CharsetRegistry::findCodeSet(std::uint32_t id) const {
    return findById(codeSets_, id);
}

bool CharsetRegistry::ensureLoaded(ConversionTable& table) const {
    return table.ensureLoaded(folder_, building_);
}

void CharsetRegistry::add(std::unique_ptr<CconvCharset> charset) {
    charset->registry = this;
    charsets_.push_back(std::move(charset));
}

CodeSet* CharsetRegistry::add(std::unique_ptr<CodeSet> codeSet) {
    if (CodeSet* known = findById(codeSets_, codeSet->id)) {
        return known;
    }
    codeSets_.push_back(std::move(codeSet));
    return codeSets_.back().get();
}

}  // namespace quillmark

const quillmark::CodeSet* CconvCharset::findCodeSet(std::uint32_t setId) const {
    return quillmark::findById(codeSets, setId);
}
