#include "pdfbase/document/destinations.h"

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/structureReader.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

PDFObject* findNamedDestination(PDFDocument* document, PDFObject* name) {
    if (!document) {
        return nullptr;
    }
    if (const auto* const string = objectAs<PDFString>(name)) {
        needNamedDestinations(*document->getDocImpl());
        const auto& names = document->getDocImpl()->outline.namedDests;
        const auto found = names.find(string->bytes());
        return found == names.end() ? nullptr : followed(found->second.get(), document);
    }
    const auto* const key = objectAs<PDFName>(name);
    PDFDictionary* const catalog = key ? document->getCatalog() : nullptr;
    auto* const names = entry<PDFDictionary>(catalog, "/Dests", document);
    return names ? entry(names, *key, document) : nullptr;
}

PDFObjectArray* destinationArray(PDFDocument* document, PDFObject* value) {
    auto* const dictionary = objectAs<PDFDictionary>(value);
    if (!dictionary) {
        return objectAs<PDFObjectArray>(value);
    }
    auto* const array = entry<PDFObjectArray>(dictionary, "/D", document);
    return array ? array : entry<PDFObjectArray>(dictionary, "/Dest", document);
}

}  // namespace PDF_Base
