#pragma once

#include <cstddef>
#include <map>
#include <vector>

#include "linearizer/objectUse.h"

namespace PDF_Linearizer {

// The order of the objects in an optimised file: what is needed to open the document, the page that is shown
// first, the other pages each by itself, what several of them share, and last what no page needs.
struct Sections {
    using Objects = std::vector<ObjectUse::Index>;

    // Objects that stand together because of one entry of the catalog or trailer.
    enum Group {
        ENCRYPTION,
        VIEWER_PREFERENCES,
        OPEN_ACTION,
        THREADS,
        FORM,
        PAGE_MODE,
        PAGE_TREE,
        THUMBNAILS,
        PAGE_LABELS,
        NAMES,
        STRUCTURE,
        OTHERS,
        INFORMATION,
        groupCount
    };

    Objects head;  // the catalog first
    Objects firstPage;
    Objects bookmarks;
    bool bookmarksWithFirstPage = false;
    std::vector<Objects> pages;  // the objects of each page; empty for the page that is shown first
    Objects shared;
    Objects rest;

    std::map<Group, Objects> groups;
    // For each page with a thumbnail, the objects that only this thumbnail needs. The thumbnail's picture
    // comes first.
    std::map<std::size_t, Objects> thumbnails;
    Objects sharedThumbnails;
    // For each page, its objects that stand in the first page or in `shared`.
    std::vector<Objects> sharedByPage;
    // Whether an object is shown by a page or thumbnail, although it stands in `rest`.
    std::vector<bool> isShown;
};

// `firstPage` counts from 0.
Sections arrangeSections(const ObjectUse& use, const PreparedObjects& objects, std::size_t firstPage,
                         bool bookmarksWithFirstPage);

}  // namespace PDF_Linearizer
