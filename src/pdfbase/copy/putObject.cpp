// PDFDocument::putObject() gives an object of another document a number in this document at once, and puts a
// reference to the object into an array, dictionary or stream. Other objects that this object needs are found
// when this document is saved.

#include <algorithm>

#include "pdfbase/document/documentState.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

PDFCommObject::PDFCommObject(PDFDocument* owner, PDFObject* root)
    : owner_(owner), root_(objectAs<PDFIndirect>(root) ? root->clone(true) : PDFSmartPtr<PDFObject>(root)) {}

PDFDictionary* PDFCommObject::dictionary() const {
    return followed<PDFDictionary>(root_.get(), owner_);
}

PDFObject* PDFCommObject::getObject(const PDFName& key, bool resolve) const {
    PDFDictionary* const holder = dictionary();
    return !holder ? nullptr : resolve ? entry(holder, key, owner_) : holder->getValueOf(key);
}

void PDFCommObject::putObject(const PDFName& key, PDFObject* value) const {
    const PDFSmartPtr<PDFObject> held(value);
    if (PDFDictionary* const holder = dictionary()) {
        holder->put(key, value);
    }
}

bool PDFCommObject::setNewObjNo(int number, int generation) {
    if (number < 1 || number > int{highestObjectNumber} || generation < 0) {
        return false;
    }
    wantedNumber_ = static_cast<unsigned>(number);
    return true;
}

bool PDFCommObject::treat(long& nextNumber) {
    PDFObject* const object = owner_ ? followed(root_.get(), owner_) : nullptr;
    if (!object) {
        return false;
    }
    if (!addOwner_) {
        addOwner_ = owner_;
    }
    PDFDocImpl& target = *addOwner_->getDocImpl();
    unsigned& next = target.source.nextObjectNumber;
    next = std::max(next, static_cast<unsigned>(std::clamp(nextNumber, 0L, long{highestObjectNumber})));
    if (addOwner_ != owner_ || !objectAs<PDFIndirect>(root_.get())) {
        const CopyKey key = keyOf(root_.get(), *owner_->getDocImpl());
        auto number = target.merge.putCopyMap.find(key);
        if (number == target.merge.putCopyMap.end()) {
            next = std::max(next, wantedNumber_);
            number = target.merge.putCopyMap.emplace(key, target.takeNumber(next)).first;
        }
        next = std::max(next, number->second + 1);
        // The object is put here for the first time when objectMap lacks it. putCopyMap can't tell this: an
        // earlier save may have given the object its number, because a copied page needs the object.
        if (target.source.objectMap.emplace(IndirectObj(number->second, 0), object).second &&
            addOwner_ != owner_) {
            target.merge.putCopyList.push_back(*this);
        }
    }
    nextNumber = next;
    return true;
}

PDFSmartPtr<PDFIndirect> PDFCommObject::getNewObjNo() const {
    if (!addOwner_ || !owner_) {
        return nullptr;
    }
    if (addOwner_ == owner_ && objectAs<PDFIndirect>(root_.get())) {
        return PDFSmartPtr<PDFIndirect>(root_.get());
    }
    const auto& numbers = addOwner_->getDocImpl()->merge.putCopyMap;
    const auto number = numbers.find(keyOf(root_.get(), *owner_->getDocImpl()));
    return number == numbers.end() ? nullptr : makeObject<PDFIndirect>(number->second, 0U, addOwner_);
}

bool PDFDocImpl::putObject(PDFObject* target, const char* key, PDFDocument* from, PDFObject* value) {
    if (!target || !from || !value) {
        return false;
    }
    PDFCommObject object(from, value);  // holds `value`, or a copy of it when it is a reference
    constexpr int longestChain = 100;
    for (int steps = 0; steps < longestChain && target && target->isA(OBJ_INDIRECT); ++steps) {
        target = parseIndirectObj(static_cast<PDFIndirect*>(target)->getReference());
    }
    auto* const array = objectAs<PDFObjectArray>(target);
    auto* const stream = objectAs<PDFStream>(target);
    auto* const dictionary = objectAs<PDFDictionary>(target);
    if (!array && ((!stream && !dictionary) || !key || !*key)) {
        return false;
    }

    object.setAddOwner(owner);
    long next = 0;
    if (!object.treat(next)) {
        return false;
    }
    const auto placed = object.getNewObjNo();
    if (array) {
        appendTo(*array, placed.get());
    } else if (stream) {
        stream->put(key, placed.get());
    } else {
        dictionary->put(key, placed.get());
    }
    return true;
}

}  // namespace PDF_Base
