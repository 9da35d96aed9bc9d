#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pdfbase/object/reference.h"
#include "pdfbase/security/cryptFilters.h"
#include "pdfbase/security/objectCipher.h"
#include "pdfcommon/protection.h"
#include "platform/cryptoHandle.h"

namespace PDF_Base {

class PDFDictionary;

enum B_ENCRYPT_FILTER_TYPE {
    FILTER_STANDARD = 0,     // passwords
    FILTER_PUBLIC_KEY = 1,   // certificates
    FILTER_UNSUPPORTED = 2,  // another handler, or a cipher that we don't know
};

// A permission word as recipients' envelopes hold it: the four bytes of a /P value in reverse order.
PDFCORE_EXPORT int recipientPermission(int p);

// The security of one document: that of the file it was read from, and that with which it is to be written.
// Passwords and certificates of the source are given before loading; everything for the output before saving.
// The object number of the base class is that of the /Encrypt object.
class PDFCORE_EXPORT PDFEncrypt : public PDFIndirect {
public:
    enum AUTHORIZATION { AUTHORIZATION_STORED = 0 };

    using B_PKIProperty = PdfCommon::Recipient;

    // --- the source, for callers

    // A null password keeps the earlier one; length 0 means up to the terminating zero. 32 bytes count.
    AUTHORIZATION setOpenPwd(const unsigned char* password, unsigned length);
    bool setPKIDekey(CryptoHandle privateKey, CryptoHandle certificate);

    B_ENCRYPT_FILTER_TYPE getFilterType() const { return filterType_; }
    B_PassWordTypeOU GetPassWordState() const { return passwordState_; }
    bool GetPKIKeyState() const { return publicKeyState_; }
    bool hasUserPwd() const { return hasUserPassword_; }
    bool hasOwnerPwd() const { return hasOwnerPassword_; }
    int getAllowFlag() const { return permissions_; }
    int getRivision() const { return revision_; }
    bool getMetaDataflag() const { return encryptMetadata_; }
    int getOpenPwdLength() const { return static_cast<int>(openPassword_.size()); }
    B_EncryptType getSourceEncryptMode() const { return source_.cipher; }  // that of the streams
    int getSourceKeyLength() const { return source_.keyLength; }           // in bits

    // The passwords found when opening, or set for the output. Not for texts with zeros: see the lengths.
    const char* getUserPwd() const { return userPassword_.c_str(); }
    const char* getOwnerPwd() const { return ownerPassword_.c_str(); }
    unsigned getUserPwdLen() const { return static_cast<unsigned>(userPassword_.size()); }
    unsigned getOwnerPwdLen() const { return static_cast<unsigned>(ownerPassword_.size()); }

    // --- the output, for callers

    // Forgets every earlier request for the output. Without a new one the source's security is kept.
    void clearOutputRequest();
    void clearRecipients() { recipients_.clear(); }

    bool setUserPwd(const unsigned char* password, unsigned length);
    bool setOwnerPwd(const unsigned char* password, unsigned length);
    void setPermission(int permissions);
    bool setPKIEnkey(const B_PKIProperty* recipients,
                     int count);  // adds to those already given
    void setNoneEncrypt() { requested_ |= requestPlain; }
    void setFilterType(B_ENCRYPT_FILTER_TYPE type) { filterType_ = type; }
    void setRevision(int revision);
    void setKeyLength(int bits);
    void setMetaDataflag(bool encrypt);
    void setEncryptMode(B_EncryptType cipher);
    B_EncryptType getDestEncryptMode() const { return output_.cipher; }
    int getDestKeyLength() const { return output_.keyLength; }

    // --- reading. Order: the base's object number, initParams, setDictionary, then by getFilterType()
    // calPassWordState or calcPKIKeyState. The dictionary's strings must be as stored in the file.

    void initParams(std::string_view firstIdentifier);  // the first element of /ID; empty when there is none
    void setDictionary(PDFDictionary* encrypt);
    int calPassWordState();
    void calcPKIKeyState();

    // How a string (no dictionary) or a stream of this object is encrypted in the source. Nothing that is set
    // for the output changes the answers.
    B_EncryptType sourceMethod(const IndirectObj& object, const PDFDictionary* stream = nullptr) const;
    const std::string& sourceFileKey() const { return source_.fileKey; }
    // The plain bytes; none when they can't be a content of this document.
    std::optional<std::string> decrypt(const IndirectObj& object, std::string_view bytes,
                                       const PDFDictionary* stream = nullptr) const;

    // --- saving. Order: keepSourceSecurity; then, when the output gets a security of its own, calcFileID,
    // the choice of cipher and revision, the base's object number and doEncryption. An update stops after the
    // first, as it can't change the security.

    bool wantsEncryption() const { return (requested_ & ~requestPlain) != 0; }
    bool wantsPlainOutput() const { return (requested_ & requestPlain) != 0; }
    void keepSourceSecurity();

    // The current time as a PDF date, and its digest.
    void calcFileID(std::string& id, std::string& date);
    // The identifier that goes into the new key: `storedIdentifier` unless that is empty. Else a new one is
    // made, and /Info gets its dates; a /CreationDate that is there stays.
    void calcFileID(std::string_view storedIdentifier, PDFDictionary& information);
    // Fills an empty dictionary. Throws std::runtime_error when there is nobody to encrypt for.
    void doEncryption(PDFDictionary& encrypt);

    // The number that the /Encrypt object has in this output, when it isn't that of the document.
    void setOutputObject(const IndirectObj& reference);

    // The first element that /ID must have for this output; it is part of the key.
    const std::string& fileIdentifier() const;

    // The counterparts of the three above. For a stream give its dictionary as it will be written.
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
    struct Side {
        std::string fileKey;
        int keyLength = 0;  // in bits
        B_EncryptType cipher = ENCRYPT_RC4;
        std::string identifier;
        std::optional<CryptFilters> filters;  // none: not encrypted
    };

    void doStandardEncryption(PDFDictionary& encrypt);
    void doPKIEncryption(PDFDictionary& encrypt);
    void setOutputFilters(const char* filterName);

    Side source_;
    Side output_;
    B_ENCRYPT_FILTER_TYPE filterType_ = FILTER_STANDARD;
    int revision_ = 0;
    int version_ = 0;
    int permissions_ = -1;
    bool encryptMetadata_ = true;

    std::string openPassword_;
    std::string userPassword_;
    std::string ownerPassword_;
    bool hasUserPassword_ = false;
    bool hasOwnerPassword_ = false;
    B_PassWordTypeOU passwordState_ = PASSWORD_NOT_TESTED;
    std::string ownerEntry_;
    std::string userEntry_;

    CryptoHandle privateKey_ = 0;
    CryptoHandle certificate_ = 0;
    bool publicKeyState_ = false;
    std::vector<std::string> envelopes_;                   // the source's /Recipients
    std::map<int, std::vector<CryptoHandle>> recipients_;  // for the output, by permissions

    unsigned requested_ = 0;
    bool settingsChanged_ = false;
};

}  // namespace PDF_Base
