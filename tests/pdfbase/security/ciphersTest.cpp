/*
 * Checks the digests and ciphers against published values, then the layers built on them: contents
 * of PDF objects, and streams that encrypt or decrypt on the way. Many tests do the same work in
 * one pass and in pieces, since both must give the same bytes and the state between the pieces is
 * where mistakes hide. The sizes lie around the AES block of 16 bytes and around 4096 bytes, the
 * piece in which the streams work. Failures matter as much as results: error codes, refused
 * paddings, and targets that must stay untouched.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <functional>
#include <iterator>
#include <sstream>

#include "bytes.h"
#include "pdfbase/security/aesCipher.h"
#include "pdfbase/security/decryptStream.h"
#include "pdfbase/security/digests.h"
#include "pdfbase/security/encryptStream.h"
#include "pdfbase/security/objectCipher.h"
#include "pdfbase/security/rc4Cipher.h"
#include "support/temporaryFolder.h"

namespace PDF_Base {
namespace {

const std::string sampleKey = fromHex("2b7e151628aed2a6abf7158809cf4f3c");
const std::string sampleVector = fromHex("000102030405060708090a0b0c0d0e0f");
const std::string samplePlain = fromHex(
    "6bc1bee22e409f96e93d7e117393172aae2d8a571e03ac9c9eb76fac45af8e51"
    "30c81c46a35ce411e5fbc1191a0a52eff69f2445df4f9b17ad2b417be66c3710");
// `samplePlain` in chained mode (CBC) with the key and vector above. It has four blocks and no
// padding, so code that expects a padding block must add or miss a fifth.
const std::string sampleCbc = fromHex(
    "7649abac8119b246cee98e9b12e9197d5086cb9b507219ee95db113a917678b2"
    "73bed6b8e3c1743b7116e69e222295163ff1caa1681fac09120eca307586e1a7");

// The bytes run through all 256 values and then shift by one: index 0 gives 0, and index 256 gives
// 1792 + 1, which is 1 as a byte. A lost or repeated piece of 256 or 4096 bytes therefore shows.
std::string counted(std::size_t size) {
    std::string text(size, '\0');
    for (std::size_t i = 0; i < size; ++i) {
        text[i] = static_cast<char>(i * 7 + i / 256);
    }
    return text;
}

// The pointer is valid only while `text` lives unchanged, so don't keep the result for a temporary
// string.
const unsigned char* bytesOf(const std::string& text) {
    return reinterpret_cast<const unsigned char*>(text.data());
}

TEST(Digests, PublishedValuesAndLengths) {
    const auto md5Of = [](std::string text, int outLength) {
        // The 24 marks are more than either digest needs. Those that remain show how many bytes
        // were written.
        std::string out(24, '#');
        MD5Digest().digest(text.data(), static_cast<unsigned short>(text.size()), out.data(), outLength);
        return out;
    };
    const auto sha1Of = [](std::string text, int outLength) {
        std::string out(24, '#');
        SHA1Digest().digest(text.data(), static_cast<int>(text.size()), out.data(), outLength);
        return out;
    };
    EXPECT_EQ(md5Of("", 16), fromHex("d41d8cd98f00b204e9800998ecf8427e") + "########");
    // A length above that of the digest is cut: 99 gives the 16 bytes of MD5 and leaves 8 marks. A
    // smaller one gives the start of the digest.
    EXPECT_EQ(md5Of("message digest", 99), fromHex("f96b697d7cb7938d525a2f31aaf161d0") + "########");
    EXPECT_EQ(md5Of("abc", 5), fromHex("900150983c") + std::string(19, '#'));
    EXPECT_EQ(sha1Of("abc", 20), fromHex("a9993e364706816aba3e25717850c26c9cd0d89d") + "####");
    EXPECT_EQ(sha1Of("abcdbcdecdefdefgefghfghighijhijkijkljklmklmnlmnomnopnopq", 99),
              fromHex("84983e441c3bd26ebaae4aa1f95129e5e54670f1") + "####");
    // A negative length writes nothing.
    EXPECT_EQ(sha1Of("abc", -1), std::string(24, '#'));
}

TEST(RC4, PublishedKeyStreamsAlsoInPieces) {
    const struct {
        std::string key, at0, at240;
    } cases[] = {
        {"0102030405", "b2396305f03dc027ccc3524a0a1118a8", "28cb1132c96ce286421dcaadb8b69eae"},
        {"0102030405060708090a0b0c0d0e0f10", "9ac7cc9a609d1ef7b2932899cde41b97",
         "065902e4b620f6cc36c8589f66432f2b"},
    };
    for (const auto& c : cases) {
        const std::string key = fromHex(c.key);
        // RC4 combines its key stream with the data by XOR, so encrypting zeros gives the key
        // stream itself.
        std::string once(256, '\0');
        RC4Cipher cipher;
        EXPECT_EQ(cipher.crypt(once.data(), 256), 0);
        EXPECT_EQ(once, std::string(256, '\0')) << "without a key, the bytes stay as they are";
        cipher.setKey(bytesOf(key), static_cast<int>(key.size()));
        std::string pieces(256, '\0');
        cipher.crypt(pieces.data(), 5);
        // This overload brings its own key. It comes between the two pieces on purpose: it must
        // not move the position that the cipher has reached with the key from `setKey`.
        EXPECT_EQ(cipher.crypt(bytesOf(key), static_cast<int>(key.size()), once.data(), 256), 0);
        cipher.crypt(pieces.data() + 5, 251);
        EXPECT_EQ(toHex(once.substr(0, 16)), c.at0);
        EXPECT_EQ(toHex(once.substr(240, 16)), c.at240);
        EXPECT_EQ(pieces, once);

        cipher.setKey(bytesOf(key), 0);
        cipher.crypt(pieces.data(), 256);
        EXPECT_EQ(pieces, once) << "after a key of 0 bytes, the cipher has no key";
    }
}

TEST(AES, PublishedBlocks) {
    const std::string key = fromHex("000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f");
    const std::string plain = fromHex("00112233445566778899aabbccddeeff");
    const std::string expected[] = {"69c4e0d86a7b0430d8cdb78070b4c55a", "dda97ca4864cdfe06eaf70a0ec0d7191",
                                    "8ea2b7ca516745bfeafc49904b496089"};
    // `length` is a code, not a size: 0, 1 and 2 take the first 16, 24 and 32 bytes of the same
    // key.
    for (int length = 0; length < 3; ++length) {
        AESCipher encrypt, decrypt;
        std::string out(16, '\0');
        ASSERT_EQ(encrypt.init(0, 0, key.data(), length, nullptr), 0);
        ASSERT_EQ(decrypt.init(0, 1, key.data(), length, nullptr), 0);
        // `encryptBlocks` and `decryptBlocks` count in bits, unlike the padded and chained calls,
        // which count in bytes. Of 130 bits, the last 2 are left out.
        EXPECT_EQ(encrypt.encryptBlocks(plain.data(), 130, out.data()), 128) << "whole blocks only";
        EXPECT_EQ(toHex(out), expected[length]);
        EXPECT_EQ(decrypt.decryptBlocks(out.data(), 128, out.data()), 128);
        EXPECT_EQ(out, plain);
    }
    // In the mode with one-bit feedback, a cipher that was set up to encrypt can also decrypt.
    AESCipher feedback;
    std::string out(16, '\0');
    feedback.init(2, 0, sampleKey.data(), 0, sampleVector.data());
    feedback.encryptBlocks(samplePlain.data(), 128, out.data());
    EXPECT_EQ(toHex(out.substr(0, 2)), "68b3");
    // The first block depends on the vector given to `init`, so this succeeds only if the call
    // starts from that vector again and not from where encrypting ended.
    EXPECT_EQ(feedback.decryptBlocks(out.data(), 128, out.data()), 128);
    EXPECT_EQ(out, samplePlain.substr(0, 16));
}

TEST(AES, ChainedAndPaddedContents) {
    AESCipher encrypt, decrypt;
    encrypt.init(1, 0, sampleKey.data(), 0, sampleVector.data());
    decrypt.init(1, 1, sampleKey.data(), 0, sampleVector.data());
    std::string padded(80, '\0');
    // 64 bytes are four whole blocks, yet a block of padding follows. Otherwise a reader couldn't
    // tell padding from content.
    ASSERT_EQ(encrypt.encryptPadded(samplePlain.data(), 64, padded.data()), 80);
    EXPECT_EQ(toHex(padded.substr(0, 64)), toHex(sampleCbc));

    std::string pieces = samplePlain + std::string(16, '\0');
    // Only the 32 bytes of whole blocks are encrypted. The other 8 aren't kept in the cipher and
    // must still be plain in the buffer, because the next call starts with them. It also continues
    // the chain from the block before.
    EXPECT_EQ(encrypt.encryptChained(pieces.data(), 40, pieces.data()), 32);
    EXPECT_EQ(encrypt.encryptChained(pieces.data() + 32, 32, pieces.data() + 32), 32);
    // The content ended with a whole block, so the final call has no bytes left and writes padding
    // only.
    EXPECT_EQ(encrypt.encryptChainedFinal("", 0, pieces.data() + 64), 16);
    EXPECT_EQ(toHex(pieces), toHex(padded));

    EXPECT_EQ(decrypt.decryptPadded(padded.data(), 80, padded.data()), 64);
    EXPECT_EQ(padded.substr(0, 64), samplePlain);
    EXPECT_EQ(decrypt.decryptChained(pieces.data(), 32, pieces.data()), 32);
    EXPECT_EQ(decrypt.decryptChained(pieces.data() + 32, 32, pieces.data() + 32), 32);
    // The last block is padding alone, so no content comes out of it.
    EXPECT_EQ(decrypt.decryptChainedFinal(pieces.data() + 64, 16, pieces.data() + 64), 0);
    EXPECT_EQ(pieces.substr(0, 64), samplePlain);
}

TEST(AES, ResultCodes) {
    const char* const key = sampleKey.data();
    std::string buffer(64, 'x');
    char* const b = buffer.data();
    // Encrypts a last block that has a wrong padding.
    const auto badly = [&](std::string lastBlock) {
        AESCipher plain;
        // Encrypting whole blocks adds no padding, so the given bytes are what the decrypting side
        // finds at the end. The cases below also pass no vector, so both sides start alike.
        plain.init(1, 0, key, 0, nullptr);
        plain.encryptBlocks(lastBlock.data(), 128, lastBlock.data());
        return lastBlock;
    };
    const std::string zero = badly(std::string(16, '\0'));
    // 0x11 is 17, more than a block can hold.
    const std::string seventeen = badly(std::string(16, '\x11'));
    // The last byte claims 3 bytes of padding, but the two before it aren't 3.
    const std::string unequal = badly(std::string(14, 'x') + "\x02\x03");

    // The order matters: the loop below computes the mode and direction from these numbers.
    // `decryptCbc` is 5, so (5 - 1) % 3 = 1 is the chained mode and (5 - 1) / 3 = 1 is decrypting.
    enum Setup { none, encryptEcb, encryptCbc, encryptBit, decryptEcb, decryptCbc, decryptBit };
    using Call = std::function<int(AESCipher&)>;
    // The codes as the cases show them: -1 for a mode that is unknown or doesn't suit the call, -2
    // for the direction, -3 for the key length, -4 for a missing key, -5 for a cipher that isn't
    // ready, -6 for the wrong direction and -7 for damaged data. 0 means that nothing was done.
    // `encryptPadded` reports a cipher set up to decrypt with -5, where other calls give -6.
    const struct {
        const char* name;
        Setup setup;
        int code;
        Call call;
    } cases[] = {
        {"unknown mode", none, -1, [&](AESCipher& c) { return c.init(3, 0, key, 0, nullptr); }},
        {"unknown direction", none, -2, [&](AESCipher& c) { return c.init(1, 2, key, 0, nullptr); }},
        {"unknown key length", none, -3, [&](AESCipher& c) { return c.init(1, 0, key, 3, nullptr); }},
        {"no key", none, -4, [&](AESCipher& c) { return c.init(1, 0, nullptr, 0, nullptr); }},
        {"failed init forgets the key", encryptCbc, -5,
         [&](AESCipher& c) { return c.init(1, 2, key, 0, nullptr), c.encryptPadded(b, 16, b); }},
        {"encryptBlocks", none, -5, [&](AESCipher& c) { return c.encryptBlocks(b, 128, b); }},
        {"decryptBlocks", none, -5, [&](AESCipher& c) { return c.decryptBlocks(b, 128, b); }},
        {"decryptPadded", none, -5, [&](AESCipher& c) { return c.decryptPadded(b, 16, b); }},
        {"encryptChained", none, -5, [&](AESCipher& c) { return c.encryptChained(b, 16, b); }},
        {"encryptPadded", decryptCbc, -5, [&](AESCipher& c) { return c.encryptPadded(b, 16, b); }},
        {"encryptBlocks", decryptBit, -6, [&](AESCipher& c) { return c.encryptBlocks(b, 128, b); }},
        {"decryptBlocks", encryptCbc, -6, [&](AESCipher& c) { return c.decryptBlocks(b, 128, b); }},
        {"decryptPadded", encryptCbc, -6, [&](AESCipher& c) { return c.decryptPadded(b, 16, b); }},
        {"encryptChainedFinal", decryptCbc, -6, [&](AESCipher& c) { return c.encryptChainedFinal(b, 5, b); }},
        {"decryptChainedFinal", encryptCbc, -6,
         [&](AESCipher& c) { return c.decryptChainedFinal(b, 16, b); }},
        {"encryptPadded, bits", encryptBit, -1, [&](AESCipher& c) { return c.encryptPadded(b, 16, b); }},
        {"decryptPadded, bits", decryptBit, -1, [&](AESCipher& c) { return c.decryptPadded(b, 16, b); }},
        {"encryptChained, ECB", encryptEcb, -1, [&](AESCipher& c) { return c.encryptChained(b, 16, b); }},
        {"decryptChained, ECB", decryptEcb, -1, [&](AESCipher& c) { return c.decryptChained(b, 16, b); }},
        {"part of a block", decryptCbc, -7, [&](AESCipher& c) { return c.decryptPadded(b, 17, b); }},
        {"padding 0", decryptCbc, -7, [&](AESCipher& c) { return c.decryptPadded(zero.data(), 16, b); }},
        {"padding 17", decryptCbc, -7,
         [&](AESCipher& c) { return c.decryptPadded(seventeen.data(), 16, b); }},
        {"padding of unequal bytes", decryptCbc, -7,
         [&](AESCipher& c) { return c.decryptChainedFinal(unequal.data(), 16, b); }},
        {"null input", encryptCbc, 0, [&](AESCipher& c) { return c.encryptPadded(nullptr, 16, b); }},
        {"no length", decryptCbc, 0, [&](AESCipher& c) { return c.decryptPadded(b, 0, b); }},
        {"final too long", encryptCbc, 0, [&](AESCipher& c) { return c.encryptChainedFinal(b, 17, b); }},
    };
    for (const auto& c : cases) {
        AESCipher cipher;
        if (c.setup != none) {
            ASSERT_EQ(cipher.init((c.setup - 1) % 3, (c.setup - 1) / 3, key, 0, nullptr), 0);
        }
        EXPECT_EQ(c.call(cipher), c.code) << c.name;
    }
}

TEST(ObjectCipher, ContentsReturnAndEachAesContentDiffers) {
    for (const B_EncryptType method : {ENCRYPT_NONE, ENCRYPT_RC4, ENCRYPT_AES}) {
        const std::string key = objectKey("0123456789abcdef", 0x01020304, 0x00050607, method);
        for (const std::size_t size : {0, 1, 15, 16, 17, 5000}) {
            const std::string plain = counted(size);
            const std::string stored = encryptContent(method, key, plain);
            // AES puts 16 bytes of vector in front and pads to whole blocks: 15 bytes become 32,
            // and 16 become 48. RC4 keeps the size.
            EXPECT_EQ(stored.size(), method == ENCRYPT_AES ? size / 16 * 16 + 32 : size);
            EXPECT_EQ(decryptContent(method, key, stored), plain) << method << " " << size;
        }
    }
    // Each call takes a new vector, so equal contents can't be recognized in the file.
    EXPECT_NE(encryptContent(ENCRYPT_AES, sampleKey, "same"), encryptContent(ENCRYPT_AES, sampleKey, "same"));
}

TEST(ObjectCipher, KeysHaveTheirLengthsAndUseTheLowBytesOfTheReference) {
    EXPECT_EQ(objectKey("12345", 7, 0, ENCRYPT_RC4).size(), 10u);
    EXPECT_EQ(objectKey("12345", 7, 0, ENCRYPT_AES).size(), 14u);
    // A key of 16 bytes doesn't grow, as the short ones above do.
    EXPECT_EQ(objectKey(sampleKey, 7, 0, ENCRYPT_RC4).size(), 16u);
    EXPECT_NE(objectKey(sampleKey, 7, 0, ENCRYPT_RC4), objectKey(sampleKey, 7, 0, ENCRYPT_AES));
    EXPECT_NE(objectKey(sampleKey, 7, 0, ENCRYPT_RC4), objectKey(sampleKey, 7, 1, ENCRYPT_RC4));
    // Three bytes of the object number and two of the generation count: 0x01000007 becomes 7, and
    // 0x10000 becomes 0.
    EXPECT_EQ(objectKey(sampleKey, 0x01000007, 0x10000, ENCRYPT_RC4),
              objectKey(sampleKey, 7, 0, ENCRYPT_RC4));
}

TEST(ObjectCipher, AesContentsOfOtherWriters) {
    EXPECT_EQ(decryptContent(ENCRYPT_AES, sampleKey, ""), "");
    EXPECT_EQ(decryptContent(ENCRYPT_AES, sampleKey, std::string(16, '\x55')), "")
        << "initialization vector without content";
    EXPECT_EQ(decryptContent(ENCRYPT_AES, sampleKey, std::string(15, '\0')), std::nullopt);
    // After the 16 bytes of the vector, 17 remain, which aren't whole blocks.
    EXPECT_EQ(decryptContent(ENCRYPT_AES, sampleKey, std::string(33, '\0')), std::nullopt);
    // The last plain byte is 0x10, which would mean 16 bytes of padding, but the byte before it is
    // 0x37.
    EXPECT_EQ(decryptContent(ENCRYPT_AES, sampleKey, sampleVector + sampleCbc), std::nullopt) << "no padding";
}

TEST(EncryptStream, Rc4InPiecesEqualsOnePass) {
    const std::string plain = counted(10'000);
    std::string expected = plain;
    RC4Cipher().crypt(bytesOf(sampleKey), 16, expected.data(), static_cast<int>(expected.size()));

    // The target must be declared before the stream, whose destructor still writes to it.
    std::ostringstream target;
    {
        EncryptStream stream(&target);
        stream.setRC4Key(bytesOf(sampleKey), 16);
        // Flushing after 5 and 12 bytes must not restart the key stream. The later writes are
        // longer than 4096 bytes, so they also cross the buffer's end.
        stream.write(plain.data(), 5).flush();
        stream.write(plain.data() + 5, 7).flush();
        stream.write(plain.data() + 12, 5'000);
        stream.write(plain.data() + 5'012, 4'988);
        EXPECT_TRUE(stream.good());
    }  // the last writes weren't flushed, so the destructor passes them on
    EXPECT_TRUE(target.good());
    EXPECT_EQ(target.str(), expected);

    // The length set below must stop the reading before "more".
    std::istringstream source(expected + "more");
    DecryptStream back(&source);
    back.setRC4Key(bytesOf(sampleKey), 16);
    EXPECT_EQ(back.get(), EOF) << "no length yet";
    // The failed `get` left the stream in an error state, in which later reads would fail at once.
    back.clear();
    back.setLength(10'000);
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(back), {}), plain);

    source.seekg(0);
    // Setting the key again restarts the key stream, which has to match the start of the source.
    back.setRC4Key(bytesOf(sampleKey), 16);
    back.setLength(10'000);
    EXPECT_EQ(back.get(), plain[0]);
    std::istringstream other(expected);
    // One byte was taken from a longer piece, so the new source must also discard decrypted bytes
    // that are still waiting.
    back.setSource(&other);
    back.setRC4Key(bytesOf(sampleKey), 16);
    back.setLength(5);
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(back), {}), plain.substr(0, 5));
}

TEST(EncryptStream, AesThroughFilesWithTheLastBlockFromFinish) {
    const TemporaryFolder folder;
    const std::string path = folder.path() + "/content";
    for (const std::size_t size : {0, 20, 4096, 4111, 10'000}) {
        const std::string plain = counted(size);
        EncryptStream out(path);
        out.setAESKey(sampleKey.data(), sampleVector.data());
        out.write(plain.data(), static_cast<std::streamsize>(size)).flush();
        // `finish` writes the padded last block, even for empty content, and has to come before
        // `close`.
        out.finish();
        out.close();
        ASSERT_TRUE(out.good());

        std::ifstream stored(path, std::ios::binary);
        const std::string bytes(std::istreambuf_iterator<char>(stored), {});
        ASSERT_EQ(bytes.size(), size / 16 * 16 + 16);
        // The stream stores no vector, while `decryptContent` expects it in front.
        EXPECT_EQ(decryptContent(ENCRYPT_AES, sampleKey, sampleVector + bytes), plain);

        const auto read = [&](int length) {
            DecryptStream in(path);
            in.setAESKey(sampleKey.data(), sampleVector.data());
            in.setLength(length);
            return std::string(std::istreambuf_iterator<char>(in), {});
        };
        const int length = static_cast<int>(bytes.size());
        EXPECT_EQ(read(length), plain);
        EXPECT_EQ(read(8), "");
        // The stored size is a multiple of 16, so adding 7 never gives whole blocks. The sum stays
        // below 4096, so the very first piece is refused.
        EXPECT_EQ(read(length % 4096 + 7), "") << "part of a block";
        // For 10'000 bytes, 10'016 are stored and 12'288 announced. The two full pieces of 4096
        // bytes are delivered, and the incomplete third is dropped.
        EXPECT_EQ(read(length / 4096 * 4096 + 4096), plain.substr(0, size / 4096 * 4096))
            << "source ends early";
    }
}

TEST(EncryptStream, RefusesWhatItCannotPassOn) {
    const std::string plain = counted(10'000);
    std::ostringstream target, broken;
    broken.setstate(std::ios::badbit);
    const struct {
        const char* name;
        std::ostream* destination;
        bool keyed;
    } cases[] = {{"no key", &target, false}, {"no destination", nullptr, true}, {"broken", &broken, true}};
    for (const auto& c : cases) {
        EncryptStream stream(c.destination);
        if (c.keyed) {
            stream.setRC4Key(bytesOf(sampleKey), 16);
        }
        // The calls go to the buffer directly, because a stream would skip them after its first
        // error. Up to 4096 bytes may be accepted before the buffer has to pass them on and fails.
        EXPECT_LE(stream.rdbuf()->sputn(plain.data(), 10'000), 4096) << c.name;
        EXPECT_EQ(stream.rdbuf()->sputc('x'), EOF) << c.name;
        EXPECT_EQ(stream.rdbuf()->pubsync(), -1) << c.name;
    }
    // Without a key, nothing may reach the target, not even from the destructor.
    EXPECT_EQ(target.str(), "");

    const TemporaryFolder folder;
    const std::string path = folder.file("old");
    writeFile(path, "old");
    EncryptStream withoutKey(path);
    withoutKey << "new";
    withoutKey.close();
    EXPECT_FALSE(withoutKey.good());
    // Opening alone must not empty an existing file, as there may never be a key to write with.
    EXPECT_EQ(readFile(path), "old");

    // The full disk is noticed only when the next file is opened. That file stays as it was.
    EncryptStream full("/dev/full");
    full.setRC4Key(bytesOf(sampleKey), 16);
    full << "lost";
    // "lost" was still in the buffer. `open` has to pass it on first, and when that fails, it
    // doesn't touch the new file.
    full.open(path);
    EXPECT_FALSE(full.good());
    EXPECT_EQ(readFile(path), "old");
    full.clear();
    // The key is still set after the failure. RC4 keeps the size, so "new" gives 3 bytes.
    full.open(path);
    full << "new";
    full.close();
    EXPECT_TRUE(full.good());
    EXPECT_EQ(readFile(path).size(), 3);
}

}  // namespace
}  // namespace PDF_Base
