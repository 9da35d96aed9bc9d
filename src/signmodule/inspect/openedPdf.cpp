#include "signmodule/inspect/openedPdf.h"

#include <array>

#include "operations/certificates/windowsStore.h"
#include "signmodule/records/textConversion.h"

namespace PdfDigSigSub {

QMPlexaCP::QmCertInfo certificateFor(const WynCertInfo* key) {
    return key && !key->certDefine.fingerPrint.empty()
               ? QMPlexaCP::QmWindowsStore().selectCertByHash(narrowOf(key->certDefine.fingerPrint),
                                                              QMPlexaCP::STORE_PERSONAL)
               : QMPlexaCP::QmCertInfo();
}

OpenedPdf::OpenedPdf(const InputPdf& pdf) : stream(pdf.stream) {
    toolkit.inputDigsign(pdf.stream, pdf.password, certificateFor(pdf.key));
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
    signature.getByteRange(numbers[0], numbers[1], numbers[2], numbers[3]);
    return PDF_Base::checkedByteRange(stream, numbers);
}

}  // namespace PdfDigSigSub
