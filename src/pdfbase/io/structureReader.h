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

// Reads what the catalog leads to, as far as the document's load option asks for it: the last step of a load.
// False when the catalog or its page tree is missing.
bool readCatalog(PDFDocImpl& document);

// Reads the names of destinations when first asked for, if the load option wants them.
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

// The second and further numbers of nodes of the page tree. An object may be nothing but a reference to
// another one, so a node may stand in the tree under several numbers, although its pages count only once.
std::set<IndirectObj> secondNumbersOfNodes(PDFDocImpl& document);

}  // namespace PDF_Base
