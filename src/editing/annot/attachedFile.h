#pragma once

#include "pdfbase/annotations/annotation.h"

// The file that an annotation brings along: its names in a file specification (/FS), its bytes in a
// compressed stream there.

namespace PDF_Base {

// False when there is no file specification. The content is missing when there is none, or when it can't be
// decoded completely.
bool readAttachedFile(const PDFAnnotation& annotation, OLFileSpecTD& file);

// What is to become of the file, found out before anything changes.
struct FileChange {
    bool isPossible = true;           // false: the source didn't deliver what it announced
    PDFSmartPtr<PDFObject> embedded;  // the new stream; null keeps what is there
};
FileChange prepareFile(const PDFAnnotation& annotation, const OLFileSpecTD& wanted);

void writeAttachedFile(PDFAnnotation& annotation, const OLFileSpecTD& wanted, const FileChange& change);

}  // namespace PDF_Base
