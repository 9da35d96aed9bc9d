#pragma once

#include <set>
#include <string>
#include <vector>

#include "pdfbase/export.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDictionary;
class PDFDocImpl;
class PDFDocument;

// The last step of a load: reads the parts of the document that the load option asks for. Returns false when
// the catalog or its page tree is missing.
bool readCatalog(PDFDocImpl& document);

// Reads the named destinations, unless they have been read or the load option leaves them out.
PDFCORE_EXPORT void needNamedDestinations(PDFDocImpl& document);

struct NamedValue {
    std::string name;  // the bytes of the name
    PDFSmartPtr<PDFObject> value;
};
// The entries of one of the catalog's name trees, in their order.
std::vector<NamedValue> readNameTree(PDFDocImpl& document, const char* key);

// The kinds of elements in the /Kids of a page tree. Without a document, references are followed in the
// document that they were read from.
enum class PagePart { PAGE, NODE, NONE };
PDFCORE_EXPORT PagePart partOfPageTree(PDFDictionary& dictionary, PDFDocument* document = nullptr);

// Fills the page list; does nothing when that happened before.
bool loadPageTree(PDFDocImpl& document);

// Returns the additional object numbers of nodes in the page tree. An object may be nothing but a reference
// to another object. So the tree may name the same node by several numbers, although its pages count only
// once.
std::set<IndirectObj> secondNumbersOfNodes(PDFDocImpl& document);

// Returns the numbers of the objects that hold the document together: the catalog and whatever else the
// trailer names, and the page tree with its pages. A damaged file may also name them as something else, such
// as an annotation of a deleted page. They must stay even then.
std::set<IndirectObj> frameOf(PDFDocImpl& document);

}  // namespace PDF_Base
