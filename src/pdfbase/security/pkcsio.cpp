/*
 * Moves single DER objects and PEM blocks between standard streams and libcrypto. For DER,
 * readDerBytes() lets an ElementReader cut one element out of the stream, and passes its bytes on
 * only if mayDecode() agrees; the header's readDer() then decodes them. For PEM, readPem()
 * collects the lines of one block and has a memory BIO decode them, while writePem() goes the
 * opposite way. The functions share no data, so from call to call only the stream's position and
 * libcrypto's error queue carry over.
 */
#include "pdfbase/security/pkcsio.h"

#include <openssl/asn1err.h>
#include <openssl/crypto.h>
#include <openssl/err.h>
#include <openssl/pem.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <limits>
#include <string_view>
#include <utility>

#include "platform/cryptoObjects.h"
#include "platform/cryptoStartup.h"
#include "platform/decodingCost.h"

namespace PDF_Base {

namespace {

// Takes one DER or BER element after the other from a stream and keeps its bytes.
class ElementReader {
public:
    explicit ElementReader(std::istream& in) : in_(in) {}

    // An element of indefinite length has a header, then whole elements, and at its end an empty element of
    // tag 0. The elements inside may be of indefinite length, too.
    bool readObject() {
        // Counts the elements of indefinite length that still wait for their end. For 30 80 02 01
        // 05 00 00 it becomes 1 at the header, stays 1 after the integer and falls to 0 at the two
        // zero bytes, so exactly 7 bytes are read.
        std::size_t open = 0;
        do {
            const std::size_t start = bytes_.size();
            Length length;
            if (!readHeader(length)) {
                return false;
            }
            if (length.indefinite) {
                ++open;
            } else if (!take(length.value)) {
                return false;
            } else if (bytes_.compare(start, std::string::npos, std::string_view("\0\0", 2)) == 0) {
                // An end mark that closes nothing isn't an object, so a stream of zero bytes is
                // refused here.
                if (open == 0) {
                    return false;
                }
                --open;
            }
        } while (open > 0);
        return true;
    }

    std::string&& bytes() { return std::move(bytes_); }

private:
    struct Length {
        std::uint64_t value = 0;
        bool indefinite = false;
    };

    // Appends `count` bytes. The announced length may be wrong, so the memory grows only as bytes arrive.
    bool take(std::uint64_t count) {
        constexpr std::uint64_t step = 1 << 16;
        while (count > 0) {
            // A length of 200000 is read as three steps of 65536 bytes and one of 3392. A short
            // read fails the whole object.
            const auto wanted = static_cast<std::size_t>(std::min(count, step));
            const std::size_t old = bytes_.size();
            bytes_.resize(old + wanted);
            if (!in_.read(bytes_.data() + old, static_cast<std::streamsize>(wanted))) {
                return false;
            }
            count -= wanted;
        }
        return true;
    }

    bool takeByte(unsigned char& byte) {
        if (!take(1)) {
            return false;
        }
        byte = static_cast<unsigned char>(bytes_.back());
        return true;
    }

    bool readHeader(Length& length) {
        unsigned char first = 0, byte = 0;
        if (!takeByte(first)) {
            return false;
        }
        // With the low five bits all set, the tag number follows in further bytes, of which only
        // the last has a clear top bit. A sixth such byte is refused.
        if ((first & 0x1F) == 0x1F) {
            int digits = 0;
            do {
                if (++digits > 5 || !takeByte(byte)) {
                    return false;
                }
            } while (byte & 0x80);
        }
        if (!takeByte(byte)) {
            return false;
        }
        if (byte < 0x80) {
            length.value = byte;
            return true;
        }
        if (byte == 0x80) {
            length.indefinite = true;
            return (first & 0x20) != 0;  // only constructed elements can be of indefinite length
        }
        for (int count = byte & 0x7F; count > 0; --count) {
            // The value must be below 2^55 before it is shifted, so it stays below 2^63 and fits a
            // signed stream length. The bytes 82 01 0A give 1 * 256 + 10 = 266.
            if (length.value >> 55 != 0 || !takeByte(byte)) {
                return false;
            }
            length.value = length.value << 8 | byte;
        }
        return true;
    }

    std::istream& in_;
    std::string bytes_;
};

bool startsWith(const std::string& line, std::string_view start) {
    return line.rfind(start, 0) == 0;
}

// Reads the next line, and removes blanks and control characters from its end. Returns false when the line is
// then empty.
bool readLine(std::istream& in, std::string& line) {
    if (!std::getline(in, line)) {
        // A stream that has already ended leaves the string untouched, and the caller would see
        // the former line again.
        line.clear();
    }
    // Without the cast, bytes from 0x80 on could be negative and would be removed as well.
    while (!line.empty() && static_cast<unsigned char>(line.back()) <= ' ') {
        line.pop_back();
    }
    return !line.empty();
}

// Each pair is the name found, then the name wanted. It holds in this direction only.
constexpr std::pair<std::string_view, std::string_view> acceptedTypes[] = {
    {"ENCRYPTED PRIVATE KEY", "ANY PRIVATE KEY"},
    {"PRIVATE KEY", "ANY PRIVATE KEY"},
    {"RSA PRIVATE KEY", "ANY PRIVATE KEY"},
    {"DSA PRIVATE KEY", "ANY PRIVATE KEY"},
    {"X509 CERTIFICATE", "CERTIFICATE"},
    {"NEW CERTIFICATE REQUEST", "CERTIFICATE REQUEST"},
    {"CERTIFICATE", "TRUSTED CERTIFICATE"},
    {"X509 CERTIFICATE", "TRUSTED CERTIFICATE"},
    {"CERTIFICATE", "PKCS7"},
};

}  // namespace

PKCSIO::~PKCSIO() = default;
PKCS7_IO::~PKCS7_IO() = default;

// The deleter for writeDer(), whose buffer the i2d_ function allocates. OPENSSL_free is a macro,
// so a unique_ptr can't point to it directly.
void PKCSIO::releaseMemory(unsigned char* data) {
    OPENSSL_free(data);
}

std::string PKCSIO::readDerBytes(std::istream& in) {
    quillmark::startCrypto();
    ElementReader reader(in);
    if (!reader.readObject()) {
        ERR_raise(ERR_LIB_ASN1, ASN1_R_NOT_ENOUGH_DATA);
        return {};
    }
    std::string bytes = reader.bytes();
    return quillmark::mayDecode(bytes) ? bytes : std::string();
}

bool PKCSIO::readAll(std::istream& in, std::string& out) {
    out.clear();
    in.seekg(0, std::ios::end);
    // This is -1 when the stream has failed or can't seek. It has to be caught before the
    // conversion to an unsigned size.
    const std::streamoff length = in.tellg();
    if (length < 0) {
        return false;
    }
    in.seekg(0, std::ios::beg);
    out.resize(static_cast<std::size_t>(length));
    in.read(out.data(), length);
    return in.good();
}

// Doesn't shorten the stream: what was there beyond the end of the text remains.
bool PKCSIO::writeAll(std::ostream& out, const std::string& text) {
    out.seekp(0, std::ios::beg);
    out.write(text.data(), static_cast<std::streamsize>(text.size()));
    return out.good();
}

int PKCSIO::writePem(std::ostream& out, const char* name, const char* header, const unsigned char* data,
                     long length) {
    quillmark::startCrypto();
    // The block is first built in memory, so nothing reaches `out` when the encoding fails.
    const quillmark::BioOwner memory(BIO_new(BIO_s_mem()));
    const int count = memory ? PEM_write_bio(memory.get(), name, header ? header : "", data, length) : 0;
    if (count <= 0) {
        return 0;
    }
    char* text = nullptr;
    const long size = BIO_get_mem_data(memory.get(), &text);
    return out.write(text, size).good() ? count : 0;
}

// Reads the text of one PEM block and no further, so that the next call finds the next block. libcrypto then
// decodes the text.
int PKCSIO::readPem(std::istream& in, char** name, char** header, unsigned char** data, long* length) {
    quillmark::startCrypto();
    *name = *header = nullptr;
    *data = nullptr;
    *length = 0;
    std::string line;
    do {
        if (!readLine(in, line)) {
            ERR_raise(ERR_LIB_PEM, PEM_R_NO_START_LINE);
            return 0;
        }
    } while (!startsWith(line, "-----BEGIN ") || !line.ends_with("-----"));
    std::string block = line + '\n';
    // The result of readLine() is ignored here, because a blank line inside the block separates
    // its header from the data. If the stream ends first, libcrypto finds no end line and fails.
    while (in && !startsWith(line, "-----END ")) {
        readLine(in, line);
        block += line + '\n';
    }

    // The BIO reads from `block` without copying it, so the string has to live longer. Its length
    // parameter is an int, hence the limit.
    const quillmark::BioOwner memory(block.size() <= std::numeric_limits<int>::max()
                                         ? BIO_new_mem_buf(block.data(), static_cast<int>(block.size()))
                                         : nullptr);
    if (memory && PEM_read_bio(memory.get(), name, header, data, length) == 1) {
        // A block without data counts as a failure. The caller gets null pointers then, so the
        // buffers are freed here.
        if (*length > 0) {
            return 1;
        }
        OPENSSL_free(*name);
        OPENSSL_free(*header);
        OPENSSL_free(*data);
    }
    *name = *header = nullptr;
    *data = nullptr;
    *length = 0;
    return 0;
}

int PKCSIO::pemPassPhrase(char* buffer, int size, int verify, const char* given) {
    constexpr std::size_t shortest = 4;
    if (given) {
        // A longer password is cut to the buffer's size, and no terminating zero is added: only
        // the result tells the length. The minimum of 4 applies only to the console.
        const std::size_t count = std::min(std::strlen(given), static_cast<std::size_t>(std::max(size, 0)));
        std::memcpy(buffer, given, count);
        return static_cast<int>(count);
    }
    quillmark::startCrypto();
    const char* prompt = EVP_get_pw_prompt();
    while (EVP_read_pw_string(buffer, size, prompt ? prompt : "Enter PEM pass phrase:", verify) == 0) {
        const std::size_t count = std::strlen(buffer);
        if (count >= shortest) {
            return static_cast<int>(count);
        }
        std::fprintf(stderr, "phrase is too short, needs to be at least %d chars\n",
                     static_cast<int>(shortest));
    }
    // Removes what a refused or broken input has left in the buffer.
    OPENSSL_cleanse(buffer, static_cast<std::size_t>(std::max(size, 0)));
    return -1;
}

int PKCSIO::pemTypeMatches(const char* found, const char* wanted) {
    const std::pair<std::string_view, std::string_view> pair(found, wanted);
    return pair.first == pair.second ||
           std::find(std::begin(acceptedTypes), std::end(acceptedTypes), pair) != std::end(acceptedTypes);
}

}  // namespace PDF_Base
