#include "pdfbase/copy/plannedChanges.h"

#include "pdfbase/document/documentState.h"

namespace PDF_Base {

PDFDictionary* PlannedChanges::dictionary(const IndirectObj& reference) {
    const auto planned = plan_.replacements.find(reference);
    if (planned != plan_.replacements.end()) {
        return objectAs<PDFDictionary>(planned->second.get());
    }
    auto* const original = objectAs<PDFDictionary>(document_.parseIndirectObj(reference));
    if (!original) {
        return nullptr;
    }
    const PDFSmartPtr<PDFObject> copy = original->clone(true);
    plan_.replacements.emplace(reference, copy);
    return objectAs<PDFDictionary>(copy.get());
}

PDFDictionary* PlannedChanges::entry(PDFDictionary& holder, const char* key) {
    PDFObject* const value = holder.getValueOf(key);
    const auto* const reference = objectAs<PDFIndirect>(value);
    return reference ? dictionary(reference->getReference()) : objectAs<PDFDictionary>(value);
}

PDFDictionary& PlannedChanges::neededEntry(PDFDictionary& holder, const char* key) {
    if (!entry(holder, key)) {
        holder.put(key, new PDFDictionary);
    }
    return *entry(holder, key);
}

PDFObjectArray& PlannedChanges::array(PDFDictionary& holder, const char* key) {
    PDFObject* const value = holder.getValueOf(key);
    const auto* const reference = objectAs<PDFIndirect>(value);
    auto* const direct = objectAs<PDFObjectArray>(value);
    if (direct) {
        return *direct;
    }
    auto* const shared =
        reference ? objectAs<PDFObjectArray>(document_.parseIndirectObj(reference->getReference())) : nullptr;
    const PDFSmartPtr<PDFObject> own = shared ? shared->clone(true) : makeObject<PDFObjectArray>();
    holder.put(key, own.get());
    return *objectAs<PDFObjectArray>(own.get());
}

}  // namespace PDF_Base
