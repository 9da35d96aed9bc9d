#pragma once

// What descriptions of bookmarks and annotations hold: the records of the libraries below. For the
// library's own sources.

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

    // A text as it is stored: one of the two. Neither for what the description doesn't have.
    struct Place {
        enum Rule { AS_IT_IS, PDF_PATH, NAME_OF_PATH };

        std::string* narrow = nullptr;
        std::u16string* wide = nullptr;
        Rule rule = AS_IT_IS;
        PdfCommon::OLFileSpecTD* file = nullptr;  // where the name has to be marked as given, with this bit
        std::uint32_t bit = 0;
    };
    static Place nameIn(PdfCommon::OLFileSpecTD& file, FILE_SYSTEM_CODE_TYPE code, Place::Rule rule);

    virtual ~qm_LinkInfo() = default;
    virtual Place find(Text which, FILE_SYSTEM_CODE_TYPE code);
    void put(Text which, const std::u16string& text, FILE_SYSTEM_CODE_TYPE code);
    // For a setter: the description now has a target of one of our kinds.
    PdfCommon::LinkTarget& ownTarget();
    // What is written: the file is the one of the present kind.
    PdfCommon::LinkTarget written() const;
    void take(const PdfCommon::LinkTarget& read);

    PdfCommon::LinkTarget target;
    PdfCommon::OLFileSpecTD fileToLaunch;  // that in `target` is the linked one

protected:
    qm_LinkInfo();
};

struct qm_OutlineInfo : qm_LinkInfo {
    Place find(Text which, FILE_SYSTEM_CODE_TYPE code) override;
    PdfCommon::OutlineTD toRecord() const;
    void take(const PdfCommon::OutlineTD& record);

    PdfCommon::OutlineTD item;  // but for its target
};

struct qm_AnnotInfo : qm_LinkInfo {
    qm_AnnotInfo();

    Place find(Text which, FILE_SYSTEM_CODE_TYPE code) override;
    // Each false when there is no annotation of the four kinds. What was read replaces everything.
    bool read(PDF_Base::CAnnotsOperation& operation);
    bool write(PDF_Base::CAnnotsOperation& operation);
    // The file gets the name that it has there, unless the caller says another one.
    void attach(const CallerPath& path);

    // The annotation that this stands for, if any: the open document's, and how another editor of the same
    // file finds it. One without a number is the `position`-th on its page, from 1.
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
    std::shared_ptr<InputDocument> content;  // to attach
    std::string nameOfContent;               // that its path has given
    PdfCommon::HighlightMode highlight = PdfCommon::HIGHLIGHT_NONE;
    PdfCommon::LinkAnnot::Action otherAction;  // when the target is none of our kinds

private:
    void standFor(PDF_Base::CAnnotsOperation& annotation);
    bool setDataOf(PDF_Base::CAnnotsOperation& to);
    bool setFileOf(PDF_Base::CAnnotsOperation& to);
};

}  // namespace QMPlexaCP
