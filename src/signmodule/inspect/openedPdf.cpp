/*
 * Opens a document with its password or key and moves between its signatures. find() goes to a
 * signature by version and readField() steps through the fields; both replace `signature` and
 * `fieldNumber`. signedRange() describes whichever signature was read last, so one of them has to
 * succeed first.
 */
#include "signmodule/inspect/openedPdf.h"

#include <array>

#include "operations/certificates/windowsStore.h"
#include "platform/temporaryStream.h"
#include "signmodule/records/textConversion.h"

namespace PdfDigSigSub {

QMPlexaCP::QmCertInfo certificateFor(const WynCertInfo* key) {
    return key && !key->certDefine.fingerPrint.empty()
               ? QMPlexaCP::QmWindowsStore().selectCertByHash(narrowOf(key->certDefine.fingerPrint),
                                                              QMPlexaCP::STORE_PERSONAL)
               : QMPlexaCP::QmCertInfo();
}

std::string openingObstacle(const std::istream& input, const QMPlexaCP::QmToolException& error) {
    const auto* const copy = dynamic_cast<const quillmark::TemporaryStream*>(&input);
    // A failure that the temporary copy recorded outranks the toolkit's reason, because it lies in
    // the copy and not in the document.
    if (const std::string failure = copy ? copy->failure() : ""; !failure.empty()) {
        return failure;
    }
    const std::string reason = error.getReason();
    return reason.empty() ? "The document is damaged." : reason;
}

OpenedPdf::OpenedPdf(const InputPdf& pdf) : stream(pdf.stream) {
    try {
        toolkit.inputDigsign(pdf.stream, pdf.password, certificateFor(pdf.key));
    } catch (const QMPlexaCP::QmToolException& error) {
        // withPdf() opens even an empty input before it returns `unusable`, so the reason is
        // filled in for that case, too, when the toolkit throws.
        if (pdf.reason) {
            *pdf.reason = openingObstacle(pdf.stream, error);
        }
        if (pdf.topic) {
            *pdf.topic = topicOf(error);
        }
        throw;
    }
}

bool OpenedPdf::find(int version) {
    fieldNumber = toolkit.getFieldNum(version);
    return fieldNumber > 0 && toolkit.getDigsign(signature, fieldNumber) > 0;
}

bool OpenedPdf::readField(int number) {
    fieldNumber = number;
    return number == 1 ? toolkit.enumDigsign(0, signature) : toolkit.nextDigsign(signature);
}

std::optional<PDF_Base::CheckedByteRange> OpenedPdf::signedRange() {
    std::array<std::int64_t, 4> numbers;
    // The numbers are two pairs of offset and length, as in a PDF's /ByteRange: 0, 600, 800, 200
    // leave a hole from byte 600 to 799.
    signature.getByteRange(numbers[0], numbers[1], numbers[2], numbers[3]);
    return PDF_Base::checkedByteRange(stream, numbers);
}

}  // namespace PdfDigSigSub
