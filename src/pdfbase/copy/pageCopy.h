#pragma once

#include <map>
#include <vector>

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class CopiedFields;
class ObjectCopier;
class PDFDocImpl;
class PDFPage;
class SignatureWidgets;

// Returns a copy of the page's dictionary with everything that the page inherits; null when the page has no
// dictionary. With `sharesInherited`, copies share large inherited values; this is for copies that nobody
// will change.
PDFSmartPtr<PDFDictionary> completeCopy(PDFPage& page, bool sharesInherited = false);

// The objects that giveOwnAnnotations() has made. All of them belong to the document of the original page.
struct OwnAnnotations {
    std::vector<PDFSmartPtr<PDFIndirect>> objects;
    // The copied fields that the form must list. Some may have been made for another page.
    std::map<IndirectObj, PDFSmartPtr<PDFIndirect>> fields;
};
// Copies the annotations of a page that is added to a document which has this page already. If the two pages
// shared their annotations, a change of a note on one page would also change the other page. `copy` is the
// dictionary of the new page, and `reference` leads to this dictionary. `original` is the reference to the
// page that was copied.
OwnAnnotations giveOwnAnnotations(PDFDictionary& copy, PDFIndirect& reference, PDFDocImpl& source,
                                  CopiedFields& fields, const IndirectObj& original);

// Gives pages that name the same annotations copies of their own. The first of these pages keeps the
// originals. A form field stays one field: the copies of its widget become further widgets of the field. The
// copy of a signature is a picture. An empty signature field stays shared, because it can have only one
// widget.
void unshareAnnotations(PDFDocImpl& document);

// Returns a copy of the page's dictionary for another document; null when the page has no dictionary. The
// copy has everything that the page inherits, stands below `parent`, and has pictures in the place of
// signatures. When the target checks its links, links to pages that it lacks are left out.
PDFSmartPtr<PDFDictionary> copyPage(PDFPage& page, PDFDocImpl& target, PDFObject* parent,
                                    SignatureWidgets& signatures, ObjectCopier& copier);

}  // namespace PDF_Base
