#include "operations/settings/settingsRecords.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <string>

#include "operations/certificates/certInfo.h"
#include "operations/documentFrame.h"
#include "operations/settings/fileInfoRecord.h"
#include "operations/values/dateRecord.h"
#include "operations/values/editRights.h"
#include "pdfbase/document/document.h"
#include "pdfbase/security/passwordBytes.h"
#include "pdfbase/security/pdfEncrypt.h"

namespace QMPlexaCP {

using PdfCommon::DateDic;
using PdfCommon::DeniedRights;
using PdfCommon::EncryptOptionTD;
using PdfCommon::PassWordTD;
using PdfCommon::PdfInfoDic;
using PdfCommon::ViewPreference;

namespace {

// --- document information

constexpr char16_t (PdfInfoDic::*textSlots[])[PdfInfoDic::textUnits] = {  // the index is STRING_TYPE - 1
    &PdfInfoDic::title,    &PdfInfoDic::subject, &PdfInfoDic::author,
    &PdfInfoDic::keywords, &PdfInfoDic::creator, &PdfInfoDic::producer};

DateDic dateInfoToDateRecord(const QmDateInfo& date) {
    return date.getDateString().empty() ? DateDic() : dateRecord(date);
}

// --- protection

DeniedRights deniedBy(DOC_PRINT_TYPE print, DOC_EDIT_TYPE edit, bool canCopy, bool canAccess) {
    std::int32_t bits = (canCopy ? 0x10 : 0) | (canAccess ? 0x200 : 0);
    bits |= print == PRINT_ALL ? 0x804 : print == PRINT_LOW_RESOLUTION ? 4 : 0;
    for (const EditRights& rights : editRights) {
        bits |= rights.type == edit ? rights.bits : 0;
    }
    return PdfCommon::deniedRights(bits);
}

struct Permissions {
    DOC_PRINT_TYPE print = PRINT_NONE;
    DOC_EDIT_TYPE edit = EDIT_NONE;
    bool canCopy = false;
    bool canAccess = false;
};

// Reads only the bits that stand for a right. Many programs write wrong values into the other bits, which are
// reserved.
Permissions permissionsOf(std::int32_t word, bool isOldScheme) {
    const auto has = [word](std::int32_t bits) { return (word & bits) == bits; };
    Permissions found;
    found.canCopy = has(0x10);
    if (isOldScheme) {
        found.print = has(4) ? PRINT_ALL : PRINT_NONE;
        // The old scheme has no bits for filling in forms and for assembling pages. A user who may change the
        // contents may also fill in forms.
        found.edit = editTypeWithin((word & 0x28) | (has(8) ? 0x100 : 0));
        return found;
    }
    found.print = has(0x804) ? PRINT_ALL : has(4) ? PRINT_LOW_RESOLUTION : PRINT_NONE;
    found.canAccess = has(0x200);
    found.edit = editTypeWithin(word);
    return found;
}

// Whether each byte of the text is a printable character in Shift_JIS: ASCII or half-width katakana.
bool isPasswordText(const std::string& text) {
    return std::all_of(text.begin(), text.end(), [](char character) {
        const auto byte = static_cast<unsigned char>(character);
        return (byte >= 0x20 && byte <= 0x7E) || (byte >= 0xA1 && byte <= 0xDF);
    });
}

void putPassword(PassWordTD& block, const PasswordSetting& password, int refusedCode) {
    if (password.kind != PasswordSetting::TEXT) {
        block.assign(password.text);
        return;
    }
    const std::string bytes = PDF_Base::passwordBytes(password.text);
    const bool isEncoded = bytes != password.text;
    if (password.text.size() > PassWordTD::limit || !(isEncoded || isPasswordText(password.text))) {
        throwError(refusedCode);
    }
    block.assign(bytes);
}

PasswordSetting passwordSettingOf(const PassWordTD& block) {
    return {PasswordSetting::BYTES, std::string(block.length > 0 ? block.text() : std::string_view())};
}

std::string ownerPasswordOf(PDF_Base::PDFDocument& source) {
    const PDF_Base::SourceSecurity& security = source.getEncrypt()->source();
    if (security.passwordState != PdfCommon::PASSWORD_OWNER &&
        security.passwordState != PdfCommon::PASSWORD_OWNER_NO_USER) {
        throw QmToolException(
            QM_ERROR_OWNER_PASSWORD,
            "The settings were read without the owner's password, and the document wasn't opened with it.");
    }
    return security.ownerPassword;
}

// --- view

constexpr bool ViewPreference::*viewBits[] = {
    // in the order of their bits, from bit 0 on
    &ViewPreference::hideToolbar,    &ViewPreference::hideMenubar,  &ViewPreference::hideWindowUI,
    &ViewPreference::fitWindow,      &ViewPreference::centerWindow, &ViewPreference::rightToLeft,
    &ViewPreference::displayDocTitle};

constexpr bool PdfCommon::DisplayPos::*displayFlags[] = {  // the index is OPEN_ACTION_TYPE - 1
    &PdfCommon::DisplayPos::fit, &PdfCommon::DisplayPos::fitH, &PdfCommon::DisplayPos::fitV};

// The enumerations of QmFileInfo count from 1, because 0 means that no value is given. The codes in the
// records of PdfCommon count from 0.
template <typename Code, typename Setting>
std::optional<Code> codeOf(Setting setting, int count) {
    return setting >= 1 && setting <= count ? std::optional(static_cast<Code>(setting - 1)) : std::nullopt;
}
template <typename Setting>
Setting settingOf(std::int32_t code, int count) {
    return static_cast<Setting>(code >= 0 && code < count ? code + 1 : 0);
}

}  // namespace

void infoDicToFileInfo(QmFileInfo& settings, const PdfInfoDic& information) {
    qm_Pdfinfo& record = *settings.getPdfInfo();
    for (std::size_t i = 0; i < record.texts.size(); ++i) {
        const char16_t* const slot = information.*textSlots[i];
        record.texts[i].assign(slot, std::find(slot, slot + PdfInfoDic::textUnits, u'\0'));
    }
    record.creationDate = dateInfo(information.creationDate);
    record.modificationDate = dateInfo(information.modDate);
}

void fileInfoToInfoDic(PdfInfoDic& information, const QmFileInfo& settings) {
    information = {};
    const qm_Pdfinfo& record = *settings.getPdfInfo();
    for (std::size_t i = 0; i < record.texts.size(); ++i) {
        record.texts[i].copy(information.*textSlots[i], PdfInfoDic::textUnits - 1);
    }
    information.creationDate = dateInfoToDateRecord(record.creationDate);
    information.modDate = dateInfoToDateRecord(record.modificationDate);
}

void fileInfoToEncryptOption(EncryptOptionTD& option, const QmFileInfo& settings,
                             PDF_Base::PDFDocument& source) {
    const qm_Pdfinfo& record = *settings.getPdfInfo();
    option = {};
    if (record.haveUserPassword) {
        putPassword(option.userPassword, record.userPassword, QM_ERROR_USER_PASSWORD);
    }
    if (record.haveOwnerPassword) {
        if (record.keepsOwnerPassword()) {
            option.ownerPassword.assign(ownerPasswordOf(source));
        } else {
            putPassword(option.ownerPassword, record.ownerPassword, QM_ERROR_OWNER_PASSWORD);
        }
        if (record.haveUserPassword && option.ownerPassword.text() == option.userPassword.text()) {
            throw QmToolException(QM_ERROR_PASSWORD, "The user and the owner need different passwords.");
        }
    }
    DeniedRights denied;
    filePermissionFlags(denied, settings);
    option.permissions = PdfCommon::permissionWord(denied);
    const bool isOldVersion = record.pdfVersion >= VERSION_1_0 && record.pdfVersion <= VERSION_1_3;
    option.keyLength = isOldVersion ? 40 : 128;
    option.revision = isOldVersion ? 2 : 3;
    option.method = record.encryptType == ENCRYPT_TYPE_AES ? PdfCommon::METHOD_AES : PdfCommon::METHOD_RC4;
}

ENCRYPT_TYPE encryptTypeOf(std::int32_t method) {
    return method == PdfCommon::METHOD_RC4   ? ENCRYPT_TYPE_RC4
           : method == PdfCommon::METHOD_AES ? ENCRYPT_TYPE_AES
                                             : ENCRYPT_TYPE_NONE;
}

void encryptOptionToFileInfo(QmFileInfo& settings, const EncryptOptionTD& option) {
    qm_Pdfinfo& record = *settings.getPdfInfo();
    Permissions permissions{PRINT_ALL, EDIT_ALL, true, true};
    record.encryptType = encryptTypeOf(option.method);
    if (record.encryptType == ENCRYPT_TYPE_NONE) {
        record.userPassword = record.ownerPassword = {PasswordSetting::TEXT, ""};
        record.haveOwnerPassword = false;
    } else {
        const bool isOldScheme =
            option.revision == 2 || (option.revision == 0 && record.pdfVersion < VERSION_1_4);
        permissions = permissionsOf(option.permissions, isOldScheme);
        record.userPassword = passwordSettingOf(option.userPassword);
        record.ownerPassword = passwordSettingOf(option.ownerPassword);
        // `option` contains the owner's password only when this password opened the document.
        record.haveOpenOwnerPassword = record.haveOpenOwnerPassword || option.ownerPassword.length != 0;
        if (record.haveOwnerPassword && !record.haveOpenOwnerPassword) {
            record.ownerPassword.kind = PasswordSetting::OF_SOURCE;
        }
    }
    record.docPrint = permissions.print;
    record.docEdit = permissions.edit;
    record.copyPermission = permissions.canCopy;
    record.accessPermission = permissions.canAccess;
}

void filePermissionFlags(DeniedRights& denied, const QmFileInfo& settings) {
    denied = deniedBy(settings.getDocPrint(), settings.getDocEdit(), settings.getCopyPermission(),
                      settings.getAccessPermission());
}

void certPermissionFlags(DeniedRights& denied, const QmCertInfo& recipient) {
    denied = deniedBy(recipient.getDocPrint(), recipient.getDocEdit(), recipient.getCopyPermission(),
                      recipient.getAccessPermission());
}

void viewPreferenceToFileInfo(QmFileInfo& settings, const ViewPreference& preference) {
    int bits = 0;
    for (std::size_t i = 0; i < std::size(viewBits); ++i) {
        bits |= preference.*viewBits[i] ? 1 << i : 0;
    }
    settings.setViewPreference(bits);
    settings.setNonFullScreen(settingOf<NON_FULLSCREEN_TYPE>(preference.nonFullScreenPageMode, 5));
}

ViewPreference fileInfoToViewPreference(const QmFileInfo& settings) {
    ViewPreference preference;
    for (std::size_t i = 0; i < std::size(viewBits); ++i) {
        preference.*viewBits[i] = (settings.getViewPreference() & (1 << i)) != 0;
    }
    preference.nonFullScreenPageMode = codeOf<std::int32_t>(settings.getNonFullScreen(), 5).value_or(-1);
    return preference;
}

void pageLayoutToFileInfo(QmFileInfo& settings, PdfCommon::PDFPageLayout layout) {
    settings.setPageLayout(settingOf<PAGE_LAYOUT_TYPE>(layout, 6));
}
std::optional<PdfCommon::PDFPageLayout> fileInfoToPageLayout(const QmFileInfo& settings) {
    return codeOf<PdfCommon::PDFPageLayout>(settings.getPageLayout(), 6);
}
void pageModeToFileInfo(QmFileInfo& settings, PdfCommon::PDFPageMode mode) {
    settings.setPageMode(settingOf<PAGE_MODE_TYPE>(mode, 6));
}
std::optional<PdfCommon::PDFPageMode> fileInfoToPageMode(const QmFileInfo& settings) {
    return codeOf<PdfCommon::PDFPageMode>(settings.getPageMode(), 6);
}

void displayPosToFileInfo(QmFileInfo& settings, const PdfCommon::DisplayPos& position) {
    const auto* const flag =
        std::find_if(std::begin(displayFlags), std::end(displayFlags),
                     [&position](bool PdfCommon::DisplayPos::*fits) { return position.*fits; });
    const auto index = static_cast<std::int32_t>(flag - std::begin(displayFlags));
    settings.setOpenActionFirstPage(settingOf<OPEN_ACTION_TYPE>(index, 3));
}
PdfCommon::DisplayPos fileInfoToDisplayPos(const QmFileInfo& settings) {
    PdfCommon::DisplayPos position;
    if (const auto index = codeOf<std::size_t>(settings.getOpenActionFirstPage(), 3)) {
        position.*displayFlags[*index] = true;
    }
    return position;
}

void uriEntryToFileInfo(QmFileInfo& settings, const PdfCommon::URIEntry& uri) {
    settings.setURIActionsType(uri.uriIsHex == 1 ? URI_HEX_DIGITS : URI_TEXT);
    settings.setURIActionsURI(uri.uriText);
}
PdfCommon::URIEntry fileInfoToUriEntry(const QmFileInfo& settings) {
    const qm_Pdfinfo& record = *settings.getPdfInfo();
    const std::string& uri = record.uriActionsUri;
    return {uri.empty() ? nullptr : uri.c_str(), static_cast<std::int32_t>(uri.size()),
            record.uriActionsType == URI_HEX_DIGITS ? 1 : 0};
}

}  // namespace QMPlexaCP
