#include "pdfbase/fields/fieldTree.h"

#include <unordered_set>

#include "pdfbase/document/document.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

void walkFields(PDFDocument& document, PDFObjectArray& fields, const FieldVisitor& visitor) {
    std::unordered_set<unsigned> visited;               // object numbers
    std::unordered_set<const PDFObjectArray*> entered;  // several fields may share one array
    std::vector<FieldLevel> levels;                     // from the form down to the current array
    const auto visit = [&](PDFIndirect& reference, PDFDictionary& field) {
        levels.back().isTakenOver = true;
        if (visitor.field) {
            visitor.field(reference, field, levels.back());
        }
    };
    const auto enter = [&](PDFIndirect* reference, PDFDictionary* holder, PDFObjectArray& array) {
        FieldLevel level{.reference = PDFSmartPtr<PDFIndirect>(reference),
                         .holder = PDFSmartPtr<PDFDictionary>(holder),
                         .fields = PDFSmartPtr<PDFObjectArray>(&array)};
        if (entered.insert(&array).second) {
            visitor.enter(level, levels.empty() ? nullptr : &levels.back());
        } else {
            level.next = array.elements.size();
        }
        levels.push_back(std::move(level));
    };

    enter(nullptr, nullptr, fields);
    while (!levels.empty()) {
        FieldLevel& level = levels.back();
        if (level.next == level.fields->elements.size()) {
            const FieldLevel left = std::move(level);
            levels.pop_back();
            if (left.holder && !left.isTakenOver && hasByteRange(document, *left.holder)) {
                visit(*left.reference, *left.holder);
            }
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
            enter(reference.get(), field.get(), *kids);
        } else {
            visit(*reference, *field);
        }
    }
}

void findFieldsAbove(PDFDocument& document) {
    const auto nameField = [](PDFDictionary& part, const FieldLevel& level) {
        if (level.reference && !part.getValueOf("/Parent")) {
            part.store("/Parent", level.reference->clone(true).get());
        }
    };
    auto* const form = entry<PDFDictionary>(document.getCatalog(), "/AcroForm", &document);
    if (auto* const fields = entry<PDFObjectArray>(form, "/Fields", &document)) {
        walkFields(document, *fields,
                   {[&](const FieldLevel& level, const FieldLevel* above) {
                        if (above) {
                            nameField(*level.holder, *above);
                        }
                    },
                    [&](const PDFIndirect&, PDFDictionary& field, const FieldLevel& level) {
                        nameField(field, level);
                    }});
    }
}

}  // namespace PDF_Base
