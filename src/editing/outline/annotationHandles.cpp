#include "editing/outline/annotationHandles.h"

#include "pdfbase/document/document.h"
#include "pdfbase/page/page.h"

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
        forgotten_.push_back(std::move(handle));  // belonged to a deleted annotation at the same address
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
    if (page == page_) {
        listed_.push_back({annotation.getAnnotDictionary(), nullptr});
    }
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
    if (annotation->getDoc() != page.getOwner() || operation.getPage() != &page) {
        return false;
    }
    const PDFSmartPtr<PDFDictionary> dictionary = annotation->getAnnotDictionary();
    if (dictionary->size() == 0) {  // never written
        operation.forget();
        return true;
    }
    page.initAnnotation();
    noteReplies(page);
    std::vector<PDFSmartPtr<PDFDictionary>> unwanted = {dictionary};
    bool isErased = false;
    while (!unwanted.empty()) {
        const PDFSmartPtr<PDFDictionary> next = unwanted.back();
        unwanted.pop_back();
        FilterIterator it = page.beginAnnotations();
        while (it != page.endAnnotation() && (*it)->getAnnotDictionary() != next) {
            ++it;
        }
        if (it == page.endAnnotation()) {
            continue;
        }
        if (const PDFIndirect* const reference = (*it)->getIndirect()) {
            const auto replies = repliesTo(reference->getReference());
            // The first reply is erased first: the search above starts at the first annotation of the page,
            // so it finds this reply soon.
            unwanted.insert(unwanted.end(), replies.rbegin(), replies.rend());
        }
        const auto handle = handles_.find(next.get());
        if (next != dictionary && handle != handles_.end()) {
            erasedReplies_.emplace(&page, handle->second.get());
        }
        isErased = page.eraseAnnotation(it) || isErased;
    }
    return isErased;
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
            replies_.emplace(answered->getReference(), dictionary);
        }
    }
}

AnnotationHandles::Replies AnnotationHandles::repliesTo(const IndirectObj& note) {
    Replies replies, moved;
    for (auto [reply, last] = replies_.equal_range(note); reply != last; ++reply) {
        const PDFIndirect* const answered = answeredBy(*reply->second);
        if (answered) {
            (answered->getReference() == note ? replies : moved).push_back(reply->second);
        }
    }
    for (const auto& reply : moved) {  // somebody has made them answer another note
        replies_.emplace(answeredBy(*reply)->getReference(), reply);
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
