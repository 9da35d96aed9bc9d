#include "operations/editing/editingContext.h"

#include <algorithm>

#include "operations/documentFrame.h"
#include "operations/editing/descriptionRecords.h"
#include "operations/inputFile.h"
#include "pdfbase/page/page.h"
#include "portability/narrowText.h"

namespace QMPlexaCP {

using PDF_Base::CAnnotsOperation;
using PdfCommon::OutlineTD;

// --- the document

void EditingContext::open(std::shared_ptr<InputDocument> source, const std::string& password) {
    close();
    const SharedDocument document = openDocument(source->fromStart(), password, NeededPassword::ANY);
    source_ = std::move(source);
    document_ = document;
    editor_ = std::make_unique<Editor>(document->document());
    mayEdit_ = document->isOpenedByOwner();
}

void EditingContext::attach(PDF_Base::PDFDocument& document) {
    close();
    editor_ = std::make_unique<Editor>(document);
    mayEdit_ = true;
    isAttached_ = true;
}

void EditingContext::close() {
    known_.clear();
    editor_.reset();  // the editor must end before the document
    document_.reset();
    *this = EditingContext();
}

EditingContext::Editor& EditingContext::editor() const {
    if (!editor_) {
        throwError(QM_ERROR_NO_OUTLINE_INPUT);
    }
    return *editor_;
}

EditingContext::Editor& EditingContext::editorForChanges() const {
    Editor& found = editor();
    if (!mayEdit_) {
        throwError(QM_ERROR_OWNER_PASSWORD);
    }
    return found;
}

void EditingContext::write(std::ostream& output, const QmFileInfo& settings) {
    Editor& editor = editorForChanges();
    PDF_Base::OutputRequest request = requestFor(settings, *editor.getDocument());
    request.encryptEntries = editor.getEncryptEntries();
    saveDocument(*editor.getDocument(), output, request, failures::settings);
}

// --- bookmarks

namespace {

bool take(PdfCommon::TRACK_STATE state, const OutlineTD& record, const QmOutlineInfo& info) {
    if (state == PdfCommon::TRACK_FOUND) {
        info.getOutlineInfo()->take(record);
    }
    return state == PdfCommon::TRACK_FOUND;
}

// `add(record)` returns 0 on success. The record then has the index of the new bookmark.
template <typename Add>
bool addWith(const QmOutlineInfo& info, Add add) {
    OutlineTD record = info.getOutlineInfo()->toRecord();
    const bool isAdded = add(record) == 0;
    if (isAdded) {
        info.getOutlineInfo()->item.index = record.index;
    }
    return isAdded;
}

}  // namespace

bool EditingContext::enumOutline(int index, const QmOutlineInfo& info) {
    Editor& from = editor();
    OutlineTD record;
    return index >= 0 && take(from.Outline_FindFirst(static_cast<unsigned>(index), record), record, info);
}
bool EditingContext::nextOutline(const QmOutlineInfo& info) {
    OutlineTD record;
    return take(editor().Outline_FindNext(record), record, info);
}
bool EditingContext::modifyOutline(const QmOutlineInfo& info) {
    return editorForChanges().PdfModifyOutline(info.getOutlineInfo()->toRecord()) == 0;
}
bool EditingContext::deleteOutline(int index) {
    Editor& to = editorForChanges();
    return index >= 0 && to.PdfDeleteOutline(static_cast<unsigned>(index)) == 0;
}
bool EditingContext::addOutline(int index, const QmOutlineInfo& info) {
    Editor& to = editorForChanges();
    return index >= 0 && info.getParentIndex() >= 0 && addWith(info, [&](OutlineTD& record) {
               record.index = static_cast<unsigned>(index);
               return to.PdfAddOutline(record);
           });
}
bool EditingContext::insertOutline(int index, const QmOutlineInfo& info) {
    Editor& to = editorForChanges();
    return addWith(
        info, [&](OutlineTD& record) { return to.PdfInsertOutline(record, static_cast<unsigned>(index)); });
}
bool EditingContext::appendOutline(int index, const QmOutlineInfo& info) {
    Editor& to = editorForChanges();
    return addWith(
        info, [&](OutlineTD& record) { return to.PdfAppendOutLine(record, static_cast<unsigned>(index)); });
}

// --- annotations

bool EditingContext::hasPage(int page) const {
    const int count = editor().PdfGetPDFPageNum();
    return page >= 1 && page <= count;
}

bool EditingContext::readAnnot(CAnnotsOperation& first, qm_AnnotInfo& record) {
    record = qm_AnnotInfo();
    for (CAnnotsOperation* next = &first; next->getAnnot(); next = &editor().findNextAnnot()) {
        ++position_;
        if (record.read(*next)) {
            record.position = position_;
            return true;
        }
    }
    return false;
}

bool EditingContext::enumAnnot(int page, const QmAnnotInfo& info) {
    position_ = 0;
    if (!hasPage(page)) {
        *info.getAnnotInfo() = qm_AnnotInfo();
        return false;
    }
    return readAnnot(editor().findFirstAnnot(page), *info.getAnnotInfo());
}
bool EditingContext::nextAnnot(const QmAnnotInfo& info) {
    return readAnnot(editor().findNextAnnot(), *info.getAnnotInfo());
}

EditingContext::Operation EditingContext::findByReference(int page, const qm_AnnotInfo& record) {
    const auto [known, isNew] = known_.try_emplace(editor().getDocument()->getPage(page));
    PageAnnotations& annotations = known->second;
    if (isNew) {
        for (CAnnotsOperation* next = &editor().findFirstAnnot(page); next->getAnnot();
             next = &editor().findNextAnnot()) {
            annotations.inOrder.push_back({next->shared_from_this(), AnnotFeatures(*next)});
            if (const PDF_Base::PDFIndirect* const reference = next->getAnnot()->getIndirect()) {
                annotations.places.emplace(reference->getReference(), annotations.inOrder.size());
            }
        }
    }
    std::size_t place = static_cast<std::size_t>(std::max(record.position, 0));
    if (record.reference.number != 0) {
        const auto entry = annotations.places.find(record.reference);
        place = entry == annotations.places.end() ? 0 : entry->second;
    }
    if (place == 0 || place > annotations.inOrder.size() || !record.history) {
        return nullptr;
    }
    const auto& [operation, features] = annotations.inOrder[place - 1];
    return record.history->has(features) ? operation : nullptr;
}

// Returns the annotation to which the record belongs. Returns null when the annotation isn't known, or when
// there is no such page. The annotation may have been deleted, or may be on another page.
EditingContext::Operation EditingContext::knownOperation(int page, const qm_AnnotInfo& record) {
    if (!hasPage(page)) {
        return nullptr;
    }
    return isAttached_ ? findByReference(page, record) : record.operation.lock();
}

// Returns the annotation to which the record belongs. Returns null when this annotation isn't known, was
// deleted or isn't on this page.
EditingContext::Operation EditingContext::operationOf(int page, const qm_AnnotInfo& record) {
    Operation found = knownOperation(page, record);
    return found && found->getAnnot() && found->getPage() == editor().getDocument()->getPage(page) ? found
                                                                                                   : nullptr;
}

bool EditingContext::createAnnot(int page, qm_AnnotInfo& record) {
    if (record.type == PdfCommon::ANNOT_OTHER || !hasPage(page)) {
        return false;
    }
    CAnnotsOperation& created = editor().createNewAnnot(record.type, page);
    return record.write(created);
}

bool EditingContext::createAnnot(int page, const QmAnnotInfo& info) {
    editorForChanges();
    return createAnnot(page, *info.getAnnotInfo());
}

// Changes the replies to the annotation `from` into replies to `to`, which is on the same page.
void EditingContext::moveReplies(const CAnnotsOperation& from, const CAnnotsOperation& to) {
    using PDF_Base::PDFIndirect;
    const PDFIndirect* const before = from.getAnnot()->getIndirect();
    PDFIndirect* const after = to.getAnnot()->getIndirect();
    PDF_Base::PDFPage& page = *from.getPage();
    page.initAnnotation();
    for (auto it = page.beginAnnotations(); before && after && it != page.endAnnotation(); ++it) {
        const auto reply = (*it)->getAnnotDictionary();
        const auto* const answered = PDF_Base::objectAs<PDFIndirect>(reply->getValueOf("/IRT"));
        if (answered && answered->getReference() == before->getReference()) {
            reply->put("/IRT", after->clone(true).get());
        }
    }
}

bool EditingContext::modifyAnnot(int page, const QmAnnotInfo& info) {
    Editor& to = editorForChanges();
    qm_AnnotInfo& record = *info.getAnnotInfo();
    const Operation operation = operationOf(page, record);
    if (!operation || record.type == PdfCommon::ANNOT_OTHER) {
        return false;
    }
    if (operation->getAnnotsType() == record.type) {
        return record.write(*operation);
    }
    if (!createAnnot(page, record)) {
        return false;
    }
    moveReplies(*operation, *record.operation.lock());
    return to.deleteAnnot(*operation, page);
}

bool EditingContext::deleteAnnot(int page, const QmAnnotInfo& info) {
    Editor& from = editorForChanges();
    const Operation operation = knownOperation(page, *info.getAnnotInfo());
    return operation && from.deleteAnnot(*operation, page);
}

bool EditingContext::deleteAllAnnots(int page) {
    Editor& from = editorForChanges();
    return (page == 0 || hasPage(page)) && from.deleteAllAnnots(page);
}

// --- entries of the /Encrypt dictionary

bool EditingContext::addEncryptStrings(std::string name, const QmStringObject& strings) {
    Editor& to = editor();
    PDFOLAnnotsEdit::StrVector values;
    std::transform(strings.begin(), strings.end(), std::back_inserter(values), quillmark::utf16ToNarrow);
    return !values.empty() && to.addEncryptNameString(name, values);
}

bool EditingContext::addEncryptStreams(std::string name, const QmStreamObject& streams) {
    Editor& to = editor();
    PDFOLAnnotsEdit::StmVector values;
    for (const qm_Pdffile& file : streams) {
        values.push_back(file.source->fromStart());
    }
    return values.size() > 0 && to.addEncryptNameString(name, values);
}

}  // namespace QMPlexaCP
