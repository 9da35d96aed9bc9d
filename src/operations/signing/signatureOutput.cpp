// The document is first written with an empty room for the signature. Then the place of this room is looked
// up, the written bytes are signed, and the signature is put into the room. The caller gets the document only
// after that.

#include <openssl/rsa.h>
#include <openssl/x509.h>

#include <algorithm>
#include <ctime>
#include <string_view>

#include "digsign/timestamps/PDFStdTimeStamp.h"
#include "forms/fieldDrawing.h"
#include "forms/passingSignature.h"
#include "linearizer/linearization.h"
#include "operations/certificates/certRecords.h"
#include "operations/certificates/windowsStore.h"
#include "operations/documentFrame.h"
#include "operations/missingCharacters.h"
#include "operations/settings/fileInfoRecord.h"
#include "operations/signing/outputSecurity.h"
#include "operations/signing/signingContext.h"
#include "operations/values/dateRecord.h"
#include "pdfbase/document/wholeOutput.h"
#include "pdfbase/page/pageGeometry.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "pdfbase/signature/signatureContext.h"
#include "pdfbase/signature/signedData.h"
#include "pdfbase/signature/timeStamp.h"
#include "platform/fileReplacement.h"
#include "portability/narrowText.h"

namespace QMPlexaCP {

using PDF_Acroform::CSigField;
using PDF_Base::Failure;
using PDF_Base::PDFString;
using PDF_Base::PL_ColorTD;
using quillmark::narrowToUtf16;

namespace {

PdfCommon::DateDic signingDate(const QmDateInfo& given) {
    return given.getYear() < 0 ? PdfCommon::localDate(std::time(nullptr)) : dateRecord(given);
}

PL_ColorTD rgb(const QmPDFColor& color) {
    return {PDF_Base::COLOR_RGB, color.getColorR(), color.getColorG(), color.getColorB(), 0};
}

bool isVisible(const qm_DigsignInfo& info) {
    float x1, y1, x2, y2;
    info.rectangle.getRect(&x1, &y1, &x2, &y2);
    return x1 != 0 || y1 != 0 || x2 != 0 || y2 != 0;
}

// Sets the place and the flags of the field. For a visible signature, also sets the colours, the border and
// the rotation.
void placeField(CSigField& field, const qm_DigsignInfo& info, bool isVisible) {
    float x1, y1, x2, y2;
    info.rectangle.getRect(&x1, &y1, &x2, &y2);
    field.setRectangle({x1, x2, y1, y2}, false);
    field.setFflag(info.annotationFlags);
    field.setFfflag(info.fieldFlags);
    if (isVisible) {
        field.setBGcolor(rgb(info.backColor));
        field.setBCcolor(rgb(info.borderColor));
        field.setBorder({static_cast<PDF_Base::PL_BorderSubtype>(info.borderStyle - 1), info.borderWidth,
                         info.borderPattern.data(), info.borderPatternCount, 0});
        const auto& widget = *field.getacroform();
        const PDF_Base::PageGeometry page(widget.getDoc()->getPage(widget.getPageNo()));
        field.setRotate(info.rotation != 0 ? info.rotation : page.rotation());
    }
}

// Opens the PDF file whose page the signature shows; null when it shows none.
std::unique_ptr<PDF_Base::OpenedDocument> openShown(const qm_DigsignInfo& info) {
    if (!isVisible(info) || info.graphic != GRAP_PDF_PAGE || info.importPath.empty()) {
        return nullptr;
    }
    auto shown = std::make_unique<PDF_Base::OpenedDocument>(info.importPath.c_str(), PDF_Base::DocumentKey(),
                                                            PDF_Base::OpenedFor::UPDATING);
    if (!shown->isOpen() || shown->isRebuilt()) {  // the page may have lost something
        throw Failure(Failure::PICTURE, shown->result() == PDF_Base::LOAD_WRONG_PASSWORD
                                            ? "The PDF file to show needs a password"
                                            : "The PDF file to show cannot be read");
    }
    return shown;
}

void setGraphic(CSigField& field, const qm_DigsignInfo& info, const PDF_Base::OpenedDocument* shown) {
    if (info.graphic == GRAP_IMAGE) {
        field.setImage(info.imagePath.c_str());
    }
    if (info.graphic == GRAP_PDF_PAGE) {
        PDF_Base::PDFPage* const page =
            shown ? shown->document().getPage(std::max(info.importPage, 1)) : nullptr;
        if (!page) {
            throw Failure(Failure::PICTURE, "There is no PDF page to show");
        }
        field.setImportPdf(page);
    }
}

void setFont(CSigField& field, const qm_DigsignInfo& info) {
    QmPDFFont font = info.font;
    int weight = info.fontWeight;
    if (font.getFontName().empty()) {  // the text is then white. Callers rely on it.
        font.setFontName("Arial");
        font.setFontSize(20);
        font.setFontColor(1, 1, 1);
        weight = 800;
    }
    QmPDFColor color;
    font.getFontColor(color);
    const PDF_Base::PL_LineTD noLine;
    field.setFont({PDFString(narrowToUtf16(font.getFontName())), weight, 0, font.getFontSize(), rgb(color),
                   PDF_Base::PL_Font_Type(0), noLine, noLine, noLine});
}

struct SignatureNames {
    const char* type;
    std::string filter;
    std::string subFilter;
};

SignatureNames namesFor(DUMMY_SIGN_TYPE mode, const qm_DigsignInfo& info) {
    SignatureNames names{"/Sig", info.filter, info.subFilter};
    if (mode == SIGN_DUMMY_PKCS7_SHA1) {
        names.subFilter = "/adbe.pkcs7.sha1";
    } else if (mode == SIGN_DUMMY_CADES) {
        names.subFilter = "/ETSI.CAdES.detached";
    } else if (mode == SIGN_DUMMY_TIME_STAMP) {
        names.type = "/DocTimeStamp";
        names.subFilter = "/ETSI.RFC3161";
    }
    if (const auto* const kind = timeStampKind(info.timeStampServer.type); kind && kind->filter) {
        names.filter = kind->filter;
    }
    return names;
}

std::string warningOf(const PDF_Acroform::AppearanceFlaws& flaws) {
    std::string text;
    for (const auto& [isTrue, sentence] :
         {std::pair(flaws.isTextCut, std::string("The text doesn't fit into the signature's field.")),
          {!flaws.missingCharacters.empty(),
           "No installed font has all characters of the signature's text. " +
               adviceFor(flaws.missingCharacters)},
          {flaws.isOutsidePage, "The signature's field reaches beyond the page."}}) {
        if (isTrue) {
            text += (text.empty() ? "" : " ") + sentence;
        }
    }
    return text;
}

// Throws when viewers wouldn't accept a signature that is made with the signer's key.
void checkKey(const QmCertInfo& signer) {
    const auto* const key = reinterpret_cast<const EVP_PKEY*>(signer.getCertInfo()->certificate.getPKey());
    const int kind = key ? EVP_PKEY_get_base_id(key) : EVP_PKEY_RSA;
    if (kind != EVP_PKEY_RSA && kind != EVP_PKEY_EC && kind != EVP_PKEY_DSA) {
        const char* const name = OBJ_nid2ln(kind);
        throw QmToolException(QM_ERROR_SIGNATURE, std::string("The signer's key is of the kind ") +
                                                      (name ? name : "unknown") +
                                                      "; PDF documents are signed with RSA or ECDSA keys.");
    }
    if (key &&
        (EVP_PKEY_get_bits(key) > OPENSSL_RSA_MAX_MODULUS_BITS || PDF_Base::mayFitForeignSignature(*key))) {
        throw QmToolException(
            QM_ERROR_SIGNATURE,
            "The signer's key is too long, or has unusual numbers: nobody would accept it.");
    }
}

}  // namespace

constexpr std::size_t largestSignature = 32000;
constexpr int mostAttempts = 4;

// The signer: his key and certificate, and the certificates that go with them. For a signature that is made
// elsewhere, `key` and `certificate` are 0.
struct SigningContext::Signer {
    Signer(const qm_DigsignInfo& info, bool signsHere)
        : described(reinterpret_cast<const X509*>(info.certificate.getCertInfo()->certificate.getX509())) {
        if (!signsHere) {
            return;
        }
        const PDF_DigSign::PDFCert& holder = info.certificate.getCertInfo()->certificate;
        key = holder.getPKey();
        certificate = holder.getX509();
        if (!key || !certificate) {
            throw QmToolException(QM_ERROR_SIGNATURE, "There is no certificate with its key to sign with.");
        }
        if (info.chain & CERTADD_CHAIN) {
            issuers = info.signerChain;
            if (issuers.empty() && QmWindowsStore().getChain(info.certificate, issuers) == CHAIN_BROKEN) {
                // Without this error, the signer wouldn't notice that the signature lacks certificates.
                throw QmToolException(QM_ERROR_SIGNATURE, "The certificate of an authority is missing.");
            }
        }
        for (int index = 1; index < issuers.size(); ++index) {  // the first one is the signer's
            chain.push_back(issuers[index].getCertInfo()->certificate.getX509());
        }
    }

    // Returns the expected size of the signature with its time stamp. A signature without a time stamp gets
    // room for a time stamp, too, because one may be added later. The room can't be made larger then.
    std::size_t expectedSize(bool isStamped) const {
        constexpr std::size_t frame = 600, stamp = 7500, smallStamp = 5500, laterStamp = 7800;
        constexpr std::size_t usualCertificate = 1000, usualValue = 256;
        const auto sizeOf = [](const X509* held) {
            return held ? static_cast<std::size_t>(i2d_X509(held, nullptr)) : usualCertificate;
        };
        const EVP_PKEY* const publicKey = described ? X509_get0_pubkey(described) : nullptr;
        std::size_t size =
            frame + (publicKey ? static_cast<std::size_t>(EVP_PKEY_get_size(publicKey)) : usualValue);
        // A program that signs elsewhere may add the certificates of two issuers.
        size += sizeOf(described) * (certificate ? 1 : 3);
        for (const CryptoHandle issuer : chain) {
            size += sizeOf(reinterpret_cast<const X509*>(issuer));
        }
        if (certificate) {
            return std::min(size + (isStamped ? stamp : laterStamp), largestSignature);
        }
        // Programs that sign elsewhere may expect the usual room. So the room becomes larger only when most
        // time stamps wouldn't fit into the usual room.
        const bool isUsualEnough = size + smallStamp <= PDF_Base::SignatureRoom().longestSignature();
        return std::min(size + (isUsualEnough ? smallStamp : stamp), largestSignature);
    }

    const X509* described;  // the certificate that the caller has given; may be null
    CryptoHandle key = 0;
    CryptoHandle certificate = 0;
    QmCertInfos issuers;  // keep the certificates in `chain` alive
    std::vector<CryptoHandle> chain;
};

// The result of signing a written document.
struct SigningContext::Attempt {
    enum { SIGNED, TOO_LONG, NOT_VALID } outcome;
    std::size_t size = 0;  // the size of a signature that is too long for its room
};

// Whether the caller has the owner's rights: he had them when he opened the document, or `password` is the
// owner's password.
bool SigningContext::isOwner(const std::string& password) const {
    if (state_.document->isOpenedByOwner()) {
        return true;
    }
    std::istream source(state_.source->rdbuf());
    return PDF_Base::OpenedDocument(source, {.password = password}, PDF_Base::OpenedFor::LOOKING)
        .isOpenedByOwner();
}

// Whether to encrypt the document for these recipients. When the document was opened with limited rights, the
// function throws, because only the owner may choose the recipients. There is one exception: when
// `recipients` has only the certificate that opened the document, the function returns false, and the
// document keeps its protection.
bool SigningContext::mayEncryptFor(const QmCertInfos& recipients) const {
    if (state_.document->isOpenedByOwner() || state_.document->deniedRights() == PdfCommon::DeniedRights()) {
        return true;
    }
    const auto* const opener =
        reinterpret_cast<const X509*>(state_.document->document().getEncrypt()->key().certificate);
    if (!state_.lasting.isCertificateEncrypted || !opener || recipients.size() != 1 ||
        X509_cmp(reinterpret_cast<const X509*>(recipients[0].getCertInfo()->certificate.getX509()), opener) !=
            0) {
        throw QmToolException(
            QM_ERROR_OWNER_PASSWORD,
            "The document's permissions are limited, so only its owner can choose who opens it.");
    }
    return false;
}

// A signed document can only get an update behind its end, and such an update cannot change the protection of
// the document.
void SigningContext::setSecurity(const QmFileInfo& settings, const QmCertInfos* recipients) {
    if (!settings.getEncryption()) {
        return;
    }
    const bool isForRecipients =
        recipients && !recipients->empty() && !(state_.lasting.isCertificateEncrypted && state_.isSigned);
    if (!isForRecipients && state_.lasting.isCertificateEncrypted) {
        return;
    }
    if (state_.isSigned && (isForRecipients || !state_.isEncrypted())) {
        throw QmToolException(QM_ERROR_SIGNED,
                              settings.getWebOptimize()
                                  ? "A signed document can't be protected or arranged for the web any more."
                                  : "A signed document can't be protected any more.");
    }
    // The settings lack the owner's password when they were read from a document that was opened without it.
    // This password isn't needed when the output gets the protection of the source.
    if (!isForRecipients && settings.getPdfInfo()->keepsOwnerPassword() &&
        (state_.isSigned || hasProtection(state_.document, settings))) {
        state_.lasting.protection.reset();
        return;
    }
    auto protection = protectionFor(settings, *state_.document, isForRecipients ? recipients : nullptr);
    if (!state_.isSigned) {
        if (isForRecipients && !mayEncryptFor(*recipients)) {
            return;
        }
        if (!isForRecipients && !isOwner(protection.ownerPassword)) {
            throwError(QM_ERROR_OWNER_PASSWORD);
        }
        state_.lasting.protection = std::move(protection);
        state_.lasting.recipients = isForRecipients ? *recipients : QmCertInfos();
    }
    (isForRecipients ? state_.lasting.isCertificateEncrypted : state_.lasting.isPasswordEncrypted) = true;
}

// Writes the document without a new signature, for example with new fields that others are to sign.
void SigningContext::write(std::iostream& output, const QmFileInfo& settings, const QmCertInfos* recipients) {
    write(output, settings, recipients, PDF_Base::isBetterWhole(document()->document()));
}

// A signed document gets an update: its bytes stay, and the changes are appended. So it can't be arranged for
// the web. Any other document is written anew if one of these conditions is true: it had signature fields or
// protection when it was opened, the settings ask for protection or for an arrangement for the web, or
// `isAnew` is true. Otherwise it gets an update, too.
void SigningContext::write(std::iostream& output, const QmFileInfo& settings, const QmCertInfos* recipients,
                           bool isAnew) {
    FormEdit& document = form();
    setSecurity(settings, recipients);
    document.protect(state_.lasting.protection);
    const bool isUpdate = state_.isSigned || (!isAnew && !state_.isEncrypted() && !state_.hasSignatureFields);
    if (!settings.getWebOptimize()) {
        document.PDFAcroformOutput(output, isUpdate);
        return;
    }
    if (state_.isSigned) {
        throw QmToolException(QM_ERROR_SIGNED, "A signed document can't be arranged for the web any more.");
    }
    PDF_Linearizer::Linearization arrangement;
    withFailures(failures::optimizeSigned, [&] { document.PDFAcroformOutput(output, arrangement); });
}

void SigningContext::prepare(CSigField& field, const qm_DigsignInfo& info, DUMMY_SIGN_TYPE mode,
                             const PDF_Base::OpenedDocument* shown) {
    const bool isSeen = isVisible(info);
    if (isSeen) {
        setGraphic(field, info, shown);
    }
    const SignatureNames names = namesFor(mode, info);
    field.setSigKey(info.certificate.getCertInfo()->certificate.getX509(),
                    info.propBuild.empty() ? nullptr : info.propBuild.c_str(), names.type,
                    names.filter.c_str(), names.subFilter.c_str());
    if (!state_.form->hasMDPSig()) {
        placeField(field, info, isSeen);
    }
    if (isSeen) {
        setFont(field, info);
    }
    // The field's name changes only when the caller has set another one. The narrow encoding may lack letters
    // of the name, and `info` doesn't have them then.
    PDFString name;
    if (!field.getTcontents(name) || quillmark::utf16ToNarrow(name.text()) != info.name) {
        field.setTcontents(PDFString(narrowToUtf16(info.name)));
    }
    if (mode != SIGN_DUMMY_TIME_STAMP) {
        field.setMCreateDate(signingDate(info.date));
        field.setLocation(PDFString(narrowToUtf16(info.location)));
        field.setContactInfo(PDFString(narrowToUtf16(info.contactInfo)));
        field.setReason(PDFString(narrowToUtf16(info.reason)));
    }
    if (info.certifies) {
        field.setPermission(static_cast<PDF_Acroform::PL_VerifyDocPerm>(info.permission),
                            info.permissionFlag);
    }
    if (isSeen) {
        field.setSigCfgTextGraphic(info.displayInfo,
                                   static_cast<PDF_Acroform::PL_SignatureCfgGraphic>(info.graphic - 1));
        field.buildAppearance();
        state_.lasting.signatureWarning = warningOf(field.flaws());
        state_.form->addTAcroform(field.getacroform());
    }
}

// Whether the last signature, or a field that was made, hides a form which the document had when it was
// opened.
bool SigningContext::hidesForm() const {
    return state_.isDrawnFromXml && !PDF_Acroform::isDrawnFromXml(state_.document->document());
}

std::string SigningContext::warning() const {
    std::string text = state_.document ? state_.document->warning() : "";
    const std::string hiddenForm = state_.lasting.signatureHidesForm || hidesForm()
                                       ? "Some programs show this form only when its signature is invisible."
                                       : "";
    for (const std::string* const part : {&state_.lasting.signatureWarning, &hiddenForm}) {
        text += (text.empty() || part->empty() ? "" : " ") + *part;
    }
    return text;
}

void SigningContext::warn(const std::string& text) {
    std::string& warning = state_.lasting.signatureWarning;
    warning += (warning.empty() || text.empty() ? "" : " ") + text;
}

void SigningContext::sign(std::iostream& output, const qm_DigsignInfo& info, const QmFileInfo& settings,
                          const QmCertInfos* recipients, DUMMY_SIGN_TYPE mode) {
    FormEdit& document = form();
    checkBeforeSigning(info, mode);
    const auto field = info.field.lock();
    // The warning begins with the flaws that were found when the field was made. For a visible signature,
    // prepare() looks for flaws again and replaces this text. For an invisible signature, the text stays:
    // markDigsignInput() may have put a picture at the place of the field. When the field reaches beyond the
    // page, the picture may do so, too.
    state_.lasting.signatureWarning = warningOf(field->flaws());
    state_.lasting.signatureHidesForm = false;
    state_.lasting.timeStampCertificates = QmCertInfos();
    const Signer signer(info, mode == SIGN_REAL);
    const auto timeStamp = mode == SIGN_REAL ? connect(info.timeStampServer) : nullptr;
    const auto shown = openShown(info);  // comes first, because the document refers to its objects
    const PDF_Acroform::PassingSignature signature(*document.getDoc(), *field);
    prepare(*field, info, mode, shown.get());
    writeSigned(output, *field, signer, timeStamp.get(), info.digestMethod,
                [&](bool isAnew) { write(output, settings, recipients, isAnew); });
    warnAfterSigning(info, timeStamp.get());
    if (const auto* const stamp = dynamic_cast<const PDF_DigSign::PDFStdTimeStamp*>(timeStamp.get())) {
        appendAll(state_.lasting.timeStampCertificates, stamp->certificates());
    }
    state_.lasting.signatureHidesForm = hidesForm();
    state_.lasting.signedField = field;
}

// Throws when the field, the document or the signer's key doesn't permit the signature.
void SigningContext::checkBeforeSigning(const qm_DigsignInfo& info, DUMMY_SIGN_TYPE mode) const {
    const auto field = info.field.lock();
    const auto signedField = state_.lasting.signedField.lock();
    if (!field) {
        throw QmToolException(QM_ERROR_DIGSIGN,
                              "The description stands for no signature field of the open document.");
    }
    if (info.verifier.getHasSigned()) {
        throw QmToolException(QM_ERROR_DIGSIGN, "The field is signed already.");
    }
    if (signedField && signedField != field) {  // the output wouldn't have the first signature
        throw QmToolException(
            QM_ERROR_DIGSIGN,
            "An open document takes one signature: open the output to sign the next field.");
    }
    if (info.certifies && (state_.isSigned || state_.isCertified())) {
        throw QmToolException(QM_ERROR_DIGSIGN, "Only the first signature can certify a document.");
    }
    if (state_.certifiedPermission == PERMS_READ_NO_CHANGES) {
        throwError(QM_ERROR_NO_CHANGES_PERMITTED);
    }
    if (mode == SIGN_REAL) {
        checkKey(info.certificate);
    }
}

// Writes the document and signs it. Does so again when the signature needs more room, or wouldn't be valid.
void SigningContext::writeSigned(std::iostream& output, CSigField& field, const Signer& signer,
                                 const PDF_Base::TimeStamp* timeStamp, int digestMethod,
                                 const std::function<void(bool isAnew)>& write) {
    std::size_t room = signer.expectedSize(timeStamp != nullptr);
    bool isAnew = false;
    for (int attempts = 1;; ++attempts) {
        field.setSignatureSize(room);
        write(isAnew);
        if (!output.flush()) {  // notices a full disk before the output is read again
            throwError(QM_ERROR_WRITE);
        }
        const Attempt attempt = complete(output, field, signer, timeStamp, digestMethod);
        if (attempt.outcome == Attempt::SIGNED) {
            return;
        }
        if (attempt.outcome == Attempt::TOO_LONG) {
            if (attempt.size > largestSignature || attempts == mostAttempts) {
                throw QmToolException(QM_ERROR_SIGNATURE,
                                      "The signature with its certificates has more than 32,000 bytes.");
            }
            // The authority's time stamp is larger than usual, and the next one may differ a little.
            room = attempt.size + 500;
        } else {
            if (attempts == mostAttempts || state_.isSigned) {
                throw QmToolException(QM_ERROR_SIGNATURE,
                                      "The document is damaged: its signature wouldn't be valid.");
            }
            // In a file with thousands of small objects, one may begin by chance where it would begin if the
            // signed bytes were a file of their own. In a room of another size, this is somewhere else.
            constexpr std::size_t step = 101;
            room = std::max(room, PDF_Base::SignatureRoom().longestSignature()) + step;
            isAnew = true;
            form().getDoc()->compressAllStreams();
        }
        if (!quillmark::FileReplacement::erase(output)) {
            throwError(QM_ERROR_WRITE);
        }
    }
}

void SigningContext::warnAfterSigning(const qm_DigsignInfo& info, const PDF_Base::TimeStamp* timeStamp) {
    warn(timeStamp ? timeStamp->warning() : "");
    float x1, y1, x2, y2;
    info.rectangle.getRect(&x1, &y1, &x2, &y2);
    warn(x1 != x2 && y1 != y2 && PDF_Acroform::asksForDrawing(*form().getDoc())
             ? "Some programs don't show the signature, because the form asks them to draw its fields anew."
             : "");
    warn(state_.hasUnfinishedSignature
             ? "The document was waiting for a signature to embed, which stays invalid now."
             : "");
    warn(state_.hasBrokenSignature
             ? "An earlier signature is invalid: a program has saved the whole document anew since then."
             : "");
}

// Signs the document that was written into `output`.
SigningContext::Attempt SigningContext::complete(std::iostream& output, const CSigField& field,
                                                 const Signer& signer, const PDF_Base::TimeStamp* timeStamp,
                                                 int digestMethod) {
    const std::int64_t position = form().getSignaturePos(field.getSigIndObj());
    if (position < 0) {
        throwError(QM_ERROR_DIGSIGN);
    }
    try {
        form().PDFSignatureOutput(output, position, signer.key, signer.certificate, timeStamp,
                                  signer.chain.data(), static_cast<unsigned>(signer.chain.size()),
                                  digestMethod);
        return {Attempt::SIGNED};
    } catch (const PDF_Base::SignatureTooLong& signature) {
        return {Attempt::TOO_LONG, signature.size};
    } catch (const Failure& failure) {
        if (failure.kind() == Failure::UNSUPPORTED) {  // the signature wouldn't be valid
            return {Attempt::NOT_VALID};
        }
        if (failure.kind() == Failure::TIME_STAMP) {
            throw QmToolException(QM_ERROR_TIME_STAMP, timeStamp ? timeStamp->failure() : "");
        }
        throwAsToolException(failures::signature);
    } catch (...) {
        throwAsToolException(failures::signature);
    }
}

}  // namespace QMPlexaCP
