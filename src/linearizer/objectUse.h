#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "linearizer/preparedObjects.h"

namespace PDF_Linearizer {

// What a page uses an object for. The objects of a page stand in the file in the order of these values, so
// that viewers can begin to draw the page before all its objects have arrived.
enum class PageUse : std::uint8_t {
    annotation,
    bead,
    content,
    resource,
    font,
    otherResource,
    drawnObject,
    fontFile,
    other,
};

// Lists all objects that can be reached from the trailer, and the references between them. To find the
// references, each object is read once. The objects themselves aren't kept.
class ObjectUse {
public:
    using Index = std::uint32_t;  // the place of an object in objects()
    static constexpr Index none = 0xFFFFFFFF;

    struct Object {
        IndirectObj reference;
        std::uint32_t firstReference = 0;
        std::uint32_t referenceCount = 0;
        PageUse use = PageUse::other;
        bool exists = false;  // if false, references to the object are written as null
        bool isPage = false;  // true also for a page outside the page tree
        bool isStream = false;
        bool isSignature = false;
    };
    struct Reference {
        Index target : 30;
        std::uint32_t kind : 2;
    };
    // Only pages have references of the kinds TO_PARENT and TO_THUMBNAIL. With TO_STRUCTURE, bookmarks and
    // destinations name a part of the document's structure. All other references are ORDINARY.
    enum ReferenceKind : std::uint32_t { ORDINARY, TO_PARENT, TO_THUMBNAIL, TO_STRUCTURE };

    explicit ObjectUse(PreparedObjects& objects);

    const std::vector<Object>& objects() const { return objects_; }
    std::span<const Reference> referencesOf(Index object) const {
        return std::span(references_)
            .subspan(objects_[object].firstReference, objects_[object].referenceCount);
    }
    Index find(const IndirectObj& reference) const;  // `none` for an unknown object

    // For each entry of the catalog or the trailer, the objects to which the value of the entry refers.
    // trailerEntries() leaves out /Root, which refers to the catalog.
    using Entries = std::map<std::string, std::vector<Index>>;
    const Entries& catalogEntries() const { return catalogEntries_; }
    const Entries& trailerEntries() const { return trailerEntries_; }

private:
    struct Value {
        PDF_Base::PDFObject* object;
        PageUse use;
        std::uint32_t kind;
    };

    Index add(const IndirectObj& reference, PageUse use);
    void read(Index object);
    // Collects the references in a value, and in the arrays and dictionaries inside this value. `holder` is
    // the object in which the value stands.
    void collect(Value value, const IndirectObj& holder, std::vector<Reference>& found);
    void openEntries(const PDF_Base::PDFDictionary& dictionary, const Value& from, bool isPage,
                     bool isStream);
    void readEntries(const PDF_Base::PDFDictionary& dictionary, const IndirectObj& holder, Entries& entries);

    PreparedObjects& prepared_;
    std::vector<Object> objects_;
    std::vector<Reference> references_;
    std::unordered_map<std::uint64_t, Index> indices_;
    Entries catalogEntries_;
    Entries trailerEntries_;
    std::vector<Value> open_;
};

}  // namespace PDF_Linearizer
