#pragma once

#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"
#include "pdfcommon/outlineRecords.h"

// Links and bookmarks have the same kinds of targets, in the same entries: /A for an action, /Dest for a
// plain destination. Destinations are in the coordinates of their page.

namespace PDF_Base {

class PDFDocImpl;

// A destination as the file states it.
struct CDest {
    // The page's object. It is 0 0 when the file gives the number of the page instead, or no page at all.
    IndirectObj page;
    PDFDocImpl* document = nullptr;  // the document that has the object `page`
    DestAnnot dest;
};

// The target of an annotation or bookmark, read from its dictionary.
struct TargetEntry {
    bool isReadable = true;  // false: there is an action or name that we cannot follow
    bool isAction = false;
    OLActionTD action;
    std::string namedDestination;
    // The array of the destination. When the link or bookmark has only a name for its destination, this is
    // the array that the document keeps under this name. It is null when the name is unknown, or belongs to
    // another file.
    PDFSmartPtr<PDFObjectArray> array;
    CDest destination;
    // The dictionary that has the destination, and the key of the destination there. Both are null when there
    // is no destination, or when it stands in an action that is an object of its own.
    PDFDictionary* holder = nullptr;
    const char* key = nullptr;
};

// Returns how many parameters follow the kind's name in the array of a destination; -1 for DEST_NONE and
// unknown kinds.
PDFCORE_EXPORT int parameterCount(PdfCommon::DestKind kind);

PDFCORE_EXPORT TargetEntry readTarget(PDFDictionary& item, PDFDocument& document);

// Writes the wanted action into /A or the wanted plain destination into /Dest, and removes the other entry.
// Changes nothing when the item has this target already, or when the kind of the action is unknown. When the
// wanted place is in this document, but on a page that doesn't exist, the item has no target afterwards. An
// action that keeps its kind also keeps the entries that we don't know.
PDFCORE_EXPORT void writeTarget(PDFDictionary& item, PDFDocument& document, const LinkTarget& wanted,
                                bool isAction);

// Replaces all elements in the array of a destination.
void fillDestination(PDFObjectArray& array, PDFObject* page, const DestAnnot& destination);

}  // namespace PDF_Base
