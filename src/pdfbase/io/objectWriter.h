#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <ostream>
#include <string_view>

#include "pdfbase/io/outputBuffer.h"
#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFStream;
struct OutputSecurity;

// Tells a writer which number an object has in the output.
class PDFCORE_EXPORT ReferenceNumbers {
public:
    virtual ~ReferenceNumbers();
    // Returns no value when the output lacks the object that the reference names. The writer then writes
    // null in place of the reference.
    virtual std::optional<IndirectObj> numberOf(const PDFIndirect& reference) const = 0;
};

// The numbers of an output in which each object keeps its number.
class PDFCORE_EXPORT SameNumbers : public ReferenceNumbers {
public:
    std::optional<IndirectObj> numberOf(const PDFIndirect& reference) const override;
};

// The parts of a page's contents that the output has; null when it has them all. Some readers show nothing of
// a page when a part of its contents is missing.
PDFSmartPtr<PDFObjectArray> withoutMissingParts(const PDFObjectArray& contents,
                                                const ReferenceNumbers& numbers);

// Writes objects in PDF syntax, encrypted as the security handler says, and remembers the position of each
// numbered object. The objects themselves are never changed. Everything that writes PDF files uses this
// class; what goes into a file, and in which order, is decided elsewhere (see fileWriter.h).
class PDFCORE_EXPORT PDFWriter {
public:
    struct StreamForm {
        bool compress = false;          // compresses streams that have neither /Type nor /Filter
        bool compressTyped = false;     // `compress` then also compresses copies, and streams with a /Type
        bool dropCryptFilters = false;  // leaves out crypt filters, which mean nothing without their security
        // Gives encrypted strings a length that doesn't depend on their encrypted bytes. So a file can be
        // measured before it is written.
        bool hasFixedLengths = false;
        // Writes nothing, and reads no content whose length is known.
        bool onlyMeasures = false;
    };
    struct Written {
        unsigned generation = 0;
        std::int64_t position = 0;  // from the start of the output
    };

    // The arguments must outlive the writer.
    PDFWriter(std::ostream& output, const ReferenceNumbers& numbers, const OutputSecurity& security,
              StreamForm form);

    // Writes "12 0 obj", the object and "endobj". `lastLineEnd` is the line end before "endobj". When several
    // objects have the same number, the one with the highest generation gets it: an object with a lower
    // generation isn't written, or loses the number when it was written before.
    void writeIndirect(const IndirectObj& reference, PDFObject& object, std::string_view lastLineEnd = "\n");

    // Writes an object of another document in the same way. The object keeps its filters, except for those
    // that belong to the other document's security. The white space in copies differs a little.
    void writeCopy(const IndirectObj& reference, PDFObject& object);

    // Writes a value, followed by a blank where one is needed; nothing for a null pointer.
    PDFWriter& writeObject(PDFObject* object);
    PDFWriter& writeName(const PDFName& name);
    // Writes a dictionary. A length of 0 or more takes the place of /Length.
    void writeEntries(const PDFDictionary& dictionary, std::int64_t length = -1);

    void put(std::string_view text) { buffer_.put(text); }
    void put(std::int64_t number);
    // The output as a stream, for functions that need one.
    std::ostream& getStream() { return stream_; }
    std::int64_t position() const { return buffer_.position(); }
    void finish() { buffer_.finish(); }

    // The objects written so far, by their numbers.
    const std::map<unsigned, Written>& written() const { return written_; }

private:
    void writeArray(const PDFObjectArray& array);
    void writeString(const PDFString& string);
    void writeStream(PDFStream& stream);
    bool isEncrypted(const PDFDictionary* streamParameters) const;

    OutputBuffer buffer_;
    std::ostream stream_;
    const ReferenceNumbers& numbers_;
    const OutputSecurity& security_;
    const StreamForm form_;
    std::map<unsigned, Written> written_;
    bool isCopy_ = false;
    std::optional<IndirectObj> current_;  // the numbered object being written; nothing else is encrypted
};

// The length of an object as text.
PDFCORE_EXPORT std::size_t textLength(PDFObject& object);

// An inherited value up to this length is repeated in each page. A longer value becomes an object that the
// pages share.
inline constexpr std::size_t longestRepeated = 200;

}  // namespace PDF_Base
