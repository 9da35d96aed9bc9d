#pragma once

#include <algorithm>
#include <string>

#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"

// Returns the number of pages below a node of the page tree. Also tests /Parent and /Count, because viewers
// rely on them. Raises `mostKids` to the largest number of kids that a node has.
inline long pagesBelow(PDF_Base::PDFDocument& document, PDF_Base::PDFDictionary& node,
                       std::size_t& mostKids) {
    using namespace PDF_Base;
    const auto* const kids = entry<PDFObjectArray>(&node, "/Kids", &document);
    if (!kids) {
        return 1;
    }
    mostKids = std::max(mostKids, kids->elements.size());
    long count = 0;
    for (const auto& kid : kids->elements) {
        auto& below = *followed<PDFDictionary>(kid.get(), &document);
        EXPECT_EQ(entry(&below, "/Parent", &document), &node);
        count += pagesBelow(document, below, mostKids);
    }
    EXPECT_EQ(integerOf(&node, "/Count", &document), count);
    return count;
}

// Expects this number of pages, and no node with many kids. A viewer that looks for a page has to read all
// kids in front of that page.
inline void expectBranches(PDF_Base::PDFDocument& document, long pageCount) {
    std::size_t mostKids = 0;
    auto& root = *PDF_Base::entry<PDF_Base::PDFDictionary>(document.getCatalog(), "/Pages", &document);
    EXPECT_EQ(pagesBelow(document, root, mostKids), pageCount);
    EXPECT_LE(mostKids, 10U);
}
