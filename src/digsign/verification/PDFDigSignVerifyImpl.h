#pragma once

// What the copies of a PDFDigSignVerify share; only for this library's sources.

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "common/base/LxRCObject.h"
#include "digsign/verification/PDFDigSignVerify.h"
#include "pdfbase/fields/acroform.h"
#include "pdfbase/signature/byteRange.h"
#include "platform/cryptoObjects.h"

namespace PDF_DigSign {

struct DocumentPermission {
    PDF_Acroform::PL_VerifyDocPerm permission{};
    bool locksFields = false;
};

struct ParsedSignature {
    bool parsed = false;
    int pageNumber = 0;
    PDF_Acroform::CSigField* signatureField = nullptr;
    PDF_Base::PDFAcroform* field = nullptr;
    PDF_Base::PDFDocument* document = nullptr;
    std::unique_ptr<PDF_Base::PDFAcroform> dictionary;  // of the signature
    std::string contents;                               // its /Contents as stored
    std::optional<PDF_Base::CheckedByteRange> range;    // none when it is not acceptable
    std::optional<DocumentPermission> permission;

    quillmark::Pkcs7Owner signature;  // null when the contents are something else
    quillmark::BioOwner digests;      // of the signed bytes, once somebody needed them

    bool isPfuSignature = false;            // a kind of its own, whose token the PFU library must check
    std::vector<unsigned char> tokenBytes;  // of the last signer who has a time stamp
    quillmark::Pkcs7Owner token;            // null for a vendor's own kind
    const PKCS7_SIGNER_INFO* stampedSigner = nullptr;  // who that is; belongs to the signature

    bool isSigned() const { return parsed && dictionary; }

    void readTokens();
};

class PDFDigSignVerifyImpl : public TrelCommon::LxRCObject {
public:
    static unsigned getStaticTypeID() { return 0x92297EA3; }
    unsigned getTypeID() const override { return getStaticTypeID(); }
    icu::UnicodeString getTypeName() const override { return u"PDFDigSignVerifyImpl"; }

    ParsedSignature state;
};

}  // namespace PDF_DigSign
