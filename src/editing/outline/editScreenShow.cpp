#include "editing/outline/editScreenShow.h"

#include <exception>

#include "pdfbase/document/document.h"
#include "pdfbase/security/pdfEncrypt.h"

namespace PDFOLAnnotsEdit {

using namespace PDF_Base;

namespace {

template <class Input>
std::shared_ptr<PDFDocument> open(Input& source, const unsigned char* password, unsigned length) {
    auto document = std::make_shared<PDFDocument>();
    document->acceptLaterVersions();
    document->setLoadOption(LOAD_PAGES_FOR_OPEN_ACTION);
    try {
        const int result = password ? document->load(source, password, length) : document->load(source);
        return result == LOAD_DONE || result == LOAD_WRONG_PASSWORD ? document : nullptr;
    } catch (const B_PlexaErr&) {
        return nullptr;
    } catch (const std::exception&) {
        return nullptr;
    }
}

}  // namespace

CPDFOLEditScreenShow::CPDFOLEditScreenShow(const char* path, const unsigned char* password,
                                           unsigned int length)
    : document_(path ? open(path, password, length) : nullptr) {}

CPDFOLEditScreenShow::CPDFOLEditScreenShow(std::istream& source, const unsigned char* password,
                                           unsigned int length)
    : document_(open(source, password, length)) {}

bool CPDFOLEditScreenShow::GetScreenInfo(PdfCommon::ScreenInfoTD& info) const {
    if (!document_) {
        return false;
    }
    unsigned page = 0;
    info.page = document_->getPageNo(page) ? static_cast<std::int32_t>(page) : 0;
    const PDFEncrypt& encrypt = *document_->getEncrypt();
    info.passwordState = encrypt.GetPassWordState();
    const bool isPlain = info.passwordState == PdfCommon::PASSWORD_NONE_FITS ||
                         info.passwordState == PdfCommon::PASSWORD_NOT_TESTED;
    info.method =
        isPlain ? PdfCommon::METHOD_NONE : static_cast<std::int32_t>(encrypt.getSourceEncryptMode());
    info.isLinearized = document_->isLinearized();
    return true;
}

}  // namespace PDFOLAnnotsEdit
