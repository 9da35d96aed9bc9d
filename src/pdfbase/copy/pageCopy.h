#pragma once

#include <vector>

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class CopiedFields;
class ObjectCopier;
class PDFDocImpl;
class PDFPage;
class SignatureWidgets;

// A copy of the page's dictionary with everything that it inherits; null when there is none. With
// `sharesInherited`, copies share large inherited values; this is for copies that nobody will change.
PDFSmartPtr<PDFDictionary> completeCopy(PDFPage& page, bool sharesInherited = false);

// The objects that giveOwnAnnotations() has made. All of them belong to the source.
struct OwnAnnotations {
    std::vector<PDFSmartPtr<PDFIndirect>> objects;
    std::vector<PDFSmartPtr<PDFIndirect>> fields;  // the fields among `objects` that the form must list
};
// Copies the annotations of a page that a document gets once more, so that a change of a note on one of the
// pages doesn't change the other page. `copy` is the dictionary of the new page and `reference` names it;
// `original` names the first page.
OwnAnnotations giveOwnAnnotations(PDFDictionary& copy, PDFIndirect& reference, PDFDocImpl& source,
                                  CopiedFields& fields, const IndirectObj& original);

// The dictionary of a page as another document gets it: with everything that it inherits, below `parent`, and
// with pictures in the place of signatures. If the target wants that, without links to pages that it lacks.
PDFSmartPtr<PDFDictionary> copyPage(PDFPage& page, PDFDocImpl& target, PDFObject* parent,
                                    SignatureWidgets& signatures, ObjectCopier& copier);

}  // namespace PDF_Base
