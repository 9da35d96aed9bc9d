#pragma once

#include <istream>
#include <memory>
#include <ostream>
#include <string>

#include "pdfbase/export.h"

namespace PDF_Base {

// Reads and writes libcrypto's objects as DER or PEM, through standard streams. A function that fails tells
// so by its result.
class PDFCORE_EXPORT PKCSIO {
public:
    virtual ~PKCSIO();

    // Writes at the stream's position. `encoder` is the object type's i2d_ function. Returns 1, or 0 after a
    // failure.
    template <typename Object>
    static int writeDer(int (*encoder)(const Object*, unsigned char**), std::ostream& out,
                        const Object* object) {
        unsigned char* data = nullptr;
        const int length = object ? encoder(object, &data) : 0;
        const std::unique_ptr<unsigned char, void (*)(unsigned char*)> owner(data, releaseMemory);
        return length > 0 && out.write(reinterpret_cast<const char*>(data), length).good();
    }

    // Reads exactly one object. The stream then stands behind that object. `decoder` is the type's d2i_
    // function; the object also goes to `slot` unless that is null. Returns null when no such object can be
    // read.
    template <typename Object>
    static Object* readDer(Object* (*decoder)(Object**, const unsigned char**, long), std::istream& in,
                           Object** slot) {
        const std::string bytes = readDerBytes(in);
        const unsigned char* start = reinterpret_cast<const unsigned char*>(bytes.data());
        return bytes.empty() ? nullptr : decoder(slot, &start, static_cast<long>(bytes.size()));
    }

    // Reads the whole stream from its start, whatever its current position.
    [[nodiscard]] static bool readAll(std::istream& in, std::string& out);
    // Writes at the start of the stream, whatever its current position.
    [[nodiscard]] static bool writeAll(std::ostream& out, const std::string& text);

    // Writes a PEM block. Returns the length of its base64 text with all line ends, or 0 after a failure.
    static int writePem(std::ostream& out, const char* name, const char* header, const unsigned char* data,
                        long length);

    // Reads the next PEM block; a blank line before it counts as the end of input. The caller frees the three
    // buffers with OPENSSL_free. Returns 1, or 0 after a failure.
    static int readPem(std::istream& in, char** name, char** header, unsigned char** data, long* length);

    // Puts a password into `buffer`, as a pem_password_cb of libcrypto does. When `given` isn't null, it is
    // the password. Otherwise the user is asked on the console. Returns the length of the password, or -1
    // when the user gives none.
    static int pemPassPhrase(char* buffer, int size, int verify, const char* given);

    // Whether a block named `found` is accepted where `wanted` is asked for.
    static int pemTypeMatches(const char* found, const char* wanted);

protected:
    // Returns the bytes of the next object. The result is empty when the stream has no complete object, or
    // when libcrypto would need too much memory or time to decode it.
    static std::string readDerBytes(std::istream& in);

private:
    static void releaseMemory(unsigned char* data);
};

// The base of the classes that hold a PKCS#7 object.
class PDFCORE_EXPORT PKCS7_IO : public PKCSIO {
public:
    ~PKCS7_IO() override;
};

}  // namespace PDF_Base
