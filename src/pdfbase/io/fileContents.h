#pragma once

#include <cstdint>
#include <iosfwd>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "pdfbase/io/objectWriter.h"
#include "pdfbase/io/unpackingBudget.h"

namespace PDF_Base {

class PDFDocImpl;
struct SavePlan;
struct XRefEntry;

// What a save writes: trailer, version, security and the numbered objects, however they came into the
// document. A FileArrangement decides in which order and under which numbers the objects go into a file.
//
// load() reads an object from the source when it is needed. The next load() drops this object again, unless
// somebody holds it.
class PDFCORE_EXPORT FileContents : public ReferenceNumbers {
public:
    enum Extent { WHOLE_FILE, UPDATE };
    // Only for this library. The plan must be complete.
    FileContents(PDFDocImpl& document, SavePlan& plan, Extent extent);
    ~FileContents() override;
    FileContents(const FileContents&) = delete;
    FileContents& operator=(const FileContents&) = delete;

    struct Object {
        IndirectObj reference;
        bool isNew = false;  // the object was added or changed since the source was read
    };
    // The objects in the order of a plain file. For some of them, load() gives null.
    std::vector<Object> objects() const;
    // Loads an object; null when the output has no such object.
    PDFSmartPtr<PDFObject> load(const IndirectObj& reference);
    // The object to which a reference leads. The reference must stand in the object loaded last.
    std::optional<IndirectObj> numberOf(const PDFIndirect& reference) const override;
    // The same for a reference that stands in the object `holder`.
    std::optional<IndirectObj> numberOf(const PDFIndirect& reference, const IndirectObj& holder) const;
    // add() adds an object to this file. replace() writes another object in place of the document's object
    // `reference`. Both leave the document as it is.
    IndirectObj add(PDFObject& object);
    void replace(const IndirectObj& reference, PDFObject& object);
    // Returns the string under `key` in a dictionary as the source has it, not decrypted. Returns nothing
    // when the source has no such string.
    std::optional<std::string> storedString(const IndirectObj& reference, const PDFName& key);

    // The trailer, without the entries that depend on the arrangement: /Size, /Prev and those of
    // cross-reference streams. After this call, numberOf() answers for the references in the trailer.
    PDFDictionary& trailer();
    const std::string& version() const;   // "%PDF-1.4"
    const std::string& preamble() const;  // the bytes in front of the header
    OutputSecurity& security();
    const PDFWriter::StreamForm& streamForm() const { return streamForm_; }
    // Whether the document, or another document whose pages were added, comes from a file that only programs
    // with support for object streams can read.
    bool comesPacked() const;
    UnpackingBudget& repetition() { return repetition_; }  // limits what is written several times
    // Writes an object that load() gave, under this number.
    void write(PDFWriter& writer, const IndirectObj& reference, const IndirectObj& number, PDFObject& object,
               std::string_view lastLineEnd = "\n");

private:
    bool isLeftOut(const IndirectObj& reference) const;
    PDFSmartPtr<PDFObject> loadWhole(const IndirectObj& reference);
    bool holdsPageContents(const IndirectObj& array);
    PDFSmartPtr<PDFObject> loadFromSource(const IndirectObj& reference);
    void checkMisplaced(const IndirectObj& reference);
    PDFSmartPtr<PDFObject> loadNamed(const IndirectObj& reference, PDFSmartPtr<PDFObject> object);
    void dropLoaded();

    PDFDocImpl& document_;
    SavePlan& plan_;
    const Extent extent_;
    const PDFWriter::StreamForm streamForm_;
    std::set<IndirectObj> leftOut_;
    std::optional<std::set<IndirectObj>> secondNumbers_;  // see secondNumbersOfNodes()
    std::optional<std::set<unsigned>> numbersInSource_;   // the numbers of objects; found when first needed
    // The objects that a /Contents names; found when first needed.
    std::optional<std::set<IndirectObj>> pageContents_;
    XRefEntry* loaded_ = nullptr;  // holds the object that is to be dropped again
    bool isRepeated_ = false;      // the object loaded last only refers to another, which is written instead
    UnpackingBudget repetition_;
    UnpackingBudget named_;  // the limit for loading objects that only refer to others
};

// The way in which the objects of a document become a file.
class PDFCORE_EXPORT FileArrangement {
public:
    virtual ~FileArrangement();
    // Writes the file. Returns the position of each object, counted from the start of the output. Throws a
    // std::exception when the output is not complete.
    virtual std::map<IndirectObj, std::int64_t> write(FileContents& contents, std::ostream& output) = 0;
};

}  // namespace PDF_Base
