// libcrypto only encrypts and decrypts whole blocks here. This file does the padding itself, because callers
// rely on the result codes for wrong padding. It also keeps the last encrypted block, with which the next
// call of a chain begins.

#include "pdfbase/security/aesCipher.h"

#include <algorithm>
#include <array>
#include <climits>

#include "platform/cryptoObjects.h"
#include "platform/cryptoStartup.h"

namespace PDF_Base {
namespace {

// Wraps libcrypto's AES behind calls that return a count, or a negative code on failure. init()
// builds a State that holds the key, the direction and two vectors, and the other calls need it.
// Each of them checks the state and its arguments, sets the context back to one of the vectors,
// and then runs whole blocks through it. The block and padded calls begin with the vector from
// init(), so they don't depend on each other. The chained calls begin with the stored chaining
// block, so their order matters.
constexpr int blockSize = 16;
using Block = std::array<char, blockSize>;

// All codes are negative, so they can't be confused with a count. 0 means success in init(), and
// elsewhere that no bytes were produced or taken.
enum Code {
    badMode = -1,
    badDirection = -2,
    badKeyLength = -3,
    noKey = -4,
    notReady = -5,
    otherDirection = -6,
    corrupted = -7
};
// The values are those that callers pass to init(), and they also pick the row in the table of
// algorithm names. The order of both must stay the same.
enum Mode { ecb, cbc, cfb1 };
enum Direction { encrypt, decrypt };

const unsigned char* bytes(const char* text) {
    return reinterpret_cast<const unsigned char*>(text);
}

// The algorithms are fetched once for the process: an encrypted document needs a cipher for every object.
const EVP_CIPHER* algorithm(int mode, int keyLengthCode) {
    // A static local is initialized once, even when several threads come here first. A fetch that
    // fails leaves a null pointer for good, and init() then returns notReady for that algorithm.
    static const auto all = [] {
        quillmark::startCrypto();
        constexpr const char* names[3][3] = {{"AES-128-ECB", "AES-192-ECB", "AES-256-ECB"},
                                             {"AES-128-CBC", "AES-192-CBC", "AES-256-CBC"},
                                             {"AES-128-CFB1", "AES-192-CFB1", "AES-256-CFB1"}};
        std::array<std::array<const EVP_CIPHER*, 3>, 3> found;
        for (int m = 0; m < 3; ++m) {
            for (int k = 0; k < 3; ++k) {
                found[m][k] = EVP_CIPHER_fetch(nullptr, names[m][k], nullptr);
            }
        }
        return found;
    }();
    return all[mode][keyLengthCode];
}

// The number of padding bytes at the end of a decrypted block, or 0 when the block doesn't end with valid
// padding.
int paddingOf(const Block& block) {
    // Without the cast, a byte from 0x80 on could become a negative number. A block that ends with
    // 03 03 03 gives 3; one that ends with 02 03 03 gives 0, because all three bytes must be
    // equal.
    const int count = static_cast<unsigned char>(block.back());
    if (count < 1 || count > blockSize) {
        return 0;
    }
    const bool equal =
        std::all_of(block.end() - count, block.end(), [&](char c) { return c == block.back(); });
    return equal ? count : 0;
}

// Takes 0 to 16 bytes. Five bytes are followed by eleven bytes of value 11, and none give sixteen
// bytes of value 16. With 16 bytes, the input replaces the whole filling.
Block padded(const char* input, int length) {
    Block block;
    block.fill(static_cast<char>(blockSize - length));
    std::copy_n(input, length, block.begin());
    return block;
}

}  // namespace

// `vector` stays as init() set it, while `chaining` moves on with each chained call that succeeds.
struct AESCipher::State {
    int mode = 0;
    int direction = 0;
    Block vector{};
    Block chaining{};
    quillmark::CipherContextOwner context{EVP_CIPHER_CTX_new()};

    // The null arguments keep the algorithm and the key of init(); only the vector and the
    // direction are set anew.
    bool start(const Block& from, int to) {
        return EVP_CipherInit_ex2(context.get(), nullptr, nullptr, bytes(from.data()), to == encrypt,
                                  nullptr) == 1;
    }
    // Takes whole blocks, and goes on where the last call ended.
    bool run(const char* input, int length, char* output) {
        int written = 0;
        // Having nothing to do counts as success, which matters for a padded content of a single
        // block. The comparison with `written` makes sure that libcrypto held nothing back.
        return length == 0 || (EVP_CipherUpdate(context.get(), reinterpret_cast<unsigned char*>(output),
                                                &written, bytes(input), length) == 1 &&
                               written == length);
    }
};

// These are defined here because State is incomplete in the header, and unique_ptr needs the whole
// type to delete it.
AESCipher::AESCipher() = default;
AESCipher::~AESCipher() = default;
AESCipher::AESCipher(AESCipher&&) noexcept = default;
AESCipher& AESCipher::operator=(AESCipher&&) noexcept = default;

int AESCipher::init(int mode, int direction, const char* key, int keyLengthCode, const char* vector) {
    // The old state goes first, so after a failed init() the object refuses work instead of going
    // on with the previous key.
    const std::unique_ptr<State> old = std::move(state_);
    if (mode < ecb || mode > cfb1) {
        return badMode;
    }
    if (direction != encrypt && direction != decrypt) {
        return badDirection;
    }
    if (keyLengthCode < 0 || keyLengthCode > 2) {
        return badKeyLength;
    }
    if (!key) {
        return noKey;
    }

    auto state = std::make_unique<State>();
    state->mode = mode;
    state->direction = direction;
    if (vector) {
        std::copy_n(vector, blockSize, state->vector.begin());
    }
    state->chaining = state->vector;
    const EVP_CIPHER* cipher = algorithm(mode, keyLengthCode);
    if (!cipher || !state->context ||
        EVP_CipherInit_ex2(state->context.get(), cipher, bytes(key), bytes(state->vector.data()),
                           direction == encrypt, nullptr) != 1) {
        return notReady;
    }
    // With its own padding on, libcrypto would hold back the last block when decrypting, and run()
    // would report a failure.
    EVP_CIPHER_CTX_set_padding(state->context.get(), 0);
    state_ = std::move(state);
    return 0;
}

int AESCipher::readiness(int direction) const {
    if (!state_) {
        return notReady;
    }
    return state_->direction == direction ? 0 : otherDirection;
}

int AESCipher::blocks(int direction, const char* input, int bits, char* output) {
    if (!input || bits <= 0) {
        return 0;
    }
    // Bits beyond the last whole block are ignored: 300 bits make 32 bytes, and the result is 256.
    const int length = bits / 128 * blockSize;
    return state_->start(state_->vector, direction) && state_->run(input, length, output) ? length * 8
                                                                                          : notReady;
}

int AESCipher::encryptBlocks(const char* input, int bits, char* output) {
    const int code = readiness(encrypt);
    return code == 0 ? blocks(encrypt, input, bits, output) : code;
}

int AESCipher::decryptBlocks(const char* input, int bits, char* output) {
    // otherDirection is returned only when there is a state, so its mode can be read below. Cipher
    // feedback uses the block cipher's encryption both ways, so the same key setup serves.
    const int code = readiness(decrypt);
    // In one-bit feedback mode, an object that was made to encrypt can decrypt, too.
    const bool feedback = code == otherDirection && state_->mode == cfb1;
    return code == 0 || feedback ? blocks(decrypt, input, bits, output) : code;
}

int AESCipher::encryptPadded(const char* input, int length, char* output) {
    if (!state_ || state_->direction != encrypt) {
        return notReady;
    }
    if (!input || length <= 0) {
        return 0;
    }
    if (state_->mode == cfb1) {
        return badMode;
    }
    // 37 bytes give 32 whole ones and a rest of 5, so the result has 48. 32 bytes also give 48,
    // because a full block of padding follows.
    const int whole = length / blockSize * blockSize;
    if (whole > INT_MAX - blockSize) {
        return corrupted;  // the result would not fit into an int
    }
    const Block last = padded(input + whole, length - whole);
    if (!state_->start(state_->vector, encrypt) || !state_->run(input, whole, output) ||
        !state_->run(last.data(), blockSize, output + whole)) {
        return notReady;
    }
    return whole + blockSize;
}

int AESCipher::decryptPadded(const char* input, int length, char* output) {
    if (const int code = readiness(decrypt); code != 0) {
        return code;
    }
    if (!input || length <= 0) {
        return 0;
    }
    if (length % blockSize != 0) {
        return corrupted;
    }
    if (state_->mode == cfb1) {
        return badMode;
    }
    // The last block is decrypted into a local buffer, so that no padding reaches the output. With
    // 48 bytes and a padding of 11, the caller gets 37. When the padding is wrong, the blocks
    // before it have already been written.
    const int whole = length - blockSize;
    Block last;
    std::copy_n(input + whole, blockSize, last.begin());
    if (!state_->start(state_->vector, decrypt) || !state_->run(input, whole, output) ||
        !state_->run(last.data(), blockSize, last.data())) {
        return notReady;
    }
    const int padding = paddingOf(last);
    if (padding == 0) {
        return corrupted;
    }
    std::copy_n(last.begin(), blockSize - padding, output + whole);
    return length - padding;
}

int AESCipher::chained(int direction, const char* input, int length, char* output) {
    if (const int code = readiness(direction); code != 0) {
        return code;
    }
    if (!input || length <= 0) {
        return 0;
    }
    if (state_->mode != cbc) {
        return badMode;
    }
    // The rest isn't kept: of 40 bytes, 32 are taken, and the caller must pass the other 8 again.
    const int whole = length / blockSize * blockSize;
    // Without a whole block, the copying below would begin in front of the buffer. The chain stays
    // where it was.
    if (whole == 0) {
        return 0;
    }
    Block next{};  // the last encrypted block; copied before decrypting, which may overwrite the input
    if (direction == decrypt) {
        std::copy_n(input + whole - blockSize, blockSize, next.begin());
    }
    if (!state_->start(state_->chaining, direction) || !state_->run(input, whole, output)) {
        return notReady;
    }
    // When encrypting, the block for the next call exists only now, in the output.
    if (direction == encrypt) {
        std::copy_n(output + whole - blockSize, blockSize, next.begin());
    }
    // Reached only on success, so a failed call doesn't move the chain.
    state_->chaining = next;
    return whole;
}

int AESCipher::encryptChained(const char* input, int length, char* output) {
    return chained(encrypt, input, length, output);
}

int AESCipher::decryptChained(const char* input, int length, char* output) {
    return chained(decrypt, input, length, output);
}

int AESCipher::encryptChainedFinal(const char* input, int length, char* output) {
    if (const int code = readiness(encrypt); code != 0) {
        return code;
    }
    // A length of 0 is allowed if the pointer isn't null, and yields a block of padding alone.
    // That is how a content of whole blocks ends.
    if (!input || length < 0 || length > blockSize) {
        return 0;
    }
    if (state_->mode != cbc) {
        return badMode;
    }
    const Block last = padded(input, length);
    // Neither final call changes `chaining`, so another content needs a new init() to begin with
    // the vector again.
    return state_->start(state_->chaining, encrypt) && state_->run(last.data(), blockSize, output) ? blockSize
                                                                                                   : notReady;
}

int AESCipher::decryptChainedFinal(const char* input, int length, char* output) {
    if (const int code = readiness(decrypt); code != 0) {
        return code;
    }
    if (!input || length <= 0 || length > blockSize) {
        return 0;
    }
    if (state_->mode != cbc) {
        return badMode;
    }
    if (length != blockSize) {
        return corrupted;
    }
    Block last;
    if (!state_->start(state_->chaining, decrypt) || !state_->run(input, blockSize, last.data())) {
        return notReady;
    }
    const int padding = paddingOf(last);
    if (padding == 0) {
        return corrupted;
    }
    // At most 15 bytes are written. A block of padding alone writes nothing and returns 0.
    std::copy_n(last.begin(), blockSize - padding, output);
    return blockSize - padding;
}

}  // namespace PDF_Base
