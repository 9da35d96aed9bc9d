#pragma once

// For the library's own sources; not installed.

// The state that the copies of a PDFDigSignVerify share.

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "common/base/LxRCObject.h"
#include "digsign/verification/PDFDigSignVerify.h"
#include "pdfbase/fields/acroform.h"
#include "pdfbase/signature/documentSignature.h"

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
    std::unique_ptr<PDF_Base::PDFAcroform> dictionary;  // the dictionary of the signature
    std::shared_ptr<const PDF_Base::DocumentSignature> value;
    std::optional<DocumentPermission> permission;

    // The signature says that its time stamp comes from the PFU service. When the library of this service is
    // missing, the time stamp counts as invalid.
    bool isPfuSignature = false;

    bool isSigned() const { return parsed && dictionary; }

    // Whether the signature is a time stamp of the document, not the signature of a person.
    bool isDocumentTimeStamp() const {
        return isSigned() && value->kind == PDF_Base::SignedContent::TIME_STAMP && value->data;
    }
    PDF_Base::SignatureVerdict judge() const;
};

// Appends the certificates that a SignedData carries, the signer's first. When there are several
// certificates, `judge` is called to find out which one is the signer's. When that isn't found out, nothing
// is appended. Returns false when the SignedData has no signer.
bool appendCertificates(const PDF_Base::SignedData& data, const std::function<void()>& judge,
                        std::vector<PDFCert>& certificates);

class PDFDigSignVerifyImpl : public TrelCommon::LxRCObject {
public:
    static unsigned getStaticTypeID() { return 0x92297EA3; }
    unsigned getTypeID() const override { return getStaticTypeID(); }
    icu::UnicodeString getTypeName() const override { return u"PDFDigSignVerifyImpl"; }

    ParsedSignature state;
};

}  // namespace PDF_DigSign
