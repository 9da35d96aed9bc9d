#pragma once

#include <cstdint>
#include <istream>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "pdfbase/io/crossReference.h"
#include "pdfbase/io/readingBudget.h"

namespace PDF_Base {

class ByteCursor;
class ObjectStream;
class PDFDictionary;
class PDFDocImpl;
class SourceContents;

// Reads a document's source: first its header and cross references, later each object when it is first asked
// for. What was read goes into the document's state; the reader keeps only what it needs to read on.
class PDFReader {
public:
    // Reads the buffer of the stream. The stream itself keeps its state and its settings, so it may be one
    // that throws exceptions.
    PDFReader(std::istream& source, PDFDocImpl& document);
    PDFReader(const char* path, PDFDocImpl& document);  // opens the file
    // Contents of streams that are still in use are read into memory before the source is closed.
    ~PDFReader();
    PDFReader(const PDFReader&) = delete;
    PDFReader& operator=(const PDFReader&) = delete;

    // Fills the document's state. Returns a B_LoadResult.
    int readDocument();

    // Returns an object of the source. Returns null when the source doesn't have the object, or when the
    // object is too damaged to be read. If the object is only a reference to another object, returns the
    // other object. Throws a std::exception when the source can't be read any more, when the content of a
    // stream can't be decrypted, or when the objects would take too much time or memory. Metadata that can't
    // be decrypted are returned as they are.
    PDFObject* loadIndirectObject(const IndirectObj& reference, bool decrypt);

    // Returns the position behind the object that begins at `position`. For a stream, this is the position
    // behind its content. If /Length isn't the real length of the content, the larger of the two lengths
    // counts. The object isn't kept. `isFixed` becomes true when this end stays the same, whatever bytes are
    // appended to the source. For a stream, `isFixed` always becomes false.
    std::int64_t endOfObject(const IndirectObj& reference, std::int64_t position, bool& isFixed);

    // Searches the source for references to objects. In the result, the element of an object number is true
    // when a reference names this number. See ReferenceSearch.
    std::vector<bool> referredNumbers();

    // The source, which many callers share: clear() it before use, and don't rely on its position or state.
    std::istream* getStream() { return source_; }
    std::int64_t sourceLength() const { return sourceLength_; }
    // The position of "%PDF-". Offsets that the file states count from there. Offsets in an XRefEntry count
    // from the start of the source.
    std::int64_t headerOffset() const { return headerOffset_; }

private:
    struct Content {
        std::int64_t start;
        std::int64_t stated;  // the length in the dictionary, but not beyond the end of the source
        std::int64_t length;  // the real length
    };

    int openSecurity();
    PDFSmartPtr<PDFObject> readValue(const IndirectObj& reference, XRefEntry& entry);
    std::optional<Content> findContent(PDFDictionary& dictionary);
    std::int64_t statedLength(PDFDictionary& dictionary);
    std::vector<Content> largeContents();
    void searchObjectStreams(std::vector<bool>& numbers);
    PDFObject* loadEntry(const IndirectObj& reference, bool decrypt);
    PDFSmartPtr<PDFObject> readAtOffset(const IndirectObj& reference, XRefEntry& entry, bool decrypt);
    PDFSmartPtr<PDFObject> readStreamBody(PDFDictionary& dictionary, const IndirectObj& reference,
                                          bool decrypt);
    std::int64_t findLength(std::int64_t start, std::int64_t stated);
    std::int64_t lengthOfContent(std::int64_t start, std::int64_t stated);
    PDFSmartPtr<PDFObject> readFromObjectStream(unsigned number, XRefEntry& entry);

    std::unique_ptr<std::istream> ownedSource_;
    std::istream* source_;
    PDFDocImpl& document_;
    std::int64_t sourceLength_ = 0;
    std::int64_t headerOffset_ = 0;
    ReadingBudget reading_;    // limits how much is read of objects
    ReadingBudget searching_;  // limits the search for the ends of contents
    // The real lengths of contents whose ends had to be searched for. The key is the start of the content and
    // its stated length.
    std::map<std::pair<std::int64_t, std::int64_t>, std::int64_t> lengths_;
    std::unique_ptr<ByteCursor> cursor_;
    int cursorUses_ = 0;
    std::unique_ptr<SourceContents> contents_;
    std::map<unsigned, std::unique_ptr<ObjectStream>> objectStreams_;  // null when the stream can't be used
};

}  // namespace PDF_Base
