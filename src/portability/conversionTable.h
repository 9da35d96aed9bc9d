#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "portability/tableText.h"

namespace quillmark {

// The table of a code set for one direction: from codes to code points, or from code points to codes. The
// table is read from its source in the table folder when somebody first needs it. Later processes read a
// binary cache beside the source, which is quicker.
class ConversionTable {
public:
    enum class Direction { encode, decode };

    // `width` is the number of bytes in a stored value.
    ConversionTable(int width, Direction direction) : width_(width), direction_(direction) {}

    // Without this call, lookup() returns the key itself.
    void setSource(std::string file, TableTextForm form);

    // Loads the table if needed. Returns false when setSource() wasn't called. When the table turns out to be
    // empty, such as when its file is missing, the first call returns false, and later calls return true.
    // `building` is locked while the table is read.
    bool ensureLoaded(const std::string& folder, std::mutex& building);

    // Returns the value of the key. Returns 0 when the table doesn't have the key, and when the table has a
    // source but isn't loaded.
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

    // Whether the table may have any key from `first` to `last`.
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

    // These members are written while `building` of ensureLoaded() is locked. Once loaded_ is true, they are
    // only read.
    std::vector<Block> blocks_;
    std::uint32_t minKey_ = 0;
    std::uint32_t maxKey_ = 0;
    bool wasBuilt_ = false;
    std::atomic<bool> loaded_ = false;
};

}  // namespace quillmark
