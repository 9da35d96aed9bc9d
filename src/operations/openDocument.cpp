#include "operations/openDocument.h"

namespace QMPlexaCP {

using PDF_Base::OpenedDocument;

namespace {

QM_ERROR_CODE codeFor(PDF_Base::B_LoadResult result) {
    switch (result) {
        case PDF_Base::LOAD_WRONG_PASSWORD:
            return QM_ERROR_PASSWORD;
        case PDF_Base::LOAD_UNSUPPORTED_SECURITY:
        case PDF_Base::LOAD_NO_MATCHING_KEY:
            return QM_ERROR_DECIPHER;
        default:
            return QM_ERROR_NO_PDF;
    }
}

}  // namespace

SharedDocument openDocument(std::istream& input, const std::string& password, NeededPassword needed,
                            QM_ERROR_CODE code, std::optional<int> loadOptions) {
    return withFailures(code, [&] {
        auto document = std::make_shared<OpenedDocument>(input, PDF_Base::DocumentKey{.password = password},
                                                         PDF_Base::OpenedFor::REWRITING, loadOptions);
        if (!document->isOpen()) {
            throw QmToolException(codeFor(document->result()), document->obstacle());
        }
        // The owner's password is needed even when the permissions allow all changes. Callers rely on it.
        if (needed == NeededPassword::OF_OWNER && !document->isOpenedByOwner()) {
            throwError(QM_ERROR_OWNER_PASSWORD);
        }
        return document;
    });
}

}  // namespace QMPlexaCP
