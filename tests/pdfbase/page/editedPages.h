#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "pdfbase/document/document.h"

// Makes the same edit in a document and in `list`, which tells what each page shows. Positions count from 0.
struct EditedPages {
    enum Edit { INSERT_BLANK, DELETE, SWAP, MOVE };

    // False when the document refuses.
    bool edit(int kind, int first, int second) {
        const auto at = list.begin() + first, other = list.begin() + second;
        switch (kind) {
            case INSERT_BLANK:
                list.insert(at, "");
                return document.insertBlankPage(first + 1, 50, 60, 0);
            case DELETE:
                list.erase(at);
                return document.deletePage(first + 1);
            case SWAP:
                std::iter_swap(at, other);
                return document.swapPage(first + 1, second + 1);
            default:
                first < second ? std::rotate(at, at + 1, other + 1) : std::rotate(other, at, at + 1);
                return document.movePage(first + 1, second + 1);
        }
    }

    PDF_Base::PDFDocument& document;
    std::vector<std::string>& list;
};
