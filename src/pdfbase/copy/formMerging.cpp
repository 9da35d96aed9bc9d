// Form fields are copied with the pages that show them. The form must then list these fields. In a new
// document, each of them gets a name that no other field has.

#include <algorithm>
#include <array>
#include <cstdio>
#include <iterator>
#include <utility>

#include "pdfbase/copy/merging.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/inheritedEntry.h"
#include "pdfbase/fields/keptButtons.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

PDFDictionary* formOf(PDFDocImpl& document) {
    PDFDictionary* const catalog = document.getCatalog();
    return entry<PDFDictionary>(catalog, "/AcroForm", document.owner);
}

namespace {

// Whether the value is a signed field. A merged page has a picture in the place of such a field.
bool isSigned(PDFDocImpl& document, PDFObject* value) {
    auto* const field = followed<PDFDictionary>(value, document.owner);
    return field && hasSignatureDictionary(*document.owner, *field);
}

// Returns references to the unsigned fields in the array `key` of the holder.
std::vector<PDFIndirect*> fieldsIn(PDFDocImpl& document, PDFDictionary* holder, const char* key) {
    const auto* const fields = entry<PDFObjectArray>(holder, key, document.owner);
    std::vector<PDFIndirect*> references;
    for (std::size_t i = 0; fields && i < fields->elements.size(); ++i) {
        auto* const reference = objectAs<PDFIndirect>(fields->elements[i].get());
        if (reference && !isSigned(document, reference)) {
            references.push_back(reference);
        }
    }
    return references;
}

// Returns the value of the field's /Kids when it is a reference, otherwise null. Several fields may refer to
// the same array of kids. The functions below read each such array only once, because thousands of fields may
// share an array of thousands of kids.
const PDFIndirect* sharedKids(PDFDictionary* field) {
    return field ? objectAs<PDFIndirect>(field->getValueOf("/Kids")) : nullptr;
}

// Returns the field's own part of its name; null when there is none.
const PDFString* nameOfField(const IndirectObj& field, PDFDocImpl& document) {
    return entry<PDFString>(objectAs<PDFDictionary>(document.parseIndirectObj(field)), "/T", document.owner);
}

// Changes to the fields of one source document. Only the copies of these fields get the changes.
class FieldChanges {
public:
    FieldChanges(PDFDocImpl& document, const ObjectCopier& copier)
        : document_(document), copier_(copier), copies_(document) {}

    PDFDictionary* changed(const IndirectObj& field) {
        const auto found = objects_.find(field);
        return objectAs<PDFDictionary>(
            found != objects_.end() ? found->second.get() : copier_.read({field, &document_, nullptr}).get());
    }
    void put(const IndirectObj& field, const char* key, PDFObject* value) { copyOf(field)->put(key, value); }
    // Removes two kinds of kids from the copy of a field: signed fields, and the fields in `unwanted`.
    void leaveOutKids(const IndirectObj& reference, const std::set<IndirectObj>& unwanted) {
        auto* const field = objectAs<PDFDictionary>(document_.parseIndirectObj(reference));
        const auto* const shared = sharedKids(field);
        auto* const kids = entry<PDFObjectArray>(field, "/Kids", document_.owner);
        const auto isLeftOut = [&](PDFObject* kid) {
            const auto* const part = objectAs<PDFIndirect>(kid);
            return (part && unwanted.contains(part->getReference())) || isSigned(document_, kid);
        };
        if (!kids || (shared && !known_.insert(shared->getReference()).second) ||
            std::ranges::none_of(kids->elements, isLeftOut, &PDFSmartPtr<PDFObject>::get)) {
            return;
        }
        keepOtherButtons(*field, *copyOf(reference), document_.owner, isLeftOut,
                         [this](const IndirectObj& kid) { return copyOf(kid); });
        const PDFSmartPtr<PDFObjectArray> others(kids->clone(true).get());
        std::erase_if(others->elements, [&](const auto& kid) { return isLeftOut(kid.get()); });
        if (shared) {
            objects_[shared->getReference()] = others.get();
        } else {
            put(reference, "/Kids", others.get());
        }
    }
    void handTo(ObjectCopier& copier) const {
        for (const auto& [reference, object] : objects_) {
            copier.replace({reference, &document_, nullptr}, object.get());
        }
    }

private:
    // Returns null when there is no such dictionary.
    PDFDictionary* copyOf(const IndirectObj& field) {
        PDFSmartPtr<PDFObject>& object = objects_[field];
        if (!object) {
            const PDFSmartPtr<PDFObject> planned = copier_.read({field, &document_, nullptr});
            const bool isReplaced = planned && planned.get() != document_.parseIndirectObj(field);
            object = isReplaced ? planned->clone(true) : copies_.copyOf(field);
        }
        return objectAs<PDFDictionary>(object.get());
    }

    PDFDocImpl& document_;
    const ObjectCopier& copier_;
    ChangedCopies copies_;
    std::map<IndirectObj, PDFSmartPtr<PDFObject>> objects_;
    std::set<IndirectObj> known_;  // arrays that were looked at
};

// The unsigned fields of a source, and the fields above each of them.
class FieldTree {
public:
    // Reads the fields `tops` and all fields below them.
    FieldTree(PDFDocImpl& source, const std::vector<PDFIndirect*>& tops) {
        std::set<IndirectObj> known;
        const auto addPart = [&](const PDFIndirect* part) {
            if (known.insert(part->getReference()).second) {
                parts_.push_back(part->getReference());
            }
        };
        std::ranges::for_each(tops, addPart);
        for (std::size_t i = 0; i < parts_.size(); ++i) {
            IndirectObj holder = parts_[i];
            auto* const field = objectAs<PDFDictionary>(source.parseIndirectObj(holder));
            if (const auto* const shared = sharedKids(field)) {
                std::vector<IndirectObj>& fields = above_[shared->getReference()];
                fields.push_back(holder);
                if (fields.size() > 1) {
                    continue;
                }
                holder = shared->getReference();
            }
            for (const PDFIndirect* const kid : fieldsIn(source, field, "/Kids")) {
                above_[kid->getReference()].push_back(holder);
                addPart(kid);
            }
        }
    }

    const std::vector<IndirectObj>& parts() const { return parts_; }
    // Adds to some parts all fields above them.
    std::set<IndirectObj> withAllAbove(std::set<IndirectObj> parts) const {
        std::vector<IndirectObj> open(parts.begin(), parts.end());
        while (!open.empty()) {
            const auto found = above_.find(open.back());
            open.pop_back();
            if (found == above_.end()) {
                continue;
            }
            for (const IndirectObj& holder : found->second) {
                if (parts.insert(holder).second) {
                    open.push_back(holder);
                }
            }
        }
        return parts;
    }

private:
    std::vector<IndirectObj> parts_;
    // Holds the fields above each part. An array of kids that several fields share is listed like a field: it
    // stands below these fields and above its kids.
    std::map<IndirectObj, std::vector<IndirectObj>> above_;
};

// Returns the fields, and the parts of fields, that are shown only on pages which the document hasn't taken.
// In many forms the fields of all pages stand below one common field. Without this function, all of them
// would come along with any page.
std::set<IndirectObj> partsOnOtherPages(PDFDocImpl& document, PDFDocImpl& source, const FieldTree& fields) {
    const auto& pages = source.pages.pageList;
    if (fields.parts().empty() || std::ranges::all_of(pages, [&](const auto& page) {
            return document.isThisPageInDoc(&source, keyOf(page->getPageIndObj(), source).reference);
        })) {
        return {};
    }
    std::set<IndirectObj> widgets;
    for (const IndirectObj& part : fields.parts()) {
        auto* const field = objectAs<PDFDictionary>(source.parseIndirectObj(part));
        if (nameOf(field, "/Subtype", source.owner) == "/Widget") {
            widgets.insert(part);
        }
    }
    std::set<IndirectObj> taken;
    // The arrays of annotations that were read. Thousands of pages may share the same array.
    std::set<IndirectObj> lists;
    for (const auto& page : document.pages.pageList) {
        const auto* const shared = page->getOwner() == source.owner
                                       ? objectAs<PDFIndirect>(page->getObject("/Annots", false))
                                       : nullptr;
        if (shared && !lists.insert(shared->getReference()).second) {
            continue;
        }
        const auto* const annotations =
            page->getOwner() == source.owner
                ? entry<PDFObjectArray>(page->getPageDic(), "/Annots", source.owner)
                : nullptr;
        for (std::size_t i = 0; annotations && i < annotations->elements.size(); ++i) {
            // This goes up by /Parent, because in damaged forms a field doesn't list all its parts.
            const auto* part = objectAs<PDFIndirect>(annotations->elements[i].get());
            while (part) {
                const CopyKey key = originalKey(*part, source);
                if (key.document != &source || !taken.insert(key.reference).second) {
                    break;
                }
                const auto* const field = objectAs<PDFDictionary>(source.parseIndirectObj(key.reference));
                part = field ? objectAs<PDFIndirect>(field->getValueOf("/Parent")) : nullptr;
            }
        }
    }
    std::set<IndirectObj> others = fields.withAllAbove(std::move(widgets));
    for (const IndirectObj& part : fields.withAllAbove(std::move(taken))) {
        others.erase(part);
    }
    return others;
}

// Adds "+" and ten digits to the name, in the encoding of the name.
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

PDFDictionary* fontsOf(PDFDocImpl& document) {
    auto* const resources = entry<PDFDictionary>(formOf(document), "/DR", document.owner);
    return entry<PDFDictionary>(resources, "/Font", document.owner);
}

// Returns the text style (/DA) of a form or field; null when there is none, or when it is longer than any
// real one. In a hostile file, thousands of fields may share a style of megabytes, and a copy for each of
// them would fill the disk.
PDFString* styleOf(PDFDictionary* holder, PDFDocImpl& document) {
    constexpr std::size_t longest = 4096;
    auto* const style = entry<PDFString>(holder, "/DA", document.owner);
    return style && style->bytes().size() <= longest ? style : nullptr;
}

// Calls `visit` with the place and length of each name in `style`. `style` is the value of /DA, which names
// the font of a field's text.
template <class Visitor>
void forEachName(std::string_view style, Visitor visit) {
    for (std::size_t at = 0; (at = style.find('/', at)) != std::string_view::npos;) {
        const std::size_t end = std::min(style.find_first_of(" \t\r\n\f/()<>[]{}%", at + 1), style.size());
        visit(at, end - at);
        at = end;
    }
}

// Finds new names for fonts, so that no two forms have the same name for different fonts. Otherwise viewers
// would write the texts of fields in a font of another form, which may lack their letters.
class FontNames {
public:
    explicit FontNames(PDFDocImpl& document) { reserve(document, {}); }

    // Returns the new names of fonts whose names must change. `used` holds the font names that the fields
    // use. The form may lack a font with such a name. Even then, the name must not lead to a font of another
    // form.
    SourceFontNames reserve(PDFDocImpl& document, const std::set<std::string>& used) {
        std::map<std::string, std::string> fonts;
        for (const std::string& name : used) {
            fonts.emplace(name, std::string());
        }
        if (const auto* const known = fontsOf(document)) {
            for (const auto& [name, font] : known->entries()) {
                fonts[name] = identityOf(font.get(), document);
            }
        }
        SourceFontNames changed;
        for (const auto& [name, identity] : fonts) {
            std::string free = name;
            for (int number = 1; !isFree(free, identity) || (free != name && fonts.contains(free));
                 ++number) {
                free = name + '+' + std::to_string(number);
            }
            identities_.emplace(free, identity);
            if (free != name) {
                changed.emplace(name, free);
            }
        }
        return changed;
    }

private:
    // Standard fonts, which the file doesn't contain, are identified by their names. All other fonts count as
    // different, even when they have the same name.
    std::string identityOf(PDFObject* font, PDFDocImpl& document) {
        auto* const dictionary = followed<PDFDictionary>(font, document.owner);
        const auto name = nameOf(dictionary, "/BaseFont", document.owner);
        const bool isStandard =
            name && !dictionary->getValueOf("/FontDescriptor") && !dictionary->getValueOf("/DescendantFonts");
        return isStandard ? *name : std::to_string(++embedded_);
    }
    bool isFree(const std::string& name, const std::string& identity) const {
        const auto known = identities_.find(name);
        return known == identities_.end() || known->second == identity;
    }

    std::map<std::string, std::string> identities_;
    int embedded_ = 0;
};

std::string renamed(std::string_view style, const SourceFontNames& names) {
    std::string result;
    std::size_t written = 0;
    forEachName(style, [&](std::size_t at, std::size_t length) {
        const auto name = names.find(std::string(style.substr(at, length)));
        if (name != names.end()) {
            result += style.substr(written, at - written);
            result += name->second;
            written = at + length;
        }
    });
    return result += style.substr(written);
}

// Returns a copy of the field's resources, in which the fonts have their new names as well as the old ones.
// Returns null when the field has no fonts of its own. Such a field needs only the resources of the merged
// form, where the fonts have their new names.
PDFSmartPtr<PDFDictionary> renamedResources(PDFDocImpl& source, PDFDictionary* field,
                                            const SourceFontNames& names) {
    auto* const resources = inheritedEntry<PDFDictionary>(field, "/DR", source.owner);
    auto* const own = entry<PDFDictionary>(resources, "/Font", source.owner);
    PDFDictionary* const known = fontsOf(source);
    const auto isOwn = [&](const auto& font) {
        return entry(own, font.first.c_str(), source.owner) != entry(known, font.first.c_str(), source.owner);
    };
    if (!own || std::ranges::none_of(own->entries(), isOwn)) {
        return nullptr;
    }
    const PDFSmartPtr<PDFDictionary> fonts(own->clone(true).get());
    for (const auto& [before, after] : names) {
        if (PDFObject* const font = own->getValueOf(before)) {
            fonts->put(after, font->clone(true).get());
        }
    }
    const PDFSmartPtr<PDFDictionary> renamed(resources->clone(true).get());
    renamed->put("/Font", fonts.get());
    return renamed;
}

void mergeResources(PDFDocImpl& source, const SourceFontNames& fontNames, PDFDictionary& form,
                    ObjectCopier& copier, PlannedChanges& changes) {
    auto* const resources = entry<PDFDictionary>(formOf(source), "/DR", source.owner);
    if (!resources) {
        return;
    }
    for (const auto& [kind, value] : resources->entries()) {
        const auto* const named = followed<PDFDictionary>(value.get(), source.owner);
        if (!named) {
            continue;
        }
        PDFDictionary& known = changes.neededEntry(changes.neededEntry(form, "/DR"), kind.c_str());
        for (const auto& [name, resource] : named->entries()) {
            const auto other = kind == "/Font" ? fontNames.find(name) : fontNames.end();
            const PDFName key(other == fontNames.end() ? name : other->second);
            if (!known.getValueOf(key)) {
                known.put(key, copier.add(source, resource.get(), ObjectCopier::PAGE));
            }
        }
    }
}

}  // namespace

std::string takeName(TakenNames& names, std::string_view wanted) {
    constexpr std::size_t longest = 4096;  // thousands of fields may share a name of megabytes
    const auto take = [&names](std::string_view name) { return names.emplace(PDFString(name).text(), 0); };
    std::string name(wanted);
    const auto [known, isFree] = take(name);
    if (!isFree) {
        std::size_t number = std::max(known->second, names.size());
        do {
            name = numbered(wanted.substr(0, longest), number++);
        } while (!take(name).second);
        known->second = number;
    }
    return name;
}

std::vector<PDFIndirect*> sourceFields(PDFDocImpl& document, PDFDocImpl& source) {
    std::vector<PDFIndirect*> fields = fieldsIn(source, formOf(source), "/Fields");
    if (const auto copied = document.merge.copiedFields.find(&source);
        copied != document.merge.copiedFields.end()) {
        for (const auto& [reference, field] : copied->second.unlisted()) {
            fields.push_back(field.get());
        }
    }
    return fields;
}

std::map<PDFDocImpl*, SourceForm> prepareSourceFields(PDFDocImpl& document, const SourceList& sources,
                                                      ObjectCopier& copier, bool rename) {
    TakenNames names;
    for (PDFIndirect* const own : fieldsIn(document, rename ? nullptr : formOf(document), "/Fields")) {
        if (const PDFString* const name = nameOfField(own->getReference(), document)) {
            names.emplace(name->text(), 0);
        }
    }
    FontNames fontNames(document);
    std::map<PDFDocImpl*, SourceForm> forms;
    for (PDFDocImpl* const source : sources) {
        PDFDictionary* const form = formOf(*source);
        FieldChanges changes(*source, copier);
        SourceForm& prepared = forms[source];
        const std::vector<PDFIndirect*> tops = sourceFields(document, *source);
        const std::size_t originals = fieldsIn(*source, form, "/Fields").size();  // the others are copies
        for (std::size_t i = 0; i < tops.size(); ++i) {
            const IndirectObj& reference = tops[i]->getReference();
            auto* const field = objectAs<PDFDictionary>(source->parseIndirectObj(reference));
            // What the form says for all its fields is written into each field, because the merged form has
            // fields of other documents, too.
            const std::pair<const char*, PDFObject*> values[] = {
                {"/DA", styleOf(form, *source)}, {"/Q", entry<PDFNumeric>(form, "/Q", source->owner)}};
            for (const auto& [key, value] : values) {
                if (field && value && !field->getValueOf(key)) {
                    changes.put(reference, key, value->clone(true).get());
                }
            }
            const PDFString* const name = nameOfField(reference, *source);
            const std::string free = name ? takeName(names, name->bytes()) : "";
            if (name && free != name->bytes()) {
                prepared.isWhole = prepared.isWhole && i >= originals;
                if (rename) {
                    changes.put(reference, "/T", new PDFString(std::string_view(free)));
                }
            }
        }
        const FieldTree fields(*source, tops);
        const std::set<IndirectObj> others = partsOnOtherPages(document, *source, fields);
        for (const IndirectObj& part : others) {
            prepared.isWhole = prepared.isWhole && !nameOfField(part, *source);
        }
        std::map<IndirectObj, std::string> styles;
        std::set<std::string> used;
        for (const IndirectObj& part : fields.parts()) {
            changes.leaveOutKids(part, others);
            PDFDictionary* const dictionary = changes.changed(part);
            const PDFString* const style = styleOf(dictionary, *source);
            if (!style) {
                continue;
            }
            styles.emplace(part, style->bytes());
            // Some fields have fonts of their own, and don't use the fonts of the form.
            auto* const resources = inheritedEntry<PDFDictionary>(dictionary, "/DR", source->owner);
            const auto* const own = entry<PDFDictionary>(resources, "/Font", source->owner);
            forEachName(style->bytes(), [&](std::size_t at, std::size_t length) {
                const std::string font(style->bytes().substr(at, length));
                if (!own || !own->entries().contains(font)) {
                    used.insert(font);
                }
            });
        }
        const SourceFontNames& newNames = prepared.fontNames = fontNames.reserve(*source, used);
        for (const auto& [part, style] : styles) {
            if (const std::string other = renamed(style, newNames); other != style) {
                changes.put(part, "/DA", new PDFString(std::string_view(other)));
                changes.put(part, "/DR", renamedResources(*source, changes.changed(part), newNames).get());
            }
        }
        changes.handTo(copier);
        for (const IndirectObj& part : others) {
            copier.replace({part, source, nullptr}, nullptr);
        }
    }
    return forms;
}

void mergeFields(PDFDocImpl& document, const SourceList& sources,
                 const std::map<PDFDocImpl*, SourceForm>& forms, ObjectCopier& copier,
                 PlannedChanges& changes) {
    DocumentScripts scripts(document);
    document.merge.stoppedForms.clear();
    for (PDFDocImpl* const source : sources) {
        const auto isCopied = [&](const IndirectObj& part) { return copier.has({part, source, nullptr}); };
        const std::vector<PDFIndirect*> tops = sourceFields(document, *source);
        const FieldTree fields(*source, tops);
        // A widget that lacks /Parent may have been copied without its field. Each field that the loop copies
        // may bring others.
        std::set<IndirectObj> copied;
        std::ranges::copy_if(fields.parts(), std::inserter(copied, copied.end()), isCopied);
        copied = fields.withAllAbove(std::move(copied));
        PDFDictionary* form = nullptr;
        bool lacksField = false;  // a field that no page shows isn't copied, but a script may need its value
        for (PDFIndirect* const field : tops) {
            if (copied.contains(field->getReference()) || isCopied(field->getReference())) {
                form = &changes.neededEntry(changes.catalog(), "/AcroForm");
                appendTo(changes.array(*form, "/Fields"),
                         copier.add(*source, field, ObjectCopier::PAGE).get());
            } else {
                lacksField = lacksField || nameOfField(field->getReference(), *source);
            }
        }
        if (!form) {
            continue;
        }
        PDFDictionary* const sourceForm = formOf(*source);
        const auto* const needsLook = entry<PDFBoolean>(sourceForm, "/NeedAppearances", source->owner);
        if (needsLook && needsLook->getValue()) {
            form->setValue("/NeedAppearances", true);
        }
        const auto& [newNames, isWhole] = forms.at(source);
        const auto* const style = entry<PDFString>(sourceForm, "/DA", source->owner);
        if (style && !form->getValueOf("/DA")) {
            form->put("/DA", new PDFString(std::string_view(renamed(style->bytes(), newNames))));
        }
        mergeResources(*source, newNames, *form, copier, changes);
        const std::vector<PDFIndirect*> calculated = fieldsIn(*source, sourceForm, "/CO");
        if (isWhole && !lacksField && scripts.take(*source)) {
            for (PDFIndirect* const field : calculated) {
                if (isCopied(field->getReference())) {
                    appendTo(changes.array(*form, "/CO"), copier.add(*source, field, ObjectCopier::PAGE));
                }
            }
        } else if (!calculated.empty()) {
            document.merge.stoppedForms.insert(source->owner);
        }
    }
    scripts.write(copier, changes);
}

}  // namespace PDF_Base
