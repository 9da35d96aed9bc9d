#pragma once

// For the library's own sources.

#include <optional>
#include <string>

#include "digsign/trust/certificateEffort.h"
#include "operations/signing/digsignInfo.h"
#include "operations/toolkit.h"
#include "pdfbase/signature/byteRange.h"
#include "signmodule/inspect/documentInput.h"
#include "signmodule/inspect/lackOfMemory.h"

namespace PdfDigSigSub {

// Returns the certificate of the user's store that `key` names, or an empty certificate when there is none.
QMPlexaCP::QmCertInfo certificateFor(const WynCertInfo* key);

// Why the toolkit couldn't open this input, as an English sentence; `error` is what it threw.
std::string openingObstacle(const std::istream& input, const QMPlexaCP::QmToolException& error);
inline Topic topicOf(const QMPlexaCP::QmToolException& openingError) {
    return openingError.getErrorCode() == QMPlexaCP::QM_ERROR_CERTIFICATE ? Topic::DOCUMENT_KEY
                                                                          : Topic::OTHER;
}

// A document that is open during one operation, and one of its signatures. The functions let the toolkit's
// exceptions out; withPdf() catches them.
struct OpenedPdf {
    explicit OpenedPdf(const InputPdf& pdf);  // throws when the document doesn't open

    // Finds the signature of a version. Versions are counted from 1; a lower number means version 1. Returns
    // false when there is no such signature, or when it can't be read.
    bool find(int version);
    // Reads the next signature field, signed or not. `number` is 1 for the first field, and has to grow by 1
    // with each call. Returns false for a field that cannot be read.
    bool readField(int number);
    // The bytes that the found signature covers, and the place of its value. Returns nothing when these
    // places don't fit the file.
    std::optional<PDF_Base::CheckedByteRange> signedRange();

    PDF_DigSign::CertificateEffort effort;
    std::istream& stream;
    QMPlexaCP::QmToolkit toolkit;
    QMPlexaCP::QmDigsignInfo signature;
    int fieldNumber = 0;  // the number of the signature's field
};

// The results of an operation that can't read its input. `unusable` is for an input that is empty or doesn't
// support seeking. `unreadable` is for a document that can't be opened or read.
template <typename Result>
struct InputFailures {
    Result unusable;
    Result unreadable;
};

// Calls `work(OpenedPdf&)`. An exception from `work` counts as an unreadable document. Only a lack of memory
// is thrown on, as std::bad_alloc.
template <typename Result, typename Work>
Result withPdf(const InputPdf& pdf, const InputFailures<Result>& failures, Work&& work) {
    bool isUsable = false;
    try {
        isUsable = PDF_Base::lengthOf(pdf.stream) > 0;
        OpenedPdf opened(pdf);
        return isUsable ? work(opened) : failures.unusable;
    } catch (...) {  // QmToolException isn't a std::exception
        passOnLackOfMemory();
        return isUsable ? failures.unreadable : failures.unusable;
    }
}

// Calls `work(OpenedPdf&)` with the signature of a version. Returns `missing` when find() returns false.
template <typename Result, typename Work>
Result withSignature(const InputPdf& pdf, int version, const InputFailures<Result>& failures, Result missing,
                     Work&& work) {
    return withPdf(pdf, failures,
                   [&](OpenedPdf& opened) { return opened.find(version) ? work(opened) : missing; });
}

}  // namespace PdfDigSigSub
