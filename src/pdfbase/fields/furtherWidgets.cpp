// Many fields have only one widget, and are one object together with it. Such a field becomes an object of
// its own, above the widget, before it gets further widgets. The widget keeps its number, because the page
// and the structure of the document refer to it.

#include "pdfbase/fields/furtherWidgets.h"

#include <cstdint>
#include <set>

#include "pdfbase/copy/merging.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/inheritedEntry.h"
#include "pdfbase/fields/keptButtons.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

namespace {

// The entries that belong to a field, and not to a widget that shows it.
constexpr const char* fieldEntries[] = {"/FT", "/Parent", "/T",      "/TU",  "/TM", "/Ff", "/V",    "/DV",
                                        "/RV", "/DS",     "/MaxLen", "/Opt", "/TI", "/I",  "/Lock", "/SV"};
// The actions in /AA that belong to a field: for a typed character, and to format, check and calculate.
constexpr const char* fieldActions[] = {"/K", "/F", "/V", "/C"};

// Moves the entries of the field from the widget to `field`.
void moveFieldEntries(PDFDictionary& widget, PDFDictionary& field, PDFDocument* document) {
    const auto move = [](PDFDictionary& from, PDFDictionary& to, const char* key) {
        if (const PDFSmartPtr<PDFObject> value(from.getValueOf(key)); value) {
            to.put(key, value->clone(true));
            from.remove(key);
        }
    };
    for (const char* const key : fieldEntries) {
        move(widget, field, key);
    }
    if (auto* const actions = entry<PDFDictionary>(&widget, "/AA", document)) {
        const PDFSmartPtr<PDFDictionary> own(actions->clone(true).get());
        const auto moved = makeObject<PDFDictionary>();
        for (const char* const key : fieldActions) {
            move(*own, *moved, key);
        }
        if (moved->size() > 0) {
            field.put("/AA", moved);
            widget.put("/AA", own->size() > 0 ? own : nullptr);
        }
    }
}

// Option buttons of one field go off when another one goes on. With this flag, a button and its copies stay
// on together.
void letCopiesGoOnTogether(PDFDictionary& field, PDFDocument* document) {
    enum Flags : std::int64_t { OPTION_BUTTONS = 1 << 15, IN_UNISON = 1 << 25 };
    const auto* const type = inheritedEntry<PDFName>(&field, "/FT", document);
    const auto* const flags = inheritedEntry<PDFNumeric>(&field, "/Ff", document);
    if (type && *type == "/Btn" && flags && (flags->getInt() & OPTION_BUTTONS)) {
        field.setValue("/Ff", static_cast<long>(flags->getInt() | IN_UNISON));
    }
}

}  // namespace

PDFDictionary* FurtherWidgets::dictionaryAt(const IndirectObj& reference) const {
    return followed<PDFDictionary>(document_.parseIndirectObj(reference), document_.owner);
}

// Returns the field of which the widget was a part.
PDFSmartPtr<PDFIndirect> FurtherWidgets::separateField(const IndirectObj& reference, PDFDictionary& widget) {
    const auto field = makeObject<PDFDictionary>();
    moveFieldEntries(widget, *field, document_.owner);
    const auto kids = makeObject<PDFObjectArray>();
    appendTo(*kids, makeObject<PDFIndirect>(reference.number, reference.generation, document_.owner));
    field->put("/Kids", kids);
    const PDFSmartPtr<PDFIndirect> separated = document_.addObject(field.get());
    widget.put("/Parent", separated->clone(true));
    for (const auto& copy : copies_.at(reference)) {
        PDFDictionary& further = *dictionaryAt(copy->getReference());
        moveFieldEntries(further, *makeObject<PDFDictionary>(), document_.owner);
        further.put("/Parent", separated->clone(true));
    }
    return separated;
}

void FurtherWidgets::addKids(PDFDictionary& field) {
    auto* const kids = entry<PDFObjectArray>(&field, "/Kids", document_.owner);
    if (!kids) {
        return;
    }
    PDFSmartPtr<PDFObjectArray> texts;  // one for each kid, or none
    if (KeptButtons(field, field, document_.owner).haveTexts()) {
        texts = inheritedEntry<PDFObjectArray>(&field, "/Opt", document_.owner)->clone(true).get();
    }
    const std::size_t count = kids->elements.size();
    for (std::size_t place = 0; place < count; ++place) {
        const auto* const kid = objectAs<PDFIndirect>(kids->elements[place].get());
        const auto found = kid ? copies_.find(kid->getReference()) : copies_.end();
        for (std::size_t i = 0; found != copies_.end() && i < found->second.size(); ++i) {
            appendTo(*kids, found->second[i]->clone(true));
            if (texts) {
                appendTo(*texts, texts->elements[place]->clone(true));
            }
        }
    }
    if (texts) {
        field.put("/Opt", texts);
    }
    letCopiesGoOnTogether(field, document_.owner);
}

void FurtherWidgets::finish() {
    std::map<IndirectObj, PDFSmartPtr<PDFIndirect>> separated;  // by the widgets
    std::set<PDFDictionary*> fields;
    std::set<PDFObjectArray*> lists;
    const auto addList = [&](PDFDictionary* holder, const char* key) {
        if (auto* const list = entry<PDFObjectArray>(holder, key, document_.owner)) {
            lists.insert(list);
        }
    };
    for (const auto& [reference, copies] : copies_) {
        PDFDictionary& widget = *dictionaryAt(reference);
        auto* const above = entry<PDFDictionary>(&widget, "/Parent", document_.owner);
        if (widget.getValueOf("/T") || (!above && widget.getValueOf("/FT"))) {
            addList(above, "/Kids");
            separated.emplace(reference, separateField(reference, widget));
        }
        if (auto* const field = entry<PDFDictionary>(&widget, "/Parent", document_.owner)) {
            fields.insert(field);
        }
    }
    addList(formOf(document_), "/Fields");
    addList(formOf(document_), "/CO");
    for (PDFObjectArray* const list : lists) {
        for (auto& element : list->elements) {
            const auto* const reference = objectAs<PDFIndirect>(element.get());
            const auto field = reference ? separated.find(reference->getReference()) : separated.end();
            if (field != separated.end()) {
                element = field->second->clone(true);
                list->setModified(true);
            }
        }
    }
    for (PDFDictionary* const field : fields) {
        addKids(*field);
    }
}

}  // namespace PDF_Base
