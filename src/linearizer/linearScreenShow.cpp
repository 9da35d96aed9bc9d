#include "linearizer/linearScreenShow.h"

namespace PDF_Linearizer {

CPDFLinearScreenShow::CPDFLinearScreenShow(const char* path, const unsigned char* password,
                                           unsigned int length)
    : look_(path, password, length) {}
CPDFLinearScreenShow::CPDFLinearScreenShow(std::istream& source, const unsigned char* password,
                                           unsigned int length)
    : look_(source, password, length) {}
CPDFLinearScreenShow::CPDFLinearScreenShow(const char* path, CryptoHandle privateKey,
                                           CryptoHandle certificate)
    : look_(path, privateKey, certificate) {}
CPDFLinearScreenShow::CPDFLinearScreenShow(std::istream& source, CryptoHandle privateKey,
                                           CryptoHandle certificate)
    : look_(source, privateKey, certificate) {}

bool CPDFLinearScreenShow::GetPgNoAndEncryptInfo(PdfCommon::ScreenInfoTD& info) const {
    return look_.GetScreenInfo(info);
}

}  // namespace PDF_Linearizer
