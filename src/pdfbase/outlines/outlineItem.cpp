#include "pdfbase/outlines/outlineItem.h"

#include <algorithm>
#include <iterator>

#include "pdfbase/document/documentState.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

PDFOutline::PDFOutline(PDFDocImpl* document, PDFObject* item) : owner_(document) {
    if (auto* const reference = objectAs<PDFIndirect>(item)) {
        reference_ = reference->getReference();
        item = reference->parse(document->owner);
    }
    dictionary_ = item;
    if (!dictionary_) {
        dictionary_ = PDFDictionary::create();
    }
    const auto* const count = numberIn(entry(dictionary_.get(), "/Count", document->owner));
    open_ = count && count->getInt() > 0;
}

PDFOutline::~PDFOutline() = default;

const IndirectObj& PDFOutline::getReference() {
    if (reference_.number == 0) {
        reference_ = owner_->addObject(dictionary_.get())->getReference();
    }
    return reference_;
}

bool PDFOutline::read() const {
    return readTarget(*dictionary_, *owner_->owner).isReadable;
}

std::u16string PDFOutline::getTitle() const {
    const auto* const title = entry<PDFString>(dictionary_.get(), "/Title", owner_->owner);
    return title ? title->text() : std::u16string();
}

int PDFOutline::returnPageNo() const {
    return readTarget(*dictionary_, *owner_->owner).destination.dest.page;
}

bool PDFOutline::returnPageDest(CDest& destination) const {
    destination = readTarget(*dictionary_, *owner_->owner).destination;
    return true;
}

PDFSmartPtr<PDFObjectArray> PDFOutline::getDestArray() const {
    return readTarget(*dictionary_, *owner_->owner).array;
}

bool PDFOutline::setDest(const CDest& destination) {
    const PDFSmartPtr<PDFObjectArray> array = getDestArray();
    if (!array || (destination.page.number == 0 && destination.dest.page < 1)) {
        return false;
    }
    PDFSmartPtr<PDFObject> page;
    if (destination.page.number != 0) {
        PDFDocImpl* const document = destination.document ? destination.document : owner_;
        page = new PDFIndirect(destination.page.number, destination.page.generation, document->owner);
    } else {
        page = new PDFNumeric(destination.dest.page - 1);
    }
    fillDestination(*array, page.get(), destination.dest);
    return true;
}

void PDFOutline::getOutlineTD(OutlineTD& record) const {
    TargetEntry target = readTarget(*dictionary_, *owner_->owner);
    record.isAction = target.isAction;
    record.action = std::move(target.action);
    record.destination = target.destination.dest;
    record.namedDestination = std::move(target.namedDestination);

    OLCommTD& common = record.common;
    common.title = getTitle();
    common.open = open_;
    const auto* const style = numberIn(entry(dictionary_.get(), "/F", owner_->owner));
    common.style = style ? static_cast<int>(style->getInt()) : 0;
    float colours[3] = {};
    if (const auto* const given = entry<PDFObjectArray>(dictionary_.get(), "/C", owner_->owner)) {
        for (std::size_t i = 0; i < std::min(std::size(colours), given->elements.size()); ++i) {
            const auto* const number = numberIn(given->elements[i].get());
            colours[i] = number ? number->getReal() : 0;
        }
    }
    common.red = colours[0];
    common.green = colours[1];
    common.blue = colours[2];
    record.index = index_;
}

// When the bookmark already has this title, the title's bytes stay as they are, whatever their encoding.
void PDFOutline::setTitle(const std::u16string& title) {
    if (title != getTitle() || !dictionary_->getValueOf("/Title")) {
        dictionary_->put("/Title", textForFile(title).get());
    }
}

void PDFOutline::setOLCommTD(const OLCommTD& common) {
    setTitle(common.title);
    const auto colours = makeObject<PDFObjectArray>();
    for (const float colour : {common.red, common.green, common.blue}) {
        storeIn(*colours, new PDFNumeric(colour));
    }
    dictionary_->put("/C", colours.get());
    dictionary_->put("/F", common.style != 0 ? new PDFNumeric(common.style) : nullptr);
    open_ = common.open;
}

void PDFOutline::setOL_DestTD(const DestAnnot& destination) {
    TargetEntry target = readTarget(*dictionary_, *owner_->owner);
    if (!target.isAction || target.action.kind <= PdfCommon::ACTION_GOTO_R) {
        writeTarget(*dictionary_, *owner_->owner, {std::move(target.action), destination}, target.isAction);
    }
}

bool PDFOutline::setOutlineTD(const OutlineTD& record) {
    setOLCommTD(record.common);
    writeTarget(*dictionary_, *owner_->owner, record, record.isAction);
    return true;
}

void PDFOutline::copy(const PDFOutline& other) {
    dictionary_->clear();
    for (const auto& [key, value] : other.dictionary_->entries()) {
        const bool isPlace = key == "/Parent" || key == "/Prev" || key == "/Next" || key == "/First" ||
                             key == "/Last" || key == "/Count";
        if (!isPlace) {
            dictionary_->put(key, value->clone(true));
        }
    }
    open_ = other.open_;
}

bool PDFOutline::isUsed() const {
    const TargetEntry target = readTarget(*dictionary_, *owner_->owner);
    const bool isRemote = target.isAction && target.action.kind != PdfCommon::ACTION_GOTO;
    if (isRemote || !target.array || target.destination.dest.page > 0) {
        return true;
    }
    // When the reference leads to no object, or to an object that is no page, the bookmark counts as used:
    // other programs may understand the reference.
    const auto* const page = objectAs<PDFDictionary>(owner_->parseIndirectObj(target.destination.page, true));
    return !page || !page->isType(PDFName("/Page"));
}

void PDFOutline::setOutlineUnUsed() {
    dictionary_->remove("/Dest");
    dictionary_->remove("/D");
    dictionary_->remove("/A");
}

void PDFOutline::storeNamedDestination() {
    const TargetEntry target = readTarget(*dictionary_, *owner_->owner);
    if (!target.namedDestination.empty() && target.holder && target.destination.dest.page > 0) {
        target.holder->store(target.key, target.array->clone(true).get());
    }
}

}  // namespace PDF_Base
