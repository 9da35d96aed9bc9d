#pragma once

// The records behind the descriptions of bookmarks and annotations. They contain records of the libraries
// below. For the library's own sources.

#include <memory>
#include <string>
#include <vector>

#include "editing/annot/annotsOperation.h"
#include "operations/documentFrame.h"
#include "operations/editing/annotInfo.h"
#include "operations/editing/outlineInfo.h"
#include "operations/inputFile.h"
#include "pdfcommon/annotationRecords.h"
#include "pdfcommon/outlineRecords.h"

namespace QMPlexaCP {

struct qm_LinkInfo {
    using Text = QmLinkInfo::Text;
    using enum QmLinkInfo::Text;

    // The place where a text is stored: `narrow` or `wide`. Both are null for a text that the description
    // doesn't have.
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
    // Returns the target for a setter to fill. A target of a kind that we don't know becomes a place in this
    // document first.
    PdfCommon::LinkTarget& ownTarget();
    // Returns the target for the document. When the target is a file to launch, the result contains
    // `fileToLaunch`.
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
    // read() replaces everything in the record. write() changes the annotation. Both functions return false,
    // and change nothing, when the annotation is missing, or is no link, note, stamp or attached file.
    // write() also returns false when the file to attach can't be read.
    bool read(PDF_Base::CAnnotsOperation& operation);
    bool write(PDF_Base::CAnnotsOperation& operation);
    // Sets the file to attach. The attached file gets its name from the path, unless the caller gives another
    // name.
    void attach(const CallerPath& path);

    // The annotation that the description stands for, if any. `operation` leads to it in the open document.
    // An editor that has opened the same file anew finds the annotation by its `reference`. When the
    // annotation has no object number, the editor finds it by its `position` on the page, from 1.
    std::weak_ptr<PDF_Base::CAnnotsOperation> operation;
    PDF_Base::IndirectObj reference;
    int position = 0;
    PdfCommon::AnnotsType foundType = PdfCommon::ANNOT_OTHER;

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
