#include "pdfbase/page/pageMending.h"

#include <algorithm>
#include <map>
#include <set>

#include "pdfbase/copy/merging.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/objectWriter.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/signature/rebuiltReferences.h"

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
        PDFObject* const contents = page ? page->getValueOf("/Contents") : nullptr;
        auto* const parts =
            isStream(contents) ? nullptr : followed<PDFObjectArray>(contents, document_.owner);
        if (!parts) {
            return nullptr;
        }
        const auto [known, isNew] = areOdd_.try_emplace(parts);
        if (isNew) {
            known->second = !std::ranges::all_of(parts->elements,
                                                 [this](const auto& part) { return isStream(part.get()); });
        }
        return known->second ? parts : nullptr;
    }

    void removeOddParts(PDFObjectArray& parts) {
        std::erase_if(parts.elements, [this](const auto& part) { return !isStream(part.get()); });
        parts.setModified(true);
        areOdd_[&parts] = false;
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
    std::map<const PDFObjectArray*, bool> areOdd_;  // pages may share them; they stay in memory
};

}  // namespace

ReferenceReading readingOfPages(PDFDocImpl& document) {
    if (haveDoubtfulParts(*document.owner, *document.getIstream())) {
        return ReferenceReading::DIFFERENT;
    }
    const std::set<PDFDictionary*> pages = dictionariesOf(document);
    PartsCheck check(document);
    std::ptrdiff_t odd = 0;
    bool showsOthers = false;  // the notes and fields of a page that seems to have no contents
    for (PDFDictionary* const page : pages) {
        if (check.oddContents(page)) {
            ++odd;
            const auto* const notes = entry<PDFObjectArray>(page, "/Annots", document.owner);
            showsOthers = showsOthers || (notes && !notes->elements.empty());
        }
    }
    const ReferenceReading contents = odd == 0 ? ReferenceReading::PLAIN
                                      : odd == std::ssize(pages) && !showsOthers
                                          ? ReferenceReading::ODD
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
            check.removeOddParts(*parts);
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
