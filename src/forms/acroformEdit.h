#pragma once

#include <unicode/unistr.h>

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "forms/encryptionDescription.h"
#include "forms/formField.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/document/outputRequest.h"
#include "pdfbase/fields/acroformList.h"

namespace PDF_Acroform {

enum PDFSTATE : std::int32_t {
    FORM_OPEN = 1000,
    FORM_NOT_READABLE = 1001,
    FORM_NEEDS_PASSWORD = 1003,  // no password was given, or a wrong one
    FORM_NEEDS_KEY = 1004,       // no key was given, or a wrong one
};

// Reads and changes the form of a PDF document, above all to sign the document. To sign, call
// createNewAcroform() or findSignature(), then CSigField::setSigKey() and the other setters, then
// CSigField::buildAppearance() for a visible signature, and then PDFAcroformOutput(). Then give the written
// bytes to PDFSignatureOutput(), with the offset from getSignaturePos(). One object can make only one
// signature. To sign the next field, open the output with a new object.
//
// The object owns the document and all fields that it hands out. The source must stay open and unchanged as
// long as the object lives.
class PDFFORMS_EXPORT CPDFAcroformEdit {
public:
    // Open a document, or take a document that OpenedDocument has opened. With any state but FORM_OPEN the
    // object can't be used. The password may be null.
    CPDFAcroformEdit(std::istream& source, PDFSTATE& state, const unsigned char* password, unsigned length);
    CPDFAcroformEdit(std::istream& source, PDFSTATE& state, CryptoHandle privateKey,
                     CryptoHandle certificate);
    CPDFAcroformEdit(std::shared_ptr<PDF_Base::OpenedDocument> document, PDFSTATE& state);
    ~CPDFAcroformEdit();
    CPDFAcroformEdit(const CPDFAcroformEdit&) = delete;
    CPDFAcroformEdit& operator=(const CPDFAcroformEdit&) = delete;

    PDF_Base::PDFDocument* getDoc() const { return document_; }

    // GetEncryptionTD() tells the security of the source. SetEncryptionTD() and protect() set the security of
    // the next outputs, and replace any earlier request. SetEncryptionTD() returns false and changes nothing
    // when `encryption` has the mode RECIPIENTS, but no recipients. protect(std::nullopt) gives the next
    // outputs the security of the source.
    //
    // An update (see PDFAcroformOutput) keeps the security of its source, so other passwords, recipients or
    // rights have no effect on an update. PDFAcroformOutput() throws a std::exception when an update would
    // have to protect an unprotected document, or to remove the protection.
    bool GetEncryptionTD(PDF_Base::B_EncryptionTD& encryption) const;
    bool SetEncryptionTD(const PDF_Base::B_EncryptionTD& encryption);
    void protect(std::optional<PdfCommon::Protection> protection) { protection_ = std::move(protection); }

    // These two functions go through the fields of a page in the order of the form, and return null at the
    // end. The page 0 stands for all pages. A signature field with several widgets comes only once, as the
    // first of them. Any other field comes once for each widget.
    CBaseField* findFirstAcroform(int page);
    CBaseField* findNextAcroform();
    // Whether the form has a field of any kind with this full name. Fields that only group other fields
    // count, too: when there is a field "Order.Customer", the name "Order" is found.
    bool findTcontents(const PDF_Base::PDFString& name) const;
    CSigField* findSignature(const icu::UnicodeString& name);

    // Adds a field to a page; null when there is no such page.
    CBaseField* createNewAcroform(PDF_Base::PL_AcroFormType type, int page);
    // Deletes the field; `field` can't be used afterwards. Returns false, with nothing changed, when the
    // field is on no page or belongs to another document. `page` has no effect.
    bool deleteAcroform(CBaseField* field, int page);
    void addTAcroform(PDF_Base::PDFAcroform* field) { fields_.InsertTcontentsSet(field); }

    bool hasMDPSig() const { return document_->hasMDPSig(); }

    // Writes the document. When `incremental` is true, the output is an update: the source as it is, followed
    // by the changed objects. Can be called again. Throws a std::exception when the output is not complete.
    void PDFAcroformOutput(std::ostream& output, bool incremental);
    // Writes the whole document in this arrangement.
    void PDFAcroformOutput(std::ostream& output, PDF_Base::FileArrangement& arrangement);
    // The offset of this object in the last output. Returns -1 when that output didn't write the object, or
    // packed it into a compressed stream together with other objects.
    std::int64_t getSignaturePos(PDF_Base::PDFIndirect* reference) const;
    // Signs the output whose signature dictionary begins at `offset`. Without a key or certificate, the
    // function only fills in /ByteRange, so that another program can make the signature.
    //
    // When signing fails, the function throws a std::exception, and the output stays as it was. Only when
    // writing the signature fails, the output may have a part of it. When only the time stamp failed, the
    // exception is a PDF_Base::Failure of the kind TIME_STAMP.
    //
    // A Failure of the kind UNSUPPORTED means that the output was changed, but that its signature isn't
    // valid, or can't become valid: the document is damaged, or contains another document. To mend that,
    // write the whole document with compressed streams, and sign the new output.
    void PDFSignatureOutput(std::iostream& output, std::int64_t offset, CryptoHandle key,
                            CryptoHandle certificate, const PDF_Base::TimeStamp* timeStamp,
                            const CryptoHandle* chain, unsigned count, int digestKind);

private:
    void findMissingPages();
    void announceSignature();
    CBaseField* fieldFor(PDF_Base::PDFAcroform* field);

    void write(std::ostream& output, PDF_Base::OutputRequest request);

    std::shared_ptr<PDF_Base::OpenedDocument> opened_;
    PDF_Base::PDFDocument* document_;  // the document of `opened_`
    PDF_Base::PDFAcroformList fields_;
    std::unordered_map<const PDF_Base::PDFAcroform*, std::unique_ptr<CBaseField>> handedOut_;
    std::vector<PDF_Base::PDFAcroform*> walk_;         // the fields still to visit; the next one stands last
    std::optional<PdfCommon::Protection> protection_;  // requested for the next outputs
};

}  // namespace PDF_Acroform
