// Fields are found by walking the form's tree. Inserting and erasing change three places: the page's /Annots,
// the array of the form that holds the field, and the list.

#include "pdfbase/fields/acroformList.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <set>
#include <vector>

#include "pdfbase/document/document.h"
#include "pdfbase/fields/fieldName.h"
#include "pdfbase/fields/fieldTree.h"
#include "pdfbase/fields/fieldValue.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/unsharedEntries.h"
#include "pdfbase/page/page.h"

namespace PDF_Base {

namespace {

// Limits the memory for names, because thousands of fields may share a long name that the file has only once.
// When more is used than any form needs, all further fields have empty names.
class NameBudget {
public:
    // Pays for a name that is made of `above` and `own`. Returns false when the budget is used up.
    bool take(const PDFString* above, const PDFString* own) {
        left_ -= std::int64_t{above ? above->getLenth() : 0} + (own ? own->getLenth() : 0);
        return left_ >= 0;
    }

private:
    std::int64_t left_ = std::int64_t{1} << 26;
};

// The values that a field passes on to the fields directly below it. Only the full name also contains parts
// from the levels above.
PDFAcroform::KidsContent contentOf(PDFDocument* document, const PDFDictionary& field,
                                   const PDFAcroform::KidsContent& above, NameBudget& names) {
    PDFAcroform::KidsContent content;
    content.value = valueOf(document, field);
    content.alternateName = field.getValueOf("/TU");
    content.defaultValue = field.getValueOf("/DV");
    if (const PDFString* const name = ownName(document, field)) {
        content.fullName = names.take(above.fullName.get(), name) ? nameBelow(above.fullName, name)
                                                                  : makeObject<PDFString>();
    }
    if (const auto* const type = objectAs<PDFName>(field.getValueOf("/FT"))) {
        content.fieldType = PDFAcroform::formatAcroformType(type->text());
    }
    return content;
}

PDFObjectArray* arrayIn(PDFDocument* document, PDFDictionary* dictionary, const char* key) {
    return entry<PDFObjectArray>(dictionary, key, document);
}

void eraseAll(PDFObjectArray& array) {
    eraseFrom(array, 0, array.elements.size());
}

// Erases these references from the array. Returns true when the array had any of them.
bool eraseReferences(PDFObjectArray& array, const std::set<IndirectObj>& references) {
    const std::size_t before = array.elements.size();
    for (std::size_t i = before; i-- > 0;) {
        const auto* const element = objectAs<PDFIndirect>(array.elements[i].get());
        if (element && references.contains(element->getReference())) {
            eraseFrom(array, i);
        }
    }
    return array.elements.size() < before;
}

}  // namespace

PDFAcroformList::PDFAcroformList(PDFDocument* document) : document_(document) {}

PDFAcroformList::PDFAcroformList(const PDFAcroformList& other) : document_(nullptr) {
    copyFrom(other);
}

PDFAcroformList& PDFAcroformList::operator=(const PDFAcroformList& other) {
    if (this != &other) {
        deleteFields();
        copyFrom(other);
    }
    return *this;
}

PDFAcroformList::~PDFAcroformList() {
    deleteFields();
}

void PDFAcroformList::deleteFields() {
    pageView_.clear();
    for (PDFAcroform* field : fields_) {
        delete field;
    }
    fields_.clear();
}

void PDFAcroformList::copyFrom(const PDFAcroformList& other) {
    document_ = other.document_;
    signatureNames_ = other.signatureNames_;
    for (const PDFAcroform* field : other.fields_) {
        fields_.push_back(new PDFAcroform(*field));
    }
}

// --- the form

PDFObject* PDFAcroformList::getAcroform() {
    PDFDictionary* const catalog = document_ ? document_->getCatalog() : nullptr;
    return catalog ? entry(catalog, "/AcroForm", document_) : nullptr;
}

void PDFAcroformList::addAcroform(PDFObject* form) {
    if (PDFDictionary* const catalog = document_ ? document_->getCatalog() : nullptr) {
        catalog->put("/AcroForm", form);
    }
}

void PDFAcroformList::removeAcroform() {
    addAcroform(nullptr);
}

void PDFAcroformList::init() {
    std::set<const PDFDictionary*> known;
    using FieldAndValue = std::pair<const PDFDictionary*, const PDFObject*>;
    std::map<FieldAndValue, PDFAcroform*> signatures;
    NameBudget names;
    const auto add = [&](PDFIndirect& reference, PDFDictionary& dictionary, const PDFDictionary* holder,
                         const PDFAcroform::KidsContent& above) {
        auto field = std::make_unique<PDFAcroform>(PDFSmartPtr<PDFDictionary>(&dictionary), document_);
        field->setKidsContent(above);
        if (!names.take(above.fullName.get(), ownName(document_, dictionary))) {
            field->above_.fullName = makeObject<PDFString>();
            field->above_.state = 2;
        }
        // /FT may be a reference, or stand more than one level above the field. Then the /ByteRange of the
        // value shows that this is a signature field.
        if (field->getAcroformType() == FIELD_UNKNOWN &&
            entry(followed<PDFDictionary>(field->getContents("/V"), document_), "/ByteRange", document_)) {
            field->above_.fieldType = FIELD_SIGNATURE;
        }
        if (field->getAcroformType() == FIELD_SIGNATURE) {
            const bool isMereWidget = holder && !ownName(document_, dictionary);
            const FieldAndValue signature(isMereWidget ? holder : &dictionary, field->getContents("/V"));
            field->firstWidget_ = signatures.try_emplace(signature, field.get()).first->second;
        }
        field->getParent();
        field->setAcroformIndirect(&reference);
        InsertTcontentsSet(field.get());
        known.insert(&dictionary);
        fields_.push_back(field.get());
        field.release();
    };
    if (PDFObjectArray* const fields =
            arrayIn(document_, objectAs<PDFDictionary>(getAcroform()), "/Fields")) {
        walkFields(*document_, *fields,
                   {[&](FieldLevel& level, const FieldLevel* above) {
                        if (above) {
                            level.content = contentOf(document_, *level.holder, above->content, names);
                            known.insert(level.holder.get());
                        }
                    },
                    [&](PDFIndirect& reference, PDFDictionary& dictionary, const FieldLevel& level) {
                        add(reference, dictionary, level.holder.get(), level.content);
                    }});
    }
    if (!document_ || !mayHoldSignatures(*document_)) {
        return;
    }
    // Some programs sign in a field that they forget to put into the form. People still see the signature on
    // its page.
    visitAnnotations(*document_, [&](PDFPage&, PDFObject* element) {
        auto* const reference = objectAs<PDFIndirect>(element);
        const PDFSmartPtr<PDFDictionary> field(followed(reference, document_));
        if (!field || known.contains(field.get())) {
            return true;
        }
        auto* const above = entry<PDFDictionary>(field.get(), "/Parent", document_);
        if (hasByteRange(*document_, *field) || (above && hasByteRange(*document_, *above))) {
            add(*reference, *field, above,
                above ? contentOf(document_, *above, {}, names) : PDFAcroform::KidsContent());
        }
        return true;
    });
}

PDFAcroform* PDFAcroformList::insert(int page) {
    if (!document_) {
        return nullptr;
    }
    auto field = std::make_unique<PDFAcroform>(document_);
    const PDFSmartPtr<PDFIndirect> reference = document_->addObject(field->getAcroformDic().get());
    const PDFSmartPtr<PDFObject> element(reference);
    field->setAcroformIndirect(reference.get());
    const auto newArray = [&element] {
        auto array = makeObject<PDFObjectArray>();
        appendTo(*array, element);
        return array;
    };

    if (PDFPage* const owner = document_->getPage(page)) {
        field->setPageIndirect(owner->needReference());
        owner->appendAnnots(reference.get());
    }

    if (auto* const form = objectAs<PDFDictionary>(getAcroform())) {
        if (PDFObjectArray* const fields = unsharedArray(form, "/Fields", document_)) {
            appendTo(*fields, element);
        } else {
            form->put("/Fields", newArray().get());
        }
        form->setModified(true);
    } else {
        const auto created = makeObject<PDFDictionary>();
        created->put("/Fields", newArray().get());
        addAcroform(document_->addObject(created.get()).get());
    }
    fields_.push_back(field.get());
    return field.release();
}

bool PDFAcroformList::erase(PDFAcroform& field) {
    const auto isErased = [first = field.firstWidget()](PDFAcroform* widget) {
        return widget->firstWidget() == first;
    };
    std::vector<PDFAcroform*> widgets;
    std::ranges::copy_if(fields_, std::back_inserter(widgets), isErased);
    std::set<IndirectObj> references;
    std::set<PDFPage*> pages;
    for (PDFAcroform* const widget : widgets) {
        references.insert(widget->getAcroformIndirect()->getReference());
        // Finds the number of the widget's page again, because pages may have moved.
        widget->setPageIndirect(widget->getPageIndirect());
        PDFPage* const page = document_->getPage(widget->getPageNo());
        if (page && objectAs<PDFObjectArray>(page->getAnnots())) {
            pages.insert(page);
        }
    }
    if (pages.empty()) {
        return false;
    }
    for (PDFPage* const page : pages) {
        auto& annotations = *objectAs<PDFObjectArray>(page->getAnnots());
        if (eraseReferences(annotations, references)) {
            page->getPageDic()->setModified(true);
        }
        if (annotations.elements.empty()) {
            page->removeAnnots();
        }
    }
    removeFromForm(references);

    pageView_.clear();
    fields_.remove_if(isErased);
    for (PDFAcroform* const widget : widgets) {
        widget->clear();
        delete widget;
    }
    return true;
}

void PDFAcroformList::removeFromForm(const std::set<IndirectObj>& references) {
    auto* const form = objectAs<PDFDictionary>(getAcroform());
    PDFObjectArray* const fields = arrayIn(document_, form, "/Fields");
    if (!fields) {
        return;
    }
    const auto holderOf = [form](const FieldLevel& level) {
        return level.holder ? level.holder.get() : form;
    };
    const auto enter = [&](FieldLevel& level, FieldLevel* above) {
        if (!eraseReferences(*level.fields, references)) {
            return;
        }
        holderOf(level)->setModified(true);
        // A field that has lost all its kids is removed, too, because viewers would still show its signature.
        if (above && level.fields->elements.empty()) {
            eraseFrom(*above->fields, --above->next);
            holderOf(*above)->setModified(true);
        }
    };
    walkFields(*document_, *fields, {enter, nullptr});
    if (fields->elements.empty()) {
        form->remove("/SigFlags");
    }
}

bool PDFAcroformList::erase() {
    if (!document_) {
        return false;
    }
    std::vector<PDFPage*> pages;
    for (int number = 1; number <= document_->getPageNum(); ++number) {
        pages.push_back(document_->getPage(number));
        if (!pages.back()) {
            return false;
        }
    }
    for (PDFPage* page : pages) {
        if (auto* const annotations = objectAs<PDFObjectArray>(page->getAnnots())) {
            eraseAll(*annotations);
            page->removeAnnots();
        }
    }

    auto* const form = objectAs<PDFDictionary>(getAcroform());
    if (PDFObjectArray* const fields = arrayIn(document_, form, "/Fields")) {
        for (const auto& element : fields->elements) {
            auto* const field = followed<PDFDictionary>(element.get(), document_);
            if (arrayIn(document_, field, "/Kids")) {
                field->clear();
            }
        }
        eraseAll(*fields);
        form->setModified(true);
    }
    for (PDFAcroform* field : fields_) {
        field->clear();
    }
    deleteFields();
    return true;
}

// --- the list

void PDFAcroformList::collect(int page) const {
    pageView_.clear();
    std::copy_if(fields_.begin(), fields_.end(), std::back_inserter(pageView_),
                 [page](const PDFAcroform* field) { return field->getPageNo() == page; });
}

PDFAcroformList::iterator PDFAcroformList::begin(int page) {
    if (page < 1) {
        return fields_.begin();
    }
    collect(page);
    return pageView_.begin();
}

PDFAcroformList::iterator PDFAcroformList::end(int page) {
    return page < 1 ? fields_.end() : pageView_.end();
}

PDFAcroformList::const_iterator PDFAcroformList::begin(int page) const {
    if (page < 1) {
        return fields_.begin();
    }
    collect(page);
    return pageView_.cbegin();
}

PDFAcroformList::const_iterator PDFAcroformList::end(int page) const {
    return page < 1 ? fields_.end() : pageView_.cend();
}

bool PDFAcroformList::find(const PDFAcroform& field) const {
    return std::find(fields_.begin(), fields_.end(), &field) != fields_.end();
}

bool PDFAcroformList::findTcontents(const PDFString& name) const {
    return signatureNames_.contains(name.bytes());
}

void PDFAcroformList::InsertTcontentsSet(PDFAcroform* field) {
    if (!field || field->getAcroformType() != FIELD_SIGNATURE) {
        return;
    }
    if (const auto* const name = objectAs<PDFString>(field->getContents("/T"))) {
        signatureNames_.emplace(PDFString(name->text()).bytes());
    }
}

}  // namespace PDF_Base
