#pragma once

#include <memory>

#include "editing/annot/export.h"
#include "pdfbase/annotations/annotation.h"

namespace PDF_Base {

class PDFPage;

// One annotation of a page, with typed records. setBaseData() and setMarkUpData() only remember what they are
// given; the set call of a kind then writes everything or nothing. What differs from the annotation is
// changed, so a record that was read can be written back without any effect, and entries of other programs
// stay. Without remembered records these entries stay as they are.
//
// Copies are handles of the same annotation. When it has been deleted, or its document was closed by the
// editor that made the handle, everything answers false. A document that belongs to the caller must outlive
// its handles.
class PDFANNOT_EXPORT CAnnotsOperation : public std::enable_shared_from_this<CAnnotsOperation> {
public:
    CAnnotsOperation();  // of no annotation
    // For an annotation of the document's page with this number (from 1). An empty one, not yet in any page,
    // joins the page with the first set call that succeeds.
    CAnnotsOperation(PDFAnnotation* annotation, int page);

    // Null when there is none. Its getIndirect() is null as long as it isn't an object of its own.
    PDFAnnotation* getAnnot() const;
    AnnotsType getAnnotsType() const;  // ANNOT_OTHER when there is none
    PDFPage* getPage() const;
    void forget();  // ends all handles of this annotation

    bool setBaseData(const AnnotBaseData& data);
    bool getBaseData(AnnotBaseData& data) const;
    bool setMarkUpData(const MarkUpAnnot& data);
    bool getMarkUpData(MarkUpAnnot& data) const;

    // These write the record. An annotation of another kind becomes one of the record's kind.
    [[nodiscard]] bool setTextData(const TextAnnot& data);
    [[nodiscard]] bool setStampData(const StampAnnot& data);
    [[nodiscard]] bool setLinkData(const LinkAnnot& data);
    // The second stream is a new file. The first one, which reading gives, counts only when there is no file
    // yet. False when a stream has fewer bytes than announced.
    [[nodiscard]] bool setFAttachData(const AnnotFAttach& data);

    bool getTextData(TextAnnot& data) const;
    bool getStampData(StampAnnot& data) const;
    bool getLinkData(LinkAnnot& data) const;
    // False when there is no file specification. A file that is missing or damaged has no content stream.
    bool getFAttachData(AnnotFAttach& data) const;

    // The same for markings and figures. Those that share a record take the type of the base data.
    [[nodiscard]] bool setTextMarkUpData(const TextMarkUpAnnot& data);
    bool getTextMarkUpData(TextMarkUpAnnot& data) const;
    [[nodiscard]] bool setInkData(const InkAnnot& data);
    bool getInkData(InkAnnot& data) const;  // false for anything but strokes of numbers
    [[nodiscard]] bool setLineData(const LineAnnot& data);
    bool getLineData(LineAnnot& data) const;
    [[nodiscard]] bool setSquareCircleData(const SquareCircleAnnot& data);
    bool getSquareCircleData(SquareCircleAnnot& data) const;

    // Only for an annotation that is a popup itself.
    [[nodiscard]] bool setPopUpData(const PopUpAnnot& data);
    bool getPopUpData(PopUpAnnot& data) const;

private:
    struct State;
    std::shared_ptr<State> state_;
};

}  // namespace PDF_Base
