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

// A copy of the page's dictionary with everything that it inherits; null when there is none.
// `sharesInherited`: for a copy that nobody will change, large values aren't repeated.
PDFSmartPtr<PDFDictionary> completeCopy(PDFPage& page, bool sharesInherited = false);

// A page that comes once more: who deletes or changes a note there leaves the first one alone. `copy` is a
// dictionary that nobody else has, `reference` names it. All objects are new ones of the source.
struct OwnAnnotations {
    std::vector<PDFSmartPtr<PDFIndirect>> objects;
    std::vector<PDFSmartPtr<PDFIndirect>> fields;  // among them, those that the form must list
};
OwnAnnotations giveOwnAnnotations(PDFDictionary& copy, PDFIndirect& reference, PDFDocImpl& source,
                                  CopiedFields& fields, const IndirectObj& original);

// The dictionary of a page as another document gets it: with everything that it inherits, below `parent`, and
// with pictures in the place of signatures. If the target wants that, without links to pages that it lacks.
PDFSmartPtr<PDFDictionary> copyPage(PDFPage& page, PDFDocImpl& target, PDFObject* parent,
                                    const SignatureWidgets& signatures, ObjectCopier& copier);

}  // namespace PDF_Base
