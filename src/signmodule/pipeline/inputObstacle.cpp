#include "signmodule/pipeline/inputObstacle.h"

#include <istream>
#include <optional>

#include "pdfbase/document/openedDocument.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "platform/temporaryStream.h"
#include "signmodule/inspect/lackOfMemory.h"

namespace PdfDigSigSub {

using namespace PDF_Base;

namespace {

constexpr int latestRevision = 4;  // of passwords; those of later ones can't be tried
constexpr const char* unsupported =
    "The document is protected in a way that isn't supported, such as 256-bit AES.";

}  // namespace

std::string inputObstacle(std::istream& input, const char* password) {
    const auto* const copy = dynamic_cast<quillmark::TemporaryStream*>(&input);
    if (const std::string failure = copy ? copy->failure() : ""; !failure.empty()) {
        return failure;
    }
    std::optional<OpenedDocument> opened;
    input.clear();
    input.seekg(0);
    try {
        opened.emplace(input, DocumentKey{.password = password}, OpenedFor::UPDATING, 0);
    } catch (...) {  // a damaged file, as below
        passOnLackOfMemory();
    }
    switch (opened ? opened->result() : LOAD_NO_PDF) {
        case LOAD_DONE:
            break;
        case LOAD_WRONG_PASSWORD:
            if (opened->document().getEncrypt()->getRivision() > latestRevision) {
                return unsupported;
            }
            return *password == '\0' ? "The document needs a password."
                                     : "The password doesn't open the document.";
        case LOAD_NO_MATCHING_KEY:
            if (!opened->document().getEncrypt()->source().filters->named) {
                return "The document is protected for owners of certificates in an old way that isn't "
                       "supported.";
            }
            return "The document is protected for owners of certificates, and the key of none of them was "
                   "given. \"WynCmd -verify\", -target, -embed and -add-ts take it by -mycert, signing by "
                   "-finger-print with -encrypt-type certs.";
        case LOAD_UNSUPPORTED_SECURITY:
            return unsupported;
        default:
            return "The file is damaged, or it is no PDF document.";
    }
    PDFDocument& document = opened->document();
    if (document.getPageNum() == 0 || !document.getPage(1)) {
        return "The document has no page.";
    }
    return document.isEncrypted() ? "The document's permissions forbid the change."
                                  : "The document is damaged.";
}

bool isUserPassword(std::istream& input, const char* password) {
    input.clear();
    const OpenedDocument opened(input, DocumentKey{.password = password}, OpenedFor::UPDATING, 0);
    return opened.passwordState() == PASSWORD_USER || opened.passwordState() == PASSWORD_USER_AND_OWNER;
}

}  // namespace PdfDigSigSub
