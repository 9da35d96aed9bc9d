#include "editing/guard/sourceFile.h"

#include <string_view>

#include "pdfbase/security/pdfEncrypt.h"

namespace PLEXO_ENCRYPT {

namespace {

void readSummary(CSourFile& source) {
    PDF_Base::PDFDocument& document = source.document;
    const PDF_Base::PDFEncrypt& encrypt = *document.getEncrypt();
    PdfCommon::SFileInfo& summary = source.summary;
    summary.pageCount = document.getPageNum();
    summary.permissions = encrypt.getAllowFlag();
    summary.hasOwnerPassword = document.isEncrypted() && encrypt.hasOwnerPwd();
    summary.hasUserPassword = document.isEncrypted() && encrypt.hasUserPwd();
    const std::string_view version = document.getVersion();  // "%PDF-1.4"
    version.substr(version.empty() ? 0 : 1).copy(summary.version, sizeof summary.version - 1);
}

void readSecurity(CSourFile& source) {
    PdfCommon::EncryptOptionTD& security = source.security;
    if (!source.document.isEncrypted()) {
        security.permissions = -1;
        security.keyLength = 0;
        security.revision = 0;
        security.encryptMetadata = 1;
        security.method = PdfCommon::METHOD_NONE;
        return;
    }
    const PDF_Base::PDFEncrypt& encrypt = *source.document.getEncrypt();
    security.ownerPassword.assign({encrypt.getOwnerPwd(), encrypt.getOwnerPwdLen()});
    security.userPassword.assign({encrypt.getUserPwd(), encrypt.getUserPwdLen()});
    security.permissions = encrypt.getAllowFlag();
    security.keyLength = encrypt.getSourceKeyLength();
    security.revision = encrypt.getRivision();
    security.encryptMetadata = encrypt.getMetaDataflag();
    security.method = encrypt.getSourceEncryptMode();
}

}  // namespace

std::shared_ptr<CSourFile> openSource(const SourceLoader& load) {
    auto source = std::make_shared<CSourFile>();
    source->document.acceptLaterVersions();
    const int result = load(source->document);
    if (result != PDF_Base::LOAD_DONE && result != PDF_Base::LOAD_WRONG_PASSWORD) {
        return nullptr;
    }
    source->needsPassword = result == PDF_Base::LOAD_WRONG_PASSWORD;
    if (source->document.isEncrypted()) {
        source->passwordState = source->document.getEncrypt()->GetPassWordState();
    }
    return source;
}

void describe(CSourFile& source) {
    source.information.creationDate = source.information.modDate = {0, 0, 0, 0, 0, 0, 0, 0, 0};
    if (!source.needsPassword) {
        readSummary(source);
        readSecurity(source);
        source.document.getinfoDic(source.information);
    }
}

}  // namespace PLEXO_ENCRYPT
