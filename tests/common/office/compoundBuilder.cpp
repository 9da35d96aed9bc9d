/*
 * Builds compound files and property sets as strings in memory. The builder appends data to
 * `sectors_` and adds the matching links to `fat_`, so that a sector has the same number in both.
 * Streams come first, then the stream of small pieces, the directory, the mini FAT and the FAT.
 * The header is made last because it names the sectors of these tables. The numbers go through
 * putNumber(), which applies the byte order.
 */
#include "common/office/compoundBuilder.h"

using namespace std::string_literals;

// The `s` suffix keeps all 16 bytes. As a plain C string, the text would end at its zero byte,
// after 11 bytes.
const std::string summaryFormat = "\xE0\x85\x9F\xF2\xF9\x4F\x68\x10\xAB\x91\x08\0\x2B\x27\xB3\xD9"s;
const std::string documentFormat = "\x02\xD5\xCD\xD5\x9C\x2E\x1B\x10\x93\x97\x08\0\x2B\x2C\xF9\xAE"s;

namespace {

constexpr std::uint32_t endOfChain = 0xFFFFFFFE;

// build() adds to the members and doesn't clear them, so one object makes one file.
class Builder {
public:
    explicit Builder(CompoundForm form) : form_(form), size_(std::size_t{1} << form.sectorShift) {}

    std::string number(std::uint64_t value, int width) const {
        std::string bytes;
        putNumber(bytes, value, width, form_.isBigEndian);
        return bytes;
    }
    std::string numbers(const std::vector<std::uint32_t>& values) const {
        std::string bytes;
        for (const std::uint32_t value : values) {
            putNumber(bytes, value, 4, form_.isBigEndian);
        }
        return bytes;
    }

    // Puts the data into new sectors and returns the number of the first one.
    std::uint32_t add(std::string data, char filling = 0) {
        // Empty data takes no sector, and its chain ends before it begins.
        if (data.empty()) {
            return endOfChain;
        }
        // Rounds up to whole sectors: with 512-byte sectors, 5000 bytes become 5120, which is 10
        // sectors.
        data.resize((data.size() + size_ - 1) / size_ * size_, filling);
        const auto first = static_cast<std::uint32_t>(fat_.size());
        // Links each new sector to the one after it. Three sectors that start at number 4 get the
        // entries 5, 6 and the end mark.
        for (std::size_t count = data.size() / size_; count > 0; --count) {
            fat_.push_back(count == 1 ? endOfChain : static_cast<std::uint32_t>(fat_.size() + 1));
        }
        sectors_ += data;
        return first;
    }

    // Makes a directory entry of 128 bytes. The name field has 64 bytes, so a name may have up to
    // 31 units; the length field also counts the two bytes of the terminator. The right sibling is
    // at offset 72, the start at 116 and the size at 120.
    std::string entry(const std::u16string& name, char type, std::uint32_t right, std::uint32_t child,
                      std::uint32_t start, std::size_t size) const {
        std::string bytes;
        for (const char16_t unit : name) {
            bytes += number(unit, 2);
        }
        bytes.resize(64);
        return bytes + number(2 * name.size() + 2, 2) + type + "\1" + numbers({0xFFFFFFFF, right, child}) +
               std::string(36, '\0') + number(start, 4) + number(size, form_.version < 4 ? 4 : 8) +
               std::string(form_.version < 4 ? 4 : 0, 0);
    }

    std::string build(const NamedStreams& streams) {
        std::string mini;
        std::vector<std::uint32_t> miniFat;
        std::string entries;
        for (std::size_t index = 0; index < streams.size(); ++index) {
            const auto& [name, data] = streams[index];
            std::uint32_t start = static_cast<std::uint32_t>(miniFat.size());
            // 4096 is the limit that the header states below. Smaller streams share the mini
            // stream in pieces of 64 bytes.
            if (data.size() >= 4096) {
                start = add(data);
            } else {
                mini += data;
                mini.resize((mini.size() + 63) / 64 * 64);
                // A stream of 300 bytes takes five pieces. If it is the first one, the entries are
                // 1, 2, 3, 4 and the end mark.
                while (miniFat.size() < mini.size() / 64) {
                    miniFat.push_back(static_cast<std::uint32_t>(miniFat.size() + 1));
                }
                miniFat.back() = endOfChain;
            }
            // The root is entry 0, so the stream at `index` is entry index + 1 and the next one is
            // index + 2. The siblings form a plain list in the given order, not a sorted tree.
            const auto right = static_cast<std::uint32_t>(index + 2);
            entries += entry(name, 2, index + 1 < streams.size() ? right : 0xFFFFFFFF, 0xFFFFFFFF, start,
                             data.size());
        }
        const std::uint32_t miniStart = add(mini);
        // The root entry holds the start and size of the mini stream, so it can only be made after
        // the streams.
        entries =
            entry(u"Root Entry", 5, 0xFFFFFFFF, streams.empty() ? 0xFFFFFFFF : 1, miniStart, mini.size()) +
            entries;
        const std::uint32_t directory = add(entries);
        const std::size_t miniSectors = (4 * miniFat.size() + size_ - 1) / size_;
        const std::uint32_t miniTable = add(numbers(miniFat), '\xFF');
        // A single sector holds the FAT; enough for tests.
        const auto fatSector = static_cast<std::uint32_t>(fat_.size());
        // Marks the sector of the FAT itself. This has to come before the table is made from
        // `fat_`.
        fat_.push_back(0xFFFFFFFD);
        std::string table = numbers(fat_);
        // Free entries are filled with 0xFF. A 512-byte sector has room for 128 entries; more
        // would be cut off.
        table.resize(size_, '\xFF');

        std::string header = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1"s + std::string(16, '\0') + number(0x3E, 2) +
                             number(form_.version, 2) + number(0xFFFE, 2) + number(form_.sectorShift, 2) +
                             number(6, 2) + std::string(10, '\0') +
                             numbers({1, directory, 0, 4096, miniTable,
                                      static_cast<std::uint32_t>(miniSectors), endOfChain, 0, fatSector});
        // The rest of the first 512 bytes lists further FAT sectors, and 0xFF means none. The
        // header then fills a whole sector, so sector n starts at (n + 1) * size_.
        header.resize(512, '\xFF');
        header.resize(size_);
        return header + sectors_ + table;
    }

private:
    CompoundForm form_;
    std::size_t size_;
    std::string sectors_;
    std::vector<std::uint32_t> fat_;
};

}  // namespace

// Appends the low `width` bytes of the value and drops higher ones. 0x1234 with width 2 gives 34
// 12, or 12 34 in big-endian order.
void putNumber(std::string& bytes, std::uint64_t value, int width, bool isBigEndian) {
    for (int index = 0; index < width; ++index) {
        bytes += static_cast<char>(value >> 8 * (isBigEndian ? width - 1 - index : index));
    }
}

std::string buildCompound(const NamedStreams& streams, CompoundForm form) {
    return Builder(form).build(streams);
}

std::string buildProperties(const std::vector<Property>& properties, bool isBigEndian,
                            const std::string& formatId) {
    std::string table;
    std::string values;
    for (const Property& property : properties) {
        putNumber(table, property.id, 4, isBigEndian);
        // Offsets count from the start of the section: 8 bytes for size and count, 8 for each
        // property in the table, then the values so far. Two values of 8 bytes are at 24 and 32.
        putNumber(table, 8 + 8 * properties.size() + values.size(), 4, isBigEndian);
        values += property.value;
    }
    std::string set;
    putNumber(set, 0xFFFE, 2, isBigEndian);
    set += std::string(22, '\0');
    putNumber(set, 1, 4, isBigEndian);
    set += formatId.empty() ? summaryFormat : formatId;
    // The section starts at 48: 2 + 22 + 4 + 16 + 4 bytes come before it. This needs a format id
    // of 16 bytes.
    putNumber(set, 48, 4, isBigEndian);
    putNumber(set, 8 + table.size() + values.size(), 4, isBigEndian);
    putNumber(set, properties.size(), 4, isBigEndian);
    return set + table + values;
}

std::string numberValue(std::uint32_t type, std::uint32_t number, bool isBigEndian) {
    std::string value;
    putNumber(value, type, 4, isBigEndian);
    putNumber(value, number, type == 2 ? 2 : 4, isBigEndian);
    // Pads with zeros, as type 2 fills just 6 of the 8 bytes.
    value.resize(8);
    return value;
}

std::string textValue(const std::string& text, bool isBigEndian) {
    std::string value;
    putNumber(value, 30, 4, isBigEndian);
    // The length counts the zero byte but not the padding. "abcd" has length 5, and the value
    // grows from 13 to 16 bytes.
    putNumber(value, text.size() + 1, 4, isBigEndian);
    value += text + '\0';
    value.resize((value.size() + 3) / 4 * 4);
    return value;
}
