#include "portability/compound/propertySet.h"

#include <algorithm>

#include "platform/storedNumber.h"

namespace quillmark {

namespace {

// Reads the section that `bytes` hold. Returns false when a part of it lies outside of these bytes.
bool readSection(const PropertySet& set, std::span<const std::uint8_t> bytes, PropertySection& section) {
    PropertyReader table = set.reader(bytes);
    section.size = table.number32().value();
    section.count = table.number32().value();
    bool isWhole = true;
    for (std::uint32_t index = 0; index < section.count; ++index) {
        StoredProperty property;
        const std::optional<std::uint32_t> id = table.number32();
        const std::optional<std::uint32_t> offset = table.number32();
        if (!id || !offset) {
            return false;
        }
        if (*offset > bytes.size() || bytes.size() - *offset < 4) {
            isWhole = false;
            continue;
        }
        property.id = *id;
        property.type = storedNumber<std::uint32_t>(bytes, *offset, set.isBigEndian);
        property.value = bytes.subspan(*offset + 4);
        section.properties.push_back(property);
    }
    return isWhole;
}

}  // namespace

std::optional<std::uint16_t> PropertyReader::number16() {
    const auto found = bytes(2);
    return found ? std::optional(storedNumber<std::uint16_t>(*found, 0, isBigEndian_)) : std::nullopt;
}

std::optional<std::uint32_t> PropertyReader::number32() {
    const auto found = bytes(4);
    return found ? std::optional(storedNumber<std::uint32_t>(*found, 0, isBigEndian_)) : std::nullopt;
}

std::optional<std::span<const std::uint8_t>> PropertyReader::bytes(std::uint64_t count) {
    if (count > rest_.size()) {
        rest_ = {};
        return std::nullopt;
    }
    const auto found = rest_.first(static_cast<std::size_t>(count));
    rest_ = rest_.subspan(found.size());
    return found;
}

PropertySet PropertySet::read(std::span<const std::uint8_t> bytes, ByteOrder order) {
    constexpr std::size_t headerSize = 28;
    constexpr std::size_t leastSection = 8;
    PropertySet set;
    if (bytes.size() < headerSize) {
        return set;
    }
    set.isBigEndian = order == ByteOrder::asSetSays && storedNumber<std::uint16_t>(bytes, 0) == 0xFEFF;
    set.sectionCount = storedNumber<std::uint32_t>(bytes, 24, set.isBigEndian);
    set.isWhole = true;
    PropertyReader list = set.reader(bytes.subspan(headerSize));
    // All sections together may not be larger than the bytes: sections that share their bytes would make a
    // small file look like a huge one.
    std::size_t unclaimed = bytes.size();
    for (std::uint32_t index = 0; index < set.sectionCount; ++index) {
        PropertySection section;
        const auto formatId = list.bytes(section.formatId.size());
        const std::optional<std::uint32_t> offset = list.number32();
        if (!formatId || !offset) {
            set.isWhole = false;
            break;
        }
        std::ranges::copy(*formatId, section.formatId.begin());
        const std::size_t left = *offset < bytes.size() ? bytes.size() - *offset : 0;
        const std::uint32_t size =
            left < leastSection ? 0 : storedNumber<std::uint32_t>(bytes, *offset, set.isBigEndian);
        if (size < leastSection || size > left || size > unclaimed) {
            set.isWhole = false;
        } else {
            unclaimed -= size;
            set.isWhole = readSection(set, bytes.subspan(*offset, size), section) && set.isWhole;
        }
        set.sections.push_back(std::move(section));
    }
    return set;
}

std::u16string PropertySet::units(std::span<const std::uint8_t> bytes) const {
    std::u16string text;
    for (std::size_t offset = 0; offset + 2 <= bytes.size(); offset += 2) {
        const auto unit = storedNumber<std::uint16_t>(bytes, offset, isBigEndian);
        if (unit == 0) {
            break;
        }
        text += static_cast<char16_t>(unit);
    }
    return text;
}

std::optional<std::uint32_t> codePageOf(const PropertySet& set, const PropertySection& section) {
    for (const StoredProperty& property : section.properties) {
        if (property.id == codePageProperty && property.type == shortProperty) {
            return set.reader(property.value).number16();
        }
    }
    return std::nullopt;
}

}  // namespace quillmark
