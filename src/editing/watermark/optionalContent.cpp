/*
 * Adds an optional content group whose visibility on the screen and in print can differ. The
 * states are written into the group, which then becomes an object of the document, and the
 * catalog's lists and /AS entries refer to it. The caller gets the same reference, to name the
 * group in the /OC entry of its contents.
 */
#include "editing/watermark/optionalContent.h"

#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"

namespace PDFWaterMark {

using namespace PDF_Base;

PDFSmartPtr<PDFIndirect> addOptionalContent(PDFDocument& document, bool isViewed, bool isPrinted) {
    PDFDictionary* const catalog = document.getCatalog();
    if (!catalog) {
        throw Failure(Failure::READING, "The document has no catalog");
    }
    const auto group = makeObject<PDFDictionary>("/OCG");
    putText(*group, "/Name", std::u16string_view(u"Watermark"));
    auto& usage = neededEntry(*group, "/Usage", &document);
    putName(neededEntry(usage, "/View", &document), "/ViewState", isViewed ? "/ON" : "/OFF");
    putName(neededEntry(usage, "/Print", &document), "/PrintState", isPrinted ? "/ON" : "/OFF");
    auto reference = document.addObject(group.get());

    auto& properties = neededEntry(*catalog, "/OCProperties", &document);
    auto& defaults = neededEntry(properties, "/D", &document);
    // Viewers that ignore /AS go by this one default for both uses. Print only therefore counts as
    // /ON, and /OFF is left for a group that is wanted in neither.
    for (PDFObjectArray* const groups :
         {&neededEntry<PDFObjectArray>(properties, "/OCGs", &document),
          &neededEntry<PDFObjectArray>(defaults, isViewed || isPrinted ? "/ON" : "/OFF", &document)}) {
        appendTo(*groups, reference->clone(true).get());
    }
    // An /AS entry ties an event to the part of /Usage with the name in /Category, so that /View
    // applies /ViewState and /Print applies /PrintState.
    for (const char* const event : {"/View", "/Print"}) {
        const auto state = makeObject<PDFDictionary>();
        putName(*state, "/Event", event);
        appendTo(neededEntry<PDFObjectArray>(*state, "/Category", &document), new PDFName(event));
        appendTo(neededEntry<PDFObjectArray>(*state, "/OCGs", &document), reference->clone(true).get());
        appendTo(neededEntry<PDFObjectArray>(defaults, "/AS", &document), state.get());
    }
    return reference;
}

}  // namespace PDFWaterMark
