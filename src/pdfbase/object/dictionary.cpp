#include "pdfbase/object/dictionary.h"

#include <iterator>
#include <sstream>

#include "pdfbase/object/objectText.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

PDFDictionary::PDFDictionary(const PDFName& type) : PDFDictionary() {
    put("/Type", new PDFName(type));
}

PDFDictionary::~PDFDictionary() {
    removeAll();
}

void PDFDictionary::removeAll() {
    for (const auto& [name, value] : entries_) {
        value->leaveParent(this);
    }
    entries_.clear();
}

PDFObject* PDFDictionary::getValueOf(const PDFName& name) const {
    const auto found = entries_.find(name.text());
    return found == entries_.end() ? nullptr : found->second.get();
}

PDFObject* PDFDictionary::getParsedValueOf(PDFDocument* document, const PDFName& name) {
    const auto [value, isDirect] = getMacroParsedValueOf(document, name);
    if (isDirect) {
        value->setParent(this);
    }
    return value;
}

std::pair<PDFObject*, bool> PDFDictionary::getMacroParsedValueOf(PDFDocument* document, const PDFName& name) {
    PDFObject* value = getValueOf(name);
    if (PDFIndirect* reference = objectAs<PDFIndirect>(value)) {
        return {reference->parse(document), false};
    }
    return {value, value != nullptr};
}

void PDFDictionary::store(const PDFName& name, PDFObject* value) {
    const PDFSmartPtr<PDFObject> held(value);  // the old entry may be the only holder of the value
    if (!value) {
        if (const auto found = entries_.find(name.text()); found != entries_.end()) {
            found->second->leaveParent(this);
            entries_.erase(found);
        }
        return;
    }
    PDFSmartPtr<PDFObject>& entry = entries_[name.text()];
    if (entry) {
        entry->leaveParent(this);
    }
    value->setParent(this);
    entry = held;
}

void PDFDictionary::setValue(const PDFName& name, PDFObject* value, bool flag) {
    if (!value) {
        remove(name);
        return;
    }
    store(name, value);
    setModified(flag);
}

void PDFDictionary::setValue(const PDFName& name, const char* text, bool asName) {
    if (asName) {
        put(name, new PDFName(text));
    } else {
        put(name, new PDFString(text));
    }
}

void PDFDictionary::remove(const PDFName& name) {
    const std::size_t before = entries_.size();
    store(name, nullptr);
    if (entries_.size() < before) {
        setModified(true);
    }
}

void PDFDictionary::clear() {
    if (!entries_.empty()) {
        removeAll();
        setModified(true);
    }
}

void PDFDictionary::exchange(Entries& entries) noexcept {
    for (const auto& [name, value] : entries_) {
        value->leaveParent(this);
    }
    entries_.swap(entries);
    for (const auto& [name, value] : entries_) {
        value->setParent(this);
    }
}

void PDFDictionary::merge(const PDFDictionary& other) {
    mergeDifferent(other);
    setModified(true);
}

void PDFDictionary::mergeDifferent(const PDFDictionary& other) {
    for (const auto& [name, value] : other.entries_) {
        if (!entries_.contains(name)) {
            put(name, value);
        }
    }
}

PDFObject* PDFDictionary::getObjValue(int index) {
    if (index < 0 || index >= size()) {
        return nullptr;
    }
    PDFObject* value = std::next(entries_.begin(), index)->second.get();
    value->setParent(this);
    return value;
}

bool PDFDictionary::isType(const PDFName& type) const {
    const PDFName* name = objectAs<PDFName>(getValueOf("/Type"));
    return name && *name == type;
}

void PDFDictionary::setContent(const char* text, long length) {
    if (!text || length <= 0) {
        return;
    }
    std::istringstream source(std::string(text, static_cast<std::size_t>(length)));
    PDFDictionary read;
    readDictionary(source, read);
    for (const auto& [name, value] : read.entries_) {
        put(name, value);
    }
}

PDFSmartPtr<PDFObject> PDFDictionary::clone(bool deep) {
    if (!deep) {
        return PDFSmartPtr<PDFObject>(this);
    }
    const auto copy = makeObject<PDFDictionary>();
    for (const auto& [name, value] : entries_) {
        copy->put(name, value->clone(true));
    }
    return copy;
}

}  // namespace PDF_Base
