#include "pdfbase/io/abandonedObjects.h"

#include <utility>
#include <vector>

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/fileContents.h"
#include "pdfbase/object/containedReferences.h"

namespace PDF_Base {

PDFSmartPtr<PDFObject> originalOf(PDFDocImpl& document, const IndirectObj& reference, XRefEntry& entry) {
    struct Restored {
        XRefEntry& entry;
        PDFSmartPtr<PDFObject> changed;
        ~Restored() { entry.object = std::move(changed); }
    };
    const Restored restored{entry, std::exchange(entry.object, nullptr)};
    return PDFSmartPtr<PDFObject>(document.parseIndirectObj(reference));
}

bool hasAbandonedObjects(PDFDocImpl& document) {
    if (document.pages.pageEditFlags & PageListState::PAGE_DELETED) {
        return true;
    }
    SourceState& source = document.source;
    std::set<IndirectObj> named;
    const auto add = [&named](const PDFIndirect& reference) { named.insert(reference.getReference()); };
    std::vector<std::pair<const IndirectObj, XRefEntry>*> changed;
    for (auto& row : source.xrefEntries) {
        if (hasChanges(row.second.object.get())) {
            changed.push_back(&row);
            forEachReference(row.second.object.get(), add);
        }
    }
    for (const auto& [reference, object] : source.objectMap) {
        const auto* const dictionary = objectAs<PDFDictionary>(object.get());
        if (dictionary && dictionary->size() == 0 && dictionary->isModified()) {
            return true;  // the dictionary was added, and emptied later
        }
        forEachReference(object.get(), add);
    }
    forEachReference(source.trailer.get(), add);
    for (auto* const row : changed) {
        bool isLost = false;
        forEachReference(originalOf(document, row->first, row->second).get(),
                         [&](const PDFIndirect& reference) {
                             isLost = isLost || !named.contains(reference.getReference());
                         });
        if (isLost) {
            return true;
        }
    }
    return false;
}

std::set<IndirectObj> objectsInUse(FileContents& contents) {
    std::set<IndirectObj> all, found;
    for (const FileContents::Object& object : contents.objects()) {
        all.insert(object.reference);
    }
    std::vector<IndirectObj> open;
    const auto add = [&](const PDFIndirect& reference) {
        auto number = contents.numberOf(reference);
        if (!number) {
            return;
        }
        if (!all.contains(*number)) {  // many viewers accept a wrong generation
            const auto other = all.lower_bound({number->number, 0});
            number = other != all.end() && other->number == number->number ? *other : *number;
        }
        if (found.insert(*number).second) {
            open.push_back(*number);
        }
    };
    forEachReference(&contents.trailer(), add);
    while (!open.empty()) {
        const IndirectObj reference = open.back();
        open.pop_back();
        const PDFSmartPtr<PDFObject> object = contents.load(reference);
        forEachReference(object.get(), add);
    }
    return found;
}

}  // namespace PDF_Base
