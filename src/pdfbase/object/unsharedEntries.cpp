/*
 * Gives a dictionary entry its own array or dictionary before a change, by putting a copy in place
 * of a reference. A value that stands directly in the entry is returned as it is.
 */
#include "pdfbase/object/unsharedEntries.h"

namespace PDF_Base {

PDFObjectArray* unsharedArray(PDFDictionary* dictionary, const PDFName& key, PDFDocument* document) {
    auto* const present = entry<PDFObjectArray>(dictionary, key, document);
    if (!present || !objectAs<PDFIndirect>(dictionary->getValueOf(key))) {
        return present;
    }
    const auto own = makeObject<PDFObjectArray>();
    for (const auto& element : present->elements) {
        storeIn(*own, element.get());
    }
    dictionary->put(key, own);
    return own.get();
}

PDFDictionary& unsharedDictionary(PDFDictionary& dictionary, const PDFName& key, PDFDocument* document) {
    PDFDictionary& present = neededEntry(dictionary, key, document);
    if (objectAs<PDFIndirect>(dictionary.getValueOf(key))) {
        dictionary.put(key, present.clone(true));
    }
    // Reads the entry again, because `present` may still be the object behind the old reference.
    return *entry<PDFDictionary>(&dictionary, key, document);
}

}  // namespace PDF_Base
