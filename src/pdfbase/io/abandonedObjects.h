#pragma once

// For the library's own sources; not installed.

#include <set>

#include "pdfbase/object/reference.h"

namespace PDF_Base {

class FileContents;
class PDFDocImpl;

// Whether something was taken out of the document since it was opened, or a dictionary was added and emptied
// again. The function compares the references in changed objects with those in the source. So the functions
// that edit a document needn't report what they take out. The check is fast as long as few objects were
// changed.
bool hasAbandonedObjects(PDFDocImpl& document);

// Returns the objects to which the trailer of the file refers, directly or through other objects. Reads each
// of them once.
std::set<IndirectObj> objectsInUse(FileContents& contents);

}  // namespace PDF_Base
