#pragma once

#include <iosfwd>

#include "operations/editing/linkInfo.h"
#include "operations/values/appearance.h"

namespace QMPlexaCP {

class QmDateInfo;
struct qm_AnnotInfo;

enum ANNOT_TYPE : std::int32_t {
    ANNOT_TYPE_NONE = 0,
    ANNOT_TYPE_LINK = 1,
    ANNOT_TYPE_TEXT = 2,
    ANNOT_TYPE_STAMP = 3,
    ANNOT_TYPE_FILE_ATTACHMENT = 4,
};
enum LINK_ANNOT_TYPE : std::int32_t {
    LINK_ANNOT_PAGE = 0,
    LINK_ANNOT_OTHER_PDF = 1,
    LINK_ANNOT_LAUNCH = 2,
    LINK_ANNOT_WEB_PAGE = 3,
};

// Describes one link, note, stamp or attached file on a page. QmToolkit fills such an object from a document,
// and makes annotations from such objects. When an annotation was read or made, the object belongs to it:
// QmToolkit::modifyAnnot() and deleteAnnot() then change this annotation, as long as the document is open.
//
// Places are given in points from the lower left corner of the page as it is shown.
class QMPLEXACP_EXPORT QmAnnotInfo : public QmLinkInfo {
public:
    QmAnnotInfo();
    QmAnnotInfo(const QmAnnotInfo&);
    QmAnnotInfo& operator=(const QmAnnotInfo&);
    ~QmAnnotInfo();

    qm_AnnotInfo* getAnnotInfo() const;  // for the other classes of this library

    ANNOT_TYPE getAnnotType() const;
    void setAnnotType(ANNOT_TYPE type);

    // --- what all annotations have

    std::string getCommContents() const { return narrow(CONTENTS); }
    std::u16string getCommContentsW() const { return wide(CONTENTS); }
    char* getCommContents(char* buffer, int size) const {
        return copyToBuffer(narrow(CONTENTS), buffer, size);
    }
    char16_t* getCommContentsW(char16_t* buffer, int size) const {
        return copyToBuffer(wide(CONTENTS), buffer, size);
    }
    void setCommContents(const std::string& text) { put(CONTENTS, text); }
    void setCommContents(const char* text) { put(CONTENTS, orEmpty(text)); }
    void setCommContentsW(const std::u16string& text) { put(CONTENTS, text); }
    void setCommContentsW(const char16_t* text) { put(CONTENTS, orEmpty(text)); }

    void getCommRect(float& left, float& top, float& right, float& bottom) const;
    void setCommRect(float left, float top, float right, float bottom);
    void getCommColor(float& red, float& green, float& blue) const;  // from 0 to 1
    void setCommColor(float red, float green, float blue);
    void getCommDate(QmDateInfo& date) const;  // the date of the last change
    void setCommDate(const QmDateInfo& date);
    // The flags of the annotation in the PDF standard, such as 2 (hidden), 4 (printed) and 32 (not on the
    // screen), added up. A new object has 4.
    int getCommFlag() const;
    void setCommFlag(int flags);
    BORDER_STYLE_TYPE getCommBorderStyle() const;
    void setCommBorderStyle(BORDER_STYLE_TYPE style);
    float getCommBorderWidth() const;
    void setCommBorderWidth(float width);
    int getCommBorderPatternCounter() const;  // the number of dashes and gaps
    float* getCommBorderPattern(float* buffer, int count) const;
    // Sets the lengths of dashes and gaps. The object keeps the first 256 of them, but only the first ten are
    // written to a document.
    void setCommBorderPattern(const float* values, int count);

    // --- what notes, stamps and attached files have

    // getMarkUpText() gives the name of the author.
    std::string getMarkUpText() const { return narrow(AUTHOR); }
    std::u16string getMarkUpTextW() const { return wide(AUTHOR); }
    char* getMarkUpText(char* buffer, int size) const { return copyToBuffer(narrow(AUTHOR), buffer, size); }
    char16_t* getMarkUpTextW(char16_t* buffer, int size) const {
        return copyToBuffer(wide(AUTHOR), buffer, size);
    }
    void setMarkUpText(const std::string& text) { put(AUTHOR, text); }
    void setMarkUpText(const char* text) { put(AUTHOR, orEmpty(text)); }
    void setMarkUpTextW(const std::u16string& text) { put(AUTHOR, text); }
    void setMarkUpTextW(const char16_t* text) { put(AUTHOR, orEmpty(text)); }

    std::string getMarkUpSubj() const { return narrow(SUBJECT); }
    std::u16string getMarkUpSubjW() const { return wide(SUBJECT); }
    char* getMarkUpSubj(char* buffer, int size) const { return copyToBuffer(narrow(SUBJECT), buffer, size); }
    char16_t* getMarkUpSubjW(char16_t* buffer, int size) const {
        return copyToBuffer(wide(SUBJECT), buffer, size);
    }
    void setMarkUpSubj(const std::string& text) { put(SUBJECT, text); }
    void setMarkUpSubj(const char* text) { put(SUBJECT, orEmpty(text)); }
    void setMarkUpSubjW(const std::u16string& text) { put(SUBJECT, text); }
    void setMarkUpSubjW(const char16_t* text) { put(SUBJECT, orEmpty(text)); }

    void getMarkUpDate(QmDateInfo& date) const;  // the date of creation
    void setMarkUpDate(const QmDateInfo& date);
    float getMarkUpCA() const;  // the opacity, from 0 to 1
    void setMarkUpCA(float opacity);
    // The place of the window with the text. getPopUpRect() returns false when there is no window. A window
    // without width or height isn't written.
    bool getPopUpRect(float& left, float& top, float& right, float& bottom) const;
    void setPopUpRect(float left, float top, float right, float bottom);
    bool getPopUpOpen() const;
    void setPopUpOpen(bool open);

    // The names of the pictures that show the annotation. Notes can have Comment, Key, Note, Help,
    // NewParagraph, Paragraph and Insert. Stamps can have the names that StampAnnot in
    // pdfcommon/annotationRecords.h lists. Attached files can have Graph, PushPin, Paperclip and Tag. Any
    // other name is replaced by "Note", "Draft" or "PushPin", unless the annotation already has this name in
    // the document.
    std::string getTextIconName() const { return narrow(NOTE_ICON); }
    std::u16string getTextIconNameW() const { return wide(NOTE_ICON); }
    char* getTextIconName(char* buffer, int size) const {
        return copyToBuffer(narrow(NOTE_ICON), buffer, size);
    }
    char16_t* getTextIconNameW(char16_t* buffer, int size) const {
        return copyToBuffer(wide(NOTE_ICON), buffer, size);
    }
    void setTextIconName(const std::string& text) { put(NOTE_ICON, text); }
    void setTextIconName(const char* text) { put(NOTE_ICON, orEmpty(text)); }
    void setTextIconNameW(const std::u16string& text) { put(NOTE_ICON, text); }
    void setTextIconNameW(const char16_t* text) { put(NOTE_ICON, orEmpty(text)); }

    std::string getStampIconName() const { return narrow(STAMP_NAME); }
    std::u16string getStampIconNameW() const { return wide(STAMP_NAME); }
    char* getStampIconName(char* buffer, int size) const {
        return copyToBuffer(narrow(STAMP_NAME), buffer, size);
    }
    char16_t* getStampIconNameW(char16_t* buffer, int size) const {
        return copyToBuffer(wide(STAMP_NAME), buffer, size);
    }
    void setStampIconName(const std::string& text) { put(STAMP_NAME, text); }
    void setStampIconName(const char* text) { put(STAMP_NAME, orEmpty(text)); }
    void setStampIconNameW(const std::u16string& text) { put(STAMP_NAME, text); }
    void setStampIconNameW(const char16_t* text) { put(STAMP_NAME, orEmpty(text)); }

    std::string getAttachedFileIconName() const { return narrow(ATTACHMENT_ICON); }
    std::u16string getAttachedFileIconNameW() const { return wide(ATTACHMENT_ICON); }
    char* getAttachedFileIconName(char* buffer, int size) const {
        return copyToBuffer(narrow(ATTACHMENT_ICON), buffer, size);
    }
    char16_t* getAttachedFileIconNameW(char16_t* buffer, int size) const {
        return copyToBuffer(wide(ATTACHMENT_ICON), buffer, size);
    }
    void setAttachedFileIconName(const std::string& text) { put(ATTACHMENT_ICON, text); }
    void setAttachedFileIconName(const char* text) { put(ATTACHMENT_ICON, orEmpty(text)); }
    void setAttachedFileIconNameW(const std::u16string& text) { put(ATTACHMENT_ICON, text); }
    void setAttachedFileIconNameW(const char16_t* text) { put(ATTACHMENT_ICON, orEmpty(text)); }

    // --- the attached file

    // The name of the attached file. Only the last part of a path is kept. Several files of a document may
    // have the same name.
    std::string getAttachedFileName(FILE_SYSTEM_CODE_TYPE code) const { return narrow(ATTACHED_FILE, code); }
    std::u16string getAttachedFileNameW(FILE_SYSTEM_CODE_TYPE code) const {
        return wide(ATTACHED_FILE, code);
    }
    char* getAttachedFileName(char* buffer, int size, FILE_SYSTEM_CODE_TYPE code) const {
        return copyToBuffer(narrow(ATTACHED_FILE, code), buffer, size);
    }
    char16_t* getAttachedFileNameW(char16_t* buffer, int size, FILE_SYSTEM_CODE_TYPE code) const {
        return copyToBuffer(wide(ATTACHED_FILE, code), buffer, size);
    }
    void setAttachedFileName(const std::string& text, FILE_SYSTEM_CODE_TYPE code) {
        put(ATTACHED_FILE, text, code);
    }
    void setAttachedFileName(const char* text, FILE_SYSTEM_CODE_TYPE code) {
        put(ATTACHED_FILE, orEmpty(text), code);
    }
    void setAttachedFileNameW(const std::u16string& text, FILE_SYSTEM_CODE_TYPE code) {
        put(ATTACHED_FILE, text, code);
    }
    void setAttachedFileNameW(const char16_t* text, FILE_SYSTEM_CODE_TYPE code) {
        put(ATTACHED_FILE, orEmpty(text), code);
    }

    // Sets the file to attach. The file is read when the annotation is made or changed in a document. Always
    // returns 0. Throws a QmToolException with the code 1005 when the file can't be opened. The attached file
    // gets its name from the last part of the path, unless the document or setAttachedFileName() has given
    // another name. A file without any name is called "attachment".
    int readAttachedFile(const std::string& path);
    int readAttachedFile(const char* path);
    int readAttachedFileW(const std::u16string& path);
    int readAttachedFileW(const char16_t* path);
    // The stream must stay open as long as this object, or a copy of it, is used to make or change
    // annotations.
    int readAttachedFile(std::istream& input);
    // Writes the attached file that the document holds. Returns 0 on success. Also returns 0 when the
    // document holds no attached file, but makes no file then. Returns 161 when the content is damaged or the
    // output fails. An older file at the path then stays unchanged.
    [[nodiscard]] int writeAttachedFile(const std::string& path) const;
    [[nodiscard]] int writeAttachedFile(const char* path) const;
    [[nodiscard]] int writeAttachedFileW(const std::u16string& path) const;
    [[nodiscard]] int writeAttachedFileW(const char16_t* path) const;
    [[nodiscard]] int writeAttachedFile(std::ostream& output) const;

    // --- links

    LINK_ANNOT_TYPE getLinkType() const;  // 0 also for links of other kinds, such as scripts
    void setLinkType(LINK_ANNOT_TYPE type);
    LINK_HIGHLIGHT_MODE_TYPE getLinkHighlight() const;
    void setLinkHighlight(LINK_HIGHLIGHT_MODE_TYPE mode);
    int getLinkPage() const { return page(); }  // from 1
    void setLinkPage(int page) { setPage(page); }
    OUTLINE_VIEW_TYPE getLinkViewStyle() const { return viewStyle(); }
    void setLinkViewStyle(OUTLINE_VIEW_TYPE style) { setView(style); }
    void getLinkViewParam(float& first, float& second, float& third, float& fourth) const {
        viewParameters(first, second, third, fourth);
    }
    void setLinkViewParam(float first, float second, float third, float fourth) {
        setViewParameters(first, second, third, fourth);
    }
    void getLinkViewParamNullState(bool& first, bool& second, bool& third, bool& fourth) const {
        nullStates(first, second, third, fourth);
    }
    void setLinkViewParamNullState(bool first, bool second, bool third, bool fourth) {
        setNullStates(first, second, third, fourth);
    }
};

}  // namespace QMPlexaCP
