#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "operations/export.h"
#include "operations/values/permissions.h"

namespace QMPlexaCP {

class QmDateInfo;
struct qm_Pdfinfo;

enum ENCRYPT_TYPE : std::int32_t { ENCRYPT_TYPE_NONE = 1, ENCRYPT_TYPE_RC4 = 2, ENCRYPT_TYPE_AES = 3 };
enum PDF_VERSION_TYPE : std::int32_t {
    VERSION_OF_SOURCE = 0,
    VERSION_1_0 = 1,
    VERSION_1_1 = 2,
    VERSION_1_2 = 3,
    VERSION_1_3 = 4,
    VERSION_1_4 = 5,
    VERSION_1_5 = 6,
    VERSION_1_6 = 7,
    VERSION_1_7 = 8,
};
// In the next four enumerations, 0 means that none of the other values is given.
enum PAGE_LAYOUT_TYPE : std::int32_t {
    PAGE_LAYOUT_NOT_GIVEN = 0,
    PAGE_LAYOUT_SINGLE_PAGE = 1,
    PAGE_LAYOUT_ONE_COLUMN = 2,
    PAGE_LAYOUT_TWO_COLUMN_LEFT = 3,
    PAGE_LAYOUT_TWO_COLUMN_RIGHT = 4,
    PAGE_LAYOUT_TWO_PAGE_LEFT = 5,
    PAGE_LAYOUT_TWO_PAGE_RIGHT = 6,
};
enum PAGE_MODE_TYPE : std::int32_t {
    PAGE_MODE_NOT_GIVEN = 0,
    PAGE_MODE_NONE = 1,
    PAGE_MODE_OUTLINES = 2,
    PAGE_MODE_THUMBS = 3,
    PAGE_MODE_FULL_SCREEN = 4,
    PAGE_MODE_OC = 5,
    PAGE_MODE_ATTACHMENTS = 6,
};
enum NON_FULLSCREEN_TYPE : std::int32_t {
    NON_FULLSCREEN_NOT_GIVEN = 0,
    NON_FULLSCREEN_NONE = 1,
    NON_FULLSCREEN_OUTLINES = 2,
    NON_FULLSCREEN_THUMBS = 3,
    NON_FULLSCREEN_OC = 4,
    NON_FULLSCREEN_ATTACHMENTS = 5,
};
enum OPEN_ACTION_TYPE : std::int32_t {
    OPEN_ACTION_NONE = 0,
    OPEN_ACTION_FIT_PAGE = 1,
    OPEN_ACTION_FIT_WIDTH = 2,
    OPEN_ACTION_FIT_HEIGHT = 3,
};
enum URI_STRING_TYPE : std::int32_t { URI_TEXT = 1, URI_HEX_DIGITS = 2 };
enum STRING_TYPE : std::int32_t {
    STRING_TITLE = 1,
    STRING_SUBJECT = 2,
    STRING_AUTHOR = 3,
    STRING_KEYWORDS = 4,
    STRING_CREATOR = 5,
    STRING_PRODUCER = 6,
};
enum DATE_TYPE : std::int32_t { DATE_CREATION = 1, DATE_MODIFICATION = 2 };

// The settings of a document: information texts and dates, protection, and how a viewer opens the document.
// Operations that read a document fill such an object. Operations that write a document take such an object
// as the settings of the output.
//
// Narrow texts are in the encoding that narrowEncoding() in platform/textEncoding.h names. A null text counts
// as empty. Buffers take at most size - 1 characters and a terminating zero. The setters don't check the
// values.
class QMPLEXACP_EXPORT QmFileInfo {
public:
    QmFileInfo();
    QmFileInfo(const QmFileInfo&);
    QmFileInfo& operator=(const QmFileInfo&);
    ~QmFileInfo();

    qm_Pdfinfo* getPdfInfo() const;  // for the other classes of this library

    // --- document information

    std::string getStringData(STRING_TYPE type) const;
    std::u16string getStringDataW(STRING_TYPE type) const;
    char* getStringData(STRING_TYPE type, char* buffer, int size) const;
    char16_t* getStringDataW(STRING_TYPE type, char16_t* buffer, int size) const;
    void setStringData(STRING_TYPE type, const std::string& text);
    void setStringData(STRING_TYPE type, const char* text);
    void setStringDataW(STRING_TYPE type, const std::u16string& text);
    void setStringDataW(STRING_TYPE type, const char16_t* text);
    // When the creation date is empty, the output keeps the creation date of its source. The modification
    // date of an output is always the time of saving, whatever the caller sets. Callers rely on it.
    void getDateData(DATE_TYPE type, QmDateInfo& date) const;
    void setDateData(DATE_TYPE type, const QmDateInfo& date);

    // --- the output as a whole

    PDF_VERSION_TYPE getPdfVersion() const;  // VERSION_OF_SOURCE for a document above version 1.7
    void setPdfVersion(PDF_VERSION_TYPE version);
    long getMaxPageNumber() const;
    // Whether a browser can show the first page before the rest has arrived.
    bool getWebOptimize() const;
    void setWebOptimize(bool optimize);
    // Whether the output gets the information above, and whether it gets the protection below. In a new
    // object, both are true. So the output has no title and no protection unless the caller sets them, also
    // when its source has both. Callers rely on it. After setDocInfo(false), the output keeps the information
    // of its source. After setEncryption(false), it keeps the protection of its source. But mergeFile() keeps
    // neither of them, and outputDigsign() and outputSignDigsign() always keep the information.
    bool getDocInfo() const;
    void setDocInfo(bool write);
    bool getEncryption() const;
    void setEncryption(bool write);

    // --- protection. The output gets a password only when setHave...Password(true) was called, too. Callers
    // rely on it. Binary passwords are cut behind 32 bytes; PDF_Base::passwordBytes() makes them of what
    // somebody has typed. A password that is given as a text should have at most 32 bytes, and only letters
    // that PDFDocEncoding has: those of Western Europe. With any other text, the operation that writes the
    // document may throw 3001 for the user's password, or 3002 for the owner's.
    //
    // Settings that were read without the owner's password don't contain it. An output with such settings
    // gets the owner's password of its source. So the source must have been opened with this password.
    // Otherwise writing throws 3002. Only outputDigsign() and outputSignDigsign() also work without the
    // password, as long as the protection stays the same.

    bool getHaveUserPassword() const;
    void setHaveUserPassword(bool have);
    bool getHaveOwnerPassword() const;
    void setHaveOwnerPassword(bool have);
    bool getHaveOpenOwnerPassword() const;  // whether the owner's password opened the document
    void setUserPassword(const std::string& password);
    void setUserPassword(const char* password);
    void setUserPasswordW(const std::u16string& password);
    void setUserPasswordW(const char16_t* password);
    void setOwnerPassword(const std::string& password);
    void setOwnerPassword(const char* password);
    void setOwnerPasswordW(const std::u16string& password);
    void setOwnerPasswordW(const char16_t* password);
    void setBinaryUserPassword(const unsigned char* password, int length);
    void setBinaryOwnerPassword(const unsigned char* password, int length);
    ENCRYPT_TYPE getEncryptType() const;
    DOC_PRINT_TYPE getDocPrint() const;
    void setDocPrint(DOC_PRINT_TYPE print);
    DOC_EDIT_TYPE getDocEdit() const;
    void setDocEdit(DOC_EDIT_TYPE edit);
    bool getCopyPermission() const;
    void setCopyPermission(bool allowed);
    bool getAccessPermission() const;  // the right to extract text for accessibility
    void setAccessPermission(bool allowed);

    // --- how a viewer opens the document

    // The bits, from bit 0 on: hide tool bar, hide menu bar, hide other controls, fit window, centre window,
    // right to left, show title.
    int getViewPreference() const;
    void setViewPreference(int bits);
    PAGE_LAYOUT_TYPE getPageLayout() const;
    void setPageLayout(PAGE_LAYOUT_TYPE layout);
    PAGE_MODE_TYPE getPageMode() const;
    void setPageMode(PAGE_MODE_TYPE mode);
    NON_FULLSCREEN_TYPE getNonFullScreen() const;
    void setNonFullScreen(NON_FULLSCREEN_TYPE mode);
    int getOpenFirstPage() const;  // the page shown first; 0 when not given
    void setOpenFirstPage(int page);
    OPEN_ACTION_TYPE getOpenActionFirstPage() const;
    void setOpenActionFirstPage(OPEN_ACTION_TYPE zoom);
    // The base address for the relative links of the document.
    URI_STRING_TYPE getURIActionsType() const;
    void setURIActionsType(URI_STRING_TYPE type);
    std::string getURIActionsURI() const;
    std::u16string getURIActionsURIW() const;
    char* getURIActionsURI(char* buffer, int size) const;
    char16_t* getURIActionsURIW(char16_t* buffer, int size) const;
    void setURIActionsURI(const std::string& uri);
    void setURIActionsURI(const char* uri);
    void setURIActionsURIW(const std::u16string& uri);
    void setURIActionsURIW(const char16_t* uri);

    // --- data of applications

    // Names a text that an application has stored in the document's catalog: `name` is the name of the
    // application, and `key` is the key of the text. getFileInfo() reads this text. Only the functions that
    // add a watermark write it.
    void setCatalogAppDataName(const std::string& name, const std::string& key);
    std::string getCatalogAppDataString() const;
    void setCatalogAppDataString(const std::string& text);
    // Bytes that the output gets in front of its header, which is a text such as "%PDF-1.7". They have no
    // effect when other programs wouldn't find the header behind them, for example because there are more
    // than 1,024 bytes.
    std::string getPDFHeaderString() const;
    std::u16string getPDFHeaderStringW() const;
    char* getPDFHeaderString(char* buffer, int size) const;
    char16_t* getPDFHeaderStringW(char16_t* buffer, int size) const;
    void setPDFHeaderString(const std::string& text);
    void setPDFHeaderString(const char* text);
    void setPDFHeaderStringW(const std::u16string& text);
    void setPDFHeaderStringW(const char16_t* text);
    void setIModeRedistributionProhibitedString();

    // --- for mergeFile(); only setTextAndLineArtCompress() is for editPDF()

    bool getCanOutlines() const;  // whether bookmarks are kept
    void setCanOutlines(bool keep);
    // Whether bookmarks are left out when their pages are. In a new object, this is false: the output has the
    // titles of all bookmarks, even those that name other customers.
    bool getRemoveInvalidOutlines() const;
    void setRemoveInvalidOutlines(bool remove);
    void setTextAndLineArtCompress(bool compress);

private:
    std::unique_ptr<qm_Pdfinfo> record_;
};

}  // namespace QMPlexaCP
