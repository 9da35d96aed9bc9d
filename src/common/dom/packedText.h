#pragma once

#include <unicode/unistr.h>

#include <string>

// How nodes keep their texts, which are most of what a large tree holds: ASCII takes one byte for each
// character, any other text its UTF-16 units behind a byte that ASCII doesn't have.
namespace TrelCommon {

std::string packText(const icu::UnicodeString& text);
icu::UnicodeString unpackText(const std::string& packed);

}  // namespace TrelCommon
