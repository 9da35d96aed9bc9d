#include "editing/guard/encryptScreenShow.h"

#include "editing/guard/callerRecords.h"

namespace PLEXO_ENCRYPT {

using PDF_Base::OpenedFor;

CPDFEncryptScreenShow::CPDFEncryptScreenShow(const char* path, const unsigned char* password,
                                             unsigned int length)
    : source_(openSource(path, keyOf(password, length), OpenedFor::LOOKING)) {}
CPDFEncryptScreenShow::CPDFEncryptScreenShow(std::istream& source, const unsigned char* password,
                                             unsigned int length)
    : source_(openSource(source, keyOf(password, length), OpenedFor::LOOKING)) {}
CPDFEncryptScreenShow::CPDFEncryptScreenShow(const char* path, CryptoHandle privateKey,
                                             CryptoHandle certificate)
    : source_(openSource(path, {{}, privateKey, certificate}, OpenedFor::LOOKING)) {}
CPDFEncryptScreenShow::CPDFEncryptScreenShow(std::istream& source, CryptoHandle privateKey,
                                             CryptoHandle certificate)
    : source_(openSource(source, {{}, privateKey, certificate}, OpenedFor::LOOKING)) {}

bool CPDFEncryptScreenShow::GetScreenInfo(PdfCommon::ScreenInfoTD& info) const {
    if (source_) {
        info = screenInfoOf(*source_, source_->document().getPageNum());
    }
    return source_ != nullptr;
}

}  // namespace PLEXO_ENCRYPT
