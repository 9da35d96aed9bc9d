#include "pdfbase/document/destinations.h"

#include <algorithm>
#include <iterator>
#include <string_view>

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/structureReader.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

namespace {

// The kinds of destinations, and for each of their operands whether it is horizontal, vertical or neither.
struct DestinationAxes {
    const char* kind;
    std::string_view axes;
};
constexpr DestinationAxes destinationAxes[] = {{"/XYZ", "xy-"}, {"/Fit", ""},      {"/FitH", "y"},
                                               {"/FitV", "x"},  {"/FitR", "xyxy"}, {"/FitB", ""},
                                               {"/FitBH", "y"}, {"/FitBV", "x"}};

}  // namespace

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

void scaleDestination(PDFObjectArray& destination, float horizontal, float vertical) {
    constexpr std::size_t first = 2;
    const auto* const kind =
        destination.elements.size() < first ? nullptr : followed<PDFName>(destination.elements[1].get());
    const auto* const known = std::ranges::find_if(
        destinationAxes, [kind](const DestinationAxes& axes) { return kind && *kind == axes.kind; });
    if (known == std::end(destinationAxes)) {
        return;
    }
    eraseFrom(destination, first + known->axes.size(), destination.elements.size());
    for (std::size_t i = first; i < destination.elements.size(); ++i) {
        const auto* const number = numberIn(followed(destination.elements[i].get()));
        const char axis = known->axes[i - first];
        if (number && axis != '-') {
            const float factor = axis == 'x' ? horizontal : vertical;
            const PDFSmartPtr<PDFObject> scaled(new PDFNumeric(number->getReal() * factor));
            eraseFrom(destination, i);
            insertInto(destination, i, scaled);
        }
    }
}

}  // namespace PDF_Base
