#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pdfbase/object/reference.h"
#include "pdfbase/security/contentSecurity.h"
#include "platform/cryptoHandle.h"

namespace PDF_Base {

// A permission word as recipients' envelopes hold it: the four bytes of a /P value in reverse order.
PDFCORE_EXPORT int recipientPermission(int p);

// The security of one document, as callers see it: the security of the file that it was read from, and the
// security that they want for its outputs. A single output can have a security of its own (see
// outputRequest.h). Passwords and certificates of the source are given before loading. The object number of
// the base class is that of the /Encrypt object.
class PDFCORE_EXPORT PDFEncrypt : public PDFIndirect {
public:
    enum AUTHORIZATION { AUTHORIZATION_STORED = 0 };

    using B_PKIProperty = PdfCommon::Recipient;

    // --- the source, for callers

    // When `password` is null, the earlier password stays. When `length` is 0, the password ends at its first
    // zero. Only the first 32 bytes count.
    AUTHORIZATION setOpenPwd(const unsigned char* password, unsigned length);
    bool setPKIDekey(CryptoHandle privateKey, CryptoHandle certificate);
    void setKey(const DocumentKey& key);  // doesn't shorten the password
    const DocumentKey& key() const { return key_; }

    B_ENCRYPT_FILTER_TYPE getFilterType() const { return filterType_; }
    B_PassWordTypeOU GetPassWordState() const { return source_.passwordState; }
    bool GetPKIKeyState() const { return source_.hasMatchingKey; }
    bool hasUserPwd() const { return source_.hasUserPassword; }
    bool hasOwnerPwd() const { return source_.hasOwnerPassword; }
    int getAllowFlag() const { return permissions_; }
    // The rights in the bits of /P, also when a recipient opened the document. The second bit of a
    // recipient's permissions grants all rights.
    int grantedRights() const {
        const bool isForRecipient = filterType_ == FILTER_PUBLIC_KEY;
        const int rights = isForRecipient ? recipientPermission(permissions_) : permissions_;
        return isForRecipient && (rights & 2) != 0 ? -1 : rights;
    }
    int getRivision() const { return revision_; }
    bool getMetaDataflag() const { return encryptMetadata_; }
    int getOpenPwdLength() const;
    B_EncryptType getSourceEncryptMode() const { return source_.cipher; }  // the cipher of the streams
    int getSourceKeyLength() const { return source_.keyLength; }           // in bits
    const SourceSecurity& source() const { return source_; }

    // The passwords found when opening, or set for the output. They may contain zeros, so use the lengths,
    // too.
    const char* getUserPwd() const { return userPassword_.c_str(); }
    const char* getOwnerPwd() const { return ownerPassword_.c_str(); }
    unsigned getUserPwdLen() const { return static_cast<unsigned>(userPassword_.size()); }
    unsigned getOwnerPwdLen() const { return static_cast<unsigned>(ownerPassword_.size()); }

    // --- the output, for callers

    // Takes back what callers have asked for, so that the output keeps the source's security. The permissions
    // keep their value, and count again when a caller asks for a new protection.
    void clearOutputRequest();
    void clearRecipients() { recipients_.clear(); }

    // Each of the next four functions asks for a new protection. A new protection doesn't take over the
    // passwords of the source: to keep them, set them again. For a new password that somebody has typed, give
    // the result of passwordBytes(): otherwise other viewers refuse it.
    bool setUserPwd(const unsigned char* password, unsigned length);
    bool setOwnerPwd(const unsigned char* password, unsigned length);
    void setPermission(int permissions);
    // Adds to the earlier recipients. When passwords are set, too, the output gets only one of the two: the
    // recipients when getFilterType() is FILTER_PUBLIC_KEY, and otherwise the passwords.
    bool setPKIEnkey(const B_PKIProperty* recipients, int count);
    void setNoneEncrypt() { requested_ |= requestPlain; }
    void setFilterType(B_ENCRYPT_FILTER_TYPE type) { filterType_ = type; }
    void setRevision(int revision);
    void setKeyLength(int bits);
    void setMetaDataflag(bool encrypt);
    void setEncryptMode(B_EncryptType cipher);
    B_EncryptType getDestEncryptMode() const { return cipher_; }
    int getDestKeyLength() const { return keyLength_; }
    // The protection that a caller has asked for. No value when the output keeps the source's security.
    std::optional<PdfCommon::Protection> request() const;

    // --- for programs that read and write files without a PDFDocument. To read a file, set the object number
    // of the base class, and call initParams() and setDictionary(). The strings of the dictionary must be as
    // stored in the file.

    void initParams(std::string_view firstIdentifier);  // the first element of /ID; empty when there is none
    void setDictionary(PDFDictionary* encrypt);
    int calPassWordState();
    void calcPKIKeyState();  // no effect
    B_EncryptType sourceMethod(const IndirectObj& object, const PDFDictionary* stream = nullptr) const;
    const std::string& sourceFileKey() const { return source_.fileKey; }
    std::optional<std::string> decrypt(const IndirectObj& object, std::string_view bytes,
                                       const PDFDictionary* stream = nullptr) const;

    // To write a file, call keepSourceSecurity(). When the output gets a security of its own, then call
    // calcFileID(), choose the cipher and the revision, set the object number of the base class, and call
    // doEncryption().

    bool wantsEncryption() const { return (requested_ & ~requestPlain) != 0; }
    bool wantsPlainOutput() const { return (requested_ & requestPlain) != 0; }
    void keepSourceSecurity();
    // Sets `date` to the current time as a PDF date, and `id` to a new identifier. Two calls on the same
    // object within a second give the same identifier.
    void calcFileID(std::string& id, std::string& date);
    // Sets the identifier from which the new key is made. This is `storedIdentifier`. If `storedIdentifier`
    // is empty, a new identifier is made, and the current date goes into `information`. An existing
    // /CreationDate stays.
    void calcFileID(std::string_view storedIdentifier, PDFDictionary& information);
    // Fills the empty dictionary `encrypt`. Throws a Failure when the output is to be protected for
    // recipients, but there are none, and when encrypting for a recipient fails.
    void doEncryption(PDFDictionary& encrypt);
    // Sets the number that the /Encrypt object has in this output. Call this only when the number differs
    // from the object number of the base class.
    void setOutputObject(const IndirectObj& reference);
    // The first element that /ID must have for this output; the key may depend on it.
    const std::string& fileIdentifier() const;
    // For a stream, `stream` is its dictionary as it will be written.
    B_EncryptType outputMethod(const IndirectObj& object, const PDFDictionary* stream = nullptr) const;
    const std::string& outputFileKey() const { return output_.fileKey; }
    std::string encrypt(const IndirectObj& object, std::string_view bytes,
                        const PDFDictionary* stream = nullptr) const;

private:
    enum Request : unsigned {
        requestUserPassword = 1,
        requestOwnerPassword = 2,
        requestPermissions = 4,
        requestPlain = 8
    };

    std::string newIdentifier(std::string_view date, std::string_view texts);

    // The key and the certificate in `key_` are needed again when a signature is verified. Callers may have
    // freed theirs by then, so these pointers keep both alive.
    std::shared_ptr<void> heldKey_, heldCertificate_;
    DocumentKey key_;
    std::string identifier_;  // the first identifier of the source
    // A part of all new identifiers. Without it, documents that are written in the same second would get the
    // same identifier. Empty until it is needed.
    std::string randomPart_;
    SourceSecurity source_;
    OutputSecurity output_;  // set by keepSourceSecurity(), and then by doEncryption()

    // The settings for the output. Most of them come from the source until a caller sets others.
    B_ENCRYPT_FILTER_TYPE filterType_ = FILTER_STANDARD;
    int revision_ = 0;
    int permissions_ = -1;
    int keyLength_ = 0;
    B_EncryptType cipher_ = ENCRYPT_RC4;
    bool encryptMetadata_ = true;
    std::string userPassword_;
    std::string ownerPassword_;
    std::vector<PdfCommon::Recipient> recipients_;
    unsigned requested_ = 0;
    bool settingsChanged_ = false;
};

}  // namespace PDF_Base
