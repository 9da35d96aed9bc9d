#include "editing/guard/sourceFile.h"

#include "editing/guard/outputSettings.h"
#include "pdfbase/security/pdfEncrypt.h"

namespace PLEXO_ENCRYPT {

std::shared_ptr<CSourFile> openSource(const SourceLoader& load, int* loadResult) {
    auto source = std::make_shared<CSourFile>();
    source->document.acceptLaterVersions();
    const int result = load(source->document);
    if (loadResult) {
        *loadResult = result;
    }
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
        source.summary = summaryOf(source.document);
        source.security = securityOf(source.document);
        source.document.getinfoDic(source.information);
    }
}

}  // namespace PLEXO_ENCRYPT
