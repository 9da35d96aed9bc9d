#include "pdfbase/document/openedDocument.h"

#include <algorithm>
#include <fstream>

#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/io/crossReferenceRepair.h"
#include "pdfbase/io/extendedSource.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/page.h"
#include "pdfbase/page/pageMending.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "pdfbase/signature/byteRange.h"
#include "pdfbase/signature/rebuiltReferences.h"

namespace PDF_Base {

namespace {

std::unique_ptr<PDFDocument> documentFor(const DocumentKey& key, OpenedFor use,
                                         std::optional<int> loadOptions) {
    auto document = std::make_unique<PDFDocument>();
    document->acceptLaterVersions();
    document->getDocImpl()->source.settlesOddities = use == OpenedFor::UPDATING;
    document->setScreenShowLoad(use == OpenedFor::LOOKING && !loadOptions);
    if (use == OpenedFor::LOOKING || loadOptions) {
        document->setLoadOption(loadOptions.value_or(0));
    }
    document->getEncrypt()->setKey(key);
    return document;
}

// A strict validator might take a settled object for a change of what was signed.
void leaveOddities(PDFDocImpl& document) {
    document.source.settlesOddities = false;
    document.source.isAmbiguous |= document.source.isUnsettled;
    for (const auto& [reference, entry] : document.source.xrefEntries) {
        if (auto* const stream = objectAs<PDFStream>(entry.object.get())) {
            stream->getParam()->setModified(false);
        } else if (entry.object) {
            entry.object->setModified(false);
        }
    }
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
    const bool staysAsItIs =
        use == OpenedFor::SIGNATURES && (result_ != LOAD_DONE || !signaturesIn(*document_).empty());
    if (!staysAsItIs && (use != OpenedFor::LOOKING || result_ != LOAD_DONE)) {
        bool isSound = false;
        if (use == OpenedFor::UPDATING) {
            references_ = readingOfReferences(*document_, source);
            isSound = references_ == ReferenceReading::PLAIN && result_ == LOAD_DONE && document_->getPage(1);
        }
        std::string missing;
        if (!isSound) {
            missing = missingCrossReferences(*document_, result_, source,
                                             use == OpenedFor::REWRITING || use == OpenedFor::LOOKING
                                                 ? SignedDocuments::REPAIRED
                                                 : SignedDocuments::LEFT_ALONE);
        }
        if (!missing.empty()) {
            auto repaired = std::make_unique<ExtendedSource>(source, lengthOf(source), std::move(missing));
            auto document = documentFor(key, use, loadOptions);
            const int result = document->getDocImpl()->load(*repaired);
            if (!foundNoDocument(result)) {
                if (references_ == ReferenceReading::ODD) {
                    references_ = readingOfReferences(*document, *repaired);
                }
                const bool wasBroken = foundNoDocument(result_) || !document_->getPage(1);
                if (use == OpenedFor::UPDATING && (hasObjectsTwice(*document_, source) ||
                                                   (wasBroken && !isFoundAlike(*document, *repaired)))) {
                    references_ = ReferenceReading::DIFFERENT;
                }
                document_ = std::move(document);
                repaired_ = std::move(repaired);
                result_ = static_cast<B_LoadResult>(result);
            }
        }
    }
    if (isOpen() && (use == OpenedFor::UPDATING || use == OpenedFor::REWRITING)) {
        PDFDocImpl& document = *document_->getDocImpl();
        const bool isUpdate = use == OpenedFor::UPDATING;
        document.loadPages();
        if (isUpdate) {
            document.source.reader->loadDoubtfulObjects();
            if (!signaturesIn(*document_).empty()) {
                leaveOddities(document);
            }
            const bool isAmbiguous =
                document.source.isAmbiguous || hasTwoSections(*document_, *document.getIstream());
            references_ =
                isAmbiguous ? ReferenceReading::DIFFERENT : std::max(references_, readingOfPages(document));
        }
        if (isUpdate ? references_ == ReferenceReading::ODD && signaturesIn(*document_).empty()
                     : document.pages.treeReading != ReferenceReading::PLAIN) {
            mendPages(document);
        }
    }
    describe();
}

void OpenedDocument::describe() {
    const PDFEncrypt& security = *document_->getEncrypt();
    if (result_ == LOAD_DONE || result_ == LOAD_WRONG_PASSWORD) {
        passwordState_ =
            document_->isEncrypted() ? security.GetPassWordState() : PdfCommon::PASSWORD_NOT_TESTED;
    }
    if (result_ != LOAD_DONE) {
        return;
    }
    if (document_->isEncrypted()) {
        const int permissions = security.getAllowFlag();
        denied_ = PdfCommon::deniedRights(
            security.getFilterType() == FILTER_PUBLIC_KEY ? recipientPermission(permissions) : permissions);
    }
    pageCount_ = document_->getPageNum();
    const int version = document_->CheckSourceFilePDFVersion();  // 100 for PDF 1.0
    version_ = static_cast<PdfCommon::PdfVersion>(version >= 100 ? version - 99 : 0);
}

bool OpenedDocument::isOpenedByOwner() const {
    switch (passwordState_) {
        case PASSWORD_OWNER_NO_USER:
        case PASSWORD_OWNER:
        case PASSWORD_USER_AND_OWNER:
        case PASSWORD_NOT_TESTED:
            return true;
        default:
            return false;
    }
}

}  // namespace PDF_Base
