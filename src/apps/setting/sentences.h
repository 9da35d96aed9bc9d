#pragma once

#include <QString>

class QWidget;

namespace quillmark::setting {

// Texts that the windows of WynSetting show.
enum Sentence {
    SETTINGS_TITLE = 102,
    ASK_CLEAR_CACHE = 103,
    ASK_DELETE = 104,  // "%s" stands for the setting's name
    NO_CERTIFICATE = 105,
    COMMON_NAME = 106,
    OWNER = 107,
    ISSUER = 108,
    UNUSABLE_CERTIFICATE = 109,
    SELECT_PKCS12_FILE = 110,
    UNREADABLE_FILE = 111,
    NO_COMMON_NAME = 112,
    GENERATING_FAILED = 113,
    SELECT_GRAPHIC_FILE = 114,
    SELECT_OTHER_PERSON = 115,
    SELECT_OWN_RECIPIENT = 116,
    SELECT_CERTIFICATE_FILE = 117,
    NOTHING_SELECTED = 119,
    CAUTION = 120,
    SAVE_AND_QUIT = 121,
    ASK_SAVE = 122,
    SELECT_SIGNER = 123,
    NO_USER_PASSWORD = 124,  // "%s" stands for the setting's name, here and in the next one
    NO_OWNER_PASSWORD = 125,
};

QString sentence(Sentence id);
void warnById(QWidget* owner, Sentence id);

}  // namespace quillmark::setting
