#include "signmodule/settings/scrambledText.h"

#include <algorithm>
#include <array>

#include "platform/hexText.h"
#include "platform/randomBytes.h"
#include "signmodule/records/textConversion.h"

// A scrambled text is a record, written in hexadecimal digits. The record has three parts: a byte that tells
// the number of padding bytes, from 1 to 8; these padding bytes; and the code units of the text, with the low
// byte first. Each byte of the record is scrambled by XOR with a key. The key for the first byte is fixed.
// The key for any other byte is the scrambled byte before it, plus 1.

namespace PdfDigSigSub {

namespace {

constexpr unsigned char firstKey = 0x5A;
constexpr std::size_t longestPadding = 8;

}  // namespace

std::u16string scramble(std::u16string_view text) {
    if (text.empty()) {
        return {};
    }
    std::array<std::byte, 1 + longestPadding> noise;
    (void)quillmark::randomBytes(noise);  // after a failure, the bytes are 0, which is good enough
    std::string record(1 + 1 + std::to_integer<std::size_t>(noise[0]) % longestPadding, '\0');
    record[0] = static_cast<char>(record.size() - 1);
    for (std::size_t index = 1; index < record.size(); ++index) {
        record[index] = std::to_integer<char>(noise[index]);
    }
    for (char16_t unit : text) {
        record += static_cast<char>(unit & 0xFF);
        record += static_cast<char>(unit >> 8);
    }
    unsigned char key = firstKey;
    for (char& byte : record) {
        byte = static_cast<char>(byte ^ key);
        key = static_cast<unsigned char>(byte + 1);
    }
    return hexOf(record);
}

std::optional<std::u16string> unscramble(std::u16string_view scrambled) {
    if (scrambled.empty()) {
        return std::u16string();
    }
    if (!std::ranges::all_of(scrambled, [](char16_t c) { return quillmark::hexDigitValue(c) >= 0; })) {
        return std::nullopt;
    }
    std::string record = quillmark::bytesOfLooseHex(scrambled);
    unsigned char key = firstKey;
    for (char& byte : record) {
        const auto next = static_cast<unsigned char>(byte + 1);
        byte = static_cast<char>(byte ^ key);
        key = next;
    }
    std::u16string text;
    const std::size_t padding = record.empty() ? 0 : static_cast<unsigned char>(record[0]);
    if (padding < 1 || padding > longestPadding || record.size() < 1 + padding + sizeof(char16_t)) {
        return std::nullopt;
    }
    for (std::size_t index = 1 + padding; index + 1 < record.size(); index += 2) {
        text += static_cast<char16_t>(static_cast<unsigned char>(record[index]) |
                                      static_cast<unsigned char>(record[index + 1]) << 8);
    }
    return text;
}

}  // namespace PdfDigSigSub
