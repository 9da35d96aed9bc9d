#pragma once

#include <map>
#include <memory>
#include <set>
#include <vector>

#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocument;

// The dictionaries that an output changes. The key is the object number of the original dictionary. The value
// is the changed copy, or null when the output leaves the dictionary out.
using ChangedDictionaries = std::map<IndirectObj, PDFSmartPtr<PDFDictionary>>;

// A part of an article: a rectangle on a page.
class PDFThreadBead {
public:
    PDFThreadBead(const PDFIndirect& reference, PDFDocument* document);

    // Returns false when the bead doesn't exist, or when it doesn't name both neighbours, its page and its
    // rectangle.
    bool read();

    const PDFSmartPtr<PDFDictionary>& dictionary() const { return beadDict_; }
    const PDFIndirect& reference() const { return beadRef_; }
    const PDFIndirect& next() const { return nextRef_; }
    const PDFIndirect& page() const { return pageRef_; }

private:
    PDFSmartPtr<PDFDictionary> beadDict_;
    PDFIndirect beadRef_;
    PDFIndirect threadRef_;  // only the first bead has to name its thread
    PDFIndirect nextRef_;
    PDFIndirect prevRef_;
    PDFIndirect pageRef_;
    PDFSmartPtr<PDFObjectArray> rect_;
};

// An article: its beads in the order of reading. The last bead leads back to the first.
class PDFArticleThread {
public:
    PDFArticleThread(const PDFIndirect& reference, PDFDocument* document);

    // Reads the beads, and adds them to `beadsRead`. The thread ends when its next bead is already in this
    // set, usually because the last bead leads back to the first. Returns false when the thread names no
    // first bead, when its first bead was read for another thread, or when a bead can't be used. The beads in
    // front of an unusable bead stay.
    bool read(std::set<IndirectObj>& beadsRead);

    // Adds to `changed` the dictionaries that an output must change to keep only the beads whose pages are in
    // `target`. The dictionaries of this document stay as they are.
    void keepPagesOf(PDFDocument* target, ChangedDictionaries& changed) const;

    int beadCount() const { return static_cast<int>(beads_.size()); }
    PDFThreadBead* beadAt(int index) const;

private:
    std::vector<std::unique_ptr<PDFThreadBead>> beads_;
    PDFSmartPtr<PDFDictionary> threadDict_;
    PDFIndirect threadRef_;
    PDFIndirect firstBeadRef_;
    PDFDocument* document_;
};

// The article threads of a document.
class PDFThreadList {
public:
    explicit PDFThreadList(PDFDocument* document);

    bool read();
    // Returns the dictionaries that change when only beads on pages of the target are kept. The target may be
    // this document itself.
    ChangedDictionaries keepPagesOf(PDFDocument* target) const;
    const std::vector<std::unique_ptr<PDFArticleThread>>& threads() const { return threads_; }
    PDFObjectArray* getThreadsArray() const { return threadsArray_.get(); }  // null when there is none

private:
    PDFDocument* document_;
    std::vector<std::unique_ptr<PDFArticleThread>> threads_;
    PDFSmartPtr<PDFObjectArray> threadsArray_;
};

}  // namespace PDF_Base
