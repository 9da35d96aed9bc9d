#pragma once

#include "pdfbase/annotations/annotation.h"

// The file that is attached to an annotation. Its names are in a file specification (/FS), which may also
// lead to a stream with the bytes.

namespace PDF_Base {

// Reads the names and the content of the file. Returns false when there is no file specification. `file` gets
// no content stream when the content is missing or can't be decoded. When compressed data is cut short, the
// content stream has only the first part of the content.
bool readAttachedFile(const PDFAnnotation& annotation, OLFileSpecTD& file);

// The new content of an attached file. prepareFile() reads and compresses it before anything is written to
// the document.
struct FileChange {
    bool isPossible = true;           // false when the new file can't be read or compressed
    PDFSmartPtr<PDFObject> embedded;  // the new stream; null keeps the present one
};
FileChange prepareFile(const PDFAnnotation& annotation, const OLFileSpecTD& wanted);

void writeAttachedFile(PDFAnnotation& annotation, const OLFileSpecTD& wanted, const FileChange& change);

}  // namespace PDF_Base
