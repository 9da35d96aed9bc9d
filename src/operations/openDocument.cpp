#include "operations/openDocument.h"

namespace QMPlexaCP {

using PDF_Base::OpenedDocument;

SharedDocument openDocument(std::istream& input, const std::string& password, NeededPassword needed,
                            QM_ERROR_CODE code, std::optional<int> loadOptions) {
    return withFailures(code, [&] {
        auto document = std::make_shared<OpenedDocument>(input, PDF_Base::DocumentKey{.password = password},
                                                         PDF_Base::OpenedFor::REWRITING, loadOptions);
        switch (document->result()) {
            case PDF_Base::LOAD_DONE:
                break;
            case PDF_Base::LOAD_WRONG_PASSWORD:
                throwError(QM_ERROR_PASSWORD);
                break;
            case PDF_Base::LOAD_UNSUPPORTED_SECURITY:
                throw QmToolException(
                    QM_ERROR_DECIPHER,
                    "The document is protected in a way that isn't supported, such as 256-bit "
                    "AES.");
            case PDF_Base::LOAD_NO_MATCHING_KEY:
                throw QmToolException(QM_ERROR_DECIPHER,
                                      "The document is protected for owners of certificates.");
            default:
                throwError(QM_ERROR_NO_PDF);
        }
        if (needed == NeededPassword::OF_OWNER && !document->isOpenedByOwner()) {
            throwError(QM_ERROR_OWNER_PASSWORD);
        }
        return document;
    });
}

}  // namespace QMPlexaCP
