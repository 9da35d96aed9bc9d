#pragma once

// qm_Pdfinfo holds the values of a QmFileInfo. For the library's own sources.

#include <array>
#include <string>

#include "operations/settings/fileInfo.h"
#include "operations/values/dateInfo.h"
#include "pdfcommon/protection.h"

namespace QMPlexaCP {

struct PasswordSetting {
    enum Kind { NOT_GIVEN, TEXT, BYTES, OF_SOURCE };

    Kind kind = NOT_GIVEN;
    // Has at most 32 bytes when `kind` is BYTES. Empty when `kind` is OF_SOURCE: the settings are those of a
    // document that was opened without this password. An output with these settings gets the password of its
    // source.
    std::string text;
};

struct qm_Pdfinfo {
    std::array<std::u16string, 6> texts;  // the index is STRING_TYPE - 1
    QmDateInfo creationDate;
    QmDateInfo modificationDate;

    PDF_VERSION_TYPE pdfVersion = VERSION_OF_SOURCE;
    long maxPageNumber = 0;
    bool webOptimize = false;
    bool docInfo = true;
    bool encryption = true;

    PasswordSetting userPassword;
    PasswordSetting ownerPassword;
    bool haveUserPassword = false;
    bool haveOwnerPassword = false;
    bool haveOpenOwnerPassword = false;
    ENCRYPT_TYPE encryptType = ENCRYPT_TYPE_NONE;
    DOC_PRINT_TYPE docPrint = PRINT_ALL;
    DOC_EDIT_TYPE docEdit = EDIT_ALL;
    bool copyPermission = true;
    bool accessPermission = true;

    int viewPreference = 0;
    PAGE_LAYOUT_TYPE pageLayout = PAGE_LAYOUT_NOT_GIVEN;
    PAGE_MODE_TYPE pageMode = PAGE_MODE_NOT_GIVEN;
    NON_FULLSCREEN_TYPE nonFullScreen = NON_FULLSCREEN_NOT_GIVEN;
    int openFirstPage = 0;
    OPEN_ACTION_TYPE openAction = OPEN_ACTION_NONE;
    std::string uriActionsUri;
    URI_STRING_TYPE uriActionsType = URI_TEXT;

    std::string catalogAppName;
    std::string catalogAppKey;
    std::string catalogAppDataString;
    std::string pdfHeaderString;

    bool canOutlines = true;
    bool removeInvalidOutlines = false;
    bool textAndLineArtCompress = true;

    bool keepsOwnerPassword() const {
        return haveOwnerPassword && ownerPassword.kind == PasswordSetting::OF_SOURCE;
    }
};

}  // namespace QMPlexaCP
