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
    IndirectObj page;                // 0 0 when the file has a page number instead
    PDFDocImpl* document = nullptr;  // the document that the page belongs to
    DestAnnot dest;
};

// The target of an annotation or bookmark, read from its dictionary.
struct TargetEntry {
    bool isReadable = true;  // false: there is an action or name that we cannot follow
    bool isAction = false;
    OLActionTD action;
    std::string namedDestination;
    PDFSmartPtr<PDFObjectArray> array;  // the explicit destination, also when the file only names it; no copy
    CDest destination;
    // The dictionary that has the destination, and the key of the destination there. Both are null when there
    // is no destination, or when it stands in an action that is an object of its own.
    PDFDictionary* holder = nullptr;
    const char* key = nullptr;
};

// Returns how many parameters follow the kind's name in the array of a destination; -1 for DEST_NONE.
PDFCORE_EXPORT int parameterCount(PdfCommon::DestKind kind);

PDFCORE_EXPORT TargetEntry readTarget(PDFDictionary& item, PDFDocument& document);

// Writes the wanted action or plain destination into /A and /Dest. Entries that have the wanted value already
// stay as they are. Entries that we don't know stay, too.
PDFCORE_EXPORT void writeTarget(PDFDictionary& item, PDFDocument& document, const LinkTarget& wanted,
                                bool isAction);

// Replaces the elements of an explicit destination.
void fillDestination(PDFObjectArray& array, PDFObject* page, const DestAnnot& destination);

}  // namespace PDF_Base
