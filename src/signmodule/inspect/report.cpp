/*
 * Builds one report entry for each signature field of a document. examine() and listSignatures()
 * share read(), which first notes the version of each signed field and then reads the fields in
 * order. describe() finds the state for both functions, so listing also checks signatures against
 * the document; verify() adds verdicts and names for examine() only. The entries are filled in
 * place, so after a failure `fields` may be incomplete and `code` has to be checked first.
 */
#include "signmodule/inspect/report.h"

#include <algorithm>

#include "portability/narrowText.h"
#include "signmodule/inspect/certificateNames.h"
#include "signmodule/inspect/openedPdf.h"
#include "signmodule/inspect/signatureVerdicts.h"
#include "signmodule/records/resultMessages.h"

namespace PdfDigSigSub {

using QMPlexaCP::QmCertInfos;
using QMPlexaCP::QmDigsignInfo;

namespace {

void describe(const QmDigsignInfo& field, SignatureVerdicts& verdicts, SignatureFieldReport& report) {
    if (const std::string name = field.getName(); !name.empty()) {
        report.name = quillmark::narrowToUtf16(name).c_str();
    }
    if (!field.getHasSigDict()) {
        return;
    }
    // The order matters: an invalid signature is reported as INVALID even when the document was
    // also extended later, and MODIFIED is left for signatures without a fault.
    report.state = verdicts.isInvalid()       ? SignatureFieldReport::INVALID
                   : verdicts.isUnjudged()    ? SignatureFieldReport::UNJUDGED
                   : field.coversWholeInput() ? SignatureFieldReport::SIGNED
                                              : SignatureFieldReport::MODIFIED;
    QMPlexaCP::DIGSIGN_PERMS_TYPE permission{};
    bool locksFields = false;
    report.permission = field.getPermission(permission, locksFields) ? permission : 0;
}

void verify(QmDigsignInfo& field, SignatureVerdicts& verdicts, SignatureFieldReport& report) {
    report.signature = verdicts.signature();
    report.certificate = verdicts.certificate();
    report.timeStamp = verdicts.timeStamp();
    report.timeStampCertificate = verdicts.timeStampCertificate();
    QmCertInfos signer, timeStamper;
    // A document time stamp has no signer of its own, so signerNames stays empty for it.
    if (!field.isDocumentTimeStamp() && field.getSignedCertInfos(signer) && !signer.empty()) {
        readNames(signer[0], report.signerNames);
    }
    if (field.getTimeStampCertInfos(timeStamper) && !timeStamper.empty()) {
        readNames(timeStamper[0], report.timeStamperNames);
    }
}

DocumentReport read(const InputPdf& pdf, const CertificateChecks& checks, bool givesVerdicts) {
    DocumentReport report;
    constexpr InputFailures<WynErrCode> failures{WYN_ERROR_INSPECT_INPUT, WYN_ERROR_INSPECT_INPUT};
    report.code = withPdf(pdf, failures, [&](OpenedPdf& opened) {
        report.hasUnreadableSignature = opened.toolkit.hasUnreadableSignature();
        report.fields.resize(static_cast<std::size_t>(opened.toolkit.getFieldCount()));
        for (int version = 1; version <= opened.toolkit.getMaxVer(); ++version) {
            // Field numbers start at 1: version 2 in field 3 goes to fields[2]. A number without
            // an entry makes at() throw, which withPdf() turns into a failure code. The loop below
            // relies on these versions.
            report.fields.at(static_cast<std::size_t>(opened.toolkit.getFieldNum(version) - 1)).version =
                version;
        }
        VerdictsByValue verdicts;
        int number = 0;
        for (SignatureFieldReport& field : report.fields) {
            // Set before reading, so that an unreadable field has a name, too. describe() replaces
            // it when the field has one.
            field.name = u"(no name)";
            if (!opened.readField(++number)) {
                field.state = SignatureFieldReport::UNREADABLE;
                // A field that has a version was read when the document was opened. If it can't be read now,
                // the time limit for the document's signatures has been reached.
                if (field.version > 0) {
                    field.signature = WYN_VERIFY_ERROR;
                    field.certificate = WYN_CERT_NO_CERTIFICATE;
                }
                continue;
            }
            SignatureVerdicts& known = verdicts.of(opened.signature, checks);
            describe(opened.signature, known, field);
            if (givesVerdicts && field.version > 0) {
                verify(opened.signature, known, field);
            }
        }
        return WYN_SUCCESS;
    });
    return report;
}

}  // namespace

std::vector<const SignatureFieldReport*> DocumentReport::signatures() const {
    std::vector<const SignatureFieldReport*> found;
    for (const SignatureFieldReport& field : fields) {
        if (field.version > 0) {
            found.push_back(&field);
        }
    }
    // Versions 2, 0, 1 in the form give pointers to the third field and then the first. They point
    // into `fields`, so they last only while this report exists and `fields` isn't changed.
    std::ranges::sort(found, {}, &SignatureFieldReport::version);
    return found;
}

DocumentReport examine(const InputPdf& pdf, const CertificateChecks& checks) {
    return read(pdf, checks, true);
}

DocumentReport listSignatures(const InputPdf& pdf) {
    // The default checks have no flags, cache folder or servers. They still go to the verdicts,
    // which describe() needs for the state.
    return read(pdf, {}, false);
}

WynWString textOf(WynVerifyResult verdict) {
    return messageOf(verdict).c_str();
}

WynWString textOf(WynCertResult verdict) {
    return messageOf(verdict).c_str();
}

}  // namespace PdfDigSigSub
