// The object gets a number here at once, and its container a reference to it. What else it needs is found
// when the document is saved.

#include "pdfbase/document/documentState.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

bool PDFDocImpl::putObject(PDFObject* target, const char* key, PDFDocument* from, PDFObject* value) {
    if (!target || !from || !value) {
        return false;
    }
    // A reference may end with the call; any other value is shared from now on.
    auto* const reference = objectAs<PDFIndirect>(value);
    const PDFSmartPtr<PDFObject> root(reference ? reference->clone(true) : PDFSmartPtr<PDFObject>(value));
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

    PDFSmartPtr<PDFIndirect> placed;
    if (reference && from == owner) {
        placed = root.get();
    } else {
        PDFDocImpl& other = *from->getDocImpl();
        PDFObject* const object = reference ? other.parseIndirectObj(reference->getReference()) : value;
        if (!object) {
            return false;
        }
        const CopyKey original =
            reference ? CopyKey{reference->getReference(), &other, nullptr} : CopyKey{{}, &other, value};
        const auto [number, isNew] = merge.putCopyMap.try_emplace(original, source.nextObjectNumber);
        if (isNew) {
            ++source.nextObjectNumber;
        }
        // An earlier save may have given the number, for a page that needed the object.
        if (source.objectMap.emplace(IndirectObj(number->second, 0), object).second && from != owner) {
            merge.putCopyList.emplace_back(from, root.get());
        }
        placed = makeObject<PDFIndirect>(number->second, 0U, owner);
    }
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
