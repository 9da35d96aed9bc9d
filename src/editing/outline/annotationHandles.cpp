#include "editing/outline/annotationHandles.h"

#include "pdfbase/document/document.h"
#include "pdfbase/page/annotationRemoval.h"

namespace PDFOLAnnotsEdit {

using namespace PDF_Base;

namespace {

// Returns the note that an annotation replies to; null when the annotation is no reply.
const PDFIndirect* answeredBy(const PDFDictionary& annotation) {
    return objectAs<PDFIndirect>(annotation.getValueOf("/IRT"));
}

}  // namespace

AnnotationHandles::~AnnotationHandles() {
    forgetAll();
}

void AnnotationHandles::forgetAll() {
    for (auto& [dictionary, handle] : handles_) {
        handle->forget();
        forgotten_.push_back(std::move(handle));
    }
    handles_.clear();
    listed_.clear();
    replies_.clear();
    pagesWithReplies_.clear();
    erasedReplies_.clear();
    page_ = 0;
}

CAnnotsOperation& AnnotationHandles::handleOf(PDFAnnotation& annotation, int page) {
    std::shared_ptr<CAnnotsOperation>& handle = handles_[annotation.getAnnotDictionary().get()];
    if (handle && !handle->getAnnot()) {
        // This handle belongs to a deleted annotation, whose dictionary had the same address.
        forgotten_.push_back(std::move(handle));
    }
    if (!handle) {
        handle = std::make_shared<CAnnotsOperation>(&annotation, page);
    }
    return *handle;
}

CAnnotsOperation& AnnotationHandles::create(PDFDocument& document, int page) {
    if (!document.getPage(page)) {
        return none();
    }
    PDFAnnotation annotation(&document);
    return handleOf(annotation, page);
}

CAnnotsOperation& AnnotationHandles::findFirst(PDFDocument& document, int page) {
    PDFPage* const found = document.getPage(page);
    listed_.clear();
    next_ = 0;
    page_ = found ? page : 0;
    if (!found) {
        return none();
    }
    found->initAnnotation();
    for (FilterIterator it = found->beginAnnotations(); it != found->endAnnotation(); ++it) {
        listed_.push_back({(*it)->getAnnotDictionary(), PDFSmartPtr<PDFIndirect>((*it)->getIndirect())});
    }
    return findNext(document);
}

CAnnotsOperation& AnnotationHandles::findNext(PDFDocument& document) {
    while (next_ < listed_.size()) {
        const Listed& listed = listed_[next_++];
        if (listed.dictionary->size() == 0) {
            continue;
        }
        PDFAnnotation annotation(listed.dictionary, &document);
        annotation.setIndirect(listed.reference.get());
        CAnnotsOperation& handle = handleOf(annotation, page_);
        const PdfCommon::AnnotsType type = handle.getAnnotsType();
        if (type == PDFAnnotation::ANNOT_TEXT || type == PDFAnnotation::ANNOT_STAMP ||
            type == PDFAnnotation::ANNOT_LINK || type == PDFAnnotation::ANNOT_FILE_ATTACHMENT) {
            return handle;
        }
    }
    return none();
}

bool AnnotationHandles::erase(CAnnotsOperation& operation, PDFPage& page) {
    const PDFAnnotation* const annotation = operation.getAnnot();
    if (!annotation) {
        return erasedReplies_.erase({&page, &operation}) > 0;
    }
    if (annotation->getDoc() != page.getDocument() || operation.getPage() != &page) {
        return false;
    }
    const PDFSmartPtr<PDFDictionary> dictionary = annotation->getAnnotDictionary();
    if (dictionary->size() == 0) {  // the annotation isn't on the page yet
        operation.forget();
        return true;
    }
    page.initAnnotation();
    noteReplies(page);
    FilterIterator it = page.beginAnnotations();
    while (it != page.endAnnotation() && (*it)->getAnnotDictionary() != dictionary) {
        ++it;
    }
    if (it == page.endAnnotation()) {
        return false;
    }
    std::vector<PDFSmartPtr<PDFIndirect>> notes = {PDFSmartPtr<PDFIndirect>((*it)->getIndirect())};
    std::set<const PDFDictionary*> unwanted = {dictionary.get()};
    while (!notes.empty()) {
        const PDFSmartPtr<PDFIndirect> note = notes.back();
        notes.pop_back();
        for (const Listed& reply : note ? repliesTo(note->getReference(), page) : std::vector<Listed>()) {
            if (!unwanted.insert(reply.dictionary.get()).second) {
                continue;
            }
            notes.push_back(reply.reference);
            const auto handle = handles_.find(reply.dictionary.get());
            if (handle != handles_.end()) {
                erasedReplies_.emplace(&page, handle->second.get());
            }
        }
    }
    return eraseAnnotations(page, unwanted);
}

// Remembers the replies on a page, so that they are erased together with the note that they answer. Otherwise
// the replies would stay in the file: nobody would see them, but they often quote the erased text.
void AnnotationHandles::noteReplies(PDFPage& page) {
    if (!pagesWithReplies_.insert(&page).second) {
        return;
    }
    for (FilterIterator it = page.beginAnnotations(); it != page.endAnnotation(); ++it) {
        const PDFSmartPtr<PDFDictionary> dictionary = (*it)->getAnnotDictionary();
        if (const PDFIndirect* const answered = answeredBy(*dictionary)) {
            replies_.emplace(Note(&page, answered->getReference()),
                             Listed{dictionary, PDFSmartPtr<PDFIndirect>((*it)->getIndirect())});
        }
    }
}

std::vector<AnnotationHandles::Listed> AnnotationHandles::repliesTo(const IndirectObj& note,
                                                                    const PDFPage& page) {
    std::vector<Listed> replies, moved;
    for (auto [reply, last] = replies_.equal_range(Note(&page, note)); reply != last; ++reply) {
        const PDFIndirect* const answered = answeredBy(*reply->second.dictionary);
        if (answered) {
            (answered->getReference() == note ? replies : moved).push_back(reply->second);
        }
    }
    for (const Listed& reply : moved) {  // somebody has made them answer another note
        replies_.emplace(Note(&page, answeredBy(*reply.dictionary)->getReference()), reply);
    }
    return replies;
}

bool AnnotationHandles::eraseAll(PDFPage& page) {
    for (const auto& [dictionary, handle] : handles_) {
        const PDFAnnotation* const annotation = handle->getPage() == &page ? handle->getAnnot() : nullptr;
        if (annotation && annotation->getAnnotDictionary()->size() == 0) {
            handle->forget();
        }
    }
    page.initAnnotation();
    return page.beginAnnotations() == page.endAnnotation() || page.eraseAnnotation();
}

}  // namespace PDFOLAnnotsEdit
