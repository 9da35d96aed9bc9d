#pragma once

#include <concepts>
#include <cstddef>
#include <istream>
#include <string>

#include "signmodule/export.h"
#include "signmodule/records/parameters.h"
#include "signmodule/records/wideString.h"

// The records that tell how a signature is made. Each of the three kinds WynSignInfo, WynCertInfo and
// WynOutputInfo can be kept in the user's settings under a name. A fingerprint is the SHA-1 fingerprint, in
// hexadecimal, of a certificate in the user's store.
namespace PdfDigSigSub {

// A signature field to make. (ax, ay) and (bx, by) are opposite corners, in points. When all four numbers are
// 0, the field is invisible.
struct SIGNMODULE_EXPORT WynSigField {
    WynWString name;
    int page = 1;
    float ax = 0;
    float ay = 0;
    float bx = 0;
    float by = 0;

    // Orders fields by page, then by corners, then by name.
    bool operator<(const WynSigField& other) const;

    template <std::same_as<WynSigField> Same>
    WynSigField& operator=(const Same* other) {
        return other ? *this = *other : *this;
    }
};

// Where a certificate comes from.
struct SIGNMODULE_EXPORT WynCertDefine {
    WynWString fingerPrint;
    WynWString filePath;  // PKCS#12 for a signer, a certificate file for a recipient
    WynWString pkcs12Passwd;
    WynWString x509Data;  // a DER certificate in hexadecimal

    // Reads the stream from its beginning to its end. When the stream can't be read completely, returns
    // WYN_ERROR_X509_INPUT and changes nothing.
    WynErrCode setX509Data(std::istream& input) {
        std::string bytes;
        try {
            if (!readWhole(input, bytes)) {
                return WYN_ERROR_X509_INPUT;
            }
        } catch (...) {
            return WYN_ERROR_X509_INPUT;
        }
        return setX509Data(bytes.data(), bytes.size());
    }
    WynErrCode setX509Data(const char* bytes, std::size_t size);

    template <std::same_as<WynCertDefine> Same>
    WynCertDefine& operator=(const Same* other) {
        return other ? *this = *other : *this;
    }
};

// A recipient of a document that is encrypted for certificates.
struct SIGNMODULE_EXPORT WynEncryptionCert {
    WynCertDefine certDefine;
    int uapUse = 0;  // 0: the recipient may do everything
    int userAccessPermissions = WYN_PERMIT_NOTHING;

    template <std::same_as<WynEncryptionCert> Same>
    WynEncryptionCert& operator=(const Same* other) {
        return other ? *this = *other : *this;
    }
};

struct SIGNMODULE_EXPORT WynSignInfo {
    WynWString name;
    // 0 only makes the field. 1, 3 and 5 are ordinary signatures with SHA-1, SHA-256 and SHA-512; 2, 4 and 6
    // are certifications with the same digests.
    int signType = 3;
    // What may change after a certification: 1 nothing, 2 forms, 3 also annotations.
    int mdpPermissionType = 2;
    WynSigField sigField;    // the field to make when addDigSig() gets no `fields`
    int appearanceType = 1;  // 0 invisible, 1 visible, 2 image on the page
    int addCert = 0;         // 1: embed the signer's chain
    WynWString reason;
    WynWString location;
    WynWString contactInfo;
    int timestampType = 0;  // 0 none, 1 RFC 3161 with SHA-1, 2 with SHA-512, 10 and 11 commercial services
    WynWString timestampUrl;
    WynWString timestampUserId;
    WynWString timestampPasswd;

    template <std::same_as<WynSignInfo> Same>
    WynSignInfo& operator=(const Same* other) {
        return other ? *this = *other : *this;
    }
};

struct SIGNMODULE_EXPORT WynCertInfo {
    WynWString name;
    WynCertDefine certDefine;
    int graphicType = 2;  // 1 none, 2 the signer's name, 3 image, 4 page of a PDF file
    WynWString filePath;  // the file of the graphic
    // The texts to show: name 0x1, date 0x2, reason 0x4, location 0x8, issuer 0x10, label 0x20, logo 0x40
    unsigned int textFlag = 63;

    template <std::same_as<WynCertInfo> Same>
    WynCertInfo& operator=(const Same* other) {
        return other ? *this = *other : *this;
    }
};

// PDF uses only this many bytes of a password.
inline constexpr int WYN_PASSWORD_BYTES = 32;

struct SIGNMODULE_EXPORT WynOutputInfo {
    WynOutputInfo() = default;
    WynOutputInfo(const WynOutputInfo& other) { *this = other; }
    WynOutputInfo& operator=(const WynOutputInfo& other);
    template <std::same_as<WynOutputInfo> Same>
    WynOutputInfo& operator=(const Same* other) {
        return other ? *this = *other : *this;
    }
    ~WynOutputInfo() { freeCerts(); }

    WynWString name;
    int linearizeFlags = 0;  // bit 0: optimise for the web
    int userAccessFlag = WYN_PERMIT_NOTHING;
    int encryptionType = 0;    // 0 none, 1 passwords, 2 certificates
    int encryptionLength = 0;  // has no effect, but is stored in the settings
    int revision = 0;          // has no effect, but is stored in the settings
    // The passwords, in the encoding that quillmark::narrowEncoding() names. At most 32 characters are kept,
    // because PDF uses no more. When the encoding lacks a character, setUserPasswd() and setOwnerPasswd()
    // also keep the password in UTF-8.
    using PasswordField = char[3 * WYN_PASSWORD_BYTES + 1];
    PasswordField userPassword = {};
    PasswordField ownerPassword = {};
    int certsNum = 0;
    WynEncryptionCert* certs = nullptr;  // owned

    void setUserPasswd(const WynWString& text);
    void setOwnerPasswd(const WynWString& text);
    WynWString getUserPasswd() const;
    WynWString getOwnerPasswd() const;

    int getCertsNum() const { return certsNum; }
    WynEncryptionCert* getCerts(int index) const;  // null when there is none
    void allocCerts(int count);                    // replaces all recipients by this number of empty ones
    void freeCerts() { allocCerts(0); }
};

}  // namespace PdfDigSigSub
