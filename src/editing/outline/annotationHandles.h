#pragma once

#include <map>
#include <memory>
#include <set>
#include <unordered_map>
#include <utility>
#include <vector>

#include "editing/annot/annotsOperation.h"

namespace PDFOLAnnotsEdit {

using PDF_Base::CAnnotsOperation;

// The CAnnotsOperation objects that an editor handed out, one for each annotation. They live as long as the
// AnnotationHandles. When an annotation is gone, all calls of its object fail.
class AnnotationHandles {
public:
    ~AnnotationHandles();

    CAnnotsOperation& create(PDF_Base::PDFDocument& document, int page);
    CAnnotsOperation& findFirst(PDF_Base::PDFDocument& document, int page);
    CAnnotsOperation& findNext(PDF_Base::PDFDocument& document);
    // Erases the annotation and the replies to it. Returns false when the annotation is on another page, or
    // was erased before. Replies that were erased with their note are different: the first call for such a
    // reply still returns true, because callers may go through a list that holds the note and its replies.
    bool erase(CAnnotsOperation& operation, PDF_Base::PDFPage& page);
    bool eraseAll(PDF_Base::PDFPage& page);
    void forgetAll();  // call this when the document is closed: all operations fail afterwards

    CAnnotsOperation& none() { return *none_; }

private:
    CAnnotsOperation& handleOf(PDF_Base::PDFAnnotation& annotation, int page);
    struct Listed {
        PDF_Base::PDFSmartPtr<PDF_Base::PDFDictionary> dictionary;
        PDF_Base::PDFSmartPtr<PDF_Base::PDFIndirect> reference;
    };
    void noteReplies(PDF_Base::PDFPage& page);
    std::vector<Listed> repliesTo(const PDF_Base::IndirectObj& note, const PDF_Base::PDFPage& page);

    std::shared_ptr<CAnnotsOperation> none_ = std::make_shared<CAnnotsOperation>();
    // The operations. The key is the dictionary of the annotation, which the operation keeps alive until its
    // forget() is called.
    std::unordered_map<const PDF_Base::PDFDictionary*, std::shared_ptr<CAnnotsOperation>> handles_;
    std::vector<std::shared_ptr<CAnnotsOperation>> forgotten_;

    // The replies on the pages where an annotation was erased. The key is the page, and the note that the
    // reply answers.
    using Note = std::pair<const PDF_Base::PDFPage*, PDF_Base::IndirectObj>;
    std::multimap<Note, Listed> replies_;
    std::set<const PDF_Base::PDFPage*> pagesWithReplies_;
    std::set<std::pair<const PDF_Base::PDFPage*, const CAnnotsOperation*>> erasedReplies_;

    // The annotations that findNext() goes through: those that the page had at findFirst(). Others don't join
    // them, since callers may answer each note while they list the notes. A deleted annotation has an empty
    // dictionary.
    int page_ = 0;
    std::vector<Listed> listed_;
    std::size_t next_ = 0;
};

}  // namespace PDFOLAnnotsEdit
