#pragma once

#include <iosfwd>
#include <string>
#include <vector>

#include "common/base/LxPtr.h"
#include "digsign/certificates/PDFCert.h"
#include "forms/formField.h"

namespace PDF_Base {
class PDFDocument;
}

namespace PDF_DigSign {

class PDFDigSignVerifyImpl;

// Examines one signature field of an open document: whether its signature is valid, what it covers, who made
// it, when, and what its time stamp is worth. Whether the certificates are to be trusted is not decided here.
//
// Copies share their content: when parse() is called on one copy, all copies have the new field. Use a new
// object for each field whose results you want to keep. The document and the field must outlive the object,
// and nobody else may read the document's source at the same time. Only a lack of memory throws an exception.
// The other functions have useful results only after a successful parse().
class PDFSIGNER_EXPORT PDFDigSignVerify {
public:
    PDFDigSignVerify();
    PDFDigSignVerify(const PDFDigSignVerify&);
    void operator=(const PDFDigSignVerify&);
    virtual ~PDFDigSignVerify();

    void clear();

    // Reads a field. Returns false when its signature can't be read, and when a field without a signature has
    // no known page (see PDFAcroform::getPageIndirect()).
    bool parse(PDF_Acroform::CSigField* field);
    bool getHasSigned() const;

    // Whether the signer signed exactly the bytes that the signature covers. coversWholeInput() tells whether
    // something was appended to the file afterwards.
    [[nodiscard]] bool verify() const;
    // False when the signature is of an unknown kind: nobody can tell here whether it is valid.
    bool canBeJudged() const;
    // Whether the signature is the time stamp of an authority, not the signature of a person.
    bool isDocumentTimeStamp() const;
    // False when the document was changed after signing, or when the signature's byte range is not
    // acceptable.
    bool coversWholeInput() const;
    // Writes the file as it was signed.
    [[nodiscard]] bool getSignedVerPdf(std::ostream& out) const;

    [[nodiscard]] bool getContents(std::ostream& out) const;  // the signature and its padding, as stored
    std::string getSignedDate() const;  // YYYYMMDDHHMMSSZ, by the clock of the signer's computer
    // Appends the certificates that the signature carries, the signer's own first.
    bool getCerts(std::vector<PDFCert>& certificates) const;
    // Returns false when the signature has no /Reference, so that it neither certifies the document nor locks
    // fields. `permission` becomes 0 when the signature limits no changes, or only locks fields.
    bool getPermission(PDF_Acroform::PL_VerifyDocPerm& permission, bool& locksFields) const;

    // Whether the signature has a time stamp, or is one itself.
    bool getHasTimeStamp() const;
    // Returns 0 when the time stamp is valid, 1 when it isn't valid or wasn't made by a time-stamping
    // authority, 2 when it was made for another signature, and 3 when it could not be checked or there is
    // none. When only the PFU library can check the time stamp and this library is missing, the result is 1.
    [[nodiscard]] int verifyTimeStamp() const;
    [[nodiscard]] bool getTimeStampToken(std::ostream& out) const;
    std::string getTimeStampDate() const;
    std::string getTimeStampType() const;  // as in "SHA-2(256bit)"
    bool getTimeStampCerts(std::vector<PDFCert>& certificates) const;

    int getPageNum() const;  // the page of the field, from 1; 0 for a signature on no page
    PDF_Acroform::CSigField* getSigPtr() const;
    PDF_Base::PDFAcroform* getAcroform() const;
    PDF_Base::PDFAcroform* getSigDict() const;
    PDF_Base::PDFDocument* getDoc() const;

private:
    TrelCommon::LxPtr<PDFDigSignVerifyImpl> impl_;  // never null
};

}  // namespace PDF_DigSign
