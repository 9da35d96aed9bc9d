// The page tree is read once. A list holds the nodes whose kids are still being read. Pages get the entries
// that they inherit, and the nodes lose these entries. There are few nodes, so their changed copies stay in
// memory. Only the output gets the copies; the document keeps its own nodes.

#include "linearizer/preparedObjects.h"

#include <algorithm>
#include <set>

#include "pdfbase/io/structureReader.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/page/pageBranches.h"
#include "pdfbase/signature/placeholder.h"

namespace PDF_Linearizer {

using namespace PDF_Base;

namespace {

constexpr std::array<const char*, 4> inheritedKeys = {"/Resources", "/MediaBox", "/CropBox", "/Rotate"};

const PDFName* typeOf(const PDFDictionary& dictionary) {
    return followed<PDFName>(dictionary.getValueOf("/Type"));
}

}  // namespace

// A node of the page tree whose kids are being read.
struct PreparedObjects::Node {
    IndirectObj reference;
    PDFSmartPtr<PDFDictionary> dictionary;  // a copy
    PDFSmartPtr<PDFObjectArray> kids;       // a copy of its /Kids
    std::size_t next = 0;
    std::size_t inherited = 0;
    bool hasNewKids = false;
    std::size_t pagesBefore = 0;
    std::vector<TreeKid> found = {};  // the pages and usable nodes among the kids read so far
};

PreparedObjects::PreparedObjects(FileContents& contents) : contents_(contents), inherited_(1) {
    const auto* const root = objectAs<PDFIndirect>(contents.trailer().getValueOf("/Root"));
    const auto reference = root ? contents.numberOf(*root) : std::nullopt;
    const PDFSmartPtr<PDFDictionary> catalog(reference ? contents.load(*reference).get() : nullptr);
    if (!catalog) {
        throw Failure(Failure::READING, "no catalog");
    }
    catalog_ = *reference;
    needObject(*catalog, catalog_, "/Outlines");
    readTree();
    if (pages_.empty()) {
        throw Failure(Failure::READING, "no pages");
    }
}

// Returns the object to which an entry refers. A dictionary that stands directly in the entry becomes an
// object of its own. In all other cases, the result is IndirectObj().
IndirectObj PreparedObjects::needObject(PDFDictionary& holder, const IndirectObj& holderReference,
                                        const char* key) {
    PDFObject* const value = holder.getValueOf(key);
    if (const auto* const reference = objectAs<PDFIndirect>(value)) {
        return contents_.numberOf(*reference, holderReference).value_or(IndirectObj());
    }
    if (!objectAs<PDFDictionary>(value)) {
        return {};
    }
    const IndirectObj added = contents_.add(*value->clone(true));
    const PDFSmartPtr<PDFObject> copy = holder.clone(true);
    objectAs<PDFDictionary>(copy.get())->put(key, new PDFIndirect(added));
    contents_.replace(holderReference, *copy);
    return added;
}

void PreparedObjects::readTree() {
    PDFSmartPtr<PDFDictionary> dictionary(contents_.load(catalog_).get());
    const IndirectObj root = needObject(*dictionary, catalog_, "/Pages");
    dictionary = contents_.load(root).get();
    if (!dictionary) {
        return;
    }
    std::set<IndirectObj> visited = {root};
    std::vector<Node> open;
    open.push_back(enter(root, *dictionary, 0));
    while (!open.empty()) {
        Node& node = open.back();
        if (!node.kids || node.next == node.kids->elements.size()) {
            leave(node);
            const TreeKid left{node.reference, static_cast<long>(pages_.size() - node.pagesBefore)};
            open.pop_back();
            if (!open.empty()) {
                open.back().found.push_back(left);
            }
            continue;
        }
        const std::size_t place = node.next++;
        PDFObject* const kid = node.kids->elements[place].get();
        IndirectObj reference;
        if (const auto* const named = objectAs<PDFIndirect>(kid)) {
            reference = contents_.numberOf(*named, node.reference).value_or(IndirectObj());
        } else if (objectAs<PDFDictionary>(kid)) {
            reference = contents_.add(*kid);
            node.kids->elements[place] = makeObject<PDFIndirect>(reference);
            node.hasNewKids = true;
        }
        dictionary = contents_.load(reference).get();
        if (!dictionary) {
            continue;
        }
        const PagePart part = partOfPageTree(*dictionary);
        if (part == PagePart::NODE && visited.insert(reference).second) {
            const std::size_t inherited = node.inherited;
            open.push_back(enter(reference, *dictionary, inherited));
        } else if (part == PagePart::PAGE) {
            addPage(node, reference, *dictionary, place);
            node.found.push_back({pages_.back()});
        }
    }
}

// Finishes a node when all pages below it are known. When a node has many kids, new nodes are put between the
// node and its kids. This isn't done when one of the kids is neither a page nor a usable node.
void PreparedObjects::leave(Node& node) {
    if (node.kids && node.found.size() == node.kids->elements.size()) {
        const auto kids = withBranches(
            node.reference, std::move(node.found),
            [this](PDFDictionary& added) { return contents_.add(added); },
            [this](const TreeKid& kid, const IndirectObj& parent) {
                if (const auto page = places_.find(kid.reference); page != places_.end()) {
                    page->second.parent = parent;
                } else {
                    const PDFSmartPtr<PDFDictionary> below(contents_.load(kid.reference).get());
                    below->put("/Parent", new PDFIndirect(parent));
                }
            });
        if (kids.size() != node.kids->elements.size()) {
            node.kids = makeObject<PDFObjectArray>();
            for (const TreeKid& kid : kids) {
                appendTo(*node.kids, makeObject<PDFIndirect>(kid.reference));
            }
            node.hasNewKids = true;
        }
    }
    if (node.hasNewKids) {
        node.dictionary->put("/Kids", node.kids);
    }
}

PreparedObjects::Node PreparedObjects::enter(const IndirectObj& reference, PDFDictionary& original,
                                             std::size_t inherited) {
    Node node{.reference = reference,
              .dictionary = {},
              .kids = {},
              .inherited = inherited,
              .pagesBefore = pages_.size()};
    node.dictionary = original.clone(true).get();
    PDFObject* const kids = node.dictionary->getValueOf("/Kids");
    const auto* const elsewhere = objectAs<PDFIndirect>(kids);
    const auto list = elsewhere ? contents_.numberOf(*elsewhere, reference) : std::nullopt;
    const PDFSmartPtr<PDFObject> array(list ? contents_.load(*list).get() : kids);
    node.kids = array ? array->clone(true).get() : nullptr;
    node.inherited = inheritFrom(node, inherited);
    if (node.inherited != inherited || !typeOf(original)) {
        node.dictionary->put("/Type", new PDFName("/Pages"));
    }
    contents_.replace(reference, *node.dictionary);
    return node;
}

// Pages inherit some entries of a node. This function removes these entries from the node and stores them in
// `inherited_`. Returns the place in `inherited_` for the pages below the node.
std::size_t PreparedObjects::inheritFrom(Node& node, std::size_t above) {
    PDFDictionary& dictionary = *node.dictionary;
    std::size_t place = above;
    for (std::size_t i = 0; i < inheritedKeys.size(); ++i) {
        Value value(dictionary.getValueOf(inheritedKeys[i]));
        if (!value) {
            continue;
        }
        dictionary.remove(inheritedKeys[i]);
        if (!contents_.hasValue(value.get(), node.reference)) {
            continue;
        }
        if (!objectAs<PDFIndirect>(value.get()) && (i == 0 || textLength(*value) > longestRepeated)) {
            // The value becomes an object that the pages below the node share.
            value = makeObject<PDFIndirect>(contents_.add(*value));
        }
        if (place == above) {
            inherited_.push_back(Inherited(inherited_[above]));
            place = inherited_.size() - 1;
        }
        inherited_[place][i] = value;
    }
    return place;
}

void PreparedObjects::addPage(Node& node, const IndirectObj& reference, PDFDictionary& page,
                              std::size_t place) {
    constexpr std::size_t memoryOfPage = 1000;
    const auto [known, isNew] = places_.try_emplace(reference, PagePlace{node.inherited, reference});
    if (isNew) {
        pages_.push_back(reference);
        return;
    }
    contents_.repetition().take(memoryOfPage + textLength(page));
    const IndirectObj original = known->second.original;
    const IndirectObj second = contents_.add(*makeObject<PDFNull>());
    places_.emplace(second, PagePlace{node.inherited, original});
    pages_.push_back(second);
    node.kids->elements[place] = makeObject<PDFIndirect>(second);
    node.hasNewKids = true;
}

PreparedObjects::Value PreparedObjects::load(const IndirectObj& reference) {
    const auto place = places_.find(reference);
    const Value object = contents_.load(place == places_.end() ? reference : place->second.original);
    auto* const dictionary = objectAs<PDFDictionary>(object.get());
    if (!dictionary) {
        return object;
    }
    return place == places_.end() ? withPlaceholder(reference, *dictionary)
                                  : completed(*dictionary, place->second);
}

PreparedObjects::Value PreparedObjects::completed(PDFDictionary& page, const PagePlace& place) const {
    const Inherited& inherited = inherited_[place.inherited];
    Value copy;
    const auto change = [&](const char* key, const Value& value) {
        if (!copy) {
            copy = page.clone(true);
        }
        objectAs<PDFDictionary>(copy.get())->put(key, value);
    };
    const auto complete = [&](const char* key, const Value& value) {
        if (value && !isPresent(page.getValueOf(key))) {
            change(key, value->clone(true));
        }
    };
    complete("/Type", makeObject<PDFName>("/Page"));
    if (place.parent != IndirectObj()) {
        const auto parent = makeObject<PDFIndirect>(place.parent);
        if (const auto* const old = objectAs<PDFIndirect>(page.getValueOf("/Parent"))) {
            // In a page that was copied from another document, a reference that names no document leads into
            // that other document.
            parent->setDoc(old->getDoc());
        }
        change("/Parent", parent);
    }
    for (std::size_t i = 0; i < inheritedKeys.size(); ++i) {
        complete(inheritedKeys[i], inherited[i]);
    }
    return copy ? copy : Value(&page);
}

// A signature dictionary may have empty room, into which another program will put a signature later. Returns
// a copy in which this room has the form that such programs expect. Returns other dictionaries unchanged.
PreparedObjects::Value PreparedObjects::withPlaceholder(const IndirectObj& reference,
                                                        PDFDictionary& signature) {
    const auto& entries = signature.entries();
    const auto contents = entries.find("/Contents");
    if (contents == entries.end() || !objectAs<PDFString>(contents->second.get()) ||
        entries.contains("/ByteRange") || !isSignature(signature)) {
        return Value(&signature);
    }
    const auto stored = contents_.storedString(reference, "/Contents");
    const bool isEmptyRoom = stored && !stored->empty() &&
                             std::all_of(stored->begin(), stored->end(), [](char c) { return c == '\0'; });
    if (!isEmptyRoom) {
        return Value(&signature);
    }
    const Value copy = signature.clone(true);
    objectAs<PDFDictionary>(copy.get())->put("/Contents", makePlaceholder(stored->size() * 2).get());
    return copy;
}

bool isSignature(const PDFDictionary& dictionary) {
    const auto& entries = dictionary.entries();
    const auto contents = entries.find("/Contents");
    if (contents == entries.end()) {
        return false;
    }
    const auto* const type = objectAs<PDFName>(dictionary.getValueOf("/Type"));
    return entries.contains("/ByteRange") || objectAs<PDFOriginObj>(contents->second.get()) ||
           (type && (*type == "/Sig" || *type == "/DocTimeStamp"));
}

}  // namespace PDF_Linearizer
