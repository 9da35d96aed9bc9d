#include "pdfbase/fields/fieldTree.h"

#include <unordered_set>

#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

void walkFields(PDFDocument& document, PDFObjectArray& fields, const FieldVisitor& visitor) {
    std::unordered_set<unsigned> visited;               // object numbers
    std::unordered_set<const PDFObjectArray*> entered;  // several fields may share one array
    std::vector<FieldLevel> levels;                     // from the form down to where we are
    const auto enter = [&](PDFDictionary* holder, PDFObjectArray& array) {
        if (!entered.insert(&array).second) {
            return true;
        }
        FieldLevel level{PDFSmartPtr<PDFDictionary>(holder), PDFSmartPtr<PDFObjectArray>(&array), {}, 0};
        const bool goesOn = visitor.enter(level, levels.empty() ? nullptr : &levels.back());
        levels.push_back(std::move(level));
        return goesOn;
    };

    bool goesOn = enter(nullptr, fields);
    while (goesOn && !levels.empty()) {
        FieldLevel& level = levels.back();
        if (level.next == level.fields->elements.size()) {
            levels.pop_back();
            continue;
        }
        const PDFSmartPtr<PDFIndirect> reference(level.fields->elements[level.next++].get());
        if (!reference || !visited.insert(reference->getNumber()).second) {
            continue;
        }
        const PDFSmartPtr<PDFDictionary> field(document.parseIndirectObj(reference.get()));
        if (!field) {
            continue;
        }
        if (auto* const kids = entry<PDFObjectArray>(field.get(), "/Kids", &document)) {
            goesOn = enter(field.get(), *kids);
        } else if (visitor.field) {
            visitor.field(*reference, *field, level);
        }
    }
}

}  // namespace PDF_Base
