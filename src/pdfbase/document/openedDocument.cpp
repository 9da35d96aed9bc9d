#include "pdfbase/document/openedDocument.h"

#include <fstream>
#include <utility>

#include "pdfbase/document/documentState.h"
#include "pdfbase/document/documentVersion.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/io/crossReferenceRepair.h"
#include "pdfbase/io/extendedSource.h"
#include "pdfbase/io/fileRange.h"
#include "pdfbase/page/page.h"
#include "pdfbase/page/pageMending.h"
#include "pdfbase/security/pdfEncrypt.h"

namespace PDF_Base {

namespace {

std::unique_ptr<PDFDocument> documentFor(const DocumentKey& key, OpenedFor use,
                                         std::optional<int> loadOptions) {
    auto document = std::make_unique<PDFDocument>();
    document->acceptLaterVersions();
    document->setScreenShowLoad(use == OpenedFor::LOOKING && !loadOptions);
    if (use == OpenedFor::LOOKING || loadOptions) {
        document->setLoadOption(loadOptions.value_or(0));
    }
    document->getEncrypt()->setKey(key);
    return document;
}

}  // namespace

OpenedDocument::OpenedDocument(std::istream& source, const DocumentKey& key, OpenedFor use,
                               std::optional<int> loadOptions) {
    load(source, key, use, loadOptions);
}

OpenedDocument::OpenedDocument(const char* path, const DocumentKey& key, OpenedFor use,
                               std::optional<int> loadOptions)
    : file_(std::make_unique<std::ifstream>(path ? path : "", std::ios::binary)) {
    load(*file_, key, use, loadOptions);
}

OpenedDocument::~OpenedDocument() = default;

void OpenedDocument::load(std::istream& source, const DocumentKey& key, OpenedFor use,
                          std::optional<int> loadOptions) {
    document_ = documentFor(key, use, loadOptions);
    result_ = static_cast<B_LoadResult>(document_->getDocImpl()->load(source));
    if (use != OpenedFor::LOOKING || result_ != LOAD_DONE) {
        SourceDamage damage = damageOf(*document_, result_, source);
        std::string& missing = damage.missingReferences;
        // Whoever updates or judges a signed document must see it as it was when it was signed. So it isn't
        // repaired when it can be read.
        const bool isSigned = use == OpenedFor::UPDATING && !missing.empty() && result_ == LOAD_DONE &&
                              document_->getPage(1) && !signaturesIn(*document_).empty();
        if (!missing.empty() && !isSigned) {
            auto repaired = std::make_unique<ExtendedSource>(source, lengthOf(source), std::move(missing));
            auto document = documentFor(key, use, loadOptions);
            const int result = document->getDocImpl()->load(*repaired);
            if (!foundNoDocument(result)) {
                document->getDocImpl()->source.file = &source;
                isRebuilt_ = foundNoDocument(result_);
                document_ = std::move(document);
                repaired_ = std::move(repaired);
                result_ = static_cast<B_LoadResult>(result);
            }
        }
        lacksEnd_ = damage.lacksEnd;
        mayLackObjects_ = isOpen() && damage.hasWrongReferences && !isSigned;
    }
    if (isOpen() && use == OpenedFor::REWRITING) {
        PDFDocImpl& document = *document_->getDocImpl();
        // This comes first, because mending the pages hides that objects are missing.
        lacksObjects_ = std::exchange(mayLackObjects_, false) && pagesLackObjects(document);
        document.loadPages();
        if (!document.pages.isTreeSound) {
            mendPages(document);
        }
        document.pages.mayShareAnnotations = true;
    }
    describe();
}

void OpenedDocument::describe() {
    const PDFEncrypt& security = *document_->getEncrypt();
    if (result_ == LOAD_NO_MATCHING_KEY && !security.source().filters->named) {
        result_ = LOAD_UNSUPPORTED_SECURITY;  // no key opens old kinds of protection by certificates
    }
    if (result_ == LOAD_DONE || result_ == LOAD_WRONG_PASSWORD) {
        passwordState_ =
            document_->isEncrypted() ? security.GetPassWordState() : PdfCommon::PASSWORD_NOT_TESTED;
    }
    if (result_ != LOAD_DONE) {
        return;
    }
    if (document_->isEncrypted()) {
        denied_ = PdfCommon::deniedRights(security.grantedRights());
    }
    pageCount_ = document_->getPageNum();
    version_ = sourceVersion(*document_);
}

std::string OpenedDocument::obstacle() const {
    const PDFEncrypt& security = *document_->getEncrypt();
    switch (result_) {
        case LOAD_DONE:
            return {};
        case LOAD_NOT_READABLE:
            return "The file can't be read.";
        case LOAD_WRONG_PASSWORD:
            return security.key().password.empty() ? "The document needs a password."
                                                   : "The password doesn't open the document.";
        case LOAD_NO_MATCHING_KEY:
            return "The document is protected for owners of certificates, and the key of none of them was "
                   "given.";
        case LOAD_UNSUPPORTED_SECURITY:
            return security.getFilterType() == FILTER_PUBLIC_KEY
                       ? "The document is protected for owners of certificates in an old way that isn't "
                         "supported."
                       : "The document is protected in a way that isn't supported, such as 256-bit AES.";
        default:
            return "The file is damaged, or it is no PDF document.";
    }
}

std::string OpenedDocument::warning() const {
    if (lacksEnd_) {
        return "The end of the file is missing: the document may have lost pages or parts of them.";
    }
    if (std::exchange(mayLackObjects_, false)) {
        lacksObjects_ = pagesLackObjects(*document_->getDocImpl());
    }
    return lacksObjects_ ? "The file is damaged: the document has lost pages or parts of them." : "";
}

bool OpenedDocument::isOpenedByOwner() const {
    switch (passwordState_) {
        case PASSWORD_OWNER_NO_USER:
        case PASSWORD_OWNER:
        case PASSWORD_USER_AND_OWNER:
            return true;
        case PASSWORD_NOT_TESTED:
            // The document isn't encrypted, or a certificate opened it. A recipient counts as the owner when
            // he has all rights. PDF also has a permission bit for owners, but we don't set it for such
            // recipients.
            return denied_ == PdfCommon::DeniedRights();
        default:
            return false;
    }
}

}  // namespace PDF_Base
