// Fields come with the pages that show them. The form must list them, and in a new document each gets a name
// of its own.

#include <algorithm>
#include <array>
#include <cstdio>

#include "pdfbase/copy/merging.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

namespace {

PDFDictionary* formOf(PDFDocImpl& document) {
    PDFDictionary* const catalog = document.getCatalog();
    return entry<PDFDictionary>(catalog, "/AcroForm", document.owner);
}

std::vector<PDFIndirect*> topFields(PDFDocImpl& document) {
    PDFDictionary* const form = formOf(document);
    const auto* const fields = entry<PDFObjectArray>(form, "/Fields", document.owner);
    std::vector<PDFIndirect*> references;
    for (std::size_t i = 0; fields && i < fields->elements.size(); ++i) {
        if (auto* const reference = objectAs<PDFIndirect>(fields->elements[i].get())) {
            references.push_back(reference);
        }
    }
    return references;
}

// Whether the field is there, or only what it shows: some widgets don't name the field that they belong to.
bool isCopied(PDFDocImpl& source, const PDFIndirect& top, const ObjectCopier& copier) {
    std::vector<IndirectObj> open = {top.getReference()};
    std::set<IndirectObj> known(open.begin(), open.end());
    while (!open.empty()) {
        const IndirectObj reference = open.back();
        open.pop_back();
        if (copier.has({reference, &source, nullptr})) {
            return true;
        }
        auto* const field = objectAs<PDFDictionary>(source.parseIndirectObj(reference));
        const auto* const kids = entry<PDFObjectArray>(field, "/Kids", source.owner);
        for (std::size_t i = 0; kids && i < kids->elements.size(); ++i) {
            const auto* const kid = objectAs<PDFIndirect>(kids->elements[i].get());
            if (kid && known.insert(kid->getReference()).second) {
                open.push_back(kid->getReference());
            }
        }
    }
    return false;
}

// "+" and ten digits, in the encoding of the name.
std::string numbered(std::string_view name, std::size_t number) {
    std::array<char, 24> ending;
    const int length = std::snprintf(ending.data(), ending.size(), "+%010zu", number);
    std::string result(name);
    for (int i = 0; i < length; ++i) {
        const char character = ending[static_cast<std::size_t>(i)];
        if (name.starts_with("\xFE\xFF")) {
            result += '\0';
        }
        result += character;
        if (name.starts_with("\xFF\xFE")) {
            result += '\0';
        }
    }
    return result;
}

}  // namespace

void prepareSourceFields(const SourceList& sources, ObjectCopier& copier, bool rename) {
    std::set<std::string> names;
    for (PDFDocImpl* const source : sources) {
        PDFDictionary* const form = formOf(*source);
        for (PDFIndirect* const reference : topFields(*source)) {
            auto* const field = objectAs<PDFDictionary>(source->parseIndirectObj(reference->getReference()));
            PDFSmartPtr<PDFDictionary> changed;
            const auto change = [&](const char* key, PDFObject* value) {
                if (!changed) {
                    changed = field->clone(true).get();
                }
                changed->put(key, value);
            };
            // What a form says for all its fields would count for those of the other documents, too.
            for (const char* const key : {"/DA", "/Q"}) {
                PDFObject* const value = entry(form, key, source->owner);
                if (field && value && !field->getValueOf(key)) {
                    change(key, value->clone(true).get());
                }
            }
            const auto* const name = entry<PDFString>(field, "/T", source->owner);
            if (rename && name && !names.emplace(name->bytes()).second) {
                std::size_t number = names.size();
                std::string unique = numbered(name->bytes(), number);
                while (!names.insert(unique).second) {
                    unique = numbered(name->bytes(), ++number);
                }
                change("/T", new PDFString(std::string_view(unique)));
            }
            if (changed) {
                copier.replace({reference->getReference(), source, nullptr}, changed.get());
            }
        }
    }
}

void mergeFields(const SourceList& sources, ObjectCopier& copier, PlannedChanges& changes) {
    PDFDictionary* form = nullptr;
    for (PDFDocImpl* const source : sources) {
        for (PDFIndirect* const field : topFields(*source)) {
            if (!isCopied(*source, *field, copier)) {
                continue;
            }
            if (!form) {
                PDFDictionary& catalog = changes.catalog();
                form = changes.entry(catalog, "/AcroForm");
                if (!form) {
                    form = new PDFDictionary;
                    catalog.put("/AcroForm", form);
                }
            }
            appendTo(changes.array(*form, "/Fields"), copier.add(*source, field, ObjectCopier::PAGE).get());
        }
        // How fields look that say nothing themselves.
        PDFDictionary* const sourceForm = form ? formOf(*source) : nullptr;
        const auto* const needsLook = entry<PDFBoolean>(sourceForm, "/NeedAppearances", source->owner);
        if (needsLook && needsLook->getValue()) {
            form->setValue("/NeedAppearances", true);
        }
        for (const char* key : {"/DA", "/DR"}) {
            PDFObject* const value = sourceForm ? sourceForm->getValueOf(key) : nullptr;
            if (value && !form->getValueOf(key)) {
                const auto copy = copier.add(*source, value, ObjectCopier::PAGE);
                form->put(key, copy.get());
            }
        }
    }
}

}  // namespace PDF_Base
