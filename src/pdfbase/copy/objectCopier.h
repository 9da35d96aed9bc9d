#pragma once

#include <map>
#include <set>
#include <utility>
#include <vector>

#include "pdfbase/copy/copyKey.h"
#include "pdfbase/io/objectWriter.h"
#include "pdfbase/io/unpackingBudget.h"

namespace PDF_Base {

class PDFDocImpl;
struct SavePlan;

// Takes objects of other documents, with all that they need, into the file that is being written. The other
// documents are only read. All objects must be added before the first object is written, because the writer
// leaves out references that lead to no object. Each save has a copier of its own. The document that is saved
// remembers the numbers of the copies, so all its saves use the same numbers.
class ObjectCopier : public ReferenceNumbers {
public:
    // How much is copied with an object. PAGE leaves out other parts of page trees. SINGLE_OBJECT leaves out
    // the entries that lead to the surroundings of the object, such as /Parent.
    enum Reach { PAGE, SINGLE_OBJECT };

    ObjectCopier(PDFDocImpl& target, const SavePlan& plan)
        : target_(target), plan_(plan), current_(&target) {}

    // Says that both documents hold the same file. Its resources are then copied only once, unless one of the
    // documents has changed objects that pages may share.
    void shareResources(PDFDocImpl& document, PDFDocImpl& equalDocument);
    // Returns the other document whose resources are copied in place of those of this document. Returns null
    // when there is none.
    PDFDocImpl* equalDocument(const PDFDocImpl& document) const;
    // Sets what is written in the place of an object that is added later. With null, that object counts as
    // missing.
    void replace(const CopyKey& original, PDFObject* replacement);
    // Returns what is written for an object: the object itself, or what takes its place. Null when the object
    // is missing.
    PDFSmartPtr<PDFObject> read(const CopyKey& original) const;

    // Lets references to a page that isn't copied lead to a page that is. `shown` is among the copies.
    void lead(const CopyKey& page, const CopyKey& shown) { numbers_.emplace(page, numbers_.at(shown)); }

    // Copies an object with all that it needs. Returns the reference to the copy in the target; null when
    // there is no such object. `root` is a reference or the object itself.
    PDFSmartPtr<PDFIndirect> add(PDFDocImpl& source, PDFObject* root, Reach reach);
    bool has(const CopyKey& original) const { return numbers_.contains(original); }

    // The numbers of the copies, in the order in which they were added.
    std::vector<unsigned> copiedNumbers() const;
    bool isCopied(const IndirectObj& reference) const { return copyOf(reference) != nullptr; }
    // Returns the copy with this number; null when there is none. After this call, numberOf() answers for
    // references that stand in this copy. When there is no such copy, numberOf() answers for references in
    // the target's own objects.
    PDFObject* select(const IndirectObj& reference);
    std::optional<IndirectObj> numberOf(const PDFIndirect& named) const override;

private:
    struct Copy {
        PDFSmartPtr<PDFObject> object;
        PDFDocImpl* source;
        unsigned number;
    };
    struct Step {
        PDFObject* value;
        PDFDocImpl* source;
        bool inResources;
    };

    const Copy* copyOf(const IndirectObj& reference) const;
    void walkOwn(const IndirectObj& reference, const Step& from);
    void walk(const Step& start, Reach reach);
    void addReference(const PDFIndirect& named, const Step& from, Reach reach);
    void addCopy(const CopyKey& key, const PDFSmartPtr<PDFObject>& object, PDFDocImpl& source,
                 bool inResources);

    PDFDocImpl& target_;
    const SavePlan& plan_;
    PDFDocImpl* current_;                  // references that name no document belong to this one
    std::map<CopyKey, unsigned> numbers_;  // the numbers of the copies, by the originals
    std::map<const PDFObject*, CopyKey> firstKeys_;
    std::vector<Copy> copies_;
    std::map<unsigned, std::size_t> places_;  // the places in `copies_`, by number
    std::vector<Step> steps_;
    std::set<const PDFDocImpl*> sources_;  // the documents from which objects were copied
    std::set<IndirectObj> walkedOwn_;      // objects of the target that copies refer to
    std::map<CopyKey, PDFSmartPtr<PDFObject>> replacements_;
    std::map<const PDFDocImpl*, PDFDocImpl*> equalDocuments_;
    // How many more bytes of streams may be copied from each document. Without this limit, the copy of a
    // small file could fill the disk: its cross references may lead from many numbers to the same bytes.
    std::map<const PDFDocImpl*, UnpackingBudget> limits_;
};

}  // namespace PDF_Base
