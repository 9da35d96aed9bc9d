#pragma once

#include <iosfwd>
#include <memory>

#include "editing/guard/export.h"
#include "pdfcommon/sourceSummary.h"
#include "platform/cryptoHandle.h"

namespace PDF_Base {
class OpenedDocument;
}

namespace PLEXO_ENCRYPT {

// A quick look at a document: page count, password state, cipher. Copies share the document. The stream must
// stay open as long as the object or a copy lives. The constructors may throw a PDF_Base::B_PlexaErr when the
// source is too short for a document, or when reading it fails.
class PDFGUARD_EXPORT CPDFEncryptScreenShow {
public:
    // A null pointer means that there is no password.
    CPDFEncryptScreenShow(const char* path, const unsigned char* password, unsigned int length);
    CPDFEncryptScreenShow(std::istream& source, const unsigned char* password, unsigned int length);
    // Open a document that is encrypted for certificates, with the key and certificate of a recipient.
    CPDFEncryptScreenShow(const char* path, CryptoHandle privateKey, CryptoHandle certificate);
    CPDFEncryptScreenShow(std::istream& source, CryptoHandle privateKey, CryptoHandle certificate);

    // Returns false when the document can't be opened. But when it only needs another password, the result is
    // true, and `info` tells the password state.
    bool GetScreenInfo(PdfCommon::ScreenInfoTD& info) const;

private:
    std::shared_ptr<PDF_Base::OpenedDocument> source_;
};

}  // namespace PLEXO_ENCRYPT
