// The members of the toolkit that read the settings of a document.

#include "editing/guard/encryptFile.h"
#include "editing/guard/encryptScreenShow.h"
#include "operations/documentFrame.h"
#include "operations/settings/fileInfoRecord.h"
#include "operations/settings/outputSettings.h"
#include "operations/settings/settingsRecords.h"
#include "operations/toolkit.h"

namespace QMPlexaCP {

using PdfCommon::PassWordTypeOU;
using PLEXO_ENCRYPT::CPDFEncryptFile;
using PLEXO_ENCRYPT::CPDFEncryptScreenShow;

namespace {

template <typename... States>
bool isOneOf(PassWordTypeOU state, States... states) {
    return ((state == states) || ...);
}

// readSimply() and readAll() return functions that readDocument() calls. The function from readSimply() does
// the work of getFileInfoSimple(), and the function from readAll() does that of getFileInfo().
auto readSimply(QmToolkit& toolkit, QmFileInfo& info) {
    return [&](InputDocument& document, const std::string& password) {
        toolkit.getFileInfoSimpleSub(document.fromStart(), password, static_cast<int>(password.size()), info);
    };
}
auto readAll(QmToolkit& toolkit, QmFileInfo& info) {
    return [&](InputDocument& document, const std::string& password) {
        toolkit.getFileInfoSub(document.fromStart(), password, static_cast<int>(password.size()), info);
    };
}

// Passes a setting of the document on to `store`, when the document has it.
template <typename Record, typename Store>
void copySetting(const CPDFEncryptFile& source, bool (CPDFEncryptFile::*get)(Record&) const, QmFileInfo& info,
                 Store store) {
    Record record{};
    if ((source.*get)(record)) {
        store(info, record);
    }
}

void readSettings(const CPDFEncryptFile& source, QmFileInfo& info) {
    copySetting(source, &CPDFEncryptFile::GetSourInfoDic, info, infoDicToFileInfo);
    copySetting(source, &CPDFEncryptFile::GetEncryptOption, info, encryptOptionToFileInfo);
    copySetting(source, &CPDFEncryptFile::GetViewPrefer, info, viewPreferenceToFileInfo);
    copySetting(source, &CPDFEncryptFile::GetPageLayout, info, pageLayoutToFileInfo);
    copySetting(source, &CPDFEncryptFile::GetPageMode, info, pageModeToFileInfo);
    if (unsigned page = 0; source.GetFirstPage(page)) {
        info.setOpenFirstPage(static_cast<int>(page));
    }
    copySetting(source, &CPDFEncryptFile::GetDisplayPos, info, displayPosToFileInfo);
    copySetting(source, &CPDFEncryptFile::GetUriEntry, info, uriEntryToFileInfo);
    qm_Pdfinfo& record = *info.getPdfInfo();
    if (!record.catalogAppName.empty() && !record.catalogAppKey.empty()) {
        source.GetCatalogAppData(record.catalogAppName, record.catalogAppKey, record.catalogAppDataString);
    }
}

}  // namespace

void QmToolkit::getFileInfoSimpleSub(std::istream& input, const std::string& password, int length,
                                     QmFileInfo& info) {
    withFailures(failures::readInfo, [&] {
        const std::string used = usedPassword(password, length);
        const CPDFEncryptScreenShow source(input, reinterpret_cast<const unsigned char*>(used.c_str()),
                                           static_cast<unsigned>(used.size()));
        PdfCommon::ScreenInfoTD found;
        if (!source.GetScreenInfo(found)) {
            throwError(QM_ERROR_NO_PDF);
        }
        const PassWordTypeOU state = found.passwordState;
        qm_Pdfinfo& record = *info.getPdfInfo();
        record = {};
        record.maxPageNumber = found.page;
        record.haveUserPassword =
            isOneOf(state, PdfCommon::PASSWORD_OWNER, PdfCommon::PASSWORD_USER, PdfCommon::PASSWORD_WRONG);
        record.haveOwnerPassword =
            isOneOf(state, PdfCommon::PASSWORD_OWNER_NO_USER, PdfCommon::PASSWORD_OWNER,
                    PdfCommon::PASSWORD_USER, PdfCommon::PASSWORD_WRONG_NO_USER);
        record.haveOpenOwnerPassword =
            isOneOf(state, PdfCommon::PASSWORD_OWNER_NO_USER, PdfCommon::PASSWORD_OWNER);
        record.webOptimize = found.isLinearized;
        record.encryptType = encryptTypeOf(found.method);
    });
}

void QmToolkit::getFileInfoSub(std::istream& input, const std::string& password, int length,
                               QmFileInfo& info) {
    describe(openDocument(input, usedPassword(password, length), NeededPassword::ANY, failures::readInfo,
                          PDF_Base::LOAD_PAGES_FOR_OPEN_ACTION),
             info);
}

void describe(const SharedDocument& document, QmFileInfo& info) {
    withFailures(failures::readSecurity, [&] {
        const CPDFEncryptFile source(document);
        PdfCommon::SFileInfo summary;
        source.GetSourceFileInfo(summary);

        qm_Pdfinfo fresh;
        qm_Pdfinfo& record = *info.getPdfInfo();
        fresh.catalogAppName = record.catalogAppName;
        fresh.catalogAppKey = record.catalogAppKey;
        fresh.maxPageNumber = summary.pageCount;
        fresh.haveUserPassword = summary.hasUserPassword;
        fresh.haveOwnerPassword = summary.hasOwnerPassword;
        fresh.haveOpenOwnerPassword =
            isOneOf(document->passwordState(), PdfCommon::PASSWORD_OWNER_NO_USER, PdfCommon::PASSWORD_OWNER);
        fresh.webOptimize = source.PDFIsLinearized();
        // A version after 1.7 gives VERSION_OF_SOURCE, because PDF_VERSION_TYPE has no value for it.
        fresh.pdfVersion = static_cast<PDF_VERSION_TYPE>(PdfCommon::versionIn(summary.version));
        record = fresh;
        readSettings(source, info);
    });
}

void QmToolkit::getFileInfoSimple(const char* path, const char* password, QmFileInfo& info) {
    readDocument(failures::settings, path, password, readSimply(*this, info));
}
void QmToolkit::getFileInfoSimple(const char16_t* path, const char16_t* password, QmFileInfo& info) {
    readDocument(failures::settings, path, password, readSimply(*this, info));
}
void QmToolkit::getFileInfoSimple(const std::string& path, const std::string& password, QmFileInfo& info) {
    readDocument(failures::settings, path, password, readSimply(*this, info));
}
void QmToolkit::getFileInfoSimple(const std::u16string& path, const std::u16string& password,
                                  QmFileInfo& info) {
    readDocument(failures::settings, path, password, readSimply(*this, info));
}
void QmToolkit::getFileInfoSimple(std::istream& input, const std::string& password, QmFileInfo& info) {
    readDocument(failures::settings, input, password, readSimply(*this, info));
}
void QmToolkit::getFileInfoSimple(std::istream& input, const std::u16string& password, QmFileInfo& info) {
    readDocument(failures::settings, input, password, readSimply(*this, info));
}

void QmToolkit::getFileInfo(const char* path, const char* password, QmFileInfo& info) {
    readDocument(failures::settings, path, password, readAll(*this, info));
}
void QmToolkit::getFileInfo(const char16_t* path, const char16_t* password, QmFileInfo& info) {
    readDocument(failures::settings, path, password, readAll(*this, info));
}
void QmToolkit::getFileInfo(const std::string& path, const std::string& password, QmFileInfo& info) {
    readDocument(failures::settings, path, password, readAll(*this, info));
}
void QmToolkit::getFileInfo(const std::u16string& path, const std::u16string& password, QmFileInfo& info) {
    readDocument(failures::settings, path, password, readAll(*this, info));
}
void QmToolkit::getFileInfo(std::istream& input, const std::string& password, QmFileInfo& info) {
    readDocument(failures::settings, input, password, readAll(*this, info));
}
void QmToolkit::getFileInfo(std::istream& input, const std::u16string& password, QmFileInfo& info) {
    readDocument(failures::settings, input, password, readAll(*this, info));
}
void QmToolkit::getFileInfo(std::istream& input, const char* password, QmFileInfo& info) {
    readDocument(failures::settings, input, password, readAll(*this, info));
}
void QmToolkit::getFileInfo(std::istream& input, const char16_t* password, QmFileInfo& info) {
    readDocument(failures::settings, input, password, readAll(*this, info));
}
void QmToolkit::getFileInfo(const char* path, const unsigned char* password, int length, QmFileInfo& info) {
    readDocument(failures::settings, path, PasswordBytes{password, length}, readAll(*this, info));
}
void QmToolkit::getFileInfo(const char16_t* path, const unsigned char* password, int length,
                            QmFileInfo& info) {
    readDocument(failures::settings, path, PasswordBytes{password, length}, readAll(*this, info));
}
void QmToolkit::getFileInfo(std::istream& input, const unsigned char* password, int length,
                            QmFileInfo& info) {
    readDocument(failures::settings, input, PasswordBytes{password, length}, readAll(*this, info));
}

}  // namespace QMPlexaCP
