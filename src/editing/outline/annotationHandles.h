#pragma once

#include <map>
#include <memory>
#include <set>
#include <unordered_map>
#include <vector>

#include "editing/annot/annotsOperation.h"

namespace PDFOLAnnotsEdit {

using PDF_Base::CAnnotsOperation;

// The operations that an editor handed out, one for each annotation. They stay valid objects as long as this
// lives; those whose annotation is gone answer false.
class AnnotationHandles {
public:
    ~AnnotationHandles();

    CAnnotsOperation& create(PDF_Base::PDFDocument& document, int page);
    CAnnotsOperation& findFirst(PDF_Base::PDFDocument& document, int page);
    CAnnotsOperation& findNext(PDF_Base::PDFDocument& document);
    bool erase(CAnnotsOperation& operation, PDF_Base::PDFPage& page);  // with all replies
    bool eraseAll(PDF_Base::PDFPage& page);
    void forgetAll();  // the document is closed

    CAnnotsOperation& none() { return *none_; }

private:
    CAnnotsOperation& handleOf(PDF_Base::PDFAnnotation& annotation, int page);
    void noteReplies(PDF_Base::PDFPage& page);

    std::shared_ptr<CAnnotsOperation> none_ = std::make_shared<CAnnotsOperation>();
    // By the dictionary, which an operation keeps alive as long as it answers.
    std::unordered_map<const PDF_Base::PDFDictionary*, std::shared_ptr<CAnnotsOperation>> handles_;
    std::vector<std::shared_ptr<CAnnotsOperation>> forgotten_;

    // The replies on pages where something was erased, by the note that they answer.
    std::multimap<PDF_Base::IndirectObj, PDF_Base::PDFSmartPtr<PDF_Base::PDFDictionary>> replies_;
    std::set<const PDF_Base::PDFPage*> pagesWithReplies_;

    // The page that is being listed, as it was when that began, and what was created since. Deleted ones are
    // empty.
    struct Listed {
        PDF_Base::PDFSmartPtr<PDF_Base::PDFDictionary> dictionary;
        PDF_Base::PDFSmartPtr<PDF_Base::PDFIndirect> reference;
    };
    int page_ = 0;
    std::vector<Listed> listed_;
    std::size_t next_ = 0;
};

}  // namespace PDFOLAnnotsEdit
