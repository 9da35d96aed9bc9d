/*
 * Adds an optional content group to a document, with separate states for the screen and for
 * printing. The group's /Usage holds both states, and the /AS entries of the default configuration
 * tell viewers to apply them. The group becomes an object of the document first, because the lists
 * in the catalog refer to it.
 */
#include "editing/stamp/optionalContent.h"

#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"

namespace PDFWaterMark {

using namespace PDF_Base;

namespace {

// Returns the value under `key`, and puts an empty one there first when entry() finds none. Lists
// that the document already has are therefore extended, not replaced. The second lookup makes the
// result refer to what the holder now contains.
template <class T>
T& valueAt(PDFDictionary& holder, const char* key, PDFDocument& document) {
    if (!entry<T>(&holder, key, &document)) {
        holder.put(key, new T);
    }
    return *entry<T>(&holder, key, &document);
}

}  // namespace

PDFSmartPtr<PDFIndirect> addOptionalContent(PDFDocument& document, bool isViewed, bool isPrinted) {
    PDFDictionary* const catalog = document.getCatalog();
    // Tested before the group is added, so that this failure leaves the document unchanged.
    if (!catalog) {
        throw Failure(Failure::READING, "The document has no catalog");
    }
    const auto group = makeObject<PDFDictionary>("/OCG");
    putText(*group, "/Name", std::u16string_view(u"Watermark"));
    auto& usage = valueAt<PDFDictionary>(*group, "/Usage", document);
    putName(valueAt<PDFDictionary>(usage, "/View", document), "/ViewState", isViewed ? "/ON" : "/OFF");
    putName(valueAt<PDFDictionary>(usage, "/Print", document), "/PrintState", isPrinted ? "/ON" : "/OFF");
    auto reference = document.addObject(group.get());

    auto& properties = valueAt<PDFDictionary>(*catalog, "/OCProperties", document);
    auto& defaults = valueAt<PDFDictionary>(properties, "/D", document);
    // Some viewers only know whether it is on.
    for (PDFObjectArray* const groups :
         {&valueAt<PDFObjectArray>(properties, "/OCGs", document),
          &valueAt<PDFObjectArray>(defaults, isViewed ? "/ON" : "/OFF", document)}) {
        appendTo(*groups, reference->clone(true).get());
    }
    // Each event gets its own entry. /Category names the part of /Usage to read: for /Print, a
    // viewer looks up /PrintState.
    for (const char* const event : {"/View", "/Print"}) {
        const auto state = makeObject<PDFDictionary>();
        putName(*state, "/Event", event);
        appendTo(valueAt<PDFObjectArray>(*state, "/Category", document), new PDFName(event));
        appendTo(valueAt<PDFObjectArray>(*state, "/OCGs", document), reference->clone(true).get());
        appendTo(valueAt<PDFObjectArray>(defaults, "/AS", document), state.get());
    }
    return reference;
}

}  // namespace PDFWaterMark
