#pragma once

#include <cstdint>
#include <istream>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "pdfbase/io/crossReference.h"

namespace PDF_Base {

class ByteCursor;
class ObjectStream;
class PDFDictionary;
class PDFDocImpl;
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

    // Fills the document's state. Gives a B_LoadResult.
    int readDocument();

    // The object of the source, a chain of references followed to its end; null when there is none. Throws a
    // std::exception when the source fails, or a content cannot be decrypted.
    PDFObject* loadIndirectObject(const IndirectObj& reference, bool decrypt);

    // Where the object ends that stands at this position: behind its value, or behind the contents of a
    // stream, as long as they are and as long as they say to be. Nothing of it is kept. `isFixed`: it ends
    // there whatever else the source holds, or is added to it.
    std::int64_t endOfObject(const IndirectObj& reference, std::int64_t position, bool& isFixed);

    // Never rely on its position or state, and clear() it before use: callers share it.
    std::istream* getStream() { return source_; }
    std::int64_t sourceLength() const { return sourceLength_; }
    // Position of "%PDF-"; the offsets that a file states count from there, those of the entries from 0.
    std::int64_t headerOffset() const { return headerOffset_; }

private:
    struct Content {
        std::int64_t start;
        std::int64_t stated;  // its length, as far as the source goes
        std::int64_t length;
    };

    int openSecurity();
    PDFSmartPtr<PDFObject> readValue(const IndirectObj& reference, XRefEntry& entry);
    std::optional<Content> findContent(PDFDictionary& dictionary);
    std::int64_t statedLength(PDFDictionary& dictionary);
    PDFObject* loadEntry(const IndirectObj& reference, bool decrypt);
    PDFSmartPtr<PDFObject> readAtOffset(const IndirectObj& reference, XRefEntry& entry, bool decrypt);
    PDFSmartPtr<PDFObject> readStreamBody(PDFDictionary& dictionary, const IndirectObj& reference,
                                          bool decrypt);
    std::int64_t lengthOfContent(std::int64_t start, std::int64_t stated);
    PDFSmartPtr<PDFObject> readFromObjectStream(unsigned number, XRefEntry& entry);

    std::unique_ptr<std::istream> ownedSource_;
    std::istream* source_;
    PDFDocImpl& document_;
    std::int64_t sourceLength_ = 0;
    std::int64_t headerOffset_ = 0;
    std::int64_t passed_ = 0;    // bytes that objects were read from, each of them once
    std::int64_t searched_ = 0;  // bytes that were looked through for the ends of contents
    std::unique_ptr<ByteCursor> cursor_;
    int cursorUses_ = 0;
    std::unique_ptr<SourceContents> contents_;
    std::map<unsigned, std::unique_ptr<ObjectStream>> objectStreams_;  // decoded; null for unusable ones
};

}  // namespace PDF_Base
