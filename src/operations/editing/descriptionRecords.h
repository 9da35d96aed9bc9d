#pragma once

// The records that hold the values of QmOutlineInfo and QmAnnotInfo. For the library's own sources.

#include <memory>
#include <string>
#include <vector>

#include "editing/annot/annotsOperation.h"
#include "operations/documentFrame.h"
#include "operations/editing/annotHistory.h"
#include "operations/editing/annotInfo.h"
#include "operations/editing/outlineInfo.h"
#include "operations/inputFile.h"
#include "pdfcommon/annotationRecords.h"
#include "pdfcommon/outlineRecords.h"

namespace QMPlexaCP {

struct qm_LinkInfo {
    using Text = QmLinkInfo::Text;
    using enum QmLinkInfo::Text;

    // The place where a text is stored: `narrow` or `wide`. Both are null when the record has no such text.
    struct Place {
        enum Rule { AS_IT_IS, PDF_PATH, NAME_OF_PATH };

        std::string* narrow = nullptr;
        std::u16string* wide = nullptr;
        Rule rule = AS_IT_IS;
        PdfCommon::OLFileSpecTD* file = nullptr;  // put() adds `bit` to its mask
        std::uint32_t bit = 0;
    };
    static Place nameIn(PdfCommon::OLFileSpecTD& file, FILE_SYSTEM_CODE_TYPE code, Place::Rule rule);

    virtual ~qm_LinkInfo() = default;
    virtual Place find(Text which, FILE_SYSTEM_CODE_TYPE code);
    void put(Text which, const std::u16string& text, FILE_SYSTEM_CODE_TYPE code);
    // Returns the target, so that a setter can change it. A target of an unknown kind is first replaced by a
    // place in this document.
    PdfCommon::LinkTarget& ownTarget();
    // Returns the target as it is written to the document. When the target is a file to launch, the result
    // contains `fileToLaunch`.
    PdfCommon::LinkTarget written() const;
    void take(const PdfCommon::LinkTarget& read);

    PdfCommon::LinkTarget target;
    PdfCommon::OLFileSpecTD fileToLaunch;  // the file of a link to a PDF is in `target`

protected:
    qm_LinkInfo();
};

struct qm_OutlineInfo : qm_LinkInfo {
    Place find(Text which, FILE_SYSTEM_CODE_TYPE code) override;
    PdfCommon::OutlineTD toRecord() const;
    void take(const PdfCommon::OutlineTD& record);

    PdfCommon::OutlineTD item;  // everything but the target
};

struct qm_AnnotInfo : qm_LinkInfo {
    qm_AnnotInfo();

    Place find(Text which, FILE_SYSTEM_CODE_TYPE code) override;
    // read() fills the whole record from an annotation. write() changes the annotation as the record says.
    // Both work only for links, notes, stamps and attached files. They return false, and change nothing, for
    // any other type, and when the annotation was deleted. write() also does so when the file to attach can't
    // be read.
    bool read(PDF_Base::CAnnotsOperation& operation);
    bool write(PDF_Base::CAnnotsOperation& operation);
    // Sets the file to attach. The attached file gets its name from the path. A name that it already has
    // stays, unless that name came from the path of an earlier call.
    void attach(const CallerPath& path);

    // These members tell to which annotation the record belongs. `operation` leads to it in the open
    // document. In another copy of the same file, the annotation is found by its `reference`. When it has no
    // object number, it is found by its `position` on the page, from 1. It must then be as `history` knows
    // it.
    std::weak_ptr<PDF_Base::CAnnotsOperation> operation;
    PDF_Base::IndirectObj reference;
    int position = 0;
    std::shared_ptr<AnnotHistory> history;

    PdfCommon::AnnotsType type = PdfCommon::ANNOT_OTHER;
    PdfCommon::AnnotBaseData base;
    PdfCommon::MarkUpAnnot markUp;
    PdfCommon::TextAnnot note;
    PdfCommon::StampAnnot stamp;
    PdfCommon::AnnotFAttach file;
    std::shared_ptr<InputDocument> content;  // the file to attach
    std::string nameOfContent;               // the file name that attach() took from the path
    PdfCommon::HighlightMode highlight = PdfCommon::HIGHLIGHT_NONE;
    PdfCommon::LinkAnnot::Action otherAction;  // for a target of a kind that we don't know

private:
    void standFor(PDF_Base::CAnnotsOperation& annotation);
    bool setDataOf(PDF_Base::CAnnotsOperation& to);
    bool setFileOf(PDF_Base::CAnnotsOperation& to);
};

}  // namespace QMPlexaCP
