#include "pdfbase/page/pageMending.h"

#include <algorithm>
#include <array>
#include <initializer_list>
#include <set>
#include <string_view>
#include <vector>

#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/copy/copyBudget.h"
#include "pdfbase/copy/merging.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/objectWriter.h"
#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

namespace {

// Makes large values objects of their own, so that several pages can refer to them.
void shareLargeValues(PDFDictionary& holder, std::initializer_list<const char*> keys, PDFDocImpl& document) {
    for (const char* key : keys) {
        const PDFSmartPtr<PDFObject> value(holder.getValueOf(key));
        if (value && textLength(*value) > longestRepeated) {
            holder.put(key, document.addObject(value.get()).get());
        }
    }
}

// Prepares large inherited values, so that they aren't repeated in each page of the new tree.
void shareInherited(PDFDocImpl& document) {
    std::set<PDFDictionary*> seen;
    for (const auto& page : document.pages.pageList) {
        for (PDFDictionary* node = page->getOwnerParent(); node && seen.insert(node).second;
             node = page->getParent(node)) {
            shareLargeValues(*node, {"/Resources", "/MediaBox", "/CropBox"}, document);
        }
    }
}

// Returns a copy of a page with a dictionary of its own.
PDFSmartPtr<PDFPage> copyOf(PDFPage& page, PDFDocImpl& document) {
    const PDFSmartPtr<PDFDictionary> dictionary(page.getPageDic()->clone(true).get());
    dictionary->remove("/StructParents");  // the structure tree describes only the first page
    const PDFSmartPtr<PDFIndirect> reference = document.addObject(dictionary.get());
    document.pages.documentPages.emplace(reference->getReference(), &document);
    document.outline.pageNumbers.forget();
    return makeObject<PDFPage>(document.owner, reference.get(), page.getSourceFilePageNo(),
                               page.getDestFilePageNo());
}

// Whether an entry of a page, or of an object on the page, has no effect on what the page shows. Examples are
// actions, and entries that lead to other pages.
bool leadsElsewhere(std::string_view key) {
    constexpr std::array<std::string_view, 9> keys = {"/A", "/AA",     "/B",         "/Dest", "/IRT",
                                                      "/P", "/Parent", "/PieceInfo", "/Popup"};
    return std::ranges::find(keys, key) != keys.end();
}

// Whether the content of a stream can't be unpacked because it is damaged. Pictures in JPEG and similar forms
// aren't looked into. Once the limit is reached, every content counts as sound: a small file may name the
// same large data thousands of times.
bool isDamaged(const PDFStream& stream, UnpackingBudget& limit) {
    if (limit.left() == 0) {
        return false;
    }
    std::vector<std::uint8_t> unpacked;
    const auto [result, work] =
        CountedDecoding(stream, unpacked, std::min(limit.left(), maximumFilterOutput));
    const std::size_t cost = std::max(work, static_cast<std::size_t>(stream.getLength()));
    limit.take(std::min(limit.left(), cost));
    constexpr std::array<int, 4> soundOrUnknown = {FILTER_SUCCESS, FILTER_NO_MEMORY, FILTER_NOT_SUPPORTED,
                                                   FILTER_CHAIN_UNSUPPORTED};
    return std::ranges::find(soundOrUnknown, result) == soundOrUnknown.end();
}

}  // namespace

void mendPages(PDFDocImpl& document) {
    const auto& pages = document.pages.pageList;
    if (pages.empty()) {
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

void copyRepeatedPages(PDFDocImpl& document) {
    const auto kids = makeObject<PDFObjectArray>();
    std::set<const PDFDictionary*> known;
    CopyBudget budget;
    for (auto& page : document.pages.pageList) {
        PDFDictionary* const dictionary = page->getPageDic();
        if (page->getOwner() != document.owner || !dictionary || !dictionary->getValueOf("/Parent")) {
            continue;  // the page isn't in the tree
        }
        if (!known.insert(dictionary).second) {
            shareLargeValues(*dictionary, {"/Contents", "/Resources", "/Annots"}, document);
            if (budget.take(*dictionary)) {
                page = copyOf(*page, document);
            }
        }
        appendTo(*kids, page->getPageIndObj());
    }
    if (known.size() < kids->elements.size()) {
        entry<PDFDictionary>(document.getCatalog(), "/Pages", document.owner)->put("/Kids", kids);
    }
}

bool pagesLackObjects(PDFDocImpl& document) try {
    std::vector<PDFObject*> open{entry(document.getCatalog(), "/Pages", document.owner)};
    std::set<IndirectObj> seen;
    // Large contents take long to unpack. When a transfer has changed the ends of lines, nearly all of them
    // are damaged, so it is enough to look into some.
    UnpackingBudget pictures, others;
    while (!open.empty()) {
        PDFObject* object = open.back();
        open.pop_back();
        if (const auto* const reference = objectAs<PDFIndirect>(object)) {
            if (!seen.insert(reference->getReference()).second) {
                continue;
            }
            object = followed(object, document.owner);
            const auto found = document.source.xrefEntries.find(reference->getReference());
            if (!object || (found != document.source.xrefEntries.end() && found->second.isMisplaced)) {
                return true;
            }
        }
        if (const auto* const stream = objectAs<PDFStream>(object)) {
            PDFDictionary* const parameters = stream->getParam();
            const bool isPicture = parameters && nameIn(*parameters, "/Subtype") == "/Image";
            if (parameters && isDamaged(*stream, isPicture ? pictures : others)) {
                return true;
            }
            object = parameters;
        }
        if (const auto* const dictionary = objectAs<PDFDictionary>(object)) {
            // A list of resources may have any keys: a picture may be called /A.
            const bool isList = !dictionary->getValueOf("/Type") && !dictionary->getValueOf("/Subtype");
            for (const auto& [key, value] : dictionary->entries()) {
                if (isList || !leadsElsewhere(std::string_view(key))) {
                    open.push_back(value.get());
                }
            }
        } else if (const auto* const array = objectAs<PDFObjectArray>(object)) {
            for (const auto& element : array->elements) {
                open.push_back(element.get());
            }
        }
    }
    return false;
} catch (const Failure&) {  // an object that can't be read counts as missing
    return true;
}

}  // namespace PDF_Base
