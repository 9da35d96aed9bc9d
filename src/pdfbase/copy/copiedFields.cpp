#include "pdfbase/copy/copiedFields.h"

#include "pdfbase/copy/merging.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

void CopiedFields::know(PDFDocImpl& document, const PDFIndirect& field) {
    listed_.insert(field.getReference());
    signatures.readField(document, field.getReference());
    auto* const dictionary = objectAs<PDFDictionary>(document.parseIndirectObj(field.getReference()));
    if (const auto* const name = entry<PDFString>(dictionary, "/T", document.owner)) {
        names_.emplace(name->text(), 0);
    }
}

void CopiedFields::readForm(PDFDocImpl& document) {
    const auto* const fields = entry<PDFObjectArray>(formOf(document), "/Fields", document.owner);
    const std::size_t count = fields ? fields->elements.size() : 0;
    const bool hasOnlyGrown = fields == form_ && elementsRead_ <= count &&
                              (elementsRead_ == 0 || fields->elements[elementsRead_ - 1] == lastRead_);
    if (!hasOnlyGrown) {
        listed_.clear();
        names_.clear();
        elementsRead_ = 0;
        for (const auto& [reference, copy] : unlisted_) {
            know(document, *copy);
        }
    }
    for (; elementsRead_ < count; ++elementsRead_) {
        lastRead_ = fields->elements[elementsRead_];
        if (const auto* const field = objectAs<PDFIndirect>(lastRead_.get())) {
            know(document, *field);
        }
    }
    form_ = fields;
}

bool CopiedFields::list(PDFDocImpl& document, const PDFIndirect& copy) {
    if (!listed_.insert(copy.getReference()).second) {
        return false;
    }
    auto* const field = objectAs<PDFDictionary>(document.parseIndirectObj(copy.getReference()));
    if (const auto* const name = entry<PDFString>(field, "/T", document.owner)) {
        field->put("/T", new PDFString(std::string_view(takeName(names_, name->bytes()))));
    }
    return true;
}

void CopiedFields::addUnlisted(PDFDocImpl& document, const PDFSmartPtr<PDFIndirect>& copy) {
    if (unlisted_.emplace(copy->getReference(), copy).second) {
        know(document, *copy);
    }
}

}  // namespace PDF_Base
