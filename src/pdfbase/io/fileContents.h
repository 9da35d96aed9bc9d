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
// document. In which order they go into a file, and under which numbers, is for a FileArrangement to decide.
//
// Objects are loaded when asked for, and dropped when the next one is, unless somebody holds them.
class PDFCORE_EXPORT FileContents : public ReferenceNumbers {
public:
    enum Extent { WHOLE_FILE, UPDATE };
    // Only for this library. The plan is complete by then.
    FileContents(PDFDocImpl& document, SavePlan& plan, Extent extent);
    ~FileContents() override;
    FileContents(const FileContents&) = delete;
    FileContents& operator=(const FileContents&) = delete;

    struct Object {
        IndirectObj reference;
        bool isNew = false;  // not as the source has it
    };
    // In the order of a plain file. Some turn out to be nothing when they are loaded.
    std::vector<Object> objects() const;
    // Null when the output has no such object.
    PDFSmartPtr<PDFObject> load(const IndirectObj& reference);
    // The object to which a reference leads that stands in the object loaded last.
    std::optional<IndirectObj> numberOf(const PDFIndirect& reference) const override;
    // The same for a reference that stands in the object `holder`.
    std::optional<IndirectObj> numberOf(const PDFIndirect& reference, const IndirectObj& holder) const;
    // An object that this file has in addition, or in place of the document's own. The document stays as it
    // is.
    IndirectObj add(PDFObject& object);
    void replace(const IndirectObj& reference, PDFObject& object);
    // The bytes of a dictionary's string as the source has them, before they were decrypted.
    std::optional<std::string> storedString(const IndirectObj& reference, const PDFName& key);

    // Without the entries that depend on the arrangement: /Size, /Prev and those of cross-reference streams.
    // numberOf() then answers for the references in it.
    PDFDictionary& trailer();
    const std::string& version() const;   // "%PDF-1.4"
    const std::string& preamble() const;  // the bytes in front of that
    OutputSecurity& security();
    const PDFWriter::StreamForm& streamForm() const { return streamForm_; }
    // Whether a source, of this document or of its pages, has object streams that every reader of it needs.
    bool comesPacked() const;
    UnpackingBudget& repetition() { return repetition_; }  // for what the file has more than once
    // Writes what load() gave, under this number.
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
    std::optional<std::set<IndirectObj>> secondNumbers_;  // of nodes of the page tree
    std::optional<std::set<unsigned>> numbersInSource_;   // of objects; found when first needed
    std::optional<std::set<IndirectObj>> pageContents_;   // what a /Contents names; found when first needed
    XRefEntry* loaded_ = nullptr;                         // to be dropped again
    bool isRepeated_ = false;  // the object loaded last only names another, and is written like that
    UnpackingBudget repetition_;
    UnpackingBudget named_;  // for handing out such objects: callers go through them, written or not
};

// The way in which the objects of a document become a file.
class PDFCORE_EXPORT FileArrangement {
public:
    virtual ~FileArrangement();
    // Gives where each object stands, counted from the start of the output. Throws a std::exception when the
    // output is not complete.
    virtual std::map<IndirectObj, std::int64_t> write(FileContents& contents, std::ostream& output) = 0;
};

}  // namespace PDF_Base
