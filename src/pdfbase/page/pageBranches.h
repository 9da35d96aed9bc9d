#pragma once

// For the project's own sources; not installed.

#include <functional>
#include <vector>

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

// An element of /Kids in a node of the page tree: a page, or another node with pages below it.
struct TreeKid {
    IndirectObj reference;
    long pageCount = 1;
};

// Makes new nodes between a node and its kids when there are many kids, and returns the kids that the node
// has then. This helps viewers that fetch a document piece by piece. To find a page, they look at every page
// in front of it, but they can skip a whole node, because a node tells how many pages it has. `add` takes a
// new node into the file and returns its number; the node gets its entries after that. `setParent` changes
// the /Parent of a kid.
std::vector<TreeKid> PDFCORE_EXPORT
withBranches(const IndirectObj& node, std::vector<TreeKid> kids,
             const std::function<IndirectObj(PDFDictionary& added)>& add,
             const std::function<void(const TreeKid& kid, const IndirectObj& parent)>& setParent);

}  // namespace PDF_Base
