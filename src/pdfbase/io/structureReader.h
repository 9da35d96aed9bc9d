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

// One of the catalog's name trees, in its order.
struct NamedValue {
    std::string name;  // its bytes
    PDFSmartPtr<PDFObject> value;
};
std::vector<NamedValue> readNameTree(PDFDocImpl& document, const char* key);

// What stands in the /Kids of a node of the page tree. Without a document, references are followed through
// the one that they were read from.
enum class PagePart { PAGE, NODE, NONE };
PDFCORE_EXPORT PagePart partOfPageTree(PDFDictionary& dictionary, PDFDocument* document = nullptr);

// Fills the page list; does nothing when that happened before.
bool loadPageTree(PDFDocImpl& document);

// An object may be nothing but a reference to another one, so a node of the page tree may stand there under
// several numbers, although its pages count once. Gives all of these but one.
std::set<IndirectObj> secondNumbersOfNodes(PDFDocImpl& document);

}  // namespace PDF_Base
