#pragma once

#include <span>
#include <string>
#include <string_view>

#include "apps/axclient/CertKeyHolder.h"
#include "apps/axclient/ClientUi.h"

namespace quillmark::client {

// The sentence above the list of certificates. The clients' own dialog is Japanese for everybody.
struct Prompt {
    std::string english, japanese;
};

// The work with certificates, keys and messages that both clients share. Functions that fill a buffer return
// the number of bytes written, or a code below 1 after a failure. They never write beyond the end of the
// buffer. Texts are UTF-8.
class ClientCore {
public:
    // `mode` is 1 in the program that web pages start and 0 in the one for consoles. The program for consoles
    // asks for a certificate when it signs without one, and reads replies of any length.
    ClientCore(int mode, ClientUi& ui, Prompt prompt);

    // Lets the user choose a certificate of the personal store, in the clients' own dialog when `dialogKind`
    // is 1. Returns the length of the certificate in DER, and copies the DER into the buffer unless the
    // buffer is empty. Other results: 0 the user cancelled, -1 no certificate, -11 the store cannot be read,
    // -20 no encoding, -21 the buffer is too small, -30 OK on an empty list, -40 no window, -99 the
    // certificate has no key. After -20 and -21, the new certificate is the chosen one. After all other
    // failures, the certificate that was chosen earlier stays.
    int selectCertificate(std::span<unsigned char> der, int dialogKind);
    // Returns 1, or -1 when the data is no certificate.
    int setCertificateData(std::span<const unsigned char> der);

    // Makes a PKCS#7 SignedData over the data, and puts the data into it unless `detached`. `certificate` in
    // DER takes the place of the chosen one when it isn't empty. The digest is SHA-1 for 0, and SHA-256,
    // SHA-384 and SHA-512 for 1 to 3. Returns -1 when signing fails, -2 when there is no certificate, and -21
    // when the buffer is too small.
    int signData(bool detached, std::span<const unsigned char> data, std::span<unsigned char> output,
                 std::span<const unsigned char> certificate, int digestChoice);

    // Both functions make a message for the server. They return -1 when the message and the zero byte behind
    // it don't fit into `output`.
    int createCertRequest(std::string_view sessionId, std::span<const unsigned char> certificate,
                          std::span<char> output) const;
    int createSignRequest(std::string_view sessionId, std::span<const unsigned char> signedData,
                          std::span<char> output) const;

    // Copies the data to sign from the server's reply into `target`. Returns -1 when the server refused, or
    // when the text isn't such a reply.
    int parseCertReply(std::string_view reply, std::span<unsigned char> target) const;
    // Takes from the server's reply the address of the next page, ended by a zero. Returns the length of the
    // address. When the reply has no address, the text is empty, but the result is still 1: check the text,
    // not the result.
    int parseSignReply(std::string_view reply, std::span<char> redirect) const;
    // Copies the reply's text about its success, ended by a zero. Returns -1 when the reply has no such text.
    int getReplyResult(std::string_view reply, std::span<char16_t> text) const;

private:
    int chooseWithKey();
    int chooseFromPlainList();

    int mode_;
    ClientUi& ui_;
    Prompt prompt_;
    CertKeyHolder holder_;
};

}  // namespace quillmark::client
