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
// and nobody else may read the document's source at the same time. Call parse() first: the other functions
// have useful results only after it succeeded. The functions that judge a signature throw an exception when
// the document can't be read any more.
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

    // Whether the signature is valid. A valid signature shows that the signer signed the file that
    // getSignedVerPdf() writes. coversWholeInput() tells whether something was appended to this file
    // afterwards.
    [[nodiscard]] bool verify() const;
    // False when it can't be decided whether the signature is valid, for example because its kind is unknown
    // or the signer's certificate is missing. verify() is then false, too.
    bool canBeJudged() const;
    // Whether the signature is the time stamp of an authority, not the signature of a person.
    bool isDocumentTimeStamp() const;
    // False when more than a single line end was appended to the file after signing, or when the signature's
    // byte range is not acceptable.
    bool coversWholeInput() const;
    // Writes the file as it was signed.
    [[nodiscard]] bool getSignedVerPdf(std::ostream& out) const;

    [[nodiscard]] bool getContents(std::ostream& out) const;  // the signature and its padding, as stored
    std::string getSignedDate() const;  // YYYYMMDDHHMMSSZ, by the clock of the signer's computer
    // Appends the certificates that the signature carries, the signer's own first. Appends none when there
    // are several and it isn't known which one is the signer's.
    bool getCerts(std::vector<PDFCert>& certificates) const;
    // Returns false when the signature has no /Reference. Such a signature neither certifies the document nor
    // locks fields. `permission` becomes 0 when the signature doesn't limit the changes to the document, for
    // example because it only locks fields.
    bool getPermission(PDF_Acroform::PL_VerifyDocPerm& permission, bool& locksFields) const;

    // Whether the signature has a time stamp, or is one itself.
    bool getHasTimeStamp() const;
    // Returns 0 when the time stamp is valid, 1 when it isn't valid or wasn't made by a time-stamping
    // authority, 2 when it was made for another signature, and 3 when it could not be checked or there is
    // none. The result is also 1 when the signature says that its time stamp comes from the PFU service, and
    // the library of this service is missing.
    [[nodiscard]] int verifyTimeStamp() const;
    [[nodiscard]] bool getTimeStampToken(std::ostream& out) const;
    std::string getTimeStampDate() const;
    std::string getTimeStampType() const;  // as in "SHA-2(256bit)"
    bool getTimeStampCerts(std::vector<PDFCert>& certificates) const;

    // Returns the page of the field, from 1. Returns 0 when the field is on no page. Returns the last page
    // when the field names a page that the document doesn't have.
    int getPageNum() const;
    PDF_Acroform::CSigField* getSigPtr() const;
    PDF_Base::PDFAcroform* getAcroform() const;
    PDF_Base::PDFAcroform* getSigDict() const;
    PDF_Base::PDFDocument* getDoc() const;

private:
    TrelCommon::LxPtr<PDFDigSignVerifyImpl> impl_;  // never null
};

}  // namespace PDF_DigSign
