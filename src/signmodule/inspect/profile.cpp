// The report of getDigSigProfile(). Its labels are English for everybody, since programs read them.

#include <charconv>
#include <cstdlib>

#include "digsign/certificates/certificateDates.h"
#include "platform/textEncoding.h"
#include "portability/narrowText.h"
#include "signmodule/inspect/inspection.h"
#include "signmodule/inspect/openedPdf.h"
#include "signmodule/inspect/signatureVerdicts.h"

namespace PdfDigSigSub::inspection {

using QMPlexaCP::QmCertInfos;
using QMPlexaCP::QmDigsignInfo;

namespace {

// MODIFIED also stands for a signature that is invalid or can't be judged.
enum Status { NOT_SIGNED = 0, SIGNED = 1, MODIFIED = 2 };

std::u16string widened(std::string_view ascii) {
    return {ascii.begin(), ascii.end()};
}

// Returns a value from the document in one line. A line break in the value could make its rest look like
// another item of the report.
std::u16string valueOf(const std::string& narrow) {
    constexpr std::size_t longest = 2047;
    std::u16string value = quillmark::narrowToUtf16(narrow.substr(0, longest));
    while (narrow.size() > longest && !value.empty() && value.back() == u'\uFFFD') {
        value.pop_back();  // the rest of a character that was cut
    }
    return quillmark::printableText(std::move(value));
}

// The number with six significant digits, without zeros at the end.
std::string numberText(float number) {
    char text[32];
    return {text, std::to_chars(std::begin(text), std::end(text), number, std::chars_format::general, 6).ptr};
}

class Report {
public:
    void add(std::string_view label, const std::u16string& value = {}) {
        text_ += widened(label) + value + u'\n';
    }
    const std::u16string& text() const { return text_; }

private:
    std::u16string text_;
};

// The name of a person or an authority. It comes from fewer entries than the name on the page, because
// programs that read the report expect these.
std::u16string nameIn(const QMPlexaCP::QmCertNames& names) {
    for (const auto type : {QMPlexaCP::CERT_NAME_COMMON_NAME, QMPlexaCP::CERT_NAME_ORGANIZATIONAL_UNIT,
                            QMPlexaCP::CERT_NAME_ORGANIZATION}) {
        if (const std::string name = names.getLastName(type); !name.empty()) {
            return valueOf(name);
        }
    }
    return {};
}

void describeField(Report& report, const QmDigsignInfo& field, int number) {
    int page;
    float x1, y1, x2, y2;
    field.getRect(page, x1, y1, x2, y2);
    report.add("Signature field Number = " + std::to_string(number));
    report.add("Signature field Name = ", valueOf(field.getName()));
    report.add("Signature field Page = " + std::to_string(page));
    if (field.getVisible()) {
        report.add("Signature field Rect = " + numberText(x1) + " / " + numberText(y1) + " / " +
                   numberText(x2) + " / " + numberText(y2));
    } else {
        report.add("Signature Rect = [invisible]");
    }
}

void describeKind(Report& report, const QmDigsignInfo& signature, const std::u16string& change) {
    QMPlexaCP::DIGSIGN_PERMS_TYPE permission{};
    bool locksFields = false;
    const bool certifies = signature.getPermission(permission, locksFields);
    report.add(certifies ? "MDP Signed = Yes." : "Signed = Yes.", change);
    if (certifies) {
        report.add("MDP permissions = ",
                   permission == QMPlexaCP::PERMS_READ_NO_CHANGES ? u"No changes permitted."
                   : permission == QMPlexaCP::PERMS_READ_FILL_IN ? u"Permit change to form field and signing."
                   : permission == QMPlexaCP::PERMS_READ_ANNOTATE
                       ? u"Permit change to form field, annotation and signing."
                       : u"Error. Unknown permissions type.");
    }
}

// Whether the signature itself names another time than the document. A few minutes make no difference, since
// a signer may need them to enter his password. A wrong time zone makes a quarter of an hour at least.
bool isOtherTime(const std::string& inSignature, const std::string& inDocument) {
    constexpr std::int64_t mostBetween = 10 * 60;
    return !inSignature.empty() &&
           (inDocument.empty() || std::abs(PDF_DigSign::instantOfDate(inSignature.c_str()) -
                                           PDF_DigSign::instantOfDate(inDocument.c_str())) > mostBetween);
}

void describeSignature(Report& report, const QmDigsignInfo& signature) {
    const std::string inDocument = signature.getSigDateStr(), inSignature = signature.getSignedDate();
    report.add("Signature Dict Name = ", valueOf(signature.getSigName()));
    report.add("Signature Dict Date = ", valueOf(inDocument));
    if (isOtherTime(inSignature, inDocument)) {
        report.add("Signature Data Date = ", valueOf(inSignature));
    }
    report.add("Signature Dict Reason = ", valueOf(signature.getSigReason()));
    report.add("Signature Dict Location = ", valueOf(signature.getSigLocation()));
    report.add("Signature Dict ContactInfo = ", valueOf(signature.getSigContactInfo()));
    if (QmCertInfos certificates; signature.getSignedCertInfos(certificates) && !certificates.empty()) {
        report.add("Signature Data Subject name = ", nameIn(certificates[0].getSubject()));
        report.add("Signature Data Issuer name = ", nameIn(certificates[0].getIssuer()));
    }
}

void describeTimeStamp(Report& report, const QmDigsignInfo& signature) {
    if (!signature.getHasTimeStamp()) {
        report.add("Timestamped = No.");
        return;
    }
    report.add("Timestamped = Yes.");
    try {
        report.add("Timestamp Data Date = ", valueOf(signature.getTimeStampDate()));
        report.add("Timestamp Data Hash Type = ", valueOf(signature.getTimeStampType()));
        if (QmCertInfos certificates;
            signature.getTimeStampCertInfos(certificates) && !certificates.empty()) {
            report.add("Timestamp Data Issuer name = ", nameIn(certificates[0].getIssuer()));
        }
    } catch (...) {
        passOnLackOfMemory();
        report.add("Error: Unknown Timestamp data.");
    }
}

}  // namespace

WynErrCode getDigSigProfile(const InputPdf& pdf, int fieldNumber, WynWString* profile) {
    if (profile) {
        *profile = WynWString();  // after a failure, it must not tell of another document
    }
    const InputFailures<WynErrCode> failures{WYN_ERROR_INSPECT_INPUT, WYN_ERROR_GET_INFO};
    return withPdf(pdf, failures, [&](OpenedPdf& opened) {
        const QmDigsignInfo& field = opened.signature;
        const int number = opened.toolkit.getDigsign(opened.signature, fieldNumber);
        if (number <= 0) {
            return WYN_ERROR_NO_SUCH_SIGNATURE;
        }
        SignatureVerdicts verdicts(field, {});
        const bool isInvalid = verdicts.isInvalid(), isUnjudged = verdicts.isUnjudged();
        const Status status = !field.getHasSigDict()                                  ? NOT_SIGNED
                              : field.coversWholeInput() && !isInvalid && !isUnjudged ? SIGNED
                                                                                      : MODIFIED;
        if (profile) {
            Report report;
            describeField(report, field, number);
            if (status == NOT_SIGNED) {
                report.add("Signed = No (Only signature field).");
            } else {
                describeKind(report, field,
                             isInvalid            ? u" (invalid)"
                             : isUnjudged         ? u" (cannot be verified)"
                             : status == MODIFIED ? u" (modified)"
                                                  : u"");
                describeSignature(report, field);
                describeTimeStamp(report, field);
            }
            *profile = report.text().c_str();
        }
        return static_cast<WynErrCode>(status);
    });
}

}  // namespace PdfDigSigSub::inspection
