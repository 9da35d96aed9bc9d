// The values depend on each other: /O holds the user password, encrypted with a key made from the owner
// password. The file key is made from the user password and /O. /U holds a known text, encrypted with the
// file key, by which a password is recognised.

#include "pdfbase/security/standardHandler.h"

#include "pdfbase/security/digests.h"
#include "pdfbase/security/rc4Cipher.h"

namespace PDF_Base {
namespace {

// The text that fills up short passwords. The value of /U is made from it, too.
constexpr std::string_view padding(
    "\x28\xBF\x4E\x5E\x4E\x75\x8A\x41\x64\x00\x4E\x56\xFF\xFA\x01\x08"
    "\x2E\x2E\x00\xB6\xD0\x68\x3E\x80\x2F\x0C\xA9\xFE\x64\x53\x69\x7A",
    passwordLimit);
constexpr int lastRound = 19;

std::string padded(std::string_view password) {
    std::string result(password.substr(0, passwordLimit));
    return result.append(padding.substr(0, passwordLimit - result.size()));
}

std::string unpadded(std::string text) {
    for (std::size_t length = 0; length < text.size(); ++length) {
        if (text.compare(length, std::string::npos, padding, 0, text.size() - length) == 0) {
            return text.substr(0, length);
        }
    }
    return text;
}

template <typename Digest>
std::string textOf(const Digest& digest) {
    return {digest.data(), digest.size()};
}

std::string cut(std::string text, std::size_t length) {
    text.resize(std::min(text.size(), length));
    return text;
}

// Encrypts or decrypts with RC4. Each byte of the key is first combined with the number of the round, by XOR.
void cryptRound(std::string_view key, int round, std::string& text) {
    std::string roundKey(key);
    for (char& c : roundKey) {
        c = static_cast<char>(c ^ round);
    }
    RC4Cipher(reinterpret_cast<const unsigned char*>(roundKey.data()), static_cast<int>(roundKey.size()))
        .crypt(text.data(), static_cast<int>(text.size()));
}

// From revision 3 on, the digest is digested again and again: all its 16 bytes, as PDF demands, or only the
// first ones.
std::string ownerKey(const PasswordEntries& entries, std::string_view ownerPassword,
                     std::size_t digestedBytes = 16) {
    std::string digest = textOf(md5({padded(ownerPassword)}));
    if (entries.revision >= 3) {
        for (int i = 0; i < 50; ++i) {
            digest = textOf(md5({cut(digest, digestedBytes)}));
        }
    }
    return cut(digest, entries.keyLength);
}

bool isSupported(const PasswordEntries& entries) {
    return entries.revision <= 4 && entries.keyLength >= 5 && entries.keyLength <= 16;
}

}  // namespace

std::string fileKey(const PasswordEntries& entries, std::string_view userPassword) {
    const auto bits = static_cast<std::uint32_t>(entries.permissions);
    const char permissions[] = {static_cast<char>(bits), static_cast<char>(bits >> 8),
                                static_cast<char>(bits >> 16), static_cast<char>(bits >> 24)};
    std::string key = textOf(md5({padded(userPassword),
                                  entries.owner,
                                  {permissions, sizeof permissions},
                                  entries.fileIdentifier,
                                  entries.encryptMetadata ? "" : "\xFF\xFF\xFF\xFF"}));
    key = cut(key, entries.keyLength);
    if (entries.revision >= 3) {
        for (int i = 0; i < 50; ++i) {
            key = cut(textOf(md5({key})), entries.keyLength);
        }
    }
    return key;
}

std::optional<std::string> keyForUserPassword(const PasswordEntries& entries, std::string_view userPassword) {
    if (!isSupported(entries)) {
        return std::nullopt;
    }
    std::string key = fileKey(entries, userPassword);
    // From revision 3 on the second half of /U is arbitrary.
    const std::size_t compared = entries.revision >= 3 ? 16 : passwordLimit;
    if (userEntry(entries, key).compare(0, compared, entries.user, 0, compared) != 0) {
        return std::nullopt;
    }
    return key;
}

std::optional<std::string> userPasswordFromOwner(const PasswordEntries& entries,
                                                 std::string_view ownerPassword) {
    // Some programs that make short keys digest no more bytes than the key has.
    for (const std::size_t digestedBytes : {std::size_t{16}, entries.keyLength}) {
        const std::string key = ownerKey(entries, ownerPassword, digestedBytes);
        std::string text = entries.owner;
        for (int round = entries.revision >= 3 ? lastRound : 0; round >= 0; --round) {
            cryptRound(key, round, text);
        }
        std::string password = unpadded(text);
        if (keyForUserPassword(entries, password)) {
            return password;
        }
    }
    return std::nullopt;
}

std::string ownerEntry(const PasswordEntries& entries, std::string_view ownerPassword,
                       std::string_view userPassword) {
    const std::string key = ownerKey(entries, ownerPassword);
    std::string text = padded(userPassword);
    for (int round = 0; round <= (entries.revision >= 3 ? lastRound : 0); ++round) {
        cryptRound(key, round, text);
    }
    return text;
}

std::string userEntry(const PasswordEntries& entries, std::string_view key) {
    const bool digested = entries.revision >= 3;
    std::string text = digested ? textOf(md5({padding, entries.fileIdentifier})) : std::string(padding);
    for (int round = 0; round <= (digested ? lastRound : 0); ++round) {
        cryptRound(key, round, text);
    }
    text.resize(passwordLimit);
    return text;
}

}  // namespace PDF_Base
