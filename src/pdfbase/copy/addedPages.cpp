// A page of another document goes into the page list as it is, and each save copies its objects. When a
// page is added that the list has already, the list gets a copy of the page, with annotations of its own.

#include <algorithm>
#include <istream>
#include <limits>

#include "pdfbase/copy/merging.h"
#include "pdfbase/copy/pageCopy.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/object/entries.h"
#include "platform/digest.h"

namespace PDF_Base {

namespace {

// SHA-256 of the whole source; empty when it can't be read.
std::string digestOf(PDFReader& reader) {
    quillmark::Digest digest(EVP_sha256());
    std::istream& source = *reader.getStream();
    source.clear();
    source.seekg(0);
    std::vector<char> piece(256 * 1024);
    std::int64_t left = reader.sourceLength();
    while (left > 0 && source) {
        source.read(piece.data(), std::min<std::int64_t>(left, static_cast<std::int64_t>(piece.size())));
        digest.add({piece.data(), static_cast<std::size_t>(source.gcount())});
        left -= source.gcount();
    }
    source.clear();
    const std::vector<unsigned char> result = digest.result();
    return left > 0 ? std::string() : std::string(result.begin(), result.end());
}

const std::string& sourceDigest(PDFDocImpl& document) {
    std::string& digest = document.merge.sourceDigest;
    if (digest.empty()) {
        digest = digestOf(*document.source.reader);
    }
    return digest;
}

bool isSameFile(PDFDocImpl& first, PDFDocImpl& second) {
    if (!first.source.reader || !second.source.reader) {
        return false;
    }
    CFileKey keys[2];
    first.getPDFFile(keys[0]);
    second.getPDFFile(keys[1]);
    return keys[0] == keys[1] && !sourceDigest(first).empty() && sourceDigest(first) == sourceDigest(second);
}

// Returns the first known document that holds the same file as `document`. This may be `document` itself.
PDFDocImpl* representative(MergeState& merge, PDFDocImpl& document) {
    const auto [entry, isNew] = merge.sourceKeys.try_emplace(&document, &document);
    if (isNew) {
        const int hash = hashFileKey(document.source.fileId1 + document.source.fileId2);
        const auto [begin, end] = merge.firstSources.equal_range(hash);
        const auto same = std::find_if(
            begin, end, [&](const auto& source) { return isSameFile(*source.second, document); });
        if (same != end) {
            entry->second = same->second;
        } else {
            merge.firstSources.emplace(hash, &document);
        }
    }
    return entry->second;
}

}  // namespace

// The hash function that ELF files use for the names of symbols, but bytes from 128 on count as negative
// numbers.
int hashFileKey(std::string_view bytes) {
    std::uint32_t hash = 0;
    for (const char byte : bytes) {
        hash = (hash << 4) + static_cast<std::uint32_t>(static_cast<signed char>(byte));
        const std::uint32_t top = hash & 0xF0000000U;
        hash = (hash ^ (top >> 24)) & ~top;
    }
    return static_cast<int>(hash);
}

void PDFDocImpl::getPDFFile(CFileKey& key) {
    CFileKey& known = merge.fileKey;
    if (!merge.fileKeyKnown) {
        const std::string identifiers = source.fileId1 + source.fileId2;
        std::copy_n(identifiers.begin(), std::min(identifiers.size(), known.fileId.size()),
                    known.fileId.begin());
        const std::int64_t length = source.reader ? source.reader->sourceLength() : 0;
        known.fileLength = static_cast<int>(std::min<std::int64_t>(length, std::numeric_limits<int>::max()));
        known.filePages = getPageNum();
        std::string values;
        if (PDFDictionary* const information = getFileInfo()) {
            for (const char* name :
                 {"/Title", "/Author", "/Creator", "/CreationDate", "/ModDate", "/Producer"}) {
                const auto* const text = entry<PDFString>(information, name, owner);
                values += text ? text->bytes() : std::string_view();
            }
        }
        known.infoHash = hashFileKey(values);
        merge.fileKeyKnown = source.reader != nullptr;
    }
    key = known;
}

bool PDFDocImpl::addPage(PDFPage* added) {
    PDFSmartPtr<PDFPage> page(added);
    if (!page || !page->getOwner() || !page->getPageDic()) {
        return false;
    }
    loadPages();
    PDFDocImpl& from = *page->getOwner()->getDocImpl();
    const auto referenceOf = [](const PDFPage& of) {
        const auto* const reference = objectAs<PDFIndirect>(of.getPageIndObj());
        return reference ? reference->getReference() : IndirectObj();
    };
    if (page->getDocument() != owner) {
        letterPages.recall(keyOf(page->getPageIndObj(), from));
    }
    const bool isOwnInTree = &from == this && page->getPageDic()->getValueOf("/Parent");
    const bool isCopied = isOwnInTree || isThisPageInDoc(&from, referenceOf(*page)) ||
                          (&from != this && ownVersions.hasOlderFields(*page));
    if (isCopied) {
        const PDFSmartPtr<PDFDictionary> clone = completeCopy(*page);
        const auto cloned = from.addObject(clone.get());
        clone->remove("/StructParents");  // the structure tree describes only the original page
        CopiedFields& fields = merge.copiedFields[&from];
        const OwnAnnotations annotations =
            giveOwnAnnotations(*clone, *cloned, from, fields, referenceOf(*page));
        const auto known = from.merge.copiedPages.find(referenceOf(*page));
        const IndirectObj original =
            known == from.merge.copiedPages.end() ? referenceOf(*page) : known->second.original;
        from.merge.copiedPages[cloned->getReference()] = {original, numberInFile(*page), annotations.fields};
        if (&from == this) {
            clone->remove("/Parent");
        } else {
            from.merge.lentObjects.insert(cloned->getReference());
            for (const auto& object : annotations.objects) {
                from.merge.lentObjects.insert(object->getReference());
            }
        }
        for (const auto& [reference, field] : annotations.fields) {
            if (fields.list(from, *field) && &from == this) {
                appendTo(*entry<PDFObjectArray>(formOf(*this), "/Fields", owner), field->clone(true));
            }
        }
        page = makeObject<PDFPage>(from.owner, cloned.get(), 0, 0);
    }
    page->setAddOwner(owner);
    if (&from != this) {
        page->setEqualDoc(representative(merge, from));
        const bool isChanged = page->getDocument() != from.owner && page->hasOwnDictionary();
        page = page->takenBy(owner);
        if (isChanged) {
            ownVersions.takePage(*page);
        } else if (!isCopied) {
            letterPages.remember(*page);
        }
        const auto copy = from.merge.copiedPages.find(referenceOf(*page));
        if (copy != from.merge.copiedPages.end()) {
            for (const auto& [reference, field] : copy->second.fields) {
                merge.copiedFields[&from].addUnlisted(from, field);
            }
        }
    }
    page->setDestFilePageNo(static_cast<int>(pages.pageList.size()) + 1);
    pages.pageList.push_back(page);
    outline.pageNumbers.forget();
    pages.documentPages.emplace(referenceOf(*page), &from);
    pages.pageEditFlags |= PageListState::PAGE_ADDED;
    return true;
}

}  // namespace PDF_Base
