#include "pdfbase/copy/plannedChanges.h"

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/objectWriter.h"

namespace PDF_Base {

ChangedCopies::ChangedCopies(PDFDocImpl& document) : document_(document), limit_(document.source.unpacking) {}

PDFSmartPtr<PDFObject> ChangedCopies::copyOf(const IndirectObj& reference) {
    constexpr std::size_t costOfByte = 16;  // copies take more memory than their text
    PDFObject* const original = document_.parseIndirectObj(reference);
    const auto& entries = document_.source.xrefEntries;
    const auto stored = entries.find(reference);
    if (original && stored != entries.end() && objectAs<PDFIndirect>(stored->second.object.get())) {
        limit_.take(costOfByte * textLength(*original));
    }
    return original ? original->clone(true) : nullptr;
}

PDFDictionary* PlannedChanges::dictionary(const IndirectObj& reference) {
    const auto planned = plan_.replacements.find(reference);
    if (planned != plan_.replacements.end()) {
        return objectAs<PDFDictionary>(planned->second.get());
    }
    if (!objectAs<PDFDictionary>(document_.parseIndirectObj(reference))) {
        return nullptr;
    }
    const PDFSmartPtr<PDFObject> copy = copies_.copyOf(reference);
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
