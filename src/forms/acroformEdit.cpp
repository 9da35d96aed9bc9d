// Opening reads the document and lists its fields. Field objects are made when somebody asks for a field, and
// live as long as the field.

#include "forms/acroformEdit.h"

#include <algorithm>
#include <unordered_set>

#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/page/page.h"

namespace PDF_Acroform {

using namespace PDF_Base;

namespace {

std::shared_ptr<OpenedDocument> openFor(std::istream& source, const DocumentKey& key) {
    return std::make_shared<OpenedDocument>(source, key, OpenedFor::UPDATING);
}

std::u16string fullName(PDFAcroform& field) {
    const auto* const name = objectAs<PDFString>(field.getContents("/T"));
    return name ? name->text() : std::u16string();
}

}  // namespace

CPDFAcroformEdit::CPDFAcroformEdit(std::istream& source, PDFSTATE& state, const unsigned char* password,
                                   unsigned length)
    : CPDFAcroformEdit(openFor(source, {.password = std::string(reinterpret_cast<const char*>(password),
                                                                password ? length : 0)}),
                       state) {}

CPDFAcroformEdit::CPDFAcroformEdit(std::istream& source, PDFSTATE& state, CryptoHandle privateKey,
                                   CryptoHandle certificate)
    : CPDFAcroformEdit(openFor(source, {.privateKey = privateKey, .certificate = certificate}), state) {}

CPDFAcroformEdit::CPDFAcroformEdit(std::shared_ptr<OpenedDocument> document, PDFSTATE& state)
    : opened_(std::move(document)), document_(&opened_->document()), fields_(document_) {
    switch (opened_->result()) {
        case LOAD_DONE:
            state = FORM_OPEN;
            fields_.init();
            findMissingPages();
            break;
        case LOAD_WRONG_PASSWORD:
            state = FORM_NEEDS_PASSWORD;
            break;
        case LOAD_NO_MATCHING_KEY:
            state = FORM_NEEDS_KEY;
            break;
        default:
            state = FORM_NOT_READABLE;
    }
}

CPDFAcroformEdit::~CPDFAcroformEdit() = default;

// Finds the pages of the widgets that don't name their page, by looking through the annotations of all pages.
// The document itself isn't changed.
void CPDFAcroformEdit::findMissingPages() {
    std::unordered_map<unsigned, PDFAcroform*> homeless;  // by object number
    std::for_each(fields_.begin(0), fields_.end(0), [&](PDFAcroform* field) {
        if (field->getPageNo() == 0) {
            homeless.emplace(field->getAcroformIndirect()->getNumber(), field);
        }
    });
    if (homeless.empty()) {
        return;
    }
    visitAnnotations(*document_, [&](PDFPage& page, PDFObject* element) {
        const auto* const reference = objectAs<PDFIndirect>(element);
        const auto found = reference ? homeless.find(reference->getNumber()) : homeless.end();
        if (found != homeless.end()) {
            found->second->setPageIndirect(objectAs<PDFIndirect>(page.getPageIndObj()));
            homeless.erase(found);
        }
        return !homeless.empty();
    });
}

// --- fields

CBaseField* CPDFAcroformEdit::fieldFor(PDFAcroform* field) {
    std::unique_ptr<CBaseField>& object = handedOut_[field];
    if (!object) {
        object = field->getAcroformType() == FIELD_SIGNATURE ? std::make_unique<CSigField>(field)
                                                             : std::make_unique<CBaseField>(field);
    }
    return object.get();
}

CBaseField* CPDFAcroformEdit::findFirstAcroform(int page) {
    walk_.clear();
    std::unordered_set<const PDFAcroform*> known;
    std::for_each(fields_.begin(page), fields_.end(page), [&](PDFAcroform* field) {
        if (known.insert(field->firstWidget()).second) {
            walk_.push_back(field->firstWidget());
        }
    });
    std::reverse(walk_.begin(), walk_.end());
    return findNextAcroform();
}

CBaseField* CPDFAcroformEdit::findNextAcroform() {
    if (walk_.empty()) {
        return nullptr;
    }
    PDFAcroform* const next = walk_.back();
    walk_.pop_back();
    return fieldFor(next);
}

// Compares all names, because the function of the same name in PDFAcroformList knows only the names of
// signature fields.
bool CPDFAcroformEdit::findTcontents(const PDFString& name) const {
    const std::u16string text = name.text();
    return std::any_of(fields_.begin(0), fields_.end(0), [&](PDFAcroform* field) {
        return (fullName(*field) + u'.').starts_with(text + u'.');
    });
}

CSigField* CPDFAcroformEdit::findSignature(const icu::UnicodeString& name) {
    const std::u16string text(name.getBuffer(), static_cast<std::size_t>(name.length()));
    const auto found = std::find_if(fields_.begin(0), fields_.end(0), [&](PDFAcroform* field) {
        return field->getAcroformType() == FIELD_SIGNATURE && fullName(*field) == text;
    });
    return found == fields_.end(0) ? nullptr : static_cast<CSigField*>(fieldFor((*found)->firstWidget()));
}

CBaseField* CPDFAcroformEdit::createNewAcroform(PL_AcroFormType type, int page) {
    if (page < 1 || page > document_->getPageNum() || !document_->getPage(page)) {
        return nullptr;
    }
    PDFAcroform* const field = fields_.insert(page);
    field->setType();
    field->setSubtype();
    field->setFT(type);
    field->setParent();
    return fieldFor(field);
}

bool CPDFAcroformEdit::deleteAcroform(CBaseField* field, int) {
    PDFAcroform* const erased = field ? field->getacroform() : nullptr;
    if (!erased || !fields_.find(*erased) || !fields_.erase(*erased)) {
        return false;
    }
    std::erase(walk_, erased);
    handedOut_.erase(erased);
    return true;
}

}  // namespace PDF_Acroform
