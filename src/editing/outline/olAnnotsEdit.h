#pragma once

#include <iosfwd>
#include <memory>
#include <string>

#include "editing/annot/annotsOperation.h"
#include "editing/outline/export.h"
#include "editing/outline/valueLists.h"
#include "pdfbase/document/document.h"
#include "pdfbase/document/outputRequest.h"
#include "pdfcommon/annotationRecords.h"
#include "pdfcommon/outlineRecords.h"
#include "pdfcommon/sourceSummary.h"

namespace PDFOLAnnotsEdit {

using PDF_Base::CAnnotsOperation;
using PdfCommon::OutlineTD;
using PdfCommon::TRACK_STATE;

using PdfCommon::AnnotBaseData;
using PdfCommon::AnnotFAttach;
using PdfCommon::AnnotsType;
using PdfCommon::LinkAnnot;
using PdfCommon::MarkUpAnnot;
using PdfCommon::PointAnnot;
using PdfCommon::PopUpAnnot;
using PdfCommon::RectangleAnnot;
using PdfCommon::StampAnnot;
using PdfCommon::TextAnnot;

// The result of opening a document.
enum PDFSTATE : int {
    STATE_LOADED = 1000,
    STATE_LOAD_ERROR = 1001,
    STATE_WRONG_PASSWORD = 1006,  // the password is wrong, or is missing
    STATE_PASSWORD_ERROR = 1007,
};

// Changes the bookmarks and annotations of a document, and the settings with which it is written. Each output
// is a whole new file, which ends the validity of signatures.
//
// Pages count from 1. The rectangles of annotations, and the places that links lead to, are in the
// coordinates of the page as its reader sees it. The places that bookmarks lead to are in the page's own
// coordinates. Callers rely on it. Changes of bookmarks and annotations take effect in the open document
// immediately.
//
// Copies edit the same document. When no document is open, nothing can be read or written.
class PDFOUTLINE_EXPORT CPdfOLAnnotsEdit {
public:
    // A null pointer means that there is no password. The stream must stay open as long as the editor or a
    // copy lives.
    CPdfOLAnnotsEdit(std::istream& source, PDFSTATE& status, const unsigned char* password,
                     unsigned int length);
    CPdfOLAnnotsEdit(const char* path, PDFSTATE& status, const unsigned char* password, unsigned int length);
    // The document belongs to the caller and must outlive the editor.
    explicit CPdfOLAnnotsEdit(PDF_Base::PDFDocument& document);
    ~CPdfOLAnnotsEdit();
    CPdfOLAnnotsEdit(const CPdfOLAnnotsEdit&);
    CPdfOLAnnotsEdit& operator=(const CPdfOLAnnotsEdit&);

    // Goes on with a document of the caller, or without a document when `document` is null. The settings for
    // the output are forgotten. If this editor has opened the present document, and `document` is another
    // one, the present document is closed.
    void setDocument(PDF_Base::PDFDocument* document);
    PDF_Base::PDFDocument* getDocument() const;  // null when no document is open

    // Write the document. Return 0, or 1 when no document is open or `path` is null. Other failures are
    // exceptions, after which the file at `path` is as it was.
    [[nodiscard]] int PDFOLAnnotsOutput(const char* path);
    [[nodiscard]] int PDFOLAnnotsOutput(std::ostream& output);

    // --- bookmarks: see PDF_Base::PDFOutlineEdit. The functions that make, change, delete, move or copy a
    // bookmark return 0 after success, and otherwise another value of PDF_Base::OutlineResult.

    TRACK_STATE Outline_FindFirst(unsigned int parentIndex, OutlineTD& record);
    TRACK_STATE Outline_FindNext(OutlineTD& record);
    int PdfAddOutline(OutlineTD& record);
    int PdfInsertOutline(OutlineTD& record, unsigned int index);
    int PdfAppendOutLine(OutlineTD& record, unsigned int index);
    int PdfModifyOutline(const OutlineTD& record);
    int PdfDeleteOutline(unsigned int index);
    int PdfMoveOutline(unsigned int index, unsigned int target, unsigned int position);
    int PdfCopyOutline(unsigned int index, unsigned int target, unsigned int position);
    unsigned int getMaxOutlineIndex();

    // --- notes, stamps, links and attached files. Each annotation has one CAnnotsOperation, which reads and
    // changes the annotation. This object lives until the editor is destroyed, or gets another editor
    // assigned. When there is no such annotation or page, the functions return a CAnnotsOperation whose calls
    // all fail.

    // Makes an annotation, which isn't on the page yet. The first successful call of a function such as
    // setTextData() adds it to the page. setBaseData() and setMarkUpData() alone don't. `type` has no effect.
    CAnnotsOperation& createNewAnnot(const AnnotsType& type, int page);
    CAnnotsOperation& findFirstAnnot(int page);
    CAnnotsOperation& findNextAnnot();  // works even when the annotation found before has been deleted
    // Whether the annotation and the page exist. A change of the annotation doesn't need this call.
    bool modifyAnnot(CAnnotsOperation& operation, int page);
    [[nodiscard]] bool deleteAnnot(CAnnotsOperation& operation, int page);
    // Deletes the notes, stamps, links and attached files of a page, with their popups. Form fields and other
    // annotations stay. 0 and negative numbers stand for all pages. Returns false, with nothing deleted, for
    // a number behind the last page.
    bool deleteAllAnnots(const int& page);

    // Writes the attached file. When the annotation has no content that can be read, writes the local file
    // whose path setFAttachData() got. Returns false when there is no such file either, or when the output
    // fails. The file at `path` is then as it was.
    [[nodiscard]] bool outputFileAttachmentFile(CAnnotsOperation& operation, std::ostream& output);
    [[nodiscard]] bool outputFileAttachmentFile(CAnnotsOperation& operation, const char* path);

    // --- the document

    int PdfGetPDFPageNum();
    int PdfGetPageSize(float& width, float& height, int page);  // 0, or 1 when there is no such page
    // Returns 0, or 1 when there is no such page or its rotation is no multiple of 90 degrees.
    int getPageRotation(int page, int& rotation);
    bool GetSourceFileInfo(PdfCommon::SFileInfo& info);
    PdfCommon::PassWordTypeOU GetEncryptState();  // which password opened the document
    // Sets nothing: the result is that of GetEncryptState(). Callers rely on it.
    PdfCommon::PassWordTypeOU SetSourcePassword();

    // The setters up to SetViewPrefer() ignore a value that they can't use, and still return true. Callers
    // rely on it. Examples are the number of a page that doesn't exist, and a DisplayPos in which no field is
    // true.
    bool GetFirstPage(unsigned int& page);
    bool SetFirstPage(unsigned int page);
    bool GetDisplayPos(PdfCommon::DisplayPos& position);
    bool SetDisplayPos(const PdfCommon::DisplayPos* position);
    bool GetPageMode(PdfCommon::PDFPageMode& mode);
    bool SetPageMode(const PdfCommon::PDFPageMode& mode);
    bool GetPageLayout(PdfCommon::PDFPageLayout& layout);
    bool SetPageLayout(const PdfCommon::PDFPageLayout& layout);
    bool GetUriEntry(PdfCommon::URIEntry& entry);  // the text is valid only until the editor is used again
    bool SetUriEntry(const PdfCommon::URIEntry& entry);
    bool GetViewPrefer(PdfCommon::ViewPreference& preference);
    bool SetViewPrefer(const PdfCommon::ViewPreference& preference);
    // `header` names the lowest version that the output may have, such as "%PDF-1.5". A document of a higher
    // version keeps its version.
    void SetPDFVersion(const char* header);
    // Returns false and an empty record when the document has no information.
    bool GetSourceInfoDic(PdfCommon::PdfInfoDic& information);
    bool SetDestInfoDic(const PdfCommon::PdfInfoDic& information);
    bool setPDFUserInfo(const std::string& bytes);
    const char* getPDFUserInfo();
    // Chooses the language of new stamps. Without this call, new stamps are in Japanese when the user's
    // language is Japanese, and otherwise in English. Callers rely on it.
    bool setAnnotAPLang(const PDF_Base::APLangType& language);

    // --- protection. The setters return false, with nothing changed, for a request that can't be met: a key
    // length other than 40 and 128 bits, an unknown revision, or a password of the document that can't be
    // kept. They also return false when the output will be plain, because neither passwords nor restrictions
    // were asked for. They accept any password that opened the document, not only the owner's.

    bool SetDestEncryptOption(const PdfCommon::EncryptOptionTD& request);
    bool GetEncryptOption(PdfCommon::EncryptOptionTD& option);
    // Sets the same protection as SetDestEncryptOption(), but from another record.
    bool SetEncryptionTD(const PdfCommon::EncryptionTD& request);
    bool GetEncryptionTD(PdfCommon::EncryptionTD& encryption);
    // Adds an entry to the /Encrypt dictionary, which is written when the output is protected. Returns false
    // for a name that security handlers use, when a stream can't be read, and when both arguments are empty.
    bool addEncryptNameString(std::string& name, StrVector& values);
    bool addEncryptNameString(std::string& name, StmVector& values);
    std::vector<PDF_Base::OutputRequest::EncryptEntry> getEncryptEntries() const;

private:
    struct State;
    std::shared_ptr<State> state_;
};

}  // namespace PDFOLAnnotsEdit
