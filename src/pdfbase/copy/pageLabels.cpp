// Viewers show a label for each page, such as "iv" or "A-3". The catalog's /PageLabels says at which places
// of the page list a new row of labels begins, and how its first label reads. When pages come, go or move,
// the rows would stand on other pages. So a save writes new rows, which give each page the label that it has
// in the file it comes from.

#include <algorithm>
#include <iterator>
#include <limits>

#include "pdfbase/copy/merging.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/objectWriter.h"
#include "pdfbase/io/structureReader.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

namespace {

// The rows of a document, by the places at which they begin. The first page has the place 0.
using LabelRows = std::map<std::int64_t, PDFObject*>;

LabelRows labelRowsOf(PDFDocImpl& document) {
    auto* const tree = entry<PDFDictionary>(document.getCatalog(), "/PageLabels", document.owner);
    LabelRows rows = readNumberTree(tree, document.owner);
    std::erase_if(rows, [&](const auto& row) {
        return row.first < 0 || !followed<PDFDictionary>(row.second, document.owner);
    });
    return rows;
}

// In a document that was made without a file, the pages have their present numbers.
int numberInSource(const PDFPage& page) {
    PDFDocImpl& source = *page.getOwner()->getDocImpl();
    const auto* const reference = objectAs<PDFIndirect>(page.getPageIndObj());
    return source.source.reader || !reference
               ? numberInFile(page)
               : source.outline.pageNumbers.find(source, reference->getReference(), &source);
}

// Where the label of a page comes from.
struct LabelSource {
    PDFDocument* document = nullptr;
    int page = 0;                                // its number there; 0 for a page that was inserted
    const LabelRows::value_type* row = nullptr;  // null when the page is in no row
};

class NewLabels {
public:
    explicit NewLabels(SavePlan& plan) : plan_(plan) {}

    // Adds the label of the next page.
    void add(const LabelSource& label) {
        const bool continues = last_.page != 0 && label.page == last_.page + 1 &&
                               label.document == last_.document && label.row == last_.row;
        if (!continues) {
            appendTo(*rows_, new PDFNumeric(pageCount_));
            appendTo(*rows_, rowFrom(label).get());
        }
        last_ = label;
        ++pageCount_;
    }

    PDFSmartPtr<PDFIndirect> write() {
        const auto tree = makeObject<PDFDictionary>();
        tree->put("/Nums", rows_.get());
        return makeObject<PDFIndirect>(plan_.add(*tree));
    }

private:
    PDFSmartPtr<PDFDictionary> rowFrom(const LabelSource& label) {
        const auto row = makeObject<PDFDictionary>();
        if (label.page == 0) {
            row->put("/P", new PDFString);  // the label is empty
            return row;
        }
        auto* const old = label.row ? followed<PDFDictionary>(label.row->second, label.document) : nullptr;
        const auto style = old ? nameOf(old, "/S", label.document) : "/D";
        if (style && style->size() == 2) {  // each style has one letter
            row->put("/S", new PDFName(*style));
        }
        if (auto* const prefix = entry<PDFString>(old, "/P", label.document)) {
            row->put("/P", copyOf(*prefix));
        }
        const std::int64_t first = std::min<std::int64_t>(integerOf(old, "/St", label.document).value_or(1),
                                                          std::numeric_limits<std::int32_t>::max());
        row->setValue("/St", static_cast<long>(first + label.page - 1 - (label.row ? label.row->first : 0)));
        return row;
    }

    // A long prefix becomes an object that the rows share, because a small file can have thousands of rows
    // with the same prefix of megabytes.
    PDFSmartPtr<PDFObject> copyOf(PDFString& prefix) {
        if (prefix.bytes().size() <= longestRepeated) {
            return prefix.clone(true);
        }
        PDFSmartPtr<PDFObject>& shared = longPrefixes_[&prefix];
        if (!shared) {
            shared = new PDFIndirect(plan_.add(*prefix.clone(true)));
        }
        return shared->clone(true);
    }

    SavePlan& plan_;
    const PDFSmartPtr<PDFObjectArray> rows_ = makeObject<PDFObjectArray>();
    long pageCount_ = 0;
    LabelSource last_;
    std::map<const PDFString*, PDFSmartPtr<PDFObject>> longPrefixes_;
};

}  // namespace

int numberInFile(const PDFPage& page) {
    const auto* const reference = objectAs<PDFIndirect>(page.getPageIndObj());
    const auto& copies = page.getOwner()->getDocImpl()->merge.copiedPages;
    const auto copy = reference ? copies.find(reference->getReference()) : copies.end();
    return copy == copies.end() ? page.getSourceFilePageNo() : copy->second.numberInFile;
}

void keepPageLabels(PDFDocImpl& document, SavePlan& plan) {
    const PageListState& pages = document.pages;
    const bool isCallersOwn = document.getCatalog()->getValueOf("/PageLabels") != pages.sourceLabels.get();
    if (pages.pageEditFlags == 0 || isCallersOwn) {
        return;
    }
    std::map<PDFDocument*, LabelRows> rowsOf = {{document.owner, labelRowsOf(document)}};
    for (const auto& page : pages.pageList) {
        const auto [rows, isNew] = rowsOf.try_emplace(page->getOwner());
        if (isNew) {
            rows->second = labelRowsOf(*page->getOwner()->getDocImpl());
        }
    }
    if (std::ranges::all_of(rowsOf, [](const auto& rows) { return rows.second.empty(); })) {
        return;
    }
    NewLabels labels(plan);
    for (const auto& page : pages.pageList) {
        const LabelRows& rows = rowsOf.at(page->getOwner());
        const int number = numberInSource(*page);
        const auto next = rows.upper_bound(number - 1);
        labels.add({page->getOwner(), number, next == rows.begin() ? nullptr : &*std::prev(next)});
    }
    PlannedChanges(document, plan).catalog().put("/PageLabels", labels.write());
}

}  // namespace PDF_Base
