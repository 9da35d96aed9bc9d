#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "portability/cconv.h"
#include "portability/conversionTable.h"

namespace quillmark {

class CharsetRegistry;

enum class CodeSetKind : std::uint16_t { base = 1, difference = 2, userDefined = 3 };

// A coded character set of fixed width, shared by all charsets that name it.
struct CodeSet {
    CodeSet(std::uint32_t setId, CodeSetKind setKind, int setWidth)
        : id(setId),
          kind(setKind),
          width(setWidth),
          decodeTable(4, ConversionTable::Direction::decode),
          encodeTable(setWidth, ConversionTable::Direction::encode) {}

    bool isUserDefined() const { return kind == CodeSetKind::userDefined; }
    bool hasUserCode(std::uint32_t code) const {
        return isUserDefined() && code >= userStart && code - userStart < userCount;
    }

    std::uint32_t id;
    CodeSetKind kind;
    int width;  // bytes in a code, 1 to 4
    ConversionTable decodeTable;
    ConversionTable encodeTable;
    std::uint32_t userStart = 0;
    std::uint32_t userCount = 0;
};

using DifferenceTables = std::vector<std::unique_ptr<ConversionTable>>;

}  // namespace quillmark

struct CconvCharset {
    std::string name;  // lower case
    std::uint32_t id = 0;
    std::string encodeRuleName;
    std::string decodeRuleName;
    std::vector<quillmark::CodeSet*> codeSets;                  // a user-defined set is always the last one
    std::vector<quillmark::DifferenceTables> differenceTables;  // one list for each of the other sets
    const quillmark::CharsetRegistry* registry = nullptr;

    // Searches only the sets of this charset.
    const quillmark::CodeSet* findCodeSet(std::uint32_t setId) const;
};

namespace quillmark {

// All that the conversion knows about charsets: the definitions in the rule files of one folder. Records are
// only added, never removed. Each record has an ID. A search by name first computes the ID from the name.
class KVL_EXPORT CharsetRegistry {
public:
    // `folder` ends with a slash. A missing folder gives an empty registry.
    explicit CharsetRegistry(std::string folder);
    ~CharsetRegistry();

    // Reads the rule files, and adds the charsets that aren't known yet. Returns false when the folder has no
    // usable rule file.
    bool loadRules();

    // Returns null for an unknown name, and for a name of 260 bytes or more.
    const CconvCharset* findCharset(const char* name) const;
    const CconvCharset* findCharset(std::uint32_t id) const;
    const CodeSet* findCodeSet(std::uint32_t id) const;
    const std::vector<std::unique_ptr<CconvCharset>>& charsets() const { return charsets_; }

    bool ensureLoaded(ConversionTable& table) const;

    void add(std::unique_ptr<CconvCharset> charset);
    // Registers the set, unless another set has the same ID. Returns the set that is registered under this
    // ID.
    CodeSet* add(std::unique_ptr<CodeSet> codeSet);

private:
    std::string folder_;
    std::vector<std::unique_ptr<CconvCharset>> charsets_;
    std::vector<std::unique_ptr<CodeSet>> codeSets_;
    mutable std::mutex building_;
};

// The registry that the functions of cconv.h use: made at the first call, never destroyed.
CharsetRegistry& processRegistry();

}  // namespace quillmark
