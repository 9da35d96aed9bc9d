#pragma once

// For the library's own sources.

#include <array>
#include <cstdint>
#include <functional>
#include <istream>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "forms/acroformEdit.h"
#include "operations/signing/digsignRecord.h"
#include "operations/toolkit.h"

namespace QMPlexaCP {

// The state that the signature operations of one toolkit share: the open document, what was found in it, and
// what was changed since. document(), write(), sign(), and the functions that read or change fields throw
// QM_ERROR_DIGSIGN when no document is open.
class SigningContext {
public:
    // --- signingInput.cpp. A failure leaves the context without a document.

    void open(std::unique_ptr<std::istream> source, const char* password, const QmCertInfo& certificate);
    const std::shared_ptr<PDF_Base::OpenedDocument>& document() const;
    DOC_EDIT_TYPE certificateEdit() const { return state_.certificateEdit; }

    // --- signatureFields.cpp. fieldCount() and hasUnreadableSignature() tell what the document had when it
    // was opened.

    int fieldCount() const { return state_.fieldCount; }
    bool hasUnreadableSignature() const { return state_.hasUnreadableSignature; }
    bool first(int page, QmDigsignInfo& info);
    bool next(QmDigsignInfo& info);
    bool find(const std::u16string& name, QmDigsignInfo& info);
    int find(int number, QmDigsignInfo& info);
    bool create(qm_DigsignInfo& wanted);
    bool remove(qm_DigsignInfo& info);

    // --- revisions.cpp. Without a document, these functions return 0 or false.

    int signatureCount() const { return static_cast<int>(state_.signingOrder.size()); }
    int fieldOfSignature(int number) const;
    int lastRevision() const;
    // Returns the revision of the file that the signature covers. `field` is the name or the number of the
    // signature's field. Returns 0 for the first revision, but also when there is no such signature, or when
    // no revision ends where the signed bytes end.
    template <typename Field>
    int revisionOf(const Field& field) {
        QmDigsignInfo info;
        return hasDocument() && find(field, info) ? revisionWith(*info.getDigsignInfo()) : 0;
    }
    [[nodiscard]] bool writeRevision(int number, std::ostream& output) const;

    // --- signatureOutput.cpp. write() and sign() write the document into `output`. sign() also reads the
    // written document from `output`. After a failure, the caller must not use what is in `output`.

    // Calls `handOut`, which calls write() or sign(), and gives the document to its receiver. When that
    // fails, later outputs get nothing of this one, such as its password.
    template <typename HandOut>
    void output(HandOut&& handOut) {
        Lasting before = state_.lasting;
        try {
            handOut();
        } catch (...) {
            std::swap(state_.lasting, before);
            throw;
        }
    }

    void write(std::iostream& output, const QmFileInfo& settings, const QmCertInfos* recipients);
    // Returns warnings about the open document and about the last signature; usually empty.
    std::string warning() const;
    // The certificates of the time stamp in the last signature.
    const QmCertInfos& timeStampCertificates() const { return state_.lasting.timeStampCertificates; }
    void sign(std::iostream& output, const qm_DigsignInfo& info, const QmFileInfo& settings,
              const QmCertInfos* recipients, DUMMY_SIGN_TYPE mode);

private:
    using FormEdit = PDF_Acroform::CPDFAcroformEdit;

    // What an output leaves for later ones when it goes well.
    struct Lasting {
        bool isPasswordEncrypted = false;  // also true when the document was opened so, like the next one
        bool isCertificateEncrypted = false;
        std::optional<PdfCommon::Protection> protection;  // without a value, the source's
        QmCertInfos recipients;                           // keep the certificates in `protection` alive

        std::weak_ptr<PDF_Acroform::CSigField> signedField;  // the field that was signed
        std::string signatureWarning;
        bool signatureHidesForm = false;
        QmCertInfos timeStampCertificates;
    };

    struct State {
        std::unique_ptr<std::istream> source;
        std::shared_ptr<PDF_Base::OpenedDocument> document;
        std::unique_ptr<FormEdit> form;  // the form of `document`
        // The signature fields that callers have found or made. `form` owns the fields. The shared pointers
        // here don't delete them. When a field is deleted, its entry is removed, so that
        // qm_DigsignInfo::field expires.
        std::unordered_map<PDF_Acroform::CSigField*, std::shared_ptr<PDF_Acroform::CSigField>> fields;

        DOC_EDIT_TYPE certificateEdit = EDIT_ALL;

        bool isDrawnFromXml = false;  // see forms/fieldDrawing.h; as it was when the document was opened
        bool hasSignatureFields = false;
        int fieldCount = 0;  // the number of signature fields
        bool isSigned = false;
        bool hasUnreadableSignature = false;
        bool hasUnfinishedSignature = false;  // a signature still waits to be made elsewhere
        bool hasBrokenSignature = false;      // somebody has written the document anew after signing
        std::vector<int> signingOrder;        // numbers of the signed fields
        int certifiedPermission = 0;          // 0 for a document that isn't certified

        Lasting lasting;

        bool isEncrypted() const { return lasting.isPasswordEncrypted || lasting.isCertificateEncrypted; }
        bool isCertified() const { return certifiedPermission != 0; }
    };

    bool hasDocument() const { return state_.form != nullptr; }
    FormEdit& form() const;
    // Returns `field` if it is a signature field. Otherwise returns the next signature field that
    // findNextAcroform() of the form gives, or null when there is none.
    std::shared_ptr<PDF_Acroform::CSigField> signatureFrom(PDF_Acroform::CBaseField* field);
    std::shared_ptr<PDF_Acroform::CSigField> handleOf(PDF_Acroform::CBaseField* field);
    void openForm(const char* password, const QmCertInfo& certificate);
    void scanFields();

    bool isFree(const std::string& name) const;
    bool chooseName(std::string& name) const;
    int revisionWith(const qm_DigsignInfo& info) const;
    bool isOwner(const std::string& password) const;
    bool mayEncryptFor(const QmCertInfos& recipients) const;
    void setSecurity(const QmFileInfo& settings, const QmCertInfos* recipients);
    void write(std::iostream& output, const QmFileInfo& settings, const QmCertInfos* recipients, bool isAnew);
    struct Signer;
    struct Attempt;
    // The steps of sign().
    void checkBeforeSigning(const qm_DigsignInfo& info, DUMMY_SIGN_TYPE mode) const;
    void prepare(PDF_Acroform::CSigField& field, const qm_DigsignInfo& info, DUMMY_SIGN_TYPE mode,
                 const PDF_Base::OpenedDocument* shown);
    void writeSigned(std::iostream& output, PDF_Acroform::CSigField& field, const Signer& signer,
                     const PDF_Base::TimeStamp* timeStamp, int digestMethod,
                     const std::function<void(bool isAnew)>& write);
    Attempt complete(std::iostream& output, const PDF_Acroform::CSigField& field, const Signer& signer,
                     const PDF_Base::TimeStamp* timeStamp, int digestMethod);
    void warnAfterSigning(const qm_DigsignInfo& info, const PDF_Base::TimeStamp* timeStamp);

    bool hidesForm() const;
    void warn(const std::string& text);  // an empty text adds nothing

    State state_;
};

// Reads the field into the record. Nothing that the record had before is kept. Returns false when the field
// can't be read.
bool readField(const std::shared_ptr<PDF_Acroform::CSigField>& field, qm_DigsignInfo& record);

// Removes what the record has from a signature that was read: the verdict, the signer, the date, the texts
// and the certification. Whatever the caller has set stays. The record then stands for no field.
void forgetSignature(qm_DigsignInfo& record);

// Whether the field has a signature, readable or not.
bool isSignedField(const PDF_Acroform::CSigField& field);

// The end of the signed bytes; -1 when the numbers can't be those of a file.
std::int64_t endOf(const std::array<std::int64_t, 4>& byteRange);

}  // namespace QMPlexaCP
