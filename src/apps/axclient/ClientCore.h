#pragma once

#include <span>
#include <string>
#include <string_view>

#include "apps/axclient/CertKeyHolder.h"
#include "apps/axclient/ClientUi.h"

namespace quillmark::client {

// The sentence above the list of certificates. CertSelectDialog shows the Japanese sentence to everybody.
struct Prompt {
    std::string english, japanese;
};

// The work with certificates, keys and messages that WynAxClient and WynClientCmd share. Functions that fill
// a buffer return the length of what they wrote, without the zero behind a text. After a failure they return
// a code below 1. They never write beyond the end of the buffer. Narrow texts are UTF-8.
class ClientCore {
public:
    // `mode` is 1 in WynAxClient, which web pages start, and 0 in WynClientCmd, which runs in a console. In
    // mode 0, signData() lets the user choose a certificate when there is none yet. In mode 0, replies may
    // also hold texts of more than 10,000,000 bytes.
    ClientCore(int mode, ClientUi& ui, Prompt prompt);

    // Lets the user choose a certificate of the personal store. The dialog is CertSelectDialog when
    // `dialogKind` is 1, otherwise certui::CCertSelectDialog. Returns the length of the certificate in DER,
    // and copies the DER into the buffer unless the buffer is empty. Other results: 0 the user cancelled, -11
    // the store can't be read, -20 the certificate can't be encoded, -21 the buffer is too small, -30 the
    // user pressed OK on an empty list, -40 no window can be opened, -41 the user did nothing for three
    // minutes, -99 the certificate has no key. After -20 and -21, the new certificate is the chosen one.
    // After all other failures, the certificate that was chosen earlier stays.
    int selectCertificate(std::span<unsigned char> der, int dialogKind);
    // Returns 1, or -1 when the data is no certificate.
    int setCertificateData(std::span<const unsigned char> der);

    // Makes a PKCS#7 SignedData over the data, and puts the data into it unless `detached`. When
    // `certificate` isn't empty, it holds a certificate in DER, which replaces the chosen certificate. The
    // digest is SHA-1 for 0, and SHA-256, SHA-384 and SHA-512 for 1 to 3. Returns -1 when `certificate` holds
    // no certificate or when signing fails, -2 when no certificate was chosen, and -21 when the buffer is too
    // small. When selectCertificate() fails with a negative result, returns this result.
    int signData(bool detached, std::span<const unsigned char> data, std::span<unsigned char> output,
                 std::span<const unsigned char> certificate, int digestChoice);

    // The next two functions make a message for the server. They return -1 when the message and the zero byte
    // behind it don't fit into `output`.
    int createCertRequest(std::string_view sessionId, std::span<const unsigned char> certificate,
                          std::span<char> output) const;
    int createSignRequest(std::string_view sessionId, std::span<const unsigned char> signedData,
                          std::span<char> output) const;

    // Copies the data to sign from the server's reply into `target`. Returns -1 when the server refused, when
    // the reply has no such data, and when the data doesn't fit.
    int parseCertReply(std::string_view reply, std::span<unsigned char> target) const;
    // Copies the address of the next page from the server's reply, and a zero behind it. Returns the length
    // of the address. When the reply has no attribute for the address, copies an empty text and returns 1.
    // Returns -1 when the reply's result is neither "OK" nor "ok", and when the address doesn't fit.
    int parseSignReply(std::string_view reply, std::span<char> redirect) const;
    // Copies the text of the reply's result, and a zero behind it. The text is "OK" or "ok", or tells why the
    // server refused. Returns -1 when the reply has no such text, and when the text doesn't fit.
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
