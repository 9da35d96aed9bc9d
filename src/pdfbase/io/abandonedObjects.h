#pragma once

// For the library's own sources; not installed.

#include <set>

#include "pdfbase/object/object.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class FileContents;
class PDFDocImpl;
struct XRefEntry;

// Whether the changes may have left objects that nothing needs any more. Returns true when a page was
// deleted, and when a dictionary was added and emptied again. Returns true also when a changed object has
// lost a reference, unless another changed object, a new object or the trailer has this reference. So the
// functions that edit a document needn't report what they take out. The check is fast as long as few objects
// were changed.
bool hasAbandonedObjects(PDFDocImpl& document);

// Reads the object from the source again, without the changes. The document keeps the changed object.
PDFSmartPtr<PDFObject> originalOf(PDFDocImpl& document, const IndirectObj& reference, XRefEntry& entry);

// Returns the objects to which the trailer of the file refers, directly or through other objects. Reads each
// of them once.
std::set<IndirectObj> objectsInUse(FileContents& contents);

}  // namespace PDF_Base
