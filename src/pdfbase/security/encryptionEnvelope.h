#pragma once

#include <iosfwd>
#include <memory>
#include <string>

#include "pdfbase/security/pkcsio.h"
#include "platform/cryptoHandle.h"

namespace PDF_Base {

// One PKCS#7 object of enveloped data: a message that the holders of certain certificates can read. Functions
// that return an int give 1 for success, and 0 for a failure. errorText() describes most failures.
// The caller owns the certificates and keys, and must keep them as long as this object uses them.
class PDFCORE_EXPORT PDFEncryptionEnvelope : public PKCS7_IO {
public:
    PDFEncryptionEnvelope();
    ~PDFEncryptionEnvelope() override;

    // "des3" (the default), "des", "rc2-40", "rc2-64" or "rc2-128"; other names change nothing.
    void setCipher(const char* name);
    void addRecipient(CryptoHandle certificate);
    [[nodiscard]] int encrypt(std::istream& message);
    [[nodiscard]] int writeDer(std::ostream& out);

    int readDer(std::istream& in);                             // always 1; a failed read leaves no object
    [[nodiscard]] bool isFor(CryptoHandle certificate) const;  // whether its holder can read the object
    [[nodiscard]] int setDecryptKey(CryptoHandle certificate, CryptoHandle privateKey);
    [[nodiscard]] int decrypt(std::ostream& out);

    // The next functions do the same with files.
    [[nodiscard]] int encryptFile(const char* path);
    [[nodiscard]] int writeDerFile(const char* path);
    [[nodiscard]] int readDerFile(const char* path);
    [[nodiscard]] int decryptFile(const char* path);  // writes the message to this file

    void freeObject();
    const std::string& errorText() const;

private:
    int fail(const char* text);

    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace PDF_Base
