#pragma once

#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"
#include "pdfcommon/outlineRecords.h"

namespace PDF_Base {

class PDFDocImpl;

// A destination as the file states it.
struct CDest {
    IndirectObj page;                // 0 0 when a page number stands in its place
    PDFDocImpl* document = nullptr;  // whose page that is
    DestAnnot dest;
};

// Where a bookmark leads, read from its dictionary.
struct OutlineTarget {
    bool isReadable = true;  // false: there is an action or name that we cannot follow
    bool isAction = false;
    OLActionTD action;
    std::string namedDestination;
    PDFSmartPtr<PDFObjectArray> array;  // the explicit destination, perhaps that of the name; shared
    CDest destination;
    // The entry that states the destination, null when it is none of the item's own.
    PDFDictionary* holder = nullptr;
    const char* key = nullptr;
};

// How many parameters follow the kind's name in an array; -1 for DEST_NONE.
int parameterCount(PdfCommon::DestKind kind);

OutlineTarget readTarget(PDFDictionary& item, PDFDocImpl& document);

// Brings /A and /Dest in line with the record. What the record says as the item says it already stays as it
// is, entries that we don't know included.
void writeTarget(PDFDictionary& item, PDFDocImpl& document, const OutlineTD& record);

// Replaces the elements of an explicit destination.
void fillDestination(PDFObjectArray& array, PDFObject* page, const DestAnnot& destination);

}  // namespace PDF_Base
