// A thread is an article in a PDF file. It consists of parts that stand on pages. After pages were added or
// deleted, a save leaves out the parts whose pages the new file doesn't have, and links the remaining parts
// with each other.

#include <algorithm>

#include "pdfbase/copy/merging.h"
#include "pdfbase/document/articleThreads.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/structureReader.h"

namespace PDF_Base {

void pruneThreads(PDFDocImpl& document, SavePlan& plan) {
    constexpr unsigned edits = PageListState::PAGE_ADDED | PageListState::PAGE_DELETED;
    if (!document.pages.threads || !(document.pages.pageEditFlags & edits)) {
        return;
    }
    const auto changed = document.pages.threads->keepPagesOf(document.owner);
    if (changed.empty()) {
        return;
    }
    const std::set<IndirectObj> frame = frameOf(document, *plan.trailer);
    for (const auto& [reference, dictionary] : changed) {
        if (dictionary || !frame.contains(reference)) {
            plan.replacements.emplace(reference, dictionary);
        }
    }
    PlannedChanges changes(document, plan);
    PDFObjectArray& threads = changes.array(changes.catalog(), "/Threads");
    std::erase_if(threads.elements, [&changed](const auto& element) {
        const auto* const reference = objectAs<PDFIndirect>(element.get());
        const auto found = reference ? changed.find(reference->getReference()) : changed.end();
        return found != changed.end() && !found->second;
    });
}

void pruneSourceThreads(PDFDocImpl& document, const SourceList& sources, ObjectCopier& copier) {
    for (PDFDocImpl* const source : sources) {
        if (!source->pages.threads) {
            continue;
        }
        for (const auto& [reference, dictionary] : source->pages.threads->keepPagesOf(document.owner)) {
            copier.replace({reference, source, nullptr}, dictionary.get());
        }
    }
}

void mergeThreads(const SourceList& sources, ObjectCopier& copier, PlannedChanges& changes) {
    for (PDFDocImpl* const source : sources) {
        const auto* const threads =
            source->pages.threads ? source->pages.threads->getThreadsArray() : nullptr;
        for (std::size_t i = 0; threads && i < threads->elements.size(); ++i) {
            auto* const thread = objectAs<PDFIndirect>(threads->elements[i].get());
            if (thread && copier.has({thread->getReference(), source, nullptr})) {
                appendTo(changes.array(changes.catalog(), "/Threads"),
                         copier.add(*source, thread, ObjectCopier::PAGE).get());
            }
        }
    }
}

}  // namespace PDF_Base
