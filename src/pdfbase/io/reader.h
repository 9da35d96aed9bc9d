#pragma once

#include <cstdint>
#include <istream>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "pdfbase/io/crossReference.h"

namespace PDF_Base {

class ByteCursor;
class PDFDocImpl;
class PDFStream;
class SourceContents;

// Reads a document's source: at loading its header and cross references, afterwards each object when it is
// first asked for. The document's state receives everything; the reader keeps the source and where it stands.
class PDFReader {
public:
    PDFReader(std::istream& source, PDFDocImpl& document);
    PDFReader(const char* path, PDFDocImpl& document);  // opens the file
    // Objects that others still hold fetch their contents before the source goes.
    ~PDFReader();
    PDFReader(const PDFReader&) = delete;
    PDFReader& operator=(const PDFReader&) = delete;

    // Fills the document's state. Gives a B_LoadResult; throws B_PlexaErr when the source fails.
    int readDocument();

    // The object of the source, a chain of references followed to its end; null when there is none.
    PDFObject* loadIndirectObject(const IndirectObj& reference, bool decrypt);

    // Never rely on its position or state, and clear() it before use: callers share it.
    std::istream* getStream() { return source_; }
    std::int64_t sourceLength() const { return sourceLength_; }
    // Position of "%PDF-"; the offsets that a file states count from there, those of the entries from 0.
    std::int64_t headerOffset() const { return headerOffset_; }

private:
    struct ObjectStream;

    std::unique_ptr<std::istream> ownedSource_;
    std::istream* source_;
    PDFDocImpl& document_;
    std::int64_t sourceLength_ = 0;
    std::int64_t headerOffset_ = 0;
};

}  // namespace PDF_Base
