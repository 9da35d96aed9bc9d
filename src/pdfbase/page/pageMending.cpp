#include "pdfbase/page/pageMending.h"

#include <algorithm>
#include <map>
#include <set>

#include "pdfbase/copy/merging.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/objectWriter.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/signature/foundParts.h"

namespace PDF_Base {

namespace {

// Of each page, which may come thousands of times.
std::set<PDFDictionary*> dictionariesOf(const PDFDocImpl& document) {
    std::set<PDFDictionary*> dictionaries;
    for (const auto& page : document.pages.pageList) {
        dictionaries.insert(page->getPageDic());
    }
    return dictionaries;
}

// Some readers show nothing of a page when a part of its contents is something else than a stream.
class PartsCheck {
public:
    explicit PartsCheck(PDFDocImpl& document) : document_(document) {}

    bool isStream(PDFObject* part) {
        const auto* const reference = objectAs<PDFIndirect>(part);
        if (!reference) {
            return false;
        }
        const auto [known, isNew] = known_.try_emplace(reference->getReference());
        if (isNew) {
            known->second = leadsToStream(part, reference->getReference());
        }
        return known->second;
    }

    // The page's contents if they have such a part.
    PDFObjectArray* oddContents(PDFDictionary* page) {
        auto* const parts = page ? objectAs<PDFObjectArray>(page->getValueOf("/Contents")) : nullptr;
        const auto isFound = [this](const auto& part) { return isStream(part.get()); };
        return parts && !std::ranges::all_of(parts->elements, isFound) ? parts : nullptr;
    }

private:
    // Nothing that is only looked at stays in memory.
    bool leadsToStream(PDFObject* part, const IndirectObj& reference) {
        XRefEntries& entries = document_.source.xrefEntries;
        const auto entry = entries.find(reference);
        const bool wasLoaded = entry == entries.end() || entry->second.object;
        const bool isFound = followed<PDFStream>(part, document_.owner);
        if (!wasLoaded) {
            entry->second.object = nullptr;
        }
        return isFound;
    }

    PDFDocImpl& document_;
    std::map<IndirectObj, bool> known_;
};

// Those of the value's references that the cross references don't know.
void addLost(PDFObject* value, const XRefEntries& known, std::set<unsigned>& lost) {
    if (const auto* const parts = objectAs<PDFObjectArray>(value)) {
        for (const auto& part : parts->elements) {
            addLost(part.get(), known, lost);
        }
    }
    if (const auto* const reference = objectAs<PDFIndirect>(value)) {
        const auto entry = known.find(reference->getReference());
        if (entry == known.end() || entry->second.kind == XRefEntry::FREE) {
            lost.insert(reference->getNumber());
        }
    }
}

// Whether a page, or something that pages need, is in the file, where some readers search for it, although
// the cross references don't know it.
bool hasHiddenParts(PDFDocImpl& document) {
    std::set<unsigned> lost;
    for (const auto& kid : document.pages.lostKids) {
        addLost(kid.get(), document.source.xrefEntries, lost);
    }
    for (PDFDictionary* const dictionary : dictionariesOf(document)) {
        if (dictionary) {
            for (const char* key : {"/Contents", "/Resources"}) {
                addLost(dictionary->getValueOf(key), document.source.xrefEntries, lost);
            }
        }
    }
    return !lost.empty() &&
           std::ranges::any_of(partsOf(*document.owner, *document.getIstream()).objects,
                               [&](const FoundObject& object) { return lost.contains(object.number); });
}

}  // namespace

ReferenceReading readingOfPages(PDFDocImpl& document) {
    if (hasHiddenParts(document)) {
        return ReferenceReading::DIFFERENT;
    }
    if (!document.pages.hasSplitContents) {
        return document.pages.treeReading;
    }
    const std::set<PDFDictionary*> pages = dictionariesOf(document);
    PartsCheck check(document);
    const auto odd =
        std::ranges::count_if(pages, [&](PDFDictionary* page) { return check.oddContents(page) != nullptr; });
    const ReferenceReading contents = odd == 0                   ? ReferenceReading::PLAIN
                                      : odd == std::ssize(pages) ? ReferenceReading::ODD
                                                                 : ReferenceReading::DIFFERENT;
    return std::max(document.pages.treeReading, contents);
}

namespace {

void shareInherited(PDFDocImpl& document) {
    std::set<PDFDictionary*> seen;
    for (const auto& page : document.pages.pageList) {
        for (PDFDictionary* node = page->getOwnerParent(); node && seen.insert(node).second;
             node = page->getParent(node)) {
            for (const char* key : {"/Resources", "/MediaBox", "/CropBox"}) {
                const PDFSmartPtr<PDFObject> value(node->getValueOf(key));
                if (value && textLength(*value) > longestRepeated) {
                    node->put(key, document.addObject(value.get()).get());
                }
            }
        }
    }
}

}  // namespace

void mendPages(PDFDocImpl& document) {
    const auto& pages = document.pages.pageList;
    PartsCheck check(document);
    for (PDFDictionary* const page : dictionariesOf(document)) {
        if (PDFObjectArray* const parts = check.oddContents(page)) {
            std::erase_if(parts->elements, [&](const auto& part) { return !check.isStream(part.get()); });
            parts->setModified(true);
        }
    }
    if (document.pages.treeReading == ReferenceReading::PLAIN || pages.empty()) {
        return;
    }
    const PDFSmartPtr<PDFIndirect> root(needReference(document, "/Pages"));
    const auto kids = makeObject<PDFObjectArray>();
    shareInherited(document);
    for (const auto& page : pages) {
        page->keepInherited();
        page->putObject("/Type", new PDFName("/Page"));
        page->getPageDic()->remove("/Kids");
        page->changeParent(root->clone(true).get());
        appendTo(*kids, page->getPageIndObj());
    }
    auto& node = *followed<PDFDictionary>(root.get(), document.owner);
    node.put("/Type", new PDFName("/Pages"));
    node.put("/Kids", kids);
    node.setValue("/Count", static_cast<long>(pages.size()));
    for (const auto& page : pages) {
        page->needReference();
    }
}

}  // namespace PDF_Base
