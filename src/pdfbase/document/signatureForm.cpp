// What a document needs for a signature: its form before saving, the signature in the saved bytes afterwards.

#include <stdexcept>

#include "pdfbase/document/documentState.h"

namespace PDF_Base {

// Neither is built yet.
void PDFDocImpl::prepareSignatureForm() {
    if (output.hasSig) {
        throw std::runtime_error("The form cannot be prepared for a signature yet.");
    }
}

void PDFDocument::signaturesave(std::iostream&, std::int64_t, CryptoHandle, CryptoHandle, const TimeStamp*,
                                const CryptoHandle*, unsigned, int) {
    throw std::runtime_error("Error:calculate signature is wrong.\n");
}

void PDFDocument::signaturesave(const char*, std::int64_t, CryptoHandle, CryptoHandle, const TimeStamp*,
                                const CryptoHandle*, unsigned, int) {
    throw std::runtime_error("Error:calculate signature is wrong.\n");
}

}  // namespace PDF_Base
