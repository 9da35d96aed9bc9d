/*
 * Decides which copies of a page may share copied fields, and tracks the fields and names that a
 * form already has. The states from statesOfFields() go into nextTime(), which picks the first
 * later time at which no recorded state contradicts them. readForm(), list() and addUnlisted()
 * maintain one shared set of listed fields and one of taken names, so a name given by list()
 * depends on what was read before it.
 */
#include "pdfbase/copy/copiedFields.h"

#include <algorithm>
#include <functional>
#include <sstream>

#include "pdfbase/copy/merging.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/objectWriter.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/security/contentSecurity.h"

namespace PDF_Base {

namespace {

std::size_t stateOf(const CopyKey& key, PDFDictionary& field) {
    PDFDocImpl& document = *key.document->owner->getDocImpl();
    const bool isInFile = document.source.xrefEntries.contains(key.reference);
    // Both the dictionary at hand and the object now stored under the number must be unchanged.
    // Otherwise the text decides, so two equal edits give equal states.
    if (isInFile && !hasChanges(&field) && !hasChanges(document.parseIndirectObj(key.reference))) {
        return 0;
    }
    return std::hash<std::string>()(textOf(field));
}

}  // namespace

std::string textOf(PDFObject& object) {
    std::ostringstream text;
    const SameNumbers numbers;
    const OutputSecurity plain;
    PDFWriter writer(text, numbers, plain, {});
    const auto* const dictionary = objectAs<PDFDictionary>(&object);
    if (!dictionary) {
        writer.writeObject(&object);
    } else {
        for (const auto& [name, value] : dictionary->entries()) {
            // /Kids and /Parent are left out so that a new kid or another parent doesn't look like
            // a changed field.
            if (name != "/Kids" && name != "/Parent") {
                writer.writeName(PDFName(name));
                writer.writeObject(value.get());
            }
        }
    }
    writer.finish();
    return text.str();
}

FieldStates statesOfFields(const PDFObjectArray* annotations, PDFDocImpl& document) {
    constexpr int deepestForm = 100;
    FieldStates states;
    std::set<const PDFDictionary*> known;
    for (std::size_t i = 0; annotations && i < annotations->elements.size(); ++i) {
        auto* field = followed<PDFDictionary>(annotations->elements[i].get(), document.owner);
        const bool isWidget = nameOf(field, "/Subtype", document.owner) == "/Widget";
        for (int level = 0; isWidget && field && level < deepestForm; ++level) {
            const auto* const above = objectAs<PDFIndirect>(field->getValueOf("/Parent"));
            field = above ? entry<PDFDictionary>(field, "/Parent", document.owner) : nullptr;
            // A field seen before ends the climb. This covers widgets with a common parent, whose
            // upper fields are already recorded, and also loops of /Parent.
            if (!field || !known.insert(field).second) {
                break;
            }
            const auto* const kids = entry<PDFObjectArray>(field, "/Kids", document.owner);
            if (kids && kids->elements.size() > 1) {
                const CopyKey key = originalKey(*above, document);
                states.emplace(key, stateOf(key, *field));
            }
        }
    }
    return states;
}

int CopiedFields::nextTime(const IndirectObj& page, const FieldStates& fields) {
    int& time = times_[page];
    const auto isOther = [&](const auto& field) {
        const auto known = states_.find({field.first, time});
        return known != states_.end() && known->second != field.second;
    };
    // If a field was recorded at time 1 with state 0 and now has state 57, a page at time 0 skips
    // 1 and gets 2. The loop ends because a time without records contradicts nothing.
    do {
        ++time;
    } while (std::ranges::any_of(fields, isOther));
    for (const auto& [field, state] : fields) {
        states_.emplace(std::pair(field, time), state);
    }
    return time;
}

void CopiedFields::know(PDFDocImpl& document, const PDFIndirect& field) {
    listed_.insert(field.getReference());
    signatures.readField(document, field.getReference());
    auto* const dictionary = objectAs<PDFDictionary>(document.parseIndirectObj(field.getReference()));
    if (const auto* const name = entry<PDFString>(dictionary, "/T", document.owner)) {
        names_.emplace(name->text(), 0);
    }
}

void CopiedFields::readForm(PDFDocImpl& document) {
    const auto* const fields = entry<PDFObjectArray>(formOf(document), "/Fields", document.owner);
    const std::size_t count = fields ? fields->elements.size() : 0;
    // The last element read must still be in its place. After a, b, c were read, removing b and
    // adding d gives a, c, d: the count still fits, but the third element is no longer c, so all
    // is read again.
    const bool hasOnlyGrown = fields == form_ && elementsRead_ <= count &&
                              (elementsRead_ == 0 || fields->elements[elementsRead_ - 1] == lastRead_);
    if (!hasOnlyGrown) {
        listed_.clear();
        names_.clear();
        elementsRead_ = 0;
        // The form's list lacks these copies, so clearing the sets would lose them and free their
        // names.
        for (const auto& [reference, copy] : unlisted_) {
            know(document, *copy);
        }
    }
    for (; elementsRead_ < count; ++elementsRead_) {
        lastRead_ = fields->elements[elementsRead_];
        if (const auto* const field = objectAs<PDFIndirect>(lastRead_.get())) {
            know(document, *field);
        }
    }
    form_ = fields;
}

bool CopiedFields::list(PDFDocImpl& document, const PDFIndirect& copy) {
    if (!listed_.insert(copy.getReference()).second) {
        return false;
    }
    auto* const field = objectAs<PDFDictionary>(document.parseIndirectObj(copy.getReference()));
    if (const auto* const name = entry<PDFString>(field, "/T", document.owner)) {
        // If "A" is the only name taken, the copy becomes "A+0000000001". takeName() also records
        // the new name, so the next copy can't get it.
        field->put("/T", new PDFString(std::string_view(takeName(names_, name->bytes()))));
    }
    return true;
}

void CopiedFields::addUnlisted(PDFDocImpl& document, const PDFSmartPtr<PDFIndirect>& copy) {
    if (unlisted_.emplace(copy->getReference(), copy).second) {
        know(document, *copy);
    }
}

}  // namespace PDF_Base
