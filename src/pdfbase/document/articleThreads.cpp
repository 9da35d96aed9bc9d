// The catalog lists the threads. Each thread names its first bead, and each bead names the next bead.

#include "pdfbase/document/articleThreads.h"

#include "pdfbase/document/documentState.h"
#include "pdfbase/document/documentVersion.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

namespace {

bool readReference(const PDFDictionary& dictionary, const PDFName& key, PDFIndirect& reference) {
    const auto* const value = objectAs<PDFIndirect>(dictionary.getValueOf(key));
    if (value) {
        reference = *value;
    }
    return value != nullptr;
}

}  // namespace

PDFThreadBead::PDFThreadBead(const PDFIndirect& reference, PDFDocument* document)
    : beadDict_(PDFIndirect(reference).parse(document)), beadRef_(reference) {}

bool PDFThreadBead::read() {
    if (!beadDict_) {
        return false;
    }
    readReference(*beadDict_, "/T", threadRef_);
    if (!readReference(*beadDict_, "/N", nextRef_) || !readReference(*beadDict_, "/V", prevRef_) ||
        !readReference(*beadDict_, "/P", pageRef_)) {
        return false;
    }
    rect_ = beadDict_->getValueOf("/R");
    return rect_ != nullptr;
}

PDFArticleThread::PDFArticleThread(const PDFIndirect& reference, PDFDocument* document)
    : threadDict_(PDFIndirect(reference).parse(document)), threadRef_(reference), document_(document) {}

bool PDFArticleThread::read(std::set<IndirectObj>& beadsRead) {
    if (!threadDict_ || !readReference(*threadDict_, "/F", firstBeadRef_)) {
        return false;
    }
    auto bead = std::make_unique<PDFThreadBead>(firstBeadRef_, document_);
    if (!bead->read() || !beadsRead.insert(firstBeadRef_.getReference()).second) {
        return false;
    }
    while (true) {
        beads_.push_back(std::move(bead));
        PDFIndirect next;
        if (!readReference(*beads_.back()->dictionary(), "/N", next) ||
            !beadsRead.insert(next.getReference()).second) {
            return true;
        }
        bead = std::make_unique<PDFThreadBead>(next, document_);
        if (!bead->read()) {
            return false;
        }
    }
}

void PDFArticleThread::keepPagesOf(PDFDocument* target, ChangedDictionaries& changed) const {
    PDFDocImpl& state = *target->getDocImpl();
    std::vector<const PDFThreadBead*> kept;
    for (const auto& bead : beads_) {
        const IndirectObj& page = bead->page().getReference();
        if (state.outline.pageNumbers.find(state, page, document_->getDocImpl()) != 0) {
            kept.push_back(bead.get());
        } else {
            changed[bead->reference().getReference()] = nullptr;
        }
    }
    if (kept.size() == beads_.size()) {
        return;
    }
    PDFSmartPtr<PDFDictionary>& thread = changed[threadRef_.getReference()];
    if (kept.empty()) {
        return;
    }
    const auto put = [](PDFDictionary& dictionary, const char* key, const PDFIndirect& reference) {
        dictionary.put(key, PDFIndirect(reference).clone(true));
    };
    thread = threadDict_->clone(true).get();
    put(*thread, "/F", kept.front()->reference());
    const bool allNameThread = outputVersion(*target) == PdfCommon::PdfVersion::V1_1;
    for (std::size_t i = 0; i < kept.size(); ++i) {
        PDFSmartPtr<PDFDictionary>& bead = changed[kept[i]->reference().getReference()];
        bead = kept[i]->dictionary()->clone(true).get();
        if (i == 0 || allNameThread) {
            put(*bead, "/T", threadRef_);
        }
        put(*bead, "/N", kept[(i + 1) % kept.size()]->reference());
        put(*bead, "/V", kept[(i + kept.size() - 1) % kept.size()]->reference());
    }
}

PDFThreadBead* PDFArticleThread::beadAt(int index) const {
    return index >= 0 && index < beadCount() ? beads_[static_cast<std::size_t>(index)].get() : nullptr;
}

PDFThreadList::PDFThreadList(PDFDocument* document) : document_(document) {
    if (PDFDictionary* const catalog = document->getCatalog()) {
        threadsArray_ = entry(catalog, "/Threads", document);
    }
}

ChangedDictionaries PDFThreadList::keepPagesOf(PDFDocument* target) const {
    ChangedDictionaries changed;
    for (const auto& thread : threads_) {
        thread->keepPagesOf(target, changed);
    }
    return changed;
}

bool PDFThreadList::read() {
    if (!threadsArray_) {
        return true;
    }
    std::set<IndirectObj> beadsRead;
    for (const auto& element : threadsArray_->elements) {
        if (const auto* const reference = objectAs<PDFIndirect>(element.get())) {
            threads_.push_back(std::make_unique<PDFArticleThread>(*reference, document_));
            threads_.back()->read(beadsRead);
        }
    }
    return true;
}

}  // namespace PDF_Base
