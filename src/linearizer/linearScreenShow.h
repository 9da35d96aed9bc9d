#pragma once

#include "editing/guard/encryptScreenShow.h"
#include "linearizer/export.h"

namespace PDF_Linearizer {

// A quick look at a document: page count, password state, cipher, and whether it is optimised. A stream must
// stay open as long as this object lives.
class PDFLINEARIZER_EXPORT CPDFLinearScreenShow {
public:
    // A null pointer means that there is no password.
    CPDFLinearScreenShow(const char* path, const unsigned char* password, unsigned int length);
    CPDFLinearScreenShow(std::istream& source, const unsigned char* password, unsigned int length);
    // Open documents that are encrypted for certificates.
    CPDFLinearScreenShow(const char* path, CryptoHandle privateKey, CryptoHandle certificate);
    CPDFLinearScreenShow(std::istream& source, CryptoHandle privateKey, CryptoHandle certificate);
    CPDFLinearScreenShow(const CPDFLinearScreenShow&) = delete;
    CPDFLinearScreenShow& operator=(const CPDFLinearScreenShow&) = delete;

    bool GetPgNoAndEncryptInfo(PdfCommon::ScreenInfoTD& info) const;  // false when there is no document

private:
    PLEXO_ENCRYPT::CPDFEncryptScreenShow look_;
};

}  // namespace PDF_Linearizer
