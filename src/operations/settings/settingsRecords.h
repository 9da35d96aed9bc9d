#pragma once

// Translates between the settings of callers, such as QmFileInfo, and the records of pdfcommon, such as
// PdfInfoDic; for the library's own sources.

#include <algorithm>
#include <optional>
#include <string>

#include "operations/settings/fileInfo.h"
#include "pdfcommon/deniedRights.h"
#include "pdfcommon/documentInformation.h"
#include "pdfcommon/protection.h"
#include "pdfcommon/viewSettings.h"

namespace PDF_Base {
class PDFDocument;
}  // namespace PDF_Base

namespace QMPlexaCP {

class QmCertInfo;

void infoDicToFileInfo(QmFileInfo& settings, const PdfCommon::PdfInfoDic& information);
// For an empty date, `information` gets a date that means: keep the date that the document has.
void fileInfoToInfoDic(PdfCommon::PdfInfoDic& information, const QmFileInfo& settings);

ENCRYPT_TYPE encryptTypeOf(std::int32_t method);
void encryptOptionToFileInfo(QmFileInfo& settings, const PdfCommon::EncryptOptionTD& option);
// Throws 3001 when the user's password is too long or has letters that can't be used, and 3002 when this is
// so for the owner's password. Throws 5002 when both passwords are the same. When the settings were read
// without the owner's password, `option` gets the owner's password of `source`. Throws 3002 when `source`
// wasn't opened with that password either.
void fileInfoToEncryptOption(PdfCommon::EncryptOptionTD& option, const QmFileInfo& settings,
                             PDF_Base::PDFDocument& source);

void filePermissionFlags(PdfCommon::DeniedRights& denied, const QmFileInfo& settings);
void certPermissionFlags(PdfCommon::DeniedRights& denied, const QmCertInfo& recipient);

// An empty std::optional stands for a setting that isn't given.
void viewPreferenceToFileInfo(QmFileInfo& settings, const PdfCommon::ViewPreference& preference);
PdfCommon::ViewPreference fileInfoToViewPreference(const QmFileInfo& settings);
void pageLayoutToFileInfo(QmFileInfo& settings, PdfCommon::PDFPageLayout layout);
std::optional<PdfCommon::PDFPageLayout> fileInfoToPageLayout(const QmFileInfo& settings);
void pageModeToFileInfo(QmFileInfo& settings, PdfCommon::PDFPageMode mode);
std::optional<PdfCommon::PDFPageMode> fileInfoToPageMode(const QmFileInfo& settings);
void displayPosToFileInfo(QmFileInfo& settings, const PdfCommon::DisplayPos& position);
PdfCommon::DisplayPos fileInfoToDisplayPos(const QmFileInfo& settings);
void uriEntryToFileInfo(QmFileInfo& settings, const PdfCommon::URIEntry& uri);
// The result points to the text in `settings`. Use the result before `settings` is changed or deleted.
PdfCommon::URIEntry fileInfoToUriEntry(const QmFileInfo& settings);

inline std::string usedPassword(const std::string& password, int length) {
    return password.substr(0, static_cast<std::size_t>(std::max(length, 0)));
}

}  // namespace QMPlexaCP
