#include "pdfbase/page/pageMending.h"

#include <algorithm>
#include <set>

#include "pdfbase/copy/merging.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/signature/foundParts.h"

namespace PDF_Base {

namespace {

// Nothing that is only looked at stays in memory.
bool isStream(PDFObject* part, PDFDocImpl& document) {
    const auto* const reference = objectAs<PDFIndirect>(part);
    const auto entry = reference ? document.source.xrefEntries.find(reference->getReference())
                                 : document.source.xrefEntries.end();
    const bool wasLoaded = entry == document.source.xrefEntries.end() || entry->second.object;
    const bool isFound = reference && followed<PDFStream>(part, document.owner);
    if (!wasLoaded) {
        entry->second.object = nullptr;
    }
    return isFound;
}

// Some readers show nothing of a page when a part of its contents is something else than a stream.
PDFObjectArray* oddContents(PDFPage& page, PDFDocImpl& document) {
    PDFDictionary* const dictionary = page.getPageDic();
    auto* const parts = dictionary ? objectAs<PDFObjectArray>(dictionary->getValueOf("/Contents")) : nullptr;
    const auto isFound = [&](const auto& part) { return isStream(part.get(), document); };
    return parts && !std::ranges::all_of(parts->elements, isFound) ? parts : nullptr;
}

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
    for (const auto& page : document.pages.pageList) {
        if (PDFDictionary* const dictionary = page->getPageDic()) {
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
    const auto& pages = document.pages.pageList;
    const auto odd = std::ranges::count_if(
        pages, [&](const auto& page) { return oddContents(*page, document) != nullptr; });
    const ReferenceReading contents = odd == 0                   ? ReferenceReading::PLAIN
                                      : odd == std::ssize(pages) ? ReferenceReading::ODD
                                                                 : ReferenceReading::DIFFERENT;
    return std::max(document.pages.treeReading, contents);
}

void mendPages(PDFDocImpl& document) {
    const auto& pages = document.pages.pageList;
    for (const auto& page : pages) {
        if (PDFObjectArray* const parts = oddContents(*page, document)) {
            std::erase_if(parts->elements, [&](const auto& part) { return !isStream(part.get(), document); });
            parts->setModified(true);
        }
    }
    if (document.pages.treeReading == ReferenceReading::PLAIN || pages.empty()) {
        return;
    }
    const PDFSmartPtr<PDFIndirect> root(needReference(document, "/Pages"));
    const auto kids = makeObject<PDFObjectArray>();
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
