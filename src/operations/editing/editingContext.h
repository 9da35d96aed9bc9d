#pragma once

// For the library's own sources.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "editing/outline/olAnnotsEdit.h"
#include "operations/editing/annotHistory.h"
#include "operations/editing/collections.h"
#include "operations/settings/outputSettings.h"

namespace QMPlexaCP {

struct qm_AnnotInfo;

// Lists and changes the bookmarks and annotations of a document. Call open() or attach() first: without a
// document, all functions but close() and warning() throw a QmToolException with the code 160. When a
// protected document was opened without the owner's password, write() and all functions that change bookmarks
// or annotations throw one with the code 3002. A function that returns false has changed nothing in the
// document.
class EditingContext {
public:
    using Editor = PDFOLAnnotsEdit::CPdfOLAnnotsEdit;

    void open(std::shared_ptr<InputDocument> source, const std::string& password);
    // Edits a document of the caller, which must live longer than this object. modifyAnnot() and
    // deleteAnnot() then also accept a QmAnnotInfo that was read from another copy of the same file, when the
    // annotation is the same there.
    void attach(PDF_Base::PDFDocument& document);
    void close();

    Editor& editor() const;
    // Writes the whole document anew.
    void write(std::ostream& output, const QmFileInfo& settings);
    // Returns a warning when the file that open() has read was cut off, or has lost pages or parts of them.
    // Otherwise returns an empty text.
    std::string warning() const { return document_ ? document_->warning() : ""; }

    bool enumOutline(int index, const QmOutlineInfo& info);
    bool nextOutline(const QmOutlineInfo& info);
    bool modifyOutline(const QmOutlineInfo& info);
    bool deleteOutline(int index);
    bool addOutline(int index, const QmOutlineInfo& info);
    bool insertOutline(int index, const QmOutlineInfo& info);
    bool appendOutline(int index, const QmOutlineInfo& info);

    bool enumAnnot(int page, const QmAnnotInfo& info);
    bool nextAnnot(const QmAnnotInfo& info);
    bool createAnnot(int page, const QmAnnotInfo& info);
    bool modifyAnnot(int page, const QmAnnotInfo& info);
    bool deleteAnnot(int page, const QmAnnotInfo& info);
    bool deleteAllAnnots(int page);

    bool addEncryptStrings(std::string name, const QmStringObject& strings);
    bool addEncryptStreams(std::string name, const QmStreamObject& streams);

private:
    using Operation = std::shared_ptr<PDF_Base::CAnnotsOperation>;

    Editor& editorForChanges() const;
    bool hasPage(int page) const;
    bool readAnnot(PDF_Base::CAnnotsOperation& first, qm_AnnotInfo& record);
    Operation knownOperation(int page, const qm_AnnotInfo& record);
    Operation operationOf(int page, const qm_AnnotInfo& record);
    Operation findByReference(int page, const qm_AnnotInfo& record);
    bool createAnnot(int page, qm_AnnotInfo& record);
    static void moveReplies(const PDF_Base::CAnnotsOperation& from, const PDF_Base::CAnnotsOperation& to);

    // The annotations that a page had when findByReference() was first called for this page, and what they
    // were like: later edits may mean a note that an earlier one has changed.
    struct PageAnnotations {
        std::vector<std::pair<Operation, AnnotFeatures>> inOrder;
        std::map<PDF_Base::IndirectObj, std::size_t> places;  // in `inOrder`, from 1
    };

    std::shared_ptr<InputDocument> source_;  // `document_` reads from it, and `editor_` from `document_`
    SharedDocument document_;
    std::unique_ptr<Editor> editor_;
    bool mayEdit_ = false;
    bool isAttached_ = false;
    int position_ = 0;  // the position of the last annotation that was read
    std::map<const PDF_Base::PDFPage*, PageAnnotations> known_;
};

}  // namespace QMPlexaCP
