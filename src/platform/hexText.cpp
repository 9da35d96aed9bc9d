#include "platform/hexText.h"

#include <charconv>

namespace quillmark {

std::string hexText(std::span<const unsigned char> bytes, HexCase letters) {
    std::string text;
    text.reserve(bytes.size() * 2);
    for (unsigned char byte : bytes) {
        appendHex(text, byte, letters);
    }
    return text;
}

std::optional<std::vector<unsigned char>> bytesOfHex(std::string_view digits) {
    if (digits.size() % 2 != 0) {
        return std::nullopt;
    }
    std::vector<unsigned char> bytes(digits.size() / 2);
    for (std::size_t index = 0; index < bytes.size(); ++index) {
        const char* pair = digits.data() + 2 * index;
        if (std::from_chars(pair, pair + 2, bytes[index], 16).ptr != pair + 2) {
            return std::nullopt;
        }
    }
    return bytes;
}

std::string bytesOfLooseHex(std::u16string_view digits) {
    std::string bytes;
    bytes.reserve(digits.size() / 2);
    for (; digits.size() >= 2; digits.remove_prefix(2)) {
        const char pair[] = {digits[0] < 0x80 ? static_cast<char>(digits[0]) : '\0',
                             digits[1] < 0x80 ? static_cast<char>(digits[1]) : '\0'};
        unsigned char byte = 0;
        std::from_chars(pair, pair + 2, byte, 16);
        bytes += static_cast<char>(byte);
    }
    return bytes;
}

std::string withoutEscapes(std::string_view uri, int lowestByte) {
    std::string bytes;
    bytes.reserve(uri.size());
    for (std::size_t i = 0; i < uri.size(); ++i) {
        const bool mayBeEscape = uri[i] == '%' && i + 2 < uri.size();
        const int high = mayBeEscape ? hexDigitValue(static_cast<unsigned char>(uri[i + 1])) : -1;
        const int low = mayBeEscape ? hexDigitValue(static_cast<unsigned char>(uri[i + 2])) : -1;
        if (high >= 0 && low >= 0 && high * 16 + low >= lowestByte) {
            bytes += static_cast<char>(high * 16 + low);
            i += 2;
        } else {
            bytes += uri[i];
        }
    }
    return bytes;
}

std::string withEscapes(std::string_view value) {
    constexpr std::string_view plain = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~";
    std::string uri;
    for (const char byte : value) {
        if (plain.find(byte) != plain.npos) {
            uri += byte;
        } else {
            uri += '%';
            appendHex(uri, static_cast<unsigned char>(byte), HexCase::upper);
        }
    }
    return uri;
}

}  // namespace quillmark
