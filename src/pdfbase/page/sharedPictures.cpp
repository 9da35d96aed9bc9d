#include "pdfbase/page/sharedPictures.h"

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>

#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/syntax/characterClass.h"
#include "platform/hexText.h"

namespace PDF_Base {

namespace {

using Names = std::set<std::string, std::less<>>;

// Returns the name with each escape replaced by its byte: /#41 becomes /A.
std::string withoutEscapes(std::string_view name) {
    std::string bytes;
    for (std::size_t at = 0; at < name.size(); ++at) {
        const auto escaped = name[at] == '#' ? quillmark::bytesOfHex(name.substr(at + 1, 2)) : std::nullopt;
        const bool isEscape = escaped && !escaped->empty();
        bytes += isEscape ? static_cast<char>(escaped->front()) : name[at];
        at += isEscape ? 2 : 0;
    }
    return bytes;
}

// Adds the names that stand in the contents. Returns false when the contents can't be read. The limit is for
// all contents together: thousands of pages may show the same large stream.
bool addNames(const PDFStream& stream, Names& names, UnpackingBudget& limit) {
    std::vector<std::uint8_t> bytes;
    const auto [outcome, work] = CountedDecoding(stream, bytes, std::min(limit.left(), maximumFilterOutput));
    const auto stored = static_cast<std::size_t>(stream.getLength());
    limit.take(UnpackingBudget::smallestObject + std::max({work, stored, bytes.size()}));
    if (outcome != FILTER_SUCCESS) {
        return false;
    }
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    for (std::size_t at = 0; (at = text.find('/', at)) != std::string_view::npos;) {
        std::size_t end = at + 1;
        while (end < text.size() && isRegular(static_cast<unsigned char>(text[end]))) {
            ++end;
        }
        if (names.insert(withoutEscapes(text.substr(at, end - at))).second) {
            limit.take(UnpackingBudget::smallestObject);
        }
        at = end;
    }
    return true;
}

// Returns the names in the contents of a page; nothing when a part of the contents can't be read.
std::optional<Names> namesOn(PDFPage& page, UnpackingBudget& limit) {
    Names names;
    PDFObject* const contents = page.getContents();
    if (const auto* const stream = objectAs<PDFStream>(contents)) {
        return addNames(*stream, names, limit) ? std::optional(names) : std::nullopt;
    }
    const auto* const streams = objectAs<PDFObjectArray>(contents);
    for (std::size_t i = 0; streams && i < streams->elements.size(); ++i) {
        const auto* const stream = followed<PDFStream>(streams->elements[i].get(), page.getOwner());
        if (stream && !addNames(*stream, names, limit)) {
            return std::nullopt;
        }
    }
    return names;
}

// Returns how many bytes the contents of a page have in the file.
std::int64_t lengthOfContents(PDFPage& page) {
    PDFObject* const contents = page.getContents();
    const auto* const single = objectAs<PDFStream>(contents);
    const auto* const streams = objectAs<PDFObjectArray>(contents);
    std::int64_t length = single ? single->getLength() : 0;
    for (std::size_t i = 0; streams && i < streams->elements.size(); ++i) {
        const auto* const stream = followed<PDFStream>(streams->elements[i].get(), page.getOwner());
        length += stream ? stream->getLength() : 0;
    }
    return length;
}

// Returns a value that refers to an object of this document; null for other values. Somebody who took a page
// may have added pictures of another document.
const PDFIndirect* ownReference(PDFObject* value, const PDFDocImpl& document) {
    const auto* const reference = objectAs<PDFIndirect>(value);
    return reference && (!reference->getDoc() || reference->getDoc() == document.owner) ? reference : nullptr;
}

PDFDictionary* resourcesOf(PDFPage& page) {
    constexpr int deepestTree = 1000;  // the nodes of a damaged file may form a circle
    PDFDictionary* node = page.getPageDic();
    PDFDictionary* resources = nullptr;
    for (int level = 0; node && !resources && level < deepestTree; ++level) {
        resources = entry<PDFDictionary>(node, "/Resources", page.getOwner());
        node = entry<PDFDictionary>(node, "/Parent", page.getOwner());
    }
    return resources;
}

// Finds out which of the candidates the wanted pages don't need.
class NeededObjects {
public:
    NeededObjects(PDFDocImpl& document, std::set<IndirectObj> candidates, UnpackingBudget& limit)
        : document_(document), unneeded_(std::move(candidates)), limit_(limit) {}

    // Adds the list of pictures in the resources of a page or of the document's form. Of such a list, only
    // the pictures that something draws are needed. A form that the page draws may use pictures of this list
    // that the form's own resources don't have. A picture whose name in the list has an escape, such as /#41,
    // always counts as needed, because contents may write the same name as /A.
    void addList(PDFDictionary* pictures) {
        lists_.insert(pictures);
        for (const auto& [name, picture] : pictures->entries()) {
            if (name.find('#') != std::string::npos) {
                add(picture.get());
            }
        }
    }
    void add(PDFObject* value) { open_.push_back(value); }
    void addEntries(PDFDictionary* dictionary, std::initializer_list<std::string_view> without) {
        for (const auto& [key, value] : dictionary ? dictionary->entries() : PDFDictionary::Entries()) {
            if (std::ranges::find(without, key) == without.end()) {
                add(value.get());
            }
        }
    }
    void addNamed(PDFDictionary* pictures, const std::optional<Names>& names) {
        if (!names) {
            addEntries(pictures, {});
            return;
        }
        limit_.take(UnpackingBudget::smallestObject * (names->size() + 1));
        for (const std::string& name : *names) {
            add(pictures->getValueOf(PDFName(name)));
        }
    }

    std::set<IndirectObj> unneeded() {
        while (!open_.empty() && !unneeded_.empty()) {
            PDFObject* value = open_.back();
            open_.pop_back();
            if (const auto* const reference = ownReference(value, document_)) {
                unneeded_.erase(reference->getReference());
            }
            value = followed(value, document_.owner);
            const auto* const stream = objectAs<PDFStream>(value);
            auto* const dictionary = stream ? stream->getParam() : objectAs<PDFDictionary>(value);
            const auto* const array = objectAs<PDFObjectArray>(value);
            if (lists_.contains(dictionary) || ((array || dictionary) && !known_.insert(value).second)) {
                continue;
            }
            limit_.take(UnpackingBudget::smallestObject);  // thousands of pages may need the same objects
            if (array) {
                for (const auto& element : array->elements) {
                    add(element.get());
                }
            } else if (dictionary && !dictionary->isType(PDFName("/Page")) &&
                       !dictionary->isType(PDFName("/Pages"))) {
                addEntries(dictionary, {"/Parent"});
                addBorrowed(*dictionary, stream);
            }
        }
        return unneeded_;
    }

private:
    // Adds the pictures that forms, patterns and Type 3 fonts use without having them in their own resources.
    // Most viewers then look for the picture in the resources of the page. Also adds the pictures that an
    // object uses whose own resources have one of the lists.
    void addBorrowed(PDFDictionary& dictionary, const PDFStream* stream) {
        const auto kind = nameOf(&dictionary, "/Subtype", document_.owner);
        const bool isPattern = stream && dictionary.getValueOf("/PatternType");
        auto* const resources = entry<PDFDictionary>(&dictionary, "/Resources", document_.owner);
        auto* const own = entry<PDFDictionary>(resources, "/XObject", document_.owner);
        const bool hasList = lists_.contains(own);
        if (kind != "/Form" && kind != "/Type3" && !isPattern && !hasList) {
            return;
        }
        Names names;
        // The contents of other objects, such as templates of pages, aren't read.
        bool areKnown = stream ? addNames(*stream, names, limit_) : kind == "/Type3";
        auto* const letters = entry<PDFDictionary>(&dictionary, "/CharProcs", document_.owner);
        for (const auto& [name, drawing] : letters ? letters->entries() : PDFDictionary::Entries()) {
            limit_.take(UnpackingBudget::smallestObject);  // thousands of fonts may share these letters
            const auto* const letter = followed<PDFStream>(drawing.get(), document_.owner);
            areKnown = areKnown && (!letter || addNames(*letter, names, limit_));
        }
        if (own && !hasList) {
            std::erase_if(names, [own](const std::string& name) { return own->getValueOf(PDFName(name)); });
        }
        for (PDFDictionary* const list : lists_) {
            addNamed(list, areKnown ? std::optional(names) : std::nullopt);
        }
    }

    PDFDocImpl& document_;
    std::set<IndirectObj> unneeded_;
    UnpackingBudget& limit_;
    std::set<PDFDictionary*> lists_;
    std::set<const PDFObject*> known_;
    std::vector<PDFObject*> open_;
};

}  // namespace

std::set<IndirectObj> picturesOnlyOn(PDFDocImpl& document, const std::vector<PDFPage*>& unwanted,
                                     const std::vector<PDFPage*>& wanted) try {
    UnpackingBudget limit(document.source.reader ? document.source.reader->sourceLength() : 0);
    const auto listOf = [&](PDFPage* page) {
        return entry<PDFDictionary>(resourcesOf(*page), "/XObject", document.owner);
    };
    std::set<IndirectObj> candidates;
    std::set<PDFDictionary*> lists;
    const auto addList = [&](PDFDictionary* list) {
        if (list && lists.insert(list).second) {
            for (const auto& [name, picture] : list->entries()) {
                if (const auto* const reference = ownReference(picture.get(), document)) {
                    candidates.insert(reference->getReference());
                }
            }
        }
    };
    for (PDFPage* const page : wanted) {
        addList(listOf(page));
    }
    auto* const form = entry<PDFDictionary>(document.getCatalog(), "/AcroForm", document.owner);
    auto* const formResources = entry<PDFDictionary>(form, "/DR", document.owner);
    addList(entry<PDFDictionary>(formResources, "/XObject", document.owner));
    std::set<IndirectObj> drawn;
    for (PDFPage* const page : unwanted) {
        PDFDictionary* const list = candidates.empty() ? nullptr : listOf(page);
        const std::optional<Names> names = list ? namesOn(*page, limit) : std::nullopt;
        for (const std::string& name : names ? *names : Names()) {
            const auto* const reference = ownReference(list->getValueOf(PDFName(name)), document);
            if (reference && candidates.contains(reference->getReference())) {
                drawn.insert(reference->getReference());
            }
        }
    }
    if (drawn.empty()) {
        return drawn;
    }
    NeededObjects needed(document, std::move(drawn), limit);
    for (const char* const key : {"/AcroForm", "/Names"}) {
        needed.add(document.getCatalog()->getValueOf(key));
    }
    for (PDFDictionary* const list : lists) {
        needed.addList(list);
    }
    for (PDFPage* const page : wanted) {
        needed.addEntries(page->getPageDic(), {"/Parent", "/Contents", "/Resources"});
        needed.addEntries(resourcesOf(*page), {"/XObject"});
        if (PDFDictionary* const list = listOf(page)) {
            needed.addNamed(list, namesOn(*page, limit));
        }
    }
    return needed.unneeded();
} catch (const Failure&) {
    return {};  // the file is damaged or made to take hours: the pictures stay
}

PDFSmartPtr<PDFDictionary> picturesNeededOn(PDFPage& page, PDFDictionary& list, UnpackingBudget& limit) try {
    constexpr std::int64_t memoryOfPicture = 100;  // that its entry in the list takes, at least
    if (lengthOfContents(page) > memoryOfPicture * list.size()) {
        return nullptr;
    }
    PDFDocImpl& document = *page.getOwner()->getDocImpl();
    std::set<IndirectObj> candidates;
    for (const auto& [name, picture] : list.entries()) {
        if (const auto* const reference = ownReference(picture.get(), document)) {
            candidates.insert(reference->getReference());
        }
    }
    NeededObjects needed(document, std::move(candidates), limit);
    needed.addList(&list);
    needed.addEntries(page.getPageDic(), {"/Parent", "/Contents", "/Resources"});
    needed.addEntries(resourcesOf(page), {"/XObject"});
    needed.addNamed(&list, namesOn(page, limit));
    const std::set<IndirectObj> unneeded = needed.unneeded();
    const auto kept = makeObject<PDFDictionary>();
    for (const auto& [name, picture] : list.entries()) {
        const auto* const reference = ownReference(picture.get(), document);
        if (!reference || !unneeded.contains(reference->getReference())) {
            kept->store(name, picture->clone(true).get());
        }
    }
    return kept;
} catch (const Failure&) {
    return nullptr;
}

}  // namespace PDF_Base
