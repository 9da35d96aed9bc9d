// The contents of a page are one stream, or an array of streams that are read as one. Several pages may share
// such an array, so a page makes a copy of its own before it changes the array.

#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/page.h"
#include "pdfbase/page/savedStates.h"

namespace PDF_Base {

namespace {

std::string repeated(std::string_view word, int times) {
    std::string text(word);
    for (int i = 1; i < times; ++i) {
        text.append(" ").append(word);
    }
    return text;
}

}  // namespace

PDFObject* PDFPage::getContents() {
    PDFObject* const value = getObject("/Contents", false);
    if (objectAs<PDFObjectArray>(value)) {
        return value;
    }
    // Only a reference can lead to a stream.
    PDFObject* const contents = objectAs<PDFIndirect>(value) ? followed(value, owner_) : nullptr;
    return contents && (contents->isA(OBJ_STREAM) || contents->isA(OBJ_ARRAY)) ? contents : nullptr;
}

PDFObjectArray* PDFPage::ownContentArray() {
    PDFObject* const contents = getContents();
    if (!contents) {
        return nullptr;
    }
    PDFObject* const entry = getObject("/Contents", false);
    if (entry != contents) {
        PDFSmartPtr<PDFObject> array;
        if (contents->isA(OBJ_ARRAY)) {
            array = contents->clone(true);
        } else {
            const auto single = makeObject<PDFObjectArray>();
            storeIn(*single, entry->clone(true).get());
            array = single;
        }
        putObject("/Contents", array.get());
    }
    return objectAs<PDFObjectArray>(getObject("/Contents", true));
}

bool PDFPage::addPDFContent(PDFIndirect* stream) {
    const PDFSmartPtr<PDFIndirect> held(stream);
    if (PDFObjectArray* const array = ownContentArray()) {
        appendTo(*array, stream);
    } else {
        putObject("/Contents", stream);
    }
    return true;
}

void PDFPage::putContentFirst(PDFIndirect* stream) {
    const PDFSmartPtr<PDFIndirect> held(stream);
    if (PDFObjectArray* const array = ownContentArray()) {
        insertInto(*array, 0, stream);
    } else {
        putObject("/Contents", stream);
    }
}

PDFSmartPtr<PDFIndirect> PDFPage::newContent(std::string_view text) {
    const auto stream = makeObject<PDFStream>(new PDFDictionary);
    stream->setContent(text.data(), static_cast<long>(text.size()));
    stream->setIsDecodedStream(true);
    return document_->addObject(stream.get());
}

bool PDFPage::savePageContentState() {
    PDFObjectArray* const array = owner_ ? ownContentArray() : nullptr;
    if (!array) {
        return false;
    }
    const SavedStates states = savedStatesOf(*array, owner_);
    insertInto(*array, 0, newContent(repeated("q", 1 + states.unsaved)).get());
    appendTo(*array, newContent(repeated("Q", 1 + states.unrestored)).get());
    return true;
}

}  // namespace PDF_Base
