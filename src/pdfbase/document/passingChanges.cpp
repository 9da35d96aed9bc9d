#include "pdfbase/document/passingChanges.h"

#include <vector>

#include "pdfbase/document/documentState.h"
#include "pdfbase/fonts/font.h"
#include "pdfbase/object/recordedObjects.h"

namespace PDF_Base {

struct PassingChanges::Before {
    explicit Before(PDFDocImpl& changed) : document(changed) {}

    PDFDocImpl& document;
    RecordedObjects objects;
    std::vector<const XRefEntry*> loaded;  // in the order of the cross references
    std::map<IndirectObj, PDFSmartPtr<PDFObject>> added;
    MergeState merge;
    std::map<FontKey, std::list<Font>> fonts;
    std::string fileId1;
    std::optional<PdfCommon::PdfVersion> version;
    bool hasNewInformation = false, hasSig = false, compressesAll = false;
};

PassingChanges::PassingChanges(PDFDocument& document)
    : before_(std::make_unique<Before>(*document.getDocImpl())) {
    PDFDocImpl& changed = before_->document;
    changed.loadPages();     // the pages keep pointers to their dictionaries
    changed.prepareFonts();  // the next save doesn't know these fonts
    before_->objects.add(changed.source.trailer.get());
    for (const auto& [reference, entry] : changed.source.xrefEntries) {
        if (entry.object) {
            before_->objects.add(entry.object.get());
            before_->loaded.push_back(&entry);
        }
    }
    for (const auto& [reference, object] : changed.source.objectMap) {
        before_->objects.add(object.get());
    }
    before_->added = changed.source.objectMap;
    before_->merge = changed.merge;
    before_->fileId1 = changed.source.fileId1;
    const OutputState& output = changed.output;
    before_->version = output.version;
    before_->hasNewInformation = output.hasNewInformation;
    before_->hasSig = output.hasSig;
    before_->compressesAll = output.compressesAll;
    before_->fonts.swap(changed.output.fonts);  // comes last: nothing can fail any more
}

PassingChanges::~PassingChanges() {
    PDFDocImpl& changed = before_->document;
    before_->objects.restore();
    auto loaded = before_->loaded.begin();
    for (auto& [reference, entry] : changed.source.xrefEntries) {
        if (loaded != before_->loaded.end() && *loaded == &entry) {
            ++loaded;
        } else if (hasChanges(entry.object.get())) {
            entry.object = nullptr;  // is read again when somebody needs it
        }
    }
    changed.source.objectMap.swap(before_->added);
    changed.source.fileId1.swap(before_->fileId1);
    changed.merge = std::move(before_->merge);
    OutputState& output = changed.output;
    output.version = before_->version;
    output.hasNewInformation = before_->hasNewInformation;
    output.hasSig = before_->hasSig;
    output.compressesAll = before_->compressesAll;
    output.fonts.swap(before_->fonts);
}

}  // namespace PDF_Base
