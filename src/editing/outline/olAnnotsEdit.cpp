// Opening, bookmarks, annotations and the output. PDFOutlineEdit does the work for bookmarks,
// AnnotationHandles for annotations. The settings are in documentSettings.cpp.

#include "editing/outline/olAnnotsEdit.h"

#include <exception>
#include <fstream>
#include <ostream>

#include "editing/guard/callerRecords.h"
#include "editing/outline/editorState.h"
#include "pdfbase/io/copyStream.h"
#include "pdfbase/outlines/outlineEditor.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "platform/fileReplacement.h"
#include "platform/language.h"

namespace PDFOLAnnotsEdit {

using namespace PDF_Base;

template <class Input>
PDFSTATE CPdfOLAnnotsEdit::State::open(Input& source, const unsigned char* password, unsigned length) {
    edit(nullptr);
    try {
        owned = std::make_unique<OpenedDocument>(source, PLEXO_ENCRYPT::keyOf(password, length),
                                                 OpenedFor::REWRITING);
    } catch (const std::bad_alloc&) {  // missing memory says nothing about the document
        throw;
    } catch (const std::exception&) {
        return STATE_LOAD_ERROR;
    }
    if (owned->isOpen()) {
        edit(&owned->document());
    }
    passwordState = owned->passwordState();
    return owned->isOpen()                                    ? STATE_LOADED
           : owned->result() == PDF_Base::LOAD_WRONG_PASSWORD ? STATE_WRONG_PASSWORD
                                                              : STATE_LOAD_ERROR;
}

void CPdfOLAnnotsEdit::State::edit(PDFDocument* opened) {
    document = opened;
    request = {};
    arePermissionsReady = false;
    passwordState = !opened                 ? PdfCommon::PASSWORD_NONE_FITS
                    : opened->isEncrypted() ? opened->getEncrypt()->GetPassWordState()
                                            : PdfCommon::PASSWORD_NOT_TESTED;
    if (opened) {
        opened->setAnnotAPLang(quillmark::isJapaneseUser() ? APPEARANCE_JAPANESE : APPEARANCE_ENGLISH);
    }
}

PDFPage* CPdfOLAnnotsEdit::State::page(int number) const {
    return document ? document->getPage(number) : nullptr;
}

CPdfOLAnnotsEdit::CPdfOLAnnotsEdit(std::istream& source, PDFSTATE& status, const unsigned char* password,
                                   unsigned int length)
    : state_(std::make_shared<State>()) {
    status = state_->open(source, password, length);
}

CPdfOLAnnotsEdit::CPdfOLAnnotsEdit(const char* path, PDFSTATE& status, const unsigned char* password,
                                   unsigned int length)
    : state_(std::make_shared<State>()) {
    status = path ? state_->open(path, password, length) : STATE_LOAD_ERROR;
}

CPdfOLAnnotsEdit::CPdfOLAnnotsEdit(PDFDocument& document) : state_(std::make_shared<State>()) {
    state_->edit(&document);
}

CPdfOLAnnotsEdit::~CPdfOLAnnotsEdit() = default;
CPdfOLAnnotsEdit::CPdfOLAnnotsEdit(const CPdfOLAnnotsEdit&) = default;
CPdfOLAnnotsEdit& CPdfOLAnnotsEdit::operator=(const CPdfOLAnnotsEdit&) = default;

void CPdfOLAnnotsEdit::setDocument(PDFDocument* document) {
    state_->handles.forgetAll();
    if (state_->owned && document != &state_->owned->document()) {
        state_->owned.reset();
    }
    state_->edit(document);
}

PDFDocument* CPdfOLAnnotsEdit::getDocument() const {
    return state_->document;
}

int CPdfOLAnnotsEdit::PDFOLAnnotsOutput(const char* path) {
    if (!state_->document || !path) {
        return 1;
    }
    state_->document->save(path, state_->request);
    return 0;
}

int CPdfOLAnnotsEdit::PDFOLAnnotsOutput(std::ostream& output) {
    if (!state_->document) {
        return 1;
    }
    state_->document->save(output, state_->request);
    return 0;
}

// --- bookmarks

namespace {

// Returns the result of `work`. Without a document, returns 101, as for a bookmark that isn't found.
template <class Work>
int withOutline(PDFDocument* document, Work work) {
    return document ? work(*document->getOutlineEdit()) : static_cast<int>(OUTLINE_NOT_FOUND);
}

}  // namespace

TRACK_STATE CPdfOLAnnotsEdit::Outline_FindFirst(unsigned int parentIndex, OutlineTD& record) {
    return state_->document ? state_->document->getOutlineEdit()->PDFOutlineFindFirst(parentIndex, record)
                            : PdfCommon::TRACK_NONE;
}
TRACK_STATE CPdfOLAnnotsEdit::Outline_FindNext(OutlineTD& record) {
    return state_->document ? state_->document->getOutlineEdit()->PDFOutlineFindNext(record)
                            : PdfCommon::TRACK_NONE;
}
int CPdfOLAnnotsEdit::PdfAddOutline(OutlineTD& record) {
    return withOutline(state_->document, [&](PDFOutlineEdit& edit) { return edit.PdfAddOutline(record); });
}
int CPdfOLAnnotsEdit::PdfInsertOutline(OutlineTD& record, unsigned int index) {
    return withOutline(state_->document,
                       [&](PDFOutlineEdit& edit) { return edit.PdfInsertOutline(record, index); });
}
int CPdfOLAnnotsEdit::PdfAppendOutLine(OutlineTD& record, unsigned int index) {
    return withOutline(state_->document,
                       [&](PDFOutlineEdit& edit) { return edit.PdfAppendOutLine(record, index); });
}
int CPdfOLAnnotsEdit::PdfModifyOutline(const OutlineTD& record) {
    return withOutline(state_->document, [&](PDFOutlineEdit& edit) { return edit.PdfModifyOutline(record); });
}
int CPdfOLAnnotsEdit::PdfDeleteOutline(unsigned int index) {
    return withOutline(state_->document, [&](PDFOutlineEdit& edit) { return edit.PdfDeleteOutline(index); });
}
int CPdfOLAnnotsEdit::PdfMoveOutline(unsigned int index, unsigned int target, unsigned int position) {
    return withOutline(state_->document,
                       [&](PDFOutlineEdit& edit) { return edit.PdfMoveOutline(index, target, position); });
}
int CPdfOLAnnotsEdit::PdfCopyOutline(unsigned int index, unsigned int target, unsigned int position) {
    return withOutline(state_->document,
                       [&](PDFOutlineEdit& edit) { return edit.PdfCopyOutline(index, target, position); });
}
unsigned int CPdfOLAnnotsEdit::getMaxOutlineIndex() {
    return state_->document ? state_->document->getOutlineEdit()->getOutlineMaxIndex() : 0;
}

// --- annotations

CAnnotsOperation& CPdfOLAnnotsEdit::createNewAnnot(const AnnotsType&, int page) {
    return state_->document ? state_->handles.create(*state_->document, page) : state_->handles.none();
}
CAnnotsOperation& CPdfOLAnnotsEdit::findFirstAnnot(int page) {
    return state_->document ? state_->handles.findFirst(*state_->document, page) : state_->handles.none();
}
CAnnotsOperation& CPdfOLAnnotsEdit::findNextAnnot() {
    return state_->document ? state_->handles.findNext(*state_->document) : state_->handles.none();
}

bool CPdfOLAnnotsEdit::modifyAnnot(CAnnotsOperation& operation, int page) {
    return state_->page(page) && operation.getAnnot();
}

bool CPdfOLAnnotsEdit::deleteAnnot(CAnnotsOperation& operation, int page) {
    PDFPage* const found = state_->page(page);
    return found && state_->handles.erase(operation, *found);
}

bool CPdfOLAnnotsEdit::deleteAllAnnots(const int& page) {
    if (!state_->document) {
        return false;
    }
    if (page > 0) {
        PDFPage* const found = state_->page(page);
        return found && state_->handles.eraseAll(*found);
    }
    for (int number = 1; number <= state_->document->getPageNum(); ++number) {
        PDFPage* const found = state_->page(number);
        if (!found || !state_->handles.eraseAll(*found)) {
            return false;
        }
    }
    return true;
}

bool CPdfOLAnnotsEdit::outputFileAttachmentFile(CAnnotsOperation& operation, std::ostream& output) {
    AnnotFAttach file;
    if (!operation.getFAttachData(file)) {
        return false;
    }
    if (file.contentStream) {
        return copyAll(*file.contentStream, output);
    }
    // The path is one that the caller gave; paths from the document are never opened.
    std::ifstream source(file.path, std::ios::binary);
    return !file.path.empty() && source.is_open() && copyAll(source, output);
}

bool CPdfOLAnnotsEdit::outputFileAttachmentFile(CAnnotsOperation& operation, const char* path) {
    if (!path) {
        return false;
    }
    quillmark::FileReplacement file(path);
    return outputFileAttachmentFile(operation, file.stream()) && file.commit();
}

}  // namespace PDFOLAnnotsEdit
