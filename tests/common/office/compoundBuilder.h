#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

// How buildCompound() writes a compound file, the container of the older office documents. Tests also need
// forms that no tool writes, such as big-endian numbers and unusual sector sizes.
struct CompoundForm {
    unsigned sectorShift = 9;
    bool isBigEndian = false;
    std::uint16_t version = 3;
};
using NamedStreams = std::vector<std::pair<std::u16string, std::string>>;
std::string buildCompound(const NamedStreams& streams, CompoundForm form = {});

void putNumber(std::string& bytes, std::uint64_t value, int width, bool isBigEndian = false);

// A property in the set that buildProperties() makes. `value` has the bytes as they stand in the file: the
// type comes first. numberValue() and textValue() make such bytes.
struct Property {
    std::uint32_t id;
    std::string value;
};
std::string buildProperties(const std::vector<Property>& properties, bool isBigEndian = false,
                            const std::string& formatId = {});
std::string numberValue(std::uint32_t type, std::uint32_t number, bool isBigEndian = false);
std::string textValue(const std::string& text, bool isBigEndian = false);  // ends the text with a zero byte

extern const std::string summaryFormat;
extern const std::string documentFormat;
