#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFEncryptionSignature;

// The source of the RFC 3161 time-stamp token for a new signature. Derived classes fetch the token, this
// class puts it into the signature.
class PDFCORE_EXPORT TimeStamp {
public:
    TimeStamp();  // disabled
    // Enabled. Hash type 2 asks for SHA-512 digests, any other for SHA-1.
    TimeStamp(int hashType);
    TimeStamp(bool enabled);
    // A copy always asks for SHA-1 digests. An assignment copies the size of the digests, too.
    TimeStamp(const TimeStamp& other);
    TimeStamp& operator=(const TimeStamp& other);

    // The size of the digests that LeImplementts() gets: 20 (SHA-1), 32 (SHA-256), 48 (SHA-384) or 64 bytes
    // (SHA-512).
    std::size_t digestSize() const { return digestSize_; }
    void setDigestSize(std::size_t size) { digestSize_ = size; }

    // Fetches a token and puts it into the signature. Throws a Failure when that fails. Does nothing when
    // disabled.
    void operator()(PDFEncryptionSignature& signature) const;

    // Tries the server out. Nothing in these libraries calls this function, but callers may.
    virtual void OnImplementts() const = 0;

    // Fetches a token and stores its DER in `token`, which is empty before. `data` is the value of the
    // signature, and `digest` is the digest of this value. `nonce` is 8 random bytes. When the function
    // returns false, signing fails. When it returns true and leaves `token` empty, the signature gets no time
    // stamp.
    virtual bool LeImplementts(std::vector<unsigned char>& token, const std::vector<unsigned char>& data,
                               const std::vector<unsigned char>& digest,
                               const std::vector<unsigned char>& nonce) const = 0;

    // Why the last request gave no token, as an English sentence. Empty when that isn't known.
    virtual std::string failure() const { return {}; }
    // A warning for the signer about the last token, as an English sentence. Empty when there is none.
    virtual std::string warning() const { return {}; }

protected:
    ~TimeStamp();  // not virtual: nobody deletes a derived object through a pointer to this class

private:
    std::size_t digestSize_ = 20;
    bool enabled_ = false;
};

}  // namespace PDF_Base
