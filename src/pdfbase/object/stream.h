#pragma once

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <span>
#include <vector>

#include "pdfbase/object/dictionary.h"

namespace PDF_Base {

// Reads the bytes of a stream when somebody needs them, for example from the document's file.
class PDFCORE_EXPORT ContentSource {
public:
    virtual ~ContentSource();
    virtual std::int64_t length() const = 0;
    // Reads up to `count` bytes. `position` counts from the start of the content. Returns the number of bytes
    // that were read.
    virtual std::int64_t read(std::int64_t position, char* to, std::int64_t count) = 0;
};

// A dictionary of parameters and a block of bytes, encoded or decoded. The bytes may stay in their source
// until somebody asks for them. Stream and dictionary have a modified flag each: see hasChanges().
class PDFCORE_EXPORT PDFStream : public PDFObject {
public:
    PDFStream() : PDFObject(OBJ_STREAM) {}
    explicit PDFStream(PDFDictionary* parameters);
    // The bytes from `start` up to `end`, read at once; fewer when the source ends before.
    PDFStream(PDFDictionary* parameters, std::istream& source, long start, long end);
    PDFStream(PDFDictionary* parameters, const char* bytes, long length);
    PDFStream(PDFDictionary* parameters, std::shared_ptr<ContentSource> source);
    PDFStream(const PDFStream&) = delete;
    PDFStream& operator=(const PDFStream&) = delete;

    PDFDictionary* getParam() const { return parameters_.get(); }

    // After setLength() this may be more than the number of bytes that exist. bytes() returns only existing
    // bytes.
    std::int64_t getLength() const { return content_.length; }
    bool empty() const { return content_.length == 0; }
    const char* getContent() const;  // null when there is none
    std::span<const std::uint8_t> bytes() const;

    // Whether the content still lies in its source. fetchContent() reads the content and keeps it in memory.
    // So do getContent(), bytes() and a deep clone().
    bool isDeferred() const { return content_.source != nullptr; }
    void fetchContent() const;
    // Writes the content to `output`. A content that still lies in its source is copied in small pieces, and
    // isn't kept in memory. Returns getLength() when `output` got that many bytes, and otherwise less.
    std::int64_t copyContentTo(std::ostream& output) const;

    bool isDecodedStream() const { return content_.isDecoded; }
    void setIsDecodedStream(bool decoded) { content_.isDecoded = decoded; }

    // Both functions replace the content, but leave the modified flag and /Length as they are. They are used
    // when a stream is read, decrypted or decoded.
    void storeContent(std::vector<std::uint8_t> bytes);
    void storeContent(std::shared_ptr<ContentSource> source);

    // The next functions edit the stream and mark it as modified; erase() and resize() don't mark an empty
    // stream.
    void erase();
    void resize(int count);  // the new content has `count` zero bytes
    void setLength(int length);
    void setContent(const char* bytes, long length);  // sets /Length, too
    void put(const PDFName& name, PDFObject* value);  // into the dictionary

    bool hasChanges() const { return isModified() || (parameters_ && parameters_->isModified()); }

    // Reads the content from `source`. The keyword "stream" must have been read from there already. Reads as
    // many bytes as getLength() says, or fewer when the source ends before. When no end of line follows the
    // keyword, returns false and doesn't change this object.
    bool readStream(std::istream* source);

    PDFSmartPtr<PDFObject> clone(bool deep) override;
    static ObjType getStaticType() { return OBJ_STREAM; }

private:
    // Copies share the bytes, so they cost no memory.
    struct Content {
        std::shared_ptr<const std::vector<std::uint8_t>> bytes = {};  // null when there are none
        std::shared_ptr<ContentSource> source = {};                   // null when the bytes were fetched
        std::int64_t length = 0;
        bool isDecoded = false;
    };

    PDFDictionary& parameters();
    friend class RecordedObjects;

    PDFSmartPtr<PDFDictionary> parameters_;
    mutable Content content_;
};

// Whether a numbered object or anything in it was changed.
bool hasChanges(const PDFObject* object);

}  // namespace PDF_Base
