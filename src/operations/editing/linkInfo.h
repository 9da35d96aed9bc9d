#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "operations/export.h"
#include "operations/textBuffer.h"

namespace QMPlexaCP {

struct qm_LinkInfo;

enum LINK_DEST_TYPE : std::int32_t {
    DEST_TYPE_PAGE = 0,
    DEST_TYPE_OTHER_PDF = 1,
    DEST_TYPE_LAUNCH = 2,
    DEST_TYPE_WEB_PAGE = 3,
};
// How the page is fitted into the window. setViewParam() and setLinkViewParam() take four parameters. The
// comment behind a value lists the parameters of this value, in their order. Further parameters have no
// effect.
enum OUTLINE_VIEW_TYPE : std::int32_t {
    VIEW_NONE = 0,  // leads nowhere
    VIEW_XYZ = 1,   // left, top, zoom
    VIEW_FIT = 2,
    VIEW_FIT_H = 3,   // top
    VIEW_FIT_V = 4,   // left
    VIEW_FIT_R = 5,   // left, bottom, right, top
    VIEW_FIT_B = 6,   // this and the next two fit the box around the page's contents, not the whole page
    VIEW_FIT_BH = 7,  // top
    VIEW_FIT_BV = 8,  // left
};
// A file may have another name for each system.
enum FILE_SYSTEM_CODE_TYPE : std::int32_t {
    FILE_SYSTEM_ANY = 0,
    FILE_SYSTEM_MAC = 1,
    FILE_SYSTEM_DOS = 2,
    FILE_SYSTEM_UNIX = 3,
};
enum WINAPP_LAUNCH_INFO_TYPE : std::int32_t { WINAPP_OPEN = 0, WINAPP_PRINT = 1 };
enum LINKED_NEW_WINDOW_TYPE : std::int32_t {
    LINKED_NEW_WINDOW_NO = 0,
    LINKED_NEW_WINDOW_NOT_GIVEN = 1,
    LINKED_NEW_WINDOW_YES = 2,
};

// The target of a bookmark or a link. This is the common part of QmOutlineInfo and QmAnnotInfo. An object
// keeps the settings for every kind of target, but only those for its present kind are written.
//
// setLinkedFileName() and setFileNameToLaunch() change a path to the form that PDF uses: "C:\\docs\\a.pdf"
// becomes "/C/docs/a.pdf". Narrow texts are in the encoding that narrowEncoding() names; a null text counts
// as empty. The functions that fill a buffer write at most size - 1 characters and a terminating zero.
class QMPLEXACP_EXPORT QmLinkInfo {
public:
    std::string getLinkedFileName(FILE_SYSTEM_CODE_TYPE code) const { return narrow(LINKED_FILE, code); }
    std::u16string getLinkedFileNameW(FILE_SYSTEM_CODE_TYPE code) const { return wide(LINKED_FILE, code); }
    char* getLinkedFileName(char* buffer, int size, FILE_SYSTEM_CODE_TYPE code) const {
        return copyToBuffer(narrow(LINKED_FILE, code), buffer, size);
    }
    char16_t* getLinkedFileNameW(char16_t* buffer, int size, FILE_SYSTEM_CODE_TYPE code) const {
        return copyToBuffer(wide(LINKED_FILE, code), buffer, size);
    }
    void setLinkedFileName(const std::string& text, FILE_SYSTEM_CODE_TYPE code) {
        put(LINKED_FILE, text, code);
    }
    void setLinkedFileName(const char* text, FILE_SYSTEM_CODE_TYPE code) {
        put(LINKED_FILE, orEmpty(text), code);
    }
    void setLinkedFileNameW(const std::u16string& text, FILE_SYSTEM_CODE_TYPE code) {
        put(LINKED_FILE, text, code);
    }
    void setLinkedFileNameW(const char16_t* text, FILE_SYSTEM_CODE_TYPE code) {
        put(LINKED_FILE, orEmpty(text), code);
    }

    std::string getFileNameToLaunch(FILE_SYSTEM_CODE_TYPE code) const { return narrow(FILE_TO_LAUNCH, code); }
    std::u16string getFileNameToLaunchW(FILE_SYSTEM_CODE_TYPE code) const {
        return wide(FILE_TO_LAUNCH, code);
    }
    char* getFileNameToLaunch(char* buffer, int size, FILE_SYSTEM_CODE_TYPE code) const {
        return copyToBuffer(narrow(FILE_TO_LAUNCH, code), buffer, size);
    }
    char16_t* getFileNameToLaunchW(char16_t* buffer, int size, FILE_SYSTEM_CODE_TYPE code) const {
        return copyToBuffer(wide(FILE_TO_LAUNCH, code), buffer, size);
    }
    void setFileNameToLaunch(const std::string& text, FILE_SYSTEM_CODE_TYPE code) {
        put(FILE_TO_LAUNCH, text, code);
    }
    void setFileNameToLaunch(const char* text, FILE_SYSTEM_CODE_TYPE code) {
        put(FILE_TO_LAUNCH, orEmpty(text), code);
    }
    void setFileNameToLaunchW(const std::u16string& text, FILE_SYSTEM_CODE_TYPE code) {
        put(FILE_TO_LAUNCH, text, code);
    }
    void setFileNameToLaunchW(const char16_t* text, FILE_SYSTEM_CODE_TYPE code) {
        put(FILE_TO_LAUNCH, orEmpty(text), code);
    }

    std::string getWebPageURI() const { return narrow(WEB_PAGE); }
    std::u16string getWebPageURIW() const { return wide(WEB_PAGE); }
    char* getWebPageURI(char* buffer, int size) const { return copyToBuffer(narrow(WEB_PAGE), buffer, size); }
    char16_t* getWebPageURIW(char16_t* buffer, int size) const {
        return copyToBuffer(wide(WEB_PAGE), buffer, size);
    }
    void setWebPageURI(const std::string& text) { put(WEB_PAGE, text); }
    void setWebPageURI(const char* text) { put(WEB_PAGE, orEmpty(text)); }
    void setWebPageURIW(const std::u16string& text) { put(WEB_PAGE, text); }
    void setWebPageURIW(const char16_t* text) { put(WEB_PAGE, orEmpty(text)); }

    // Whether another PDF, or a file to launch, opens in a new window. For other kinds of target, the result
    // is always LINKED_NEW_WINDOW_NO.
    LINKED_NEW_WINDOW_TYPE getLinkedNewWindowType() const;
    void setLinkedNewWindowType(LINKED_NEW_WINDOW_TYPE type);

    // How Windows is to start the file to launch. The functions with buffers do nothing when one of the three
    // buffers is null or has no room.
    void getWinAppLaunchInfo(std::string& file, std::string& directory, WINAPP_LAUNCH_INFO_TYPE& operation,
                             std::string& parameters) const;
    void getWinAppLaunchInfoW(std::u16string& file, std::u16string& directory,
                              WINAPP_LAUNCH_INFO_TYPE& operation, std::u16string& parameters) const;
    void getWinAppLaunchInfo(char* file, int fileSize, char* directory, int directorySize,
                             WINAPP_LAUNCH_INFO_TYPE& operation, char* parameters, int parametersSize) const;
    void getWinAppLaunchInfoW(char16_t* file, int fileSize, char16_t* directory, int directorySize,
                              WINAPP_LAUNCH_INFO_TYPE& operation, char16_t* parameters,
                              int parametersSize) const;
    void setWinAppLaunchInfo(const std::string& file, const std::string& directory,
                             WINAPP_LAUNCH_INFO_TYPE operation, const std::string& parameters);
    void setWinAppLaunchInfo(const char* file, const char* directory, WINAPP_LAUNCH_INFO_TYPE operation,
                             const char* parameters);
    void setWinAppLaunchInfoW(const std::u16string& file, const std::u16string& directory,
                              WINAPP_LAUNCH_INFO_TYPE operation, const std::u16string& parameters);
    void setWinAppLaunchInfoW(const char16_t* file, const char16_t* directory,
                              WINAPP_LAUNCH_INFO_TYPE operation, const char16_t* parameters);

protected:
    explicit QmLinkInfo(std::unique_ptr<qm_LinkInfo> record);
    ~QmLinkInfo();
    QmLinkInfo(const QmLinkInfo&) = delete;
    QmLinkInfo& operator=(const QmLinkInfo&) = delete;

    enum Text {
        LINKED_FILE,
        FILE_TO_LAUNCH,
        WEB_PAGE,
        TITLE,
        CONTENTS,
        AUTHOR,
        SUBJECT,
        NOTE_ICON,
        STAMP_NAME,
        ATTACHMENT_ICON,
        ATTACHED_FILE,
    };
    friend struct qm_LinkInfo;

    std::string narrow(Text which, FILE_SYSTEM_CODE_TYPE code = FILE_SYSTEM_ANY) const;
    std::u16string wide(Text which, FILE_SYSTEM_CODE_TYPE code = FILE_SYSTEM_ANY) const;
    void put(Text which, const std::string& text, FILE_SYSTEM_CODE_TYPE code = FILE_SYSTEM_ANY);
    void put(Text which, const std::u16string& text, FILE_SYSTEM_CODE_TYPE code = FILE_SYSTEM_ANY);

    // The page that the bookmark or link leads to, in this document or in another PDF, and how this page is
    // fitted into the window.
    OUTLINE_VIEW_TYPE viewStyle() const;
    void setView(OUTLINE_VIEW_TYPE style);
    void viewParameters(float& first, float& second, float& third, float& fourth) const;
    void setViewParameters(float first, float second, float third, float fourth);
    void nullStates(bool& first, bool& second, bool& third, bool& fourth) const;
    void setNullStates(bool first, bool second, bool third, bool fourth);
    int page() const;
    void setPage(int page);

    const std::unique_ptr<qm_LinkInfo> record_;
};

}  // namespace QMPlexaCP
