#include "pdfbase/object/recordedObjects.h"

#include <utility>

namespace PDF_Base {

void RecordedObjects::add(PDFObject* object) {
    if (!object) {
        return;
    }
    outermost_.push_back({PDFSmartPtr<PDFObject>(object), object->isModified()});
    if (auto* const stream = objectAs<PDFStream>(object)) {
        streams_.push_back({PDFSmartPtr<PDFStream>(stream), stream->content_});
        add(stream->getParam());
    } else {
        addContent(object);
    }
}

void RecordedObjects::addContent(PDFObject* object) {
    if (auto* const dictionary = objectAs<PDFDictionary>(object)) {
        dictionaries_.push_back({PDFSmartPtr<PDFDictionary>(dictionary), dictionary->entries()});
        for (const auto& [name, value] : dictionary->entries()) {
            addContent(value.get());
        }
    } else if (auto* const array = objectAs<PDFObjectArray>(object)) {
        arrays_.push_back({PDFSmartPtr<PDFObjectArray>(array), array->elements});
        for (const auto& element : array->elements) {
            addContent(element.get());
        }
    }
}

void RecordedObjects::restore() noexcept {
    for (auto& [stream, content] : streams_) {
        stream->content_ = std::move(content);
    }
    for (auto& [array, elements] : arrays_) {
        for (const auto& element : array->elements) {
            if (element) {
                element->leaveParent(array.get());
            }
        }
        array->elements.swap(elements);
        for (const auto& element : array->elements) {
            if (element) {
                element->setParent(array.get());
            }
        }
    }
    for (auto& [dictionary, entries] : dictionaries_) {
        dictionary->exchange(entries);
    }
    for (const auto& [object, isModified] : outermost_) {
        object->setModified(isModified);
    }
}

}  // namespace PDF_Base
