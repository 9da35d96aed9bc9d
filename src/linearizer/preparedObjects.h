#pragma once

#include <array>
#include <cstddef>
#include <map>
#include <vector>

#include "pdfbase/io/fileContents.h"

namespace PDF_Linearizer {

using PDF_Base::IndirectObj;

// Gives the objects of a document in the form that a file for the web needs. Each page gets its own copy of
// the entries that it inherits from the page tree, so that it can be shown without the tree. load() adds
// these entries each time it loads a page. The changed nodes of the page tree stay in memory.
class PreparedObjects {
public:
    // Throws a Failure for a document without pages.
    explicit PreparedObjects(PDF_Base::FileContents& contents);

    PDF_Base::FileContents& contents() const { return contents_; }
    const IndirectObj& catalog() const { return catalog_; }
    const std::vector<IndirectObj>& pages() const { return pages_; }  // in their order; none comes twice
    // Returns null when the output has no such object.
    PDF_Base::PDFSmartPtr<PDF_Base::PDFObject> load(const IndirectObj& reference);

private:
    using Value = PDF_Base::PDFSmartPtr<PDF_Base::PDFObject>;
    // /Resources, /MediaBox, /CropBox, /Rotate
    using Inherited = std::array<Value, 4>;
    struct PagePlace {
        std::size_t inherited;  // a place in `inherited_`
        // The object that has the page's entries. When the page tree names the same page twice, the second
        // page gets a new object, but its entries still come from the first object.
        IndirectObj original;
        IndirectObj parent = {};  // set only when the page gets a new parent
    };
    struct Node;

    void readTree();
    Node enter(const IndirectObj& reference, PDF_Base::PDFDictionary& original, std::size_t inherited);
    std::size_t inheritFrom(Node& node, std::size_t above);
    void leave(Node& node);
    void addPage(Node& node, const IndirectObj& reference, PDF_Base::PDFDictionary& page, std::size_t place);
    IndirectObj needObject(PDF_Base::PDFDictionary& holder, const IndirectObj& holderReference,
                           const char* key);
    Value completed(PDF_Base::PDFDictionary& page, const PagePlace& place) const;
    Value withPlaceholder(const IndirectObj& reference, PDF_Base::PDFDictionary& signature);

    PDF_Base::FileContents& contents_;
    IndirectObj catalog_;
    std::vector<IndirectObj> pages_;
    std::map<IndirectObj, PagePlace> places_;
    std::vector<Inherited> inherited_;
};

// Whether the object is the dictionary of a signature. Its /Contents may still hold zeros in the place of the
// signature.
bool isSignature(const PDF_Base::PDFDictionary& dictionary);

}  // namespace PDF_Linearizer
