#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "portability/export.h"

// The streams in which office documents keep title, author and other properties.

namespace quillmark {

enum PropertyType : std::uint32_t {
    shortProperty = 2,
    longProperty = 3,
    narrowTextProperty = 30,
    wideTextProperty = 31,
    timeProperty = 64,
    blobProperty = 65,
    vectorProperty = 0x1000,
};

struct StoredProperty {
    std::uint32_t id = 0;
    std::uint32_t type = 0;               // when `id` is 0: the number of names in `value`
    std::span<const std::uint8_t> value;  // all bytes from behind the type to the end of the section
};

struct PropertySection {
    std::array<std::uint8_t, 16> formatId{};
    std::uint32_t size = 0;                  // 0 when the section can't be read
    std::uint32_t count = 0;                 // as stored; a damaged section has fewer properties
    std::vector<StoredProperty> properties;  // those that lie within the section, in stored order
};

// Reads one value after the other, in the byte order of their set. When a value would go beyond the end,
// nothing more is read.
class KVL_EXPORT PropertyReader {
public:
    PropertyReader(std::span<const std::uint8_t> bytes, bool isBigEndian)
        : rest_(bytes), isBigEndian_(isBigEndian) {}

    std::optional<std::uint16_t> number16();
    std::optional<std::uint32_t> number32();
    std::optional<std::span<const std::uint8_t>> bytes(std::uint64_t count);
    std::size_t left() const { return rest_.size(); }

private:
    std::span<const std::uint8_t> rest_;
    bool isBigEndian_;
};

// All spans point to the bytes that were given to read().
struct KVL_EXPORT PropertySet {
    bool isBigEndian = false;
    std::uint32_t sectionCount = 0;  // as stored; a damaged set has fewer sections
    std::vector<PropertySection> sections;
    bool isWhole = false;  // false when some parts can't be read; the other parts are there

    enum class ByteOrder { littleEndian, asSetSays };
    static PropertySet read(std::span<const std::uint8_t> bytes, ByteOrder order);

    PropertyReader reader(std::span<const std::uint8_t> value) const { return {value, isBigEndian}; }
    // Returns the 16-bit units of a text, up to the first zero.
    std::u16string units(std::span<const std::uint8_t> bytes) const;
};

constexpr std::uint32_t codePageProperty = 1;
constexpr std::uint32_t utf16CodePage = 1200;

// Returns the code page that the section names, or nothing when it names none.
KVL_EXPORT std::optional<std::uint32_t> codePageOf(const PropertySet& set, const PropertySection& section);

}  // namespace quillmark
