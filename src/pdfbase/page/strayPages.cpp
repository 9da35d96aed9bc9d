// Copies of a page have the same resources, annotations and contents. Their entries may differ: some programs
// compress the contents anew, or write down what the page has inherited. So the contents are compared as they
// are when they are unpacked.

#include "pdfbase/page/strayPages.h"

#include <algorithm>
#include <sstream>
#include <utility>
#include <vector>

#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/inheritedEntry.h"
#include "pdfbase/io/abandonedObjects.h"
#include "pdfbase/io/objectWriter.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/io/structureReader.h"
#include "pdfbase/object/stream.h"
#include "platform/digest.h"

namespace PDF_Base {

namespace {

std::string writtenForm(PDFObject* value) {
    const SameNumbers numbers;
    const OutputSecurity plain;
    std::ostringstream text;
    PDFWriter writer(text, numbers, plain, {});
    writer.writeObject(value);
    writer.finish();
    return text.str();
}

}  // namespace

// A script can make pages from a template, which is a page outside the tree.
StrayPages::StrayPages(PDFDocImpl& document, const PDFDictionary& trailer)
    : document_(document),
      known_(frameOf(document, trailer)),
      limit_(document.source.reader ? document.source.reader->sourceLength() : 0) {
    for (const NamedValue& named : readNameTree(document, "/Templates")) {
        if (const auto* const page = objectAs<PDFIndirect>(named.value.get())) {
            known_.insert(page->getReference());
        }
    }
}

IndirectObj StrayPages::shownFor(const IndirectObj& reference) {
    auto* const page =
        known_.contains(reference) ? nullptr : objectAs<PDFDictionary>(document_.parseIndirectObj(reference));
    // Some programs describe marks in contents with a dictionary that has nothing but this type.
    if (!page || !page->isType(PDFName("/Page")) || page->size() == 1) {
        return reference;
    }
    try {
        findPages();
        const auto shown = pages_.find(looksOf(*page));
        return shown == pages_.end() ? IndirectObj() : shown->second;
    } catch (const Failure&) {
        pages_.clear();  // the file is damaged or made to take hours
        return {};
    }
}

void StrayPages::findPages() {
    if (std::exchange(arePagesKnown_, true)) {
        return;
    }
    for (const auto& page : document_.pages.pageList) {
        addPage(*page, false);
    }
    for (const auto& page : document_.pages.deletedPages) {
        addPage(*page, true);
    }
    pages_.erase("");
}

// Adds a page as it was before somebody turned it or wrote on it, because its copy is still like that.
void StrayPages::addPage(const PDFPage& page, bool isDeleted) {
    XRefEntries& entries = document_.source.xrefEntries;
    const auto* const object = objectAs<PDFIndirect>(page.getPageIndObj());
    const auto entry =
        object && page.getOwner() == document_.owner ? entries.find(object->getReference()) : entries.end();
    if (entry == entries.end()) {
        return;
    }
    const PDFSmartPtr<PDFDictionary> original(originalOf(document_, entry->first, entry->second).get());
    if (original) {
        const IndirectObj shown = isDeleted ? IndirectObj() : entry->first;
        const auto [known, isNew] = pages_.try_emplace(looksOf(*original), shown);
        if (!isNew && known->second != entry->first) {
            known->second = IndirectObj();  // which of the two pages is meant isn't certain
        }
    }
}

// Returns a digest of what the page shows; an empty text when it has no contents, or can't be read.
std::string StrayPages::looksOf(PDFDictionary& page) {
    PDFDocument* const owner = document_.owner;
    quillmark::Digest digest(EVP_sha256());
    for (PDFObject* const value :
         {entry(&page, "/Annots", owner),
          static_cast<PDFObject*>(inheritedEntry<PDFDictionary>(&page, "/Resources", owner))}) {
        const std::string text = writtenForm(value);
        limit_.take(text.size());
        digest.add(text + '\n');
    }
    const PDFSmartPtr<PDFObject> contents(entry(&page, "/Contents", owner));
    const auto* const array = objectAs<PDFObjectArray>(contents.get());
    const std::size_t count = array ? array->elements.size() : 1;
    std::size_t length = 0;
    for (std::size_t i = 0; i < count; ++i) {
        PDFObject* const part = array ? followed(array->elements[i].get(), owner) : contents.get();
        const auto* const stream = objectAs<PDFStream>(part);
        std::vector<std::uint8_t> bytes;
        if (stream) {
            const auto [result, work] =
                CountedDecoding(*stream, bytes, std::min(limit_.left(), maximumFilterOutput));
            limit_.take(UnpackingBudget::smallestObject + std::max(work, bytes.size()));
            if (result != FILTER_SUCCESS) {
                return {};
            }
        }
        digest.add({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
        length += bytes.size();
    }
    const std::vector<unsigned char> result = digest.result();
    return length == 0 ? std::string() : std::string(result.begin(), result.end());
}

}  // namespace PDF_Base
