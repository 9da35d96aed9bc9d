#pragma once

#include "editing/guard/encryptScreenShow.h"
#include "linearizer/export.h"

namespace PDF_Linearizer {

// A quick look at a document: page count, password state, cipher, and whether the file is arranged for the
// web. A stream must stay open as long as this object lives. The constructors may throw a
// PDF_Base::B_PlexaErr when the source is too short for a document, or when reading it fails.
class PDFLINEARIZER_EXPORT CPDFLinearScreenShow {
public:
    // A null pointer means that there is no password.
    CPDFLinearScreenShow(const char* path, const unsigned char* password, unsigned int length);
    CPDFLinearScreenShow(std::istream& source, const unsigned char* password, unsigned int length);
    // These two constructors are for documents that are encrypted for certificates.
    CPDFLinearScreenShow(const char* path, CryptoHandle privateKey, CryptoHandle certificate);
    CPDFLinearScreenShow(std::istream& source, CryptoHandle privateKey, CryptoHandle certificate);
    CPDFLinearScreenShow(const CPDFLinearScreenShow&) = delete;
    CPDFLinearScreenShow& operator=(const CPDFLinearScreenShow&) = delete;

    // Returns false when the source can't be opened as a document. When only the password is wrong, returns
    // true, and `info` tells this.
    bool GetPgNoAndEncryptInfo(PdfCommon::ScreenInfoTD& info) const;

private:
    PLEXO_ENCRYPT::CPDFEncryptScreenShow look_;
};

}  // namespace PDF_Linearizer
