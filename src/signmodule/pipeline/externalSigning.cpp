// The steps for a signature that is made after its document was written. They change only the hole in the
// document, which is the place for the signature's value. The caller gets no output before all checks have
// succeeded.

#include <istream>
#include <ostream>
#include <sstream>

#include "common/streams/LxMemStream.h"
#include "operations/certificates/shownNames.h"
#include "operations/signing/timeStamp.h"
#include "operations/signing/timeStampServer.h"
#include "pdfbase/io/heldOutput.h"
#include "pdfbase/signature/encryptionSignature.h"
#include "platform/cryptoObjects.h"
#include "platform/digest.h"
#include "platform/hexText.h"
#include "signmodule/inspect/openedPdf.h"
#include "signmodule/pipeline/signing.h"
#include "signmodule/records/textConversion.h"

namespace PdfDigSigSub::signing {

using PDF_Base::CheckedByteRange;

namespace {

// Calls `work(OpenedPdf&, const CheckedByteRange&)` with one signature. `version` is its number, counted from
// 1 in the order of signing. A number below 0 means the newest signature. Returns `failure` when there is no
// such signature.
template <typename Work>
WynErrCode withSignedRange(const InputPdf& pdf, int version, WynErrCode failure, Work&& work) {
    // A stream that can't change its position gives WYN_ERROR_SIGN_INPUT. An empty input gives `failure`,
    // like all other inputs that are no document.
    const bool isEmpty = PDF_Base::lengthOf(pdf.stream) == 0;
    const InputFailures<WynErrCode> failures{isEmpty ? failure : WYN_ERROR_SIGN_INPUT, failure};
    return withPdf(pdf, failures, [&](OpenedPdf& opened) {
        const int wanted = version < 0 ? opened.toolkit.getMaxVer() : version;
        // A signature that can't be read may be newer than the found signature. It may then cover the hole of
        // the found signature, and that hole must not change any more.
        if (!opened.find(wanted) || (version < 0 && opened.toolkit.hasUnreadableSignature() &&
                                     !opened.signature.coversWholeInput())) {
            // WYN_ERROR_ADD_TIME_STAMP needs no reason here: users then see the text of usualReason().
            if (pdf.reason && failure != WYN_ERROR_ADD_TIME_STAMP) {
                *pdf.reason = "The document has no signature that waits to be made elsewhere.";
            }
            return failure;
        }
        const auto range = opened.signedRange();
        return range ? work(opened, *range) : failure;
    });
}

PDF_Base::TakeBlock writeTo(std::ostream& output) {
    return [&output](std::string_view block) {
        return output.write(block.data(), static_cast<std::streamsize>(block.size())).good();
    };
}

// The number of digits that fit between the angle brackets of the hole. It is always even. When the length of
// the hole is odd, a blank follows the brackets.
std::int64_t digitsIn(const CheckedByteRange& range) {
    const std::int64_t gap = range.offset2 - range.length1;
    return gap - (gap % 2 ? 3 : 2);
}

// Writes the document with this signature in the hole. All other bytes stay the same. The signature must fit
// into the hole.
bool writeWith(std::string_view signature, std::istream& document, const CheckedByteRange& range,
               std::ostream& output) {
    std::string hole =
        "<" + quillmark::hexText({reinterpret_cast<const unsigned char*>(signature.data()), signature.size()},
                                 quillmark::HexCase::upper);
    hole.resize(static_cast<std::size_t>(digitsIn(range)) + 1, '0');
    hole += '>';
    hole.resize(static_cast<std::size_t>(range.offset2 - range.length1), ' ');
    const std::int64_t length = PDF_Base::lengthOf(document);
    return PDF_Base::readRange(document, 0, range.length1, writeTo(output)) && writeTo(output)(hole) &&
           PDF_Base::readRange(document, range.offset2, length - range.offset2, writeTo(output));
}

bool writeDigest(const EVP_MD* algorithm, std::istream& document, const CheckedByteRange& range,
                 std::ostream& output) {
    quillmark::Digest digest(algorithm);
    const bool isComplete =
        PDF_Base::readSignedBytes(document, range, [&](std::string_view block) { return digest.add(block); });
    const std::vector<unsigned char> result = digest.result();
    return isComplete && !result.empty() &&
           writeTo(output)({reinterpret_cast<const char*>(result.data()), result.size()});
}

// Asks a server for a time stamp of the signature's value, and puts this time stamp into the signature.
// Returns false when that fails.
bool addToken(PDF_Base::PDFEncryptionSignature& signature, const WynSignInfo& info, std::string& reason,
              std::string& warning) {
    const auto* const kind = QMPlexaCP::timeStampKind(info.timestampType);
    const char* const incomplete = "The settings of the time stamp lack its server or the account there.";
    if (!kind) {
        reason = incomplete;
        return false;
    }
    std::vector<unsigned char> digest(kind->digestSize), value;  // the size of `digest` chooses the algorithm
    if (!signature.getSignatureDigest(digest, value) || value.empty()) {
        return false;
    }
    const std::vector<unsigned char>& stamped = kind->digestSize > 0 ? digest : value;
    QMPlexaCP::QmTimeStamp server;
    TrelCommon::LxMemStream token;
    server.setTimeStampServer(kind->type, narrowOf(info.timestampUrl), narrowOf(info.timestampUserId),
                              narrowOf(info.timestampPasswd));
    const bool isStamped = server.getTimeStampToken(stamped.data(), static_cast<int>(stamped.size()), token);
    warning = server.getWarning();
    reason = server.getFailure();
    if (!isStamped && reason.empty()) {
        reason = incomplete;
    }
    return isStamped && signature.embedTimeStampToken(token);
}

bool isBy(const QMPlexaCP::QmDigsignInfo& signature, const WynCertDefine& signer) {
    QMPlexaCP::QmCertInfo named;
    std::istringstream stored(quillmark::bytesOfLooseHex(viewOf(signer.x509Data)));
    std::ostringstream wanted, found;
    return named.inputCertFile(stored, true) && named.outputCertFile(wanted, true) &&
           signature.getSignCert(found) && found.view() == wanted.view();
}

// Whether the document names a person who isn't the signer. The document was written before anybody
// signed, with the name of the person who was expected to sign.
bool namesAnother(const QMPlexaCP::QmDigsignInfo& signature) {
    QMPlexaCP::QmCertInfo signer;
    std::stringstream certificate;
    return signature.getSignCert(certificate) && signer.inputCertFile(certificate, true) &&
           namesAnotherOwner(signature, signer);
}

// Whether the newest signature is valid for this document. When `signer` holds a certificate, the signature
// must also be by the owner of this certificate.
bool isNewestValid(const InputPdf& pdf, const WynCertDefine& signer, std::string& reason,
                   std::string& warning) {
    return withPdf(pdf, InputFailures<bool>{false, false}, [&](OpenedPdf& opened) {
        QMPlexaCP::QmDigsignInfo& signature = opened.signature;
        if (!opened.find(opened.toolkit.getMaxVer()) ||
            !(signature.verifyDigsign() || (signature.getSubFilter() == "/ETSI.RFC3161" &&
                                            signature.verifyTimeStamp() == QMPlexaCP::TIMESTAMP_VALID))) {
            return false;
        }
        if (!signer.x509Data.empty() && !isBy(signature, signer)) {
            reason = "It is by another signer than the one who was named.";
            return false;
        }
        warning = namesAnother(signature) ? "The document names another signer than the one who signed." : "";
        return true;
    });
}

}  // namespace

WynErrCode getTarget(const InputPdf& pdf, std::ostream& output, WynHashType hash, int version) {
    return withSignedRange(
        pdf, version, WYN_ERROR_TARGET, [&](OpenedPdf& opened, const CheckedByteRange& range) {
            const std::string kind = opened.signature.getSubFilter();
            const bool signsDigest = kind == "/adbe.pkcs7.sha1" || kind == "/ETSI.RFC3161";
            const bool isWritten = signsDigest
                                       ? writeDigest(hash == WYN_HASH_SHA512 ? EVP_sha512() : EVP_sha1(),
                                                     opened.stream, range, output)
                                       : PDF_Base::readSignedBytes(opened.stream, range, writeTo(output));
            return isWritten ? WYN_SUCCESS : WYN_ERROR_TARGET;
        });
}

WynErrCode makeEmbed(const InputPdf& pdf, std::ostream& output, std::istream& signature,
                     const WynCertDefine& signer, std::string& reason, std::string& warning) {
    return withSignedRange(pdf, -1, WYN_ERROR_EMBED, [&](OpenedPdf& opened, const auto& range) {
        if (range.hole.find_first_not_of('\0') != std::string::npos) {
            reason = "The document has its signature already.";
            return WYN_ERROR_EMBED;
        }
        std::string bytes;
        PDF_Base::HeldOutput finished(output);
        const std::int64_t length = PDF_Base::lengthOf(signature);
        const bool fits = length <= digitsIn(range) / 2;
        reason = fits ? "It is no signature of this document."
                      : "The document has no room for it. Make it anew, and name the signer's certificate.";
        if (length <= 0 || !fits || !readWhole(signature, bytes)) {
            return WYN_ERROR_EMBED;
        }
        if (!writeWith(bytes, opened.stream, range, finished.stream()) || !finished.stream().flush()) {
            reason = finished.failure();
            return WYN_ERROR_EMBED;
        }
        if (!isNewestValid({finished.stream(), pdf.password, pdf.key}, signer, reason, warning)) {
            return WYN_ERROR_EMBED;
        }
        reason.clear();
        return finished.handOut() ? WYN_SUCCESS : WYN_ERROR_EMBED;
    });
}

WynErrCode addTimeStamp(const InputPdf& pdf, std::ostream& output, const WynSignInfo& signInfo,
                        std::string& reason, std::string& warning) {
    return withSignedRange(
        pdf, -1, WYN_ERROR_ADD_TIME_STAMP, [&](OpenedPdf& opened, const CheckedByteRange& range) {
            if (opened.signature.getHasTimeStamp()) {
                return WYN_ERROR_HAS_TIME_STAMP;
            }
            const bool canBeJudged = opened.signature.canBeJudged();
            if (canBeJudged && !opened.signature.verifyDigsign()) {
                reason = "The signature isn't valid, and a time stamp wouldn't mend that.";
                return WYN_ERROR_ADD_TIME_STAMP;
            }
            std::istringstream stored(range.hole);
            std::ostringstream stamped;
            PDF_Base::PDFEncryptionSignature signature;
            signature.readSignature(stored);
            if (!addToken(signature, signInfo, reason, warning)) {
                return WYN_ERROR_ADD_TIME_STAMP;
            }
            const bool fits = signature.writeSignature(stamped) &&
                              static_cast<std::int64_t>(stamped.view().size()) <= digitsIn(range) / 2;
            if (!fits) {
                reason = "The signature has no room left for the time stamp.";
                return WYN_ERROR_ADD_TIME_STAMP;
            }
            PDF_Base::HeldOutput finished(output);
            if (!writeWith(stamped.view(), opened.stream, range, finished.stream()) ||
                !finished.stream().flush()) {
                reason = finished.failure();
                return WYN_ERROR_ADD_TIME_STAMP;
            }
            std::string aboutSigner;  // not needed: the signer stays the same
            if (canBeJudged &&
                !isNewestValid({finished.stream(), pdf.password, pdf.key}, {}, aboutSigner, aboutSigner)) {
                reason = "With this time stamp the signature couldn't be verified any more.";
                return WYN_ERROR_ADD_TIME_STAMP;
            }
            reason.clear();
            return finished.handOut() ? WYN_SUCCESS : WYN_ERROR_ADD_TIME_STAMP;
        });
}

}  // namespace PdfDigSigSub::signing
