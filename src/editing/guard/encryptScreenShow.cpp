#include "editing/guard/encryptScreenShow.h"

#include "editing/guard/sourceFile.h"
#include "pdfbase/security/pdfEncrypt.h"

namespace PLEXO_ENCRYPT {

namespace {

std::shared_ptr<CSourFile> openQuickly(const SourceLoader& load) {
    return openSource([&load](PDF_Base::PDFDocument& document) {
        document.setLoadOption(0);
        document.setScreenShowLoad(true);
        return load(document);
    });
}

}  // namespace

CPDFEncryptScreenShow::CPDFEncryptScreenShow(const char* path, const unsigned char* password,
                                             unsigned int length)
    : source_(openQuickly(loadFrom(path, password, length))) {}

CPDFEncryptScreenShow::CPDFEncryptScreenShow(std::istream& source, const unsigned char* password,
                                             unsigned int length)
    : source_(openQuickly(loadFrom(source, password, length))) {}

CPDFEncryptScreenShow::CPDFEncryptScreenShow(const char* path, CryptoHandle privateKey,
                                             CryptoHandle certificate)
    : source_(openQuickly(loadFrom(path, privateKey, certificate))) {}

CPDFEncryptScreenShow::CPDFEncryptScreenShow(std::istream& source, CryptoHandle privateKey,
                                             CryptoHandle certificate)
    : source_(openQuickly(loadFrom(source, privateKey, certificate))) {}

bool CPDFEncryptScreenShow::GetScreenInfo(PdfCommon::ScreenInfoTD& info) const {
    if (!source_) {
        return false;
    }
    PDF_Base::PDFDocument& document = source_->document;
    info.page = document.getPageNum();
    info.passwordState = source_->passwordState;
    info.method = document.isEncrypted()
                      ? static_cast<std::int32_t>(document.getEncrypt()->getSourceEncryptMode())
                      : PdfCommon::METHOD_NONE;
    info.isLinearized = document.isLinearized();
    return true;
}

}  // namespace PLEXO_ENCRYPT
