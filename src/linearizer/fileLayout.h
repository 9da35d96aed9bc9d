#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "linearizer/sections.h"

namespace PDF_Linearizer {

// A part of the file that stands by itself: an object, or an object stream, in which other objects are
// packed. `length` and `text` are filled later, when the item is written for the first time to measure it.
struct FileItem {
    Sections::Objects objects;
    bool isObjectStream = false;
    unsigned number = 0;
    std::int64_t length = 0;  // up to the next item
    std::string text = {};    // the bytes of the item; empty when they aren't kept in memory
};

struct ItemRange {
    std::size_t begin = 0;
    std::size_t end = 0;

    std::size_t size() const { return end - begin; }
};

// The items in the order of the file, and the number of every object. The front of the file ends with the
// first page. The objects behind the front have the lowest numbers, from 1 on. The objects of the front have
// the higher numbers. The file has two lists of cross references, one for each of these parts.
class FileLayout {
public:
    FileLayout(const ObjectUse& use, const Sections& sections, bool packsObjects);

    std::vector<FileItem> items;

    // The places of the sections in `items`. `firstPage` includes the bookmarks if they stand with the first
    // page.
    ItemRange firstPage;
    std::vector<ItemRange> pages;
    ItemRange shared;
    std::size_t frontEnd = 0;  // the first item behind the first page

    unsigned parametersNumber = 0;  // the lowest number in the front
    unsigned hintsNumber = 0;
    // The numbers of the two cross-reference streams; 0 when there are none.
    unsigned frontReferencesNumber = 0;
    unsigned mainReferencesNumber = 0;
    unsigned size = 0;  // one above the highest number

    unsigned numberOf(ObjectUse::Index object) const { return numbers_[object]; }  // 0: not in the file
    std::size_t itemOf(ObjectUse::Index object) const { return itemOf_[object]; }
    // Returns the items that hold these objects. Returns nothing when there are no objects, or when the items
    // don't follow each other.
    std::optional<ItemRange> rangeOf(const Sections::Objects& objects) const;

private:
    ItemRange add(const Sections::Objects& objects);
    bool isPacked(ObjectUse::Index object) const;
    void number(ItemRange range, unsigned& next);
    void numberPacked(ItemRange range, unsigned& next);

    const ObjectUse& use_;
    const bool packsObjects_;
    std::vector<bool> standsAlone_;
    std::vector<unsigned> numbers_;
    std::vector<std::uint32_t> itemOf_;
};

}  // namespace PDF_Linearizer
