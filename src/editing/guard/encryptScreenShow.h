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
// stay open as long as the object or a copy lives.
class PDFGUARD_EXPORT CPDFEncryptScreenShow {
public:
    // A null pointer means that there is no password. Throws PDF_Base::B_PlexaErr when the source can't be
    // read.
    CPDFEncryptScreenShow(const char* path, const unsigned char* password, unsigned int length);
    CPDFEncryptScreenShow(std::istream& source, const unsigned char* password, unsigned int length);
    // Open a document that is encrypted for certificates, with the key and certificate of a recipient.
    CPDFEncryptScreenShow(const char* path, CryptoHandle privateKey, CryptoHandle certificate);
    CPDFEncryptScreenShow(std::istream& source, CryptoHandle privateKey, CryptoHandle certificate);

    bool GetScreenInfo(PdfCommon::ScreenInfoTD& info) const;  // false when there is no document

private:
    std::shared_ptr<PDF_Base::OpenedDocument> source_;
};

}  // namespace PLEXO_ENCRYPT
