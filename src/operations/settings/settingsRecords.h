#pragma once

// Between the settings value and the records of the libraries below; only for this library's sources.

#include <algorithm>
#include <istream>
#include <optional>
#include <string>

#include "operations/settings/fileInfo.h"
#include "pdfcommon/deniedRights.h"
#include "pdfcommon/documentInformation.h"
#include "pdfcommon/protection.h"
#include "pdfcommon/viewSettings.h"

namespace QMPlexaCP {

class QmCertInfo;

void infoDicToFileInfo(QmFileInfo& settings, const PdfCommon::PdfInfoDic& information);
// An empty date becomes the one that stands for "leave the stored date".
void fileInfoToInfoDic(PdfCommon::PdfInfoDic& information, const QmFileInfo& settings);

ENCRYPT_TYPE encryptTypeOf(std::int32_t method);
void encryptOptionToFileInfo(QmFileInfo& settings, const PdfCommon::EncryptOptionTD& option);
// Throws 3001 and 3002 for a text that is no password, 5002 when user and owner would get the same.
void fileInfoToEncryptOption(PdfCommon::EncryptOptionTD& option, const QmFileInfo& settings);

void filePermissionFlags(PdfCommon::DeniedRights& denied, const QmFileInfo& settings);
void certPermissionFlags(PdfCommon::DeniedRights& denied, const QmCertInfo& recipient);

// Nothing stands for a setting that isn't given.
void viewPreferenceToFileInfo(QmFileInfo& settings, const PdfCommon::ViewPreference& preference);
PdfCommon::ViewPreference fileInfoToViewPreference(const QmFileInfo& settings);
void pageLayoutToFileInfo(QmFileInfo& settings, PdfCommon::PDFPageLayout layout);
std::optional<PdfCommon::PDFPageLayout> fileInfoToPageLayout(const QmFileInfo& settings);
void pageModeToFileInfo(QmFileInfo& settings, PdfCommon::PDFPageMode mode);
std::optional<PdfCommon::PDFPageMode> fileInfoToPageMode(const QmFileInfo& settings);
void displayPosToFileInfo(QmFileInfo& settings, const PdfCommon::DisplayPos& position);
PdfCommon::DisplayPos fileInfoToDisplayPos(const QmFileInfo& settings);
void uriEntryToFileInfo(QmFileInfo& settings, const PdfCommon::URIEntry& uri);
// The text is that of the settings.
PdfCommon::URIEntry fileInfoToUriEntry(const QmFileInfo& settings);

// "%PDF-1.4"; that of PDF 1.5 for a number that stands for no version.
const char* pdfHeaderOfVersion(int version);

// Throws 1000 without a document, 5002 for a wrong password, and 3002 when the owner's is needed and wasn't
// given.
void checkSourcePassword(PdfCommon::PassWordTypeOU state, bool needsOwner);

inline std::string usedPassword(const std::string& password, int length) {
    return password.substr(0, static_cast<std::size_t>(std::max(length, 0)));
}

// Opens a document with one of the classes that read it.
template <typename Source>
Source openWithPassword(std::istream& input, const std::string& password, int length) {
    const std::string used = usedPassword(password, length);
    return Source(input, reinterpret_cast<const unsigned char*>(used.c_str()),
                  static_cast<unsigned>(used.size()));
}

}  // namespace QMPlexaCP
