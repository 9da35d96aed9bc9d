/*
 * Answers questions about the signatures of a PDF, and writes out the document or parts of a
 * signature. Each operation on a PDF opens it anew through withPdf() or withSignature() and does
 * its work in a lambda, so no state is kept between calls. inspect() and extract() choose the
 * signature and differ in what a negative version means. A result may be a count or a number
 * carried in a WynErrCode. extractWith() and namesOf() take a getter as a member pointer and share
 * the error handling.
 */
#include "signmodule/inspect/inspection.h"

#include <ostream>

#include "operations/settings/fileInfo.h"
#include "pdfbase/io/extendedSource.h"
#include "portability/narrowText.h"
#include "signmodule/inspect/certificateNames.h"
#include "signmodule/inspect/openedPdf.h"

namespace PdfDigSigSub::inspection {

using QMPlexaCP::QmCertInfos;
using QMPlexaCP::QmDigsignInfo;

namespace {

// An unusable stream and an unreadable document get the same code here; clearDigSig() tells them
// apart.
constexpr InputFailures<WynErrCode> inputFailures{WYN_ERROR_INSPECT_INPUT, WYN_ERROR_INSPECT_INPUT};

// Runs `work` with one signature. `version` is its number; the oldest signature has version 1.
template <typename Work>
WynErrCode inspect(const InputPdf& pdf, int version, Work&& work) {
    return withSignature(pdf, version, inputFailures, WYN_ERROR_NO_SUCH_SIGNATURE, work);
}

// Does the same for operations that write a part of the signature. Here, a version below 0 means the newest
// signature, although it means the oldest one above. Callers rely on it.
template <typename Work>
WynErrCode extract(const InputPdf& pdf, int version, Work&& work) {
    return withPdf(pdf, inputFailures, [&](OpenedPdf& opened) {
        const int wanted = version < 0 ? opened.toolkit.getMaxVer() : version;
        // With three signatures, -1 becomes 3, while 0 stays 0 and find() takes it as version 1.
        // In an unsigned document, -1 becomes 0 and has to stop here, or find() would look for
        // version 1.
        if (version < 0 && wanted == 0) {
            return WYN_ERROR_UNSIGNED;
        }
        return opened.find(wanted) ? work(opened) : WYN_ERROR_NO_SUCH_SIGNATURE;
    });
}

using Writer = bool (QmDigsignInfo::*)(std::ostream&) const;

WynErrCode extractWith(Writer write, WynErrCode missing, const InputPdf& pdf, std::ostream& output,
                       int version) {
    return extract(pdf, version, [&](OpenedPdf& opened) {
        if ((opened.signature.*write)(output)) {
            return WYN_SUCCESS;
        }
        // A false result doesn't say why. When the stream is still good, writing didn't fail, so
        // the part counts as missing.
        return output ? missing : WYN_ERROR_INSPECT_OUTPUT;
    });
}

using CertificateGetter = bool (QmDigsignInfo::*)(QmCertInfos&) const;

// Reads the names in the first certificate, which belongs to the signer or to the time-stamping authority.
// After a failure, `names` is empty: it must not tell of another document.
template <typename Names>
WynErrCode namesOf(CertificateGetter get, const InputPdf& pdf, int version, Names& names) {
    names = Names();
    return inspect(pdf, version, [&](OpenedPdf& opened) {
        QmCertInfos certificates;
        // The type of `names` picks the overload of readNames(). The list has to be tested before
        // certificates[0], which an empty one lacks.
        return (opened.signature.*get)(certificates) && !certificates.empty()
                   ? readNames(certificates[0], names)
                   : WYN_ERROR_GET_INFO;
    });
}

// Whether the signature is valid when only the signed part of the file is read. Parts that were added later
// decide how the whole file is read, and can hide a fault in the signed part. `isJudged` is false when we
// can't judge the signature in the whole file. Then the result is also true when we can't judge it in the
// signed part.
bool isSoundAlone(const InputPdf& pdf, const PDF_Base::CheckedByteRange& range, bool isJudged) {
    PDF_Base::ExtendedSource revision(pdf.stream, range.end());
    // `reason` and `topic` stay null in this InputPdf, so a revision that doesn't open gives false
    // without touching the caller's texts.
    return withPdf(
        {revision, pdf.password, pdf.key}, InputFailures<bool>{false, false}, [&](OpenedPdf& opened) {
            // The newest signature of the shortened file has to be the one in question. If that
            // one has 600 signed bytes before its value and the one found here has 400, the result
            // is false.
            const auto last = opened.find(opened.toolkit.getMaxVer()) ? opened.signedRange() : std::nullopt;
            return last && last->length1 == range.length1 &&
                   (opened.signature.verifyDigsign() || (!isJudged && !opened.signature.canBeJudged()));
        });
}

}  // namespace

WynErrCode clearDigSig(const InputPdf& pdf, std::ostream& output, int version) {
    const InputFailures<WynErrCode> failures{WYN_ERROR_INSPECT_INPUT, WYN_ERROR_GET_INFO};
    return withSignature(pdf, version, failures, WYN_ERROR_NO_SUCH_SIGNATURE, [&](OpenedPdf& opened) {
        if (!opened.toolkit.deleteDigsign(opened.signature)) {
            return WYN_ERROR_CLEAR_SIGNATURE;
        }
        QMPlexaCP::QmFileInfo settings;
        settings.setEncryption(false);  // keeps the document's protection
        // Without this inner catch, withPdf() would report a failed write as WYN_ERROR_GET_INFO. A
        // lack of memory still passes through both as std::bad_alloc.
        try {
            opened.toolkit.outputDigsign(output, settings, nullptr);
        } catch (...) {
            passOnLackOfMemory();
            return WYN_ERROR_INSPECT_OUTPUT;
        }
        return WYN_SUCCESS;
    });
}

WynErrCode getDocVersionPdf(const InputPdf& pdf, std::ostream& output, int version, std::string& reason) {
    return inspect(pdf, version, [&](OpenedPdf& opened) {
        const bool isJudged = opened.signature.canBeJudged();
        const bool isValid = opened.signature.verifyDigsign();
        const auto range = opened.signedRange();
        // A signature over the whole input passes when it is valid or can't be judged. For any
        // other, the reading up to its end decides, not isValid: if the signed revision is the
        // first 600 of 1000 bytes, a signature that fails in the full file still passes when it is
        // valid in those 600.
        const bool isSound = opened.signature.coversWholeInput()
                                 ? isValid || !isJudged
                                 : range && isSoundAlone(pdf, *range, isJudged);
        if (!isSound) {
            // isValid can be true here only for a signature that doesn't cover the whole input,
            // since a valid one that does has passed above.
            reason = isValid
                         ? "The signature is invalid without what came after it: the signer may have seen "
                           "something else."
                         : "The signature is invalid: nobody has signed this.";
            return WYN_ERROR_GET_INFO;
        }
        return opened.signature.getSignedPdf(output) ? WYN_SUCCESS : WYN_ERROR_INSPECT_OUTPUT;
    });
}

WynErrCode getSignData(const InputPdf& pdf, std::ostream& output, int version) {
    return extract(pdf, version, [&](OpenedPdf& opened) {
        const auto range = opened.signedRange();
        // Without a range that fits the file, or without room between the two signed parts, there
        // is no value to write.
        if (!range || range->hole.empty()) {
            return WYN_ERROR_NO_SUCH_SIGNATURE;
        }
        // The zeros that fill the room behind the signature go out, too. Callers rely on it.
        return output.write(range->hole.data(), static_cast<std::streamsize>(range->hole.size()))
                   ? WYN_SUCCESS
                   : WYN_ERROR_INSPECT_OUTPUT;
    });
}

WynErrCode getSignCert(const InputPdf& pdf, std::ostream& output, int version) {
    return extractWith(&QmDigsignInfo::getSignCert, WYN_ERROR_GET_SIGN_DATA, pdf, output, version);
}

WynErrCode getTimeStampToken(const InputPdf& pdf, std::ostream& output, int version) {
    return extractWith(&QmDigsignInfo::getTimeStamp, WYN_ERROR_GET_TIME_STAMP, pdf, output, version);
}

WynErrCode getTimeStampCert(const InputPdf& pdf, std::ostream& output, int version) {
    return extractWith(&QmDigsignInfo::getTimeStampCert, WYN_ERROR_GET_TIME_STAMP, pdf, output, version);
}

WynErrCode getFieldNames(const InputPdf& pdf, std::vector<std::u16string>& names) {
    return withPdf(pdf, inputFailures, [&](OpenedPdf& opened) {
        const int count = opened.toolkit.getFieldCount();
        if (count == 0) {
            return WYN_ERROR_UNSIGNED;
        }
        try {
            // readField() needs numbers that rise by 1. A field that can't be read still gets an
            // entry, which keeps the order: if the second of three fails, its name is "(no name)"
            // and the result is 3. Names are appended, and those already added stay after a
            // failure.
            for (int number = 1; number <= count; ++number) {
                const std::string name = opened.readField(number) ? opened.signature.getName() : "";
                names.push_back(name.empty() ? u"(no name)" : quillmark::narrowToUtf16(name));
            }
        } catch (...) {
            passOnLackOfMemory();
            return WYN_ERROR_GET_INFO;
        }
        return static_cast<WynErrCode>(count);
    });
}

WynErrCode getDocVersion(const InputPdf& pdf) {
    return withPdf(pdf, inputFailures,
                   [](OpenedPdf& opened) { return static_cast<WynErrCode>(opened.toolkit.getMaxVer()); });
}

WynErrCode getDocVersion(const InputPdf& pdf, int fieldNumber) {
    return withPdf(pdf, inputFailures, [&](OpenedPdf& opened) {
        int version = opened.toolkit.getMaxVer();
        // Searches down from the newest version. When no version belongs to the field, the loop
        // ends at 0, which is the result.
        while (version > 0 && opened.toolkit.getFieldNum(version) != fieldNumber) {
            --version;
        }
        return static_cast<WynErrCode>(version);
    });
}

WynErrCode getFieldNum(const InputPdf& pdf, int version) {
    return inspect(pdf, version,
                   [](OpenedPdf& opened) { return static_cast<WynErrCode>(opened.fieldNumber); });
}

WynErrCode getMdpPermission(const InputPdf& pdf, int version) {
    return inspect(pdf, version, [](OpenedPdf& opened) {
        QMPlexaCP::DIGSIGN_PERMS_TYPE permission{};
        bool locksFields = false;
        // A certifying signature gives the number of its permission, any other WYN_SUCCESS.
        // `locksFields` is only here because getPermission() fills it.
        return opened.signature.getPermission(permission, locksFields) ? static_cast<WynErrCode>(permission)
                                                                       : WYN_SUCCESS;
    });
}

WynErrCode signatureCertNames(const InputPdf& pdf, int version, WynCertNames& names) {
    return namesOf(&QmDigsignInfo::getSignedCertInfos, pdf, version, names);
}

WynErrCode signatureCertAltNames(const InputPdf& pdf, int version, WynCertAltNames& names) {
    return namesOf(&QmDigsignInfo::getSignedCertInfos, pdf, version, names);
}

WynErrCode timestampCertNames(const InputPdf& pdf, int version, WynCertNames& names) {
    return namesOf(&QmDigsignInfo::getTimeStampCertInfos, pdf, version, names);
}

WynErrCode timestampCertAltNames(const InputPdf& pdf, int version, WynCertAltNames& names) {
    return namesOf(&QmDigsignInfo::getTimeStampCertInfos, pdf, version, names);
}

// The input is a certificate, not a PDF, so this function catches exceptions itself instead of
// using withPdf(). When reading `names` fails, `altNames` stays empty.
WynErrCode getCertImageNames(std::istream& certificate, WynCertNames& names, WynCertAltNames& altNames) {
    names = WynCertNames();
    altNames = WynCertAltNames();
    try {
        QMPlexaCP::QmCertInfo info;
        if (!info.inputCertFile(certificate, true)) {
            return WYN_ERROR_X509_INPUT;
        }
        const WynErrCode result = readNames(info, names);
        return result == WYN_SUCCESS ? readNames(info, altNames) : result;
    } catch (...) {
        passOnLackOfMemory();
        return WYN_ERROR_X509_INPUT;
    }
}

}  // namespace PdfDigSigSub::inspection
