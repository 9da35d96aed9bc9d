#pragma once

#include <cstdint>
#include <iosfwd>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "pdfbase/io/objectWriter.h"
#include "pdfbase/io/unpackingBudget.h"

namespace PDF_Base {

class PDFDocImpl;
class StrayPages;
struct SavePlan;
struct XRefEntry;

// Forgets an object that a save has loaded, unless it is in use or was changed.
void dropUnused(XRefEntry& entry);

// What a save writes: the trailer, the version, the security and the numbered objects. For a whole file, a
// FileArrangement decides in which order and under which numbers the objects are written.
//
// load() reads an object of the source only when somebody asks for it. To save memory, the next load() drops
// this object again, unless it is still in use or was changed.
class PDFCORE_EXPORT FileContents : public ReferenceNumbers {
public:
    enum Extent { WHOLE_FILE, UPDATE };
    // writeFile() and writeUpdate() call this constructor when all decisions in `plan` have been made. Other
    // code gets a FileContents in FileArrangement::write().
    FileContents(PDFDocImpl& document, SavePlan& plan, Extent extent);
    ~FileContents() override;
    FileContents(const FileContents&) = delete;
    FileContents& operator=(const FileContents&) = delete;

    struct Object {
        IndirectObj reference;
        // The object was added or changed since the source was read. False for copies from other documents.
        bool isNew = false;
    };
    // The objects in the order in which they are written when nobody asks for another arrangement. When
    // load() returns null for one of them, the file doesn't have this object.
    std::vector<Object> objects() const;
    // Returns an object, or null when the output has no such object.
    PDFSmartPtr<PDFObject> load(const IndirectObj& reference);
    // Returns the number under which load() finds the object that the reference names. The reference must
    // stand in the object that was loaded last. No value means that the output lacks the named object.
    std::optional<IndirectObj> numberOf(const PDFIndirect& reference) const override;
    // The same for a reference that stands in the object `holder`. After this call, the other numberOf()
    // expects references that stand in `holder`.
    std::optional<IndirectObj> numberOf(const PDFIndirect& reference, const IndirectObj& holder) const;
    // Whether a value that stands in the object `holder` is anything but null in the output. A reference
    // counts as what it names.
    bool hasValue(PDFObject* value, const IndirectObj& holder);
    // add() adds an object to the file, and returns its number. replace() makes `object` take the place of
    // the object `reference` in the file. The document itself doesn't change.
    IndirectObj add(PDFObject& object);
    void replace(const IndirectObj& reference, PDFObject& object);
    // Returns the string under `key` in the dictionary `reference` of the source, without decryption. Returns
    // nothing when the source has no such string.
    std::optional<std::string> storedString(const IndirectObj& reference, const PDFName& key);

    // Leaves out the pages outside the page tree. Called for a whole file before the first load().
    void leaveOutStrayPages();

    // The trailer. For a whole file, it lacks /Size, /Prev and the entries of cross-reference streams, which
    // depend on the arrangement. After this call, numberOf() answers for the references in the trailer.
    PDFDictionary& trailer();
    const std::string& version() const;   // such as "%PDF-1.4"
    const std::string& preamble() const;  // the bytes in front of the header
    OutputSecurity& security();
    const PDFWriter::StreamForm& streamForm() const { return streamForm_; }
    // Whether the document, or another document whose pages were added, comes from a file that only programs
    // with support for object streams can read.
    bool comesPacked() const;
    // Whether the output may have object streams: they exist since PDF 1.5, and PDF/A-1 forbids them.
    bool mayBePacked() const;
    // Keeps a small source from becoming a huge output. Many numbers of the source may lead to the same
    // object, which is then written once for each number. This budget limits the bytes of all objects that
    // may be such repetitions. An honest file stays far below the limit.
    UnpackingBudget& repetition() { return repetition_; }
    // Writes the object `reference` under the number `number`. `object` must be what the last load()
    // returned, or a changed copy of it.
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
    std::unique_ptr<StrayPages> strayPages_;  // null when such pages stay
    // A node of the page tree may have several numbers. This set has all of them but one; found when first
    // needed.
    std::optional<std::set<IndirectObj>> secondNumbers_;
    std::optional<std::set<unsigned>> numbersInSource_;  // the numbers of objects; found when first needed
    // The objects that the /Contents of a dictionary names; found when first needed.
    std::optional<std::set<IndirectObj>> pageContents_;
    XRefEntry* loaded_ = nullptr;  // the entry whose object the next load() may drop
    // Whether write() takes the size of the object that was loaded last from the budget repetition_. True for
    // an unchanged stream of the source. Also true for an object that is written in the place of a mere
    // reference to it, such as "5 0 obj 7 0 R endobj".
    bool mayRepeat_ = false;
    UnpackingBudget repetition_;
    UnpackingBudget named_;  // the limit for loading objects that only refer to others
};

// Writes the objects of a document as a file, in an order of its own. An example is the order for the web.
class PDFCORE_EXPORT FileArrangement {
public:
    virtual ~FileArrangement();
    // Writes the file. Returns the positions of the objects, counted from the start of the output. The keys
    // are the references that FileContents::objects() returns. Objects inside object streams have no entry.
    // Throws a std::exception when the output is not complete.
    virtual std::map<IndirectObj, std::int64_t> write(FileContents& contents, std::ostream& output) = 0;
};

}  // namespace PDF_Base
