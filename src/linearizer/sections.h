#pragma once

#include <cstddef>
#include <map>
#include <vector>

#include "linearizer/objectUse.h"

namespace PDF_Linearizer {

// The order of the objects in a file for the web: what is needed to open the document, the page that is shown
// first, the other pages each by itself, what several of them share, and last everything else.
struct Sections {
    using Objects = std::vector<ObjectUse::Index>;

    // The kinds of objects in `head` and `rest`. Objects of one kind stand together.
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
    // The objects that only the thumbnail of one page needs, by the index of the page. The thumbnail's
    // picture comes first. A thumbnail whose picture is also used elsewhere isn't listed.
    std::map<std::size_t, Objects> thumbnails;
    Objects sharedThumbnails;
    // For each page, its objects that stand in `firstPage` or `shared`, or in `bookmarks` if these stand with
    // the first page. Empty for the page that is shown first. When very many objects are shared, these lists
    // aren't complete.
    std::vector<Objects> sharedByPage;
    // True for the objects of thumbnails, and for objects of `rest` that a page shows. They aren't packed
    // into object streams, so that viewers can fetch each of them alone.
    std::vector<bool> isShown;
};

// `firstPage` counts from 0.
Sections arrangeSections(const ObjectUse& use, const PreparedObjects& objects, std::size_t firstPage,
                         bool bookmarksWithFirstPage);

}  // namespace PDF_Linearizer
