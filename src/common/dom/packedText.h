#pragma once

#include <unicode/unistr.h>

#include <string>

// How nodes store their texts, which take most of the memory of a large tree. ASCII takes one byte for each
// character. Any other text is stored as its UTF-16 units behind a byte that doesn't exist in ASCII.
namespace TrelCommon {

std::string packText(const icu::UnicodeString& text);
icu::UnicodeString unpackText(const std::string& packed);

}  // namespace TrelCommon
