#include "linearizer/fileLayout.h"

#include <algorithm>

namespace PDF_Linearizer {

namespace {

constexpr std::size_t mostPacked = 100;

}  // namespace

FileLayout::FileLayout(const ObjectUse& use, const Sections& sections, bool packsObjects)
    : use_(use),
      packsObjects_(packsObjects),
      standsAlone_(sections.isShown),
      numbers_(use.objects().size()),
      itemOf_(use.objects().size()) {
    // Objects that a viewer needs before anything else aren't packed into object streams.
    standsAlone_[sections.head.front()] = true;
    for (const auto group : {Sections::ENCRYPTION, Sections::VIEWER_PREFERENCES, Sections::OPEN_ACTION}) {
        if (const auto found = sections.groups.find(group); found != sections.groups.end()) {
            for (const ObjectUse::Index object : found->second) {
                standsAlone_[object] = true;
            }
        }
    }
    // The objects of the encryption dictionary aren't packed either, even when they belong to another group.
    if (const auto found = use.trailerEntries().find("/Encrypt"); found != use.trailerEntries().end()) {
        for (const ObjectUse::Index object : found->second) {
            standsAlone_[object] = true;
        }
    }

    const ItemRange head = add(sections.head);
    firstPage = add(sections.firstPage);
    if (sections.bookmarksWithFirstPage) {
        firstPage.end = add(sections.bookmarks).end;
    }
    frontEnd = items.size();
    for (const Sections::Objects& page : sections.pages) {
        pages.push_back(page.empty() ? firstPage : add(page));
    }
    shared = add(sections.shared);
    add(sections.rest);
    if (!sections.bookmarksWithFirstPage) {
        add(sections.bookmarks);
    }

    unsigned next = 1;
    const ItemRange front{head.begin, frontEnd};
    const ItemRange behind{frontEnd, items.size()};
    number(behind, next);
    if (packsObjects) {
        mainReferencesNumber = next++;
        numberPacked(behind, next);
    }
    parametersNumber = next++;
    number(front, next);
    if (packsObjects) {
        frontReferencesNumber = next++;
    }
    hintsNumber = next++;
    if (packsObjects) {
        numberPacked(front, next);
    }
    size = next;
}

bool FileLayout::isPacked(ObjectUse::Index index) const {
    const ObjectUse::Object& object = use_.objects()[index];
    return packsObjects_ && !standsAlone_[index] && !object.isPage && !object.isStream && !object.isSignature;
}

ItemRange FileLayout::add(const Sections::Objects& objects) {
    const std::size_t begin = items.size();
    constexpr std::size_t none = ~std::size_t{0};
    std::size_t open = none;  // the newest object stream
    for (const ObjectUse::Index object : objects) {
        const bool packed = isPacked(object);
        std::size_t item = packed ? open : none;
        if (item == none || items[item].objects.size() == mostPacked) {
            item = items.size();
            items.push_back({.objects = {}, .isObjectStream = packed});
            if (packed) {
                open = item;
            }
        }
        items[item].objects.push_back(object);
        itemOf_[object] = static_cast<std::uint32_t>(item);
    }
    return {begin, items.size()};
}

void FileLayout::number(ItemRange range, unsigned& next) {
    for (std::size_t item = range.begin; item < range.end; ++item) {
        items[item].number = next++;
        if (!items[item].isObjectStream) {
            numbers_[items[item].objects.front()] = items[item].number;
        }
    }
}

void FileLayout::numberPacked(ItemRange range, unsigned& next) {
    for (std::size_t item = range.begin; item < range.end; ++item) {
        if (items[item].isObjectStream) {
            for (const ObjectUse::Index object : items[item].objects) {
                numbers_[object] = next++;
            }
        }
    }
}

std::optional<ItemRange> FileLayout::rangeOf(const Sections::Objects& objects) const {
    std::vector<std::size_t> found;
    for (const ObjectUse::Index object : objects) {
        found.push_back(itemOf_[object]);
    }
    std::sort(found.begin(), found.end());
    found.erase(std::unique(found.begin(), found.end()), found.end());
    if (found.empty() || found.back() - found.front() + 1 != found.size()) {
        return std::nullopt;
    }
    return ItemRange{found.front(), found.back() + 1};
}

}  // namespace PDF_Linearizer
