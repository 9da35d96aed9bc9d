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
    // No value means that the output lacks the object that the reference names. The writer then writes null
    // in place of the reference.
    virtual std::optional<IndirectObj> numberOf(const PDFIndirect& reference) const = 0;
};

// The numbers of an output in which each object keeps its number.
class PDFCORE_EXPORT SameNumbers : public ReferenceNumbers {
public:
    std::optional<IndirectObj> numberOf(const PDFIndirect& reference) const override;
};

// Returns the list of a page's contents without the parts that the output lacks. Returns null when no part is
// missing. Some viewers show nothing of a page when a part of its contents is missing.
PDFSmartPtr<PDFObjectArray> withoutMissingParts(const PDFObjectArray& contents,
                                                const ReferenceNumbers& numbers);

// Writes objects in PDF syntax, encrypts them when the output is protected, and remembers the position of
// each numbered object. The objects themselves don't change. Other code decides what goes into a file, and in
// which order; see fileWriter.h.
class PDFCORE_EXPORT PDFWriter {
public:
    struct StreamForm {
        // Compresses streams without a /Filter, except for those with a /Type and those that writeCopy()
        // writes.
        bool compress = false;
        bool compressTyped = false;  // when true, `compress` has no exceptions
        // Leaves out /Crypt filters, because they belong to the security of the source.
        bool dropCryptFilters = false;
        // Gives encrypted strings a length that doesn't depend on their encrypted bytes. So a file can be
        // measured before it is written.
        bool hasFixedLengths = false;
        // Counts the bytes, but writes nothing. Contents whose length is known aren't read.
        bool onlyMeasures = false;
    };
    struct Written {
        unsigned generation = 0;
        std::int64_t position = 0;  // from the start of the output
    };

    // The output, the numbers and the security must outlive the writer.
    PDFWriter(std::ostream& output, const ReferenceNumbers& numbers, const OutputSecurity& security,
              StreamForm form);

    // Writes "12 0 obj", the object and "endobj". `lastLineEnd` is the line end before "endobj". Several
    // objects may have the same number. Then the one with the highest generation counts: an object isn't
    // written when one with the same or a higher generation was written before.
    void writeIndirect(const IndirectObj& reference, PDFObject& object, std::string_view lastLineEnd = "\n");

    // Writes an object of another document in the same way. A stream whose content wasn't decoded keeps its
    // filters, except for /Crypt filters, which belong to the other document's security. Copies have a little
    // less white space than other objects.
    void writeCopy(const IndirectObj& reference, PDFObject& object);

    // Writes a value, and a blank behind it where one is needed. Writes nothing for a null pointer.
    PDFWriter& writeObject(PDFObject* object);
    PDFWriter& writeName(const PDFName& name);
    // Writes a dictionary. When `length` is 0 or more, it is written as the value of /Length.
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
    // The numbered object that is being written. Nothing is encrypted when there is no value.
    std::optional<IndirectObj> current_;
};

// Returns how many bytes the object takes when it is written without encryption.
PDFCORE_EXPORT std::size_t textLength(PDFObject& object);

// Pages may inherit values from the page tree. When such a value is put into the pages themselves, and takes
// more bytes than this, it becomes an object that the pages share. So it isn't repeated in each page.
inline constexpr std::size_t longestRepeated = 200;

}  // namespace PDF_Base
