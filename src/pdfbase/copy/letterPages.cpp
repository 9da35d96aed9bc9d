#include "pdfbase/copy/letterPages.h"

#include <algorithm>
#include <set>
#include <utility>
#include <vector>

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/abandonedObjects.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

namespace {

// Calls `get(reference)` for each object of the other document that makes up what an added page shows: the
// page, the list of its annotations, these with their popups, and the fields above them. `get` returns the
// object.
template <class Get>
void visitShown(PDFPage& page, Get get) {
    const PDFDocImpl& source = *page.getOwner()->getDocImpl();
    const auto read = [&](PDFObject* value) {
        const auto* const reference = objectAs<PDFIndirect>(value);
        const bool isOfSource = reference && originalKey(*reference, source).document == &source;
        return isOfSource ? get(reference->getReference()) : followed(value, page.getOwner());
    };
    std::set<CopyKey> known;
    const auto readNew = [&](PDFObject* value) -> PDFDictionary* {
        auto* const named = followed<PDFDictionary>(value, page.getOwner());
        const bool isNew = named && !isPageTreePart(*named) && known.insert(keyOf(value, source)).second;
        return isNew ? objectAs<PDFDictionary>(read(value)) : nullptr;
    };
    auto* const dictionary = objectAs<PDFDictionary>(read(page.getPageIndObj()));
    const auto* const list =
        dictionary ? objectAs<PDFObjectArray>(read(dictionary->getValueOf("/Annots"))) : nullptr;
    for (std::size_t i = 0; list && i < list->elements.size(); ++i) {
        PDFDictionary* annotation = readNew(list->elements[i].get());
        if (annotation) {
            readNew(annotation->getValueOf("/Popup"));
        }
        while (annotation) {
            annotation = readNew(annotation->getValueOf("/Parent"));
        }
    }
}

// Whether one of the fields also stands on other pages. `shown` is what the page shows. When a field's kids
// have names, they are fields of their own: in many forms the fields of all pages stand below one field.
bool areOnOtherPages(const FieldStates& fields, PDFDocImpl& source, const std::set<IndirectObj>& shown) {
    const auto isElsewhere = [&](const auto& kid) {
        const auto* const named = objectAs<PDFIndirect>(kid.get());
        return !named || !shown.contains(named->getReference());
    };
    return std::ranges::any_of(fields, [&](const auto& field) {
        auto* const holder = objectAs<PDFDictionary>(source.parseIndirectObj(field.first.reference));
        const auto* const kids = entry<PDFObjectArray>(holder, "/Kids", source.owner);
        if (!kids) {
            return false;
        }
        const auto other = std::ranges::find_if(kids->elements, isElsewhere);
        const auto* const kid =
            other == kids->elements.end() ? nullptr : followed<PDFDictionary>(other->get(), source.owner);
        return kid && !kid->getValueOf("/T");
    });
}

}  // namespace

// Gives objects of another document the content that they had when a page was added, until this object is
// destroyed.
class LetterPages::PastObjects {
public:
    PastObjects() = default;
    ~PastObjects() {
        for (auto& [place, object] : now_) {
            std::swap(*place, object);
        }
    }
    PastObjects(const PastObjects&) = delete;
    PastObjects& operator=(const PastObjects&) = delete;

    void put(PDFSmartPtr<PDFObject>& place, const PDFSmartPtr<PDFObject>& object) {
        now_.emplace_back(&place, place);
        place = object;
    }

    std::set<IndirectObj> shown;
    bool areOther = false;  // whether anything has changed since then

private:
    std::vector<std::pair<PDFSmartPtr<PDFObject>*, PDFSmartPtr<PDFObject>>> now_;
};

void LetterPages::remember(PDFPage& page) try {
    PDFDocImpl& source = *page.getOwner()->getDocImpl();
    const auto* const annotations = entry<PDFObjectArray>(page.getPageDic(), "/Annots", source.owner);
    document_.ownVersions.payForReading(annotations, source);
    AddedPage added;
    added.page = &page;
    added.fields = statesOfFields(annotations, source);
    visitShown(page, [&](const IndirectObj& reference) {
        PDFObject* const object = source.parseIndirectObj(reference);
        if (object && (hasChanges(object) || !source.source.xrefEntries.contains(reference))) {
            const auto* const dictionary = objectAs<PDFDictionary>(object);
            added.isFilledIn = added.isFilledIn || (dictionary && !isPageTreePart(*dictionary));
            added.changed.emplace(reference, pastObject(added, {reference, &source, nullptr},
                                                        [&] { return object->clone(true); }));
        }
        return object;
    });
    addedPages_.insert_or_assign(keyOf(page.getPageIndObj(), source), std::move(added));
} catch (const Failure&) {
    // The file is damaged or made to take hours: the page goes on following it.
}

void LetterPages::recall(const CopyKey& original) {
    // A page that was filled in follows its template through this many copies of other pages. Otherwise each
    // copy would have to look at thousands of pages.
    constexpr int mostLooks = 20;
    const auto found = addedPages_.find(original);
    const bool follows = found != addedPages_.end() && !found->second.page->hasOwnAnnotations_;
    if (follows ? !takeBack(found, false)
                : !document_.isThisPageInDoc(original.document, original.reference)) {
        return;
    }
    for (auto next = addedPages_.begin(); next != addedPages_.end();) {
        const auto page = next++;
        if (page->first.document == original.document && page->second.isFilledIn) {
            takeBack(page, follows || ++page->second.looks > mostLooks);
        }
    }
}

void LetterPages::forget(const PDFPage& page) {
    const PDFDocImpl& source = *page.getOwner()->getDocImpl();
    const auto added = addedPages_.find(keyOf(page.getPageIndObj(), source));
    if (added != addedPages_.end() && added->second.page == &page) {
        addedPages_.erase(added);
    }
    // The other document may be gone soon, and another one may take its place in memory.
    std::erase_if(pastFields_, [&](const auto& field) { return field.first.document == &source; });
}

// Lets a page say what it said when it was added, for good. Returns false when nothing has changed since
// then; the page then goes on following its template, unless `isForGood`.
bool LetterPages::takeBack(AddedPages::iterator added, bool isForGood) {
    const AddedPage& then = added->second;
    PDFPage& page = *then.page;
    if (page.hasOwnAnnotations_) {
        return false;
    }
    PastObjects past;
    showPast(then, past);
    if (!past.areOther && !isForGood) {
        return false;
    }
    takeDictionary(page);
    takeAnnotations(then, past);
    addedPages_.erase(added);
    return true;
}

// Gives all objects that a page shows the content that they had when it was added.
void LetterPages::showPast(const AddedPage& then, PastObjects& past) {
    PDFDocImpl& source = *then.page->getOwner()->getDocImpl();
    visitShown(*then.page, [&](const IndirectObj& reference) {
        past.shown.insert(reference);
        PDFObject* const now = source.parseIndirectObj(reference);
        const auto changed = then.changed.find(reference);
        const auto isNew = source.source.objectMap.find(reference);
        const auto row = source.source.xrefEntries.find(reference);
        if (changed != then.changed.end()) {
            past.areOther = past.areOther || !now || textOf(*now) != textOf(*changed->second);
            past.put(isNew != source.source.objectMap.end() ? isNew->second : row->second.object,
                     changed->second);
        } else if (isNew == source.source.objectMap.end() && hasChanges(now)) {
            past.areOther = true;
            past.put(row->second.object, pastObject(then, {reference, &source, nullptr}, [&] {
                         return originalOf(source, reference, row->second);
                     }));
        }
        return source.parseIndirectObj(reference);
    });
}

void LetterPages::takeDictionary(PDFPage& page) {
    if (page.hasOwnDictionary()) {
        return;
    }
    page.pageDictionary_ = nullptr;  // is read again
    try {
        document_.ownVersions.takePage(page);
    } catch (...) {
        page.pageDictionary_ = nullptr;  // the past one goes now
        throw;
    }
}

// Other pages with the same fields may go on following the other document. Then the page gets copies.
void LetterPages::takeAnnotations(const AddedPage& then, const PastObjects& past) {
    if (areOnOtherPages(then.fields, *then.page->getOwner()->getDocImpl(), past.shown)) {
        document_.ownVersions.copyAnnotations(*then.page);
    } else {
        then.page->getAnnots();
    }
}

// Returns what an object was when a page was added. `make` is called only when it isn't known yet.
template <class Make>
PDFSmartPtr<PDFObject> LetterPages::pastObject(const AddedPage& then, const CopyKey& key, Make make) {
    const auto field = then.fields.find(key);
    if (field == then.fields.end()) {
        return make();
    }
    PastField& past = pastFields_[key];
    if (!past.object || past.state != field->second) {
        past = {field->second, make()};
    }
    return past.object;
}

}  // namespace PDF_Base
