#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "portability/tableText.h"

namespace quillmark {

// One direction of a code set: code to code point, or code point to code. The table is read from its source
// in the table folder at its first use; a binary cache beside the source spares later processes the parsing.
class ConversionTable {
public:
    enum class Direction { encode, decode };

    // `width` is the number of bytes in a stored value.
    ConversionTable(int width, Direction direction) : width_(width), direction_(direction) {}

    // Without a source every key is its own value.
    void setSource(std::string file, TableTextForm form);

    // Whether the table is in use. A table that turned out empty becomes so at the second call. `building`
    // is held while the table is read.
    bool ensureLoaded(const std::string& folder, std::mutex& building);

    // 0: there is no such key, or the table has a source and is not loaded.
    std::uint32_t lookup(std::uint32_t key) const {
        if (!loaded_.load(std::memory_order_acquire)) {
            return sourceFile_.empty() ? key : 0;
        }
        if (key >= minKey_ && key <= maxKey_) {
            for (const Block& block : blocks_) {
                if (block.covers(key)) {
                    return block.values[key - block.firstKey];
                }
            }
        }
        return 0;
    }

    // Whether any key from first to last can lie in the table.
    bool mayHold(std::uint32_t first, std::uint32_t last) const;

    int width() const { return width_; }

private:
    struct Block {
        std::uint32_t firstKey;
        std::vector<std::uint32_t> values;  // 0: no entry

        bool covers(std::uint32_t key) const { return key >= firstKey && key - firstKey < values.size(); }
    };

    void build(const std::string& folder);
    void readCache(std::string_view cache);
    std::string readSource(std::u32string_view source);
    void store(std::uint32_t code, std::uint32_t codePoint);

    int width_;
    Direction direction_;
    std::string sourceFile_;
    TableTextForm sourceForm_;

    // Written under the mutex before loaded_ is set, only read afterwards.
    std::vector<Block> blocks_;
    std::uint32_t minKey_ = 0;
    std::uint32_t maxKey_ = 0;
    bool wasBuilt_ = false;
    std::atomic<bool> loaded_ = false;
};

}  // namespace quillmark
