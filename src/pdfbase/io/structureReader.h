#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "pdfbase/export.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDictionary;
class PDFDocImpl;
class PDFDocument;

// The last step of a load: reads the open action. When the load option asks for it, also reads the article
// threads, and the page list if there is an open action. Returns false when the catalog or its page tree is
// missing.
bool readCatalog(PDFDocImpl& document);

// Reads the named destinations. Does nothing when they have been read before, or when the settings of the
// load exclude them.
PDFCORE_EXPORT void needNamedDestinations(PDFDocImpl& document);

struct NamedValue {
    std::string name;  // the bytes of the name
    PDFSmartPtr<PDFObject> value;
};
// Returns the entries of the name tree that the catalog's /Names has under `key`, in their order.
std::vector<NamedValue> readNameTree(PDFDocImpl& document, const char* key);

// Returns the entries of a number tree. Lists that a damaged tree names again and again are read only once.
std::map<std::int64_t, PDFObject*> readNumberTree(PDFDictionary* root, PDFDocument* document);

// What an element in the /Kids of a page tree is: a page, a node with kids of its own, or neither.
enum class PagePart { PAGE, NODE, NONE };
// When `document` is null, references are looked up in the document that they were read from.
PDFCORE_EXPORT PagePart partOfPageTree(PDFDictionary& dictionary, PDFDocument* document = nullptr);

// Fills the page list. Returns false when there is no page tree. After a call that threw no exception,
// further calls do nothing and return true.
bool loadPageTree(PDFDocImpl& document);

// An object may be nothing but a reference to another object. So the page tree may name the same node by
// several object numbers. Returns all but one of the numbers of each such node.
std::set<IndirectObj> secondNumbersOfNodes(PDFDocImpl& document);

// Returns the numbers of the objects that hold the document together: the catalog and whatever else the
// trailer names, and the page tree with its pages. `trailer` is the trailer that a save will write. A damaged
// file may also list such an object elsewhere, for example as an annotation of a deleted page. A save that
// leaves out this page must still write the object.
std::set<IndirectObj> frameOf(PDFDocImpl& document, const PDFDictionary& trailer);

}  // namespace PDF_Base
