#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

// Small compound files in the forms that no tool writes: other sector sizes, big-endian ones.
struct CompoundForm {
    unsigned sectorShift = 9;
    bool isBigEndian = false;
    std::uint16_t version = 3;
};
using NamedStreams = std::vector<std::pair<std::u16string, std::string>>;
std::string buildCompound(const NamedStreams& streams, CompoundForm form = {});

void putNumber(std::string& bytes, std::uint64_t value, int width, bool isBigEndian = false);

// A property set of one section. Values begin with their type; their texts are padded by the caller.
struct Property {
    std::uint32_t id;
    std::string value;
};
std::string buildProperties(const std::vector<Property>& properties, bool isBigEndian = false,
                            const std::string& formatId = {});
std::string numberValue(std::uint32_t type, std::uint32_t number, bool isBigEndian = false);
std::string textValue(const std::string& text, bool isBigEndian = false);  // with a terminator

extern const std::string summaryFormat;
extern const std::string documentFormat;
