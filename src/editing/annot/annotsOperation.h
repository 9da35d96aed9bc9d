#pragma once

#include <memory>

#include "editing/annot/export.h"
#include "pdfbase/annotations/annotation.h"

namespace PDF_Base {

class PDFPage;

// A handle of one annotation of a page. Callers read and write the annotation in records, such as
// AnnotBaseData. setBaseData() and setMarkUpData() only remember their records. The set call for a kind of
// annotation, such as setTextData(), then writes all records or nothing. The call changes only what differs
// from the records, so writing back what was read has no effect. When a record wasn't set, its entries stay
// as they are.
//
// Copies are handles of the same annotation. When the annotation has been deleted, or its document was closed
// by the editor that made the handle, every call fails. A document that belongs to the caller must outlive
// its handles.
class PDFANNOT_EXPORT CAnnotsOperation : public std::enable_shared_from_this<CAnnotsOperation> {
public:
    CAnnotsOperation();  // a handle of no annotation
    // Makes a handle of an annotation on the page with this number (from 1). An annotation with an empty
    // dictionary isn't on the page yet. The first successful set call for a kind of annotation, such as
    // setTextData(), adds it.
    CAnnotsOperation(PDFAnnotation* annotation, int page);

    // The annotation, or null when there is none. Its getIndirect() is null as long as the annotation isn't
    // an object of its own.
    PDFAnnotation* getAnnot() const;
    AnnotsType getAnnotsType() const;  // ANNOT_OTHER when there is none
    PDFPage* getPage() const;
    void forget();  // this handle and its copies have no annotation from then on

    bool setBaseData(const AnnotBaseData& data);
    bool getBaseData(AnnotBaseData& data) const;
    bool setMarkUpData(const MarkUpAnnot& data);
    bool getMarkUpData(MarkUpAnnot& data) const;

    // Each of these set calls writes the record of one kind. An annotation of another kind changes to the
    // kind of the record.
    [[nodiscard]] bool setTextData(const TextAnnot& data);
    [[nodiscard]] bool setStampData(const StampAnnot& data);
    [[nodiscard]] bool setLinkData(const LinkAnnot& data);
    // Writes the record of an attached file. `contentStream2` holds the bytes of a new file. `contentStream`,
    // which getFAttachData() fills, is used only when the annotation has no file yet. The file at `path`
    // isn't read, and so it isn't attached. The call fails when the stream that it reads has fewer bytes than
    // the record says.
    [[nodiscard]] bool setFAttachData(const AnnotFAttach& data);

    bool getTextData(TextAnnot& data) const;
    bool getStampData(StampAnnot& data) const;
    bool getLinkData(LinkAnnot& data) const;
    // Returns false when there is no file specification. When the file itself is missing or damaged,
    // `contentStream` is null.
    bool getFAttachData(AnnotFAttach& data) const;

    // The calls for markings and figures work in the same way. When several types share a record, such as
    // squares and circles, choose the type with setBaseData() first. Without this choice, the set call fails
    // unless the annotation has one of these types already.
    [[nodiscard]] bool setTextMarkUpData(const TextMarkUpAnnot& data);
    bool getTextMarkUpData(TextMarkUpAnnot& data) const;
    [[nodiscard]] bool setInkData(const InkAnnot& data);
    bool getInkData(InkAnnot& data) const;  // false when the strokes are missing or damaged
    [[nodiscard]] bool setLineData(const LineAnnot& data);
    bool getLineData(LineAnnot& data) const;
    [[nodiscard]] bool setSquareCircleData(const SquareCircleAnnot& data);
    bool getSquareCircleData(SquareCircleAnnot& data) const;

    // The record of an annotation that is itself a popup. setPopUpData() writes only this record, not the
    // base data.
    [[nodiscard]] bool setPopUpData(const PopUpAnnot& data);
    bool getPopUpData(PopUpAnnot& data) const;

private:
    struct State;
    std::shared_ptr<State> state_;
};

}  // namespace PDF_Base
