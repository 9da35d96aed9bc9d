/*
 * Encrypts and decrypts the content of one string or stream with RC4 or AES, or passes it through
 * unchanged. The key comes in from the caller, who can derive it from the file key with
 * objectKey(). An AES result is the initialisation vector, the whole blocks, and one last block
 * with padding; decryptContent() takes the same layout apart, and encryptedLength() computes its
 * size without encrypting. A failure while encrypting throws, while one in decrypting gives no
 * value. No state outlives a call.
 */
#include "pdfbase/security/objectCipher.h"

#include <algorithm>
#include <array>
#include <span>

#include "pdfbase/object/failure.h"
#include "pdfbase/security/aesCipher.h"
#include "pdfbase/security/digests.h"
#include "pdfbase/security/rc4Cipher.h"
#include "platform/randomBytes.h"

namespace PDF_Base {
namespace {

constexpr std::size_t blockSize = 16;
// The ciphers take a length as an int, so longer contents are given to them in pieces.
constexpr std::size_t pieceSize = std::size_t{1} << 30;

// RC4 undoes itself, so encrypting and decrypting both use this. One cipher object serves all
// pieces, because its key stream must run on from one piece to the next.
std::string applyRc4(std::string_view key, std::string_view bytes) {
    std::string result(bytes);
    RC4Cipher cipher(reinterpret_cast<const unsigned char*>(key.data()), static_cast<int>(key.size()));
    for (std::size_t at = 0; at < result.size(); at += pieceSize) {
        cipher.crypt(result.data() + at, static_cast<int>(std::min(pieceSize, result.size() - at)));
    }
    return result;
}

// AES needs a key of 16 bytes. A file key of fewer than seven bytes gives a shorter object key, which is
// filled up with zeros.
bool keyAes(AESCipher& cipher, int direction, std::string_view key, const char* vector) {
    std::array<char, blockSize> whole{};
    std::copy_n(key.begin(), std::min(key.size(), whole.size()), whole.begin());
    // The direction is 0 for encrypting and 1 for decrypting. The vector must point to at least 16
    // bytes.
    return cipher.init(1, direction, whole.data(), 0, vector) == 0;
}

}  // namespace

std::string objectKey(std::string_view fileKey, unsigned number, unsigned generation, B_EncryptType method) {
    // The low three bytes of the object number and the low two of the generation, lowest first:
    // number 258 with generation 0 gives 2, 1, 0, 0, 0.
    const std::array<char, 5> reference = {static_cast<char>(number), static_cast<char>(number >> 8),
                                           static_cast<char>(number >> 16), static_cast<char>(generation),
                                           static_cast<char>(generation >> 8)};
    const bool aes = method == ENCRYPT_AES;
    const auto digest = md5(
        {fileKey, {reference.data(), reference.size()}, aes ? std::string_view("sAlT") : std::string_view()});
    // An RC4 file key of 5 bytes gives an object key of 10. With AES, a file key of 16 bytes would
    // give 25, so the 16 bytes of the digest are the limit.
    return {digest.data(), std::min(fileKey.size() + (aes ? 9 : 5), digest.size())};
}

std::string encryptContent(B_EncryptType method, std::string_view key, std::string_view bytes) {
    if (method == ENCRYPT_RC4) {
        return applyRc4(key, bytes);
    }
    if (method != ENCRYPT_AES) {
        return std::string(bytes);
    }

    // For 20 bytes, whole is 16 and the result has 16 + 16 + 16 = 48 bytes. For 32 bytes nothing
    // is left over, yet a last block of padding still follows, which makes 64.
    const std::size_t whole = bytes.size() / blockSize * blockSize;
    std::string result(blockSize + whole + blockSize, '\0');
    AESCipher cipher;
    // The random vector goes straight into the first block of the result, and must be there before
    // keyAes() reads it.
    bool good = quillmark::randomBytes(std::as_writable_bytes(std::span(result).first(blockSize))) &&
                keyAes(cipher, 0, key, result.data());
    // A piece is a multiple of 16 bytes, so each call ends on a block boundary and must return as
    // many bytes as it was given.
    for (std::size_t at = 0; good && at < whole; at += pieceSize) {
        const int piece = static_cast<int>(std::min(pieceSize, whole - at));
        good = cipher.encryptChained(bytes.data() + at, piece, result.data() + blockSize + at) == piece;
    }
    const std::string rest(bytes.substr(whole));
    good = good && cipher.encryptChainedFinal(rest.data(), static_cast<int>(rest.size()),
                                              result.data() + blockSize + whole) == blockSize;
    if (!good) {
        throw Failure(Failure::SECURITY, "AES encrypt wrong!");
    }
    return result;
}

std::int64_t encryptedLength(B_EncryptType method, std::int64_t length) {
    constexpr std::int64_t block = blockSize;
    return method == ENCRYPT_AES ? block + length / block * block + block : length;
}

std::optional<std::string> decryptContent(B_EncryptType method, std::string_view key,
                                          std::string_view bytes) {
    if (method == ENCRYPT_RC4) {
        return applyRc4(key, bytes);
    }
    if (method != ENCRYPT_AES) {
        return std::string(bytes);
    }

    // Some programs write an empty content without padding, and some also leave out the initialisation
    // vector.
    if (bytes.empty() || bytes.size() == blockSize) {
        return std::string();
    }
    if (bytes.size() % blockSize != 0) {
        return std::nullopt;
    }
    AESCipher cipher;
    if (!keyAes(cipher, 1, key, bytes.data())) {
        return std::nullopt;
    }
    // At least one block remains after the vector, since lengths of 0 and 16 have returned above.
    // So the subtraction below can't wrap around.
    bytes.remove_prefix(blockSize);
    const std::size_t whole = bytes.size() - blockSize;
    std::string result(bytes.size(), '\0');
    for (std::size_t at = 0; at < whole; at += pieceSize) {
        const int piece = static_cast<int>(std::min(pieceSize, whole - at));
        if (cipher.decryptChained(bytes.data() + at, piece, result.data() + at) != piece) {
            return std::nullopt;
        }
    }
    // The last block is held back for this call, which removes the padding and returns the number
    // of content bytes left. From 48 stored bytes with 4 in the last block, the result shrinks to
    // 16 + 4 = 20.
    const int last = cipher.decryptChainedFinal(bytes.data() + whole, blockSize, result.data() + whole);
    if (last < 0) {
        return std::nullopt;
    }
    result.resize(whole + static_cast<std::size_t>(last));
    return result;
}

}  // namespace PDF_Base
