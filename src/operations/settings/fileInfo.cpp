#include "operations/settings/fileInfo.h"

#include <algorithm>

#include "operations/settings/fileInfoRecord.h"
#include "operations/textBuffer.h"
#include "pdfbase/security/passwordBytes.h"
#include "platform/passwordText.h"
#include "portability/narrowText.h"

namespace QMPlexaCP {

using quillmark::narrowToUtf16;
using quillmark::utf16ToNarrow;

namespace {

PasswordSetting textPassword(const std::string& password) {
    return {PasswordSetting::TEXT, password};
}

PasswordSetting widePassword(const std::u16string& password) {
    const std::string narrow = quillmark::passwordToNarrow(password);
    return quillmark::wholePassword(narrow)
               ? PasswordSetting{PasswordSetting::BYTES, PDF_Base::passwordBytes(narrow)}
               : textPassword(narrow);
}

PasswordSetting bytesPassword(const unsigned char* password, int length) {
    const int used = password ? std::clamp(length, 0, static_cast<int>(PdfCommon::PassWordTD::limit)) : 0;
    return {PasswordSetting::BYTES, std::string(password, password + used)};
}

// Return the text or the date for this type. Return null when the number stands for no type.
std::u16string* textOf(qm_Pdfinfo& record, STRING_TYPE type) {
    return type >= STRING_TITLE && type <= STRING_PRODUCER ? &record.texts[static_cast<std::size_t>(type) - 1]
                                                           : nullptr;
}
QmDateInfo* dateOf(qm_Pdfinfo& record, DATE_TYPE type) {
    return type == DATE_CREATION       ? &record.creationDate
           : type == DATE_MODIFICATION ? &record.modificationDate
                                       : nullptr;
}

}  // namespace

QmFileInfo::QmFileInfo() : record_(std::make_unique<qm_Pdfinfo>()) {}
QmFileInfo::QmFileInfo(const QmFileInfo& other) : record_(std::make_unique<qm_Pdfinfo>(*other.record_)) {}
QmFileInfo& QmFileInfo::operator=(const QmFileInfo& other) {
    *record_ = *other.record_;
    return *this;
}
QmFileInfo::~QmFileInfo() = default;

qm_Pdfinfo* QmFileInfo::getPdfInfo() const {
    return record_.get();
}

std::string QmFileInfo::getStringData(STRING_TYPE type) const {
    return utf16ToNarrow(getStringDataW(type));
}
std::u16string QmFileInfo::getStringDataW(STRING_TYPE type) const {
    const std::u16string* const text = textOf(*record_, type);
    return text ? *text : std::u16string();
}
char* QmFileInfo::getStringData(STRING_TYPE type, char* buffer, int size) const {
    return copyToBuffer(getStringData(type), buffer, size);
}
char16_t* QmFileInfo::getStringDataW(STRING_TYPE type, char16_t* buffer, int size) const {
    return copyToBuffer(getStringDataW(type), buffer, size);
}
void QmFileInfo::setStringData(STRING_TYPE type, const std::string& text) {
    setStringDataW(type, narrowToUtf16(text));
}
void QmFileInfo::setStringData(STRING_TYPE type, const char* text) {
    setStringData(type, orEmpty(text));
}
void QmFileInfo::setStringDataW(STRING_TYPE type, const std::u16string& text) {
    if (std::u16string* const stored = textOf(*record_, type)) {
        *stored = text;
    }
}
void QmFileInfo::setStringDataW(STRING_TYPE type, const char16_t* text) {
    setStringDataW(type, orEmpty(text));
}
void QmFileInfo::getDateData(DATE_TYPE type, QmDateInfo& date) const {
    if (const QmDateInfo* const stored = dateOf(*record_, type)) {
        date = *stored;
    }
}
void QmFileInfo::setDateData(DATE_TYPE type, const QmDateInfo& date) {
    if (QmDateInfo* const stored = dateOf(*record_, type)) {
        *stored = date;
    }
}

PDF_VERSION_TYPE QmFileInfo::getPdfVersion() const {
    return record_->pdfVersion;
}
void QmFileInfo::setPdfVersion(PDF_VERSION_TYPE version) {
    record_->pdfVersion = version;
}
long QmFileInfo::getMaxPageNumber() const {
    return record_->maxPageNumber;
}
bool QmFileInfo::getWebOptimize() const {
    return record_->webOptimize;
}
void QmFileInfo::setWebOptimize(bool optimize) {
    record_->webOptimize = optimize;
}
bool QmFileInfo::getDocInfo() const {
    return record_->docInfo;
}
void QmFileInfo::setDocInfo(bool write) {
    record_->docInfo = write;
}
bool QmFileInfo::getEncryption() const {
    return record_->encryption;
}
void QmFileInfo::setEncryption(bool write) {
    record_->encryption = write;
}

bool QmFileInfo::getHaveUserPassword() const {
    return record_->haveUserPassword;
}
void QmFileInfo::setHaveUserPassword(bool have) {
    record_->haveUserPassword = have;
}
bool QmFileInfo::getHaveOwnerPassword() const {
    return record_->haveOwnerPassword;
}
void QmFileInfo::setHaveOwnerPassword(bool have) {
    record_->haveOwnerPassword = have;
}
bool QmFileInfo::getHaveOpenOwnerPassword() const {
    return record_->haveOpenOwnerPassword;
}
void QmFileInfo::setUserPassword(const std::string& password) {
    record_->userPassword = textPassword(password);
}
void QmFileInfo::setUserPassword(const char* password) {
    setUserPassword(orEmpty(password));
}
void QmFileInfo::setUserPasswordW(const std::u16string& password) {
    record_->userPassword = widePassword(password);
}
void QmFileInfo::setUserPasswordW(const char16_t* password) {
    setUserPasswordW(orEmpty(password));
}
void QmFileInfo::setOwnerPassword(const std::string& password) {
    record_->ownerPassword = textPassword(password);
}
void QmFileInfo::setOwnerPassword(const char* password) {
    setOwnerPassword(orEmpty(password));
}
void QmFileInfo::setOwnerPasswordW(const std::u16string& password) {
    record_->ownerPassword = widePassword(password);
}
void QmFileInfo::setOwnerPasswordW(const char16_t* password) {
    setOwnerPasswordW(orEmpty(password));
}
void QmFileInfo::setBinaryUserPassword(const unsigned char* password, int length) {
    record_->userPassword = bytesPassword(password, length);
}
void QmFileInfo::setBinaryOwnerPassword(const unsigned char* password, int length) {
    record_->ownerPassword = bytesPassword(password, length);
}
ENCRYPT_TYPE QmFileInfo::getEncryptType() const {
    return record_->encryptType;
}
DOC_PRINT_TYPE QmFileInfo::getDocPrint() const {
    return record_->docPrint;
}
void QmFileInfo::setDocPrint(DOC_PRINT_TYPE print) {
    record_->docPrint = print;
}
DOC_EDIT_TYPE QmFileInfo::getDocEdit() const {
    return record_->docEdit;
}
void QmFileInfo::setDocEdit(DOC_EDIT_TYPE edit) {
    record_->docEdit = edit;
}
bool QmFileInfo::getCopyPermission() const {
    return record_->copyPermission;
}
void QmFileInfo::setCopyPermission(bool allowed) {
    record_->copyPermission = allowed;
}
bool QmFileInfo::getAccessPermission() const {
    return record_->accessPermission;
}
void QmFileInfo::setAccessPermission(bool allowed) {
    record_->accessPermission = allowed;
}

int QmFileInfo::getViewPreference() const {
    return record_->viewPreference;
}
void QmFileInfo::setViewPreference(int bits) {
    record_->viewPreference = bits;
}
PAGE_LAYOUT_TYPE QmFileInfo::getPageLayout() const {
    return record_->pageLayout;
}
void QmFileInfo::setPageLayout(PAGE_LAYOUT_TYPE layout) {
    record_->pageLayout = layout;
}
PAGE_MODE_TYPE QmFileInfo::getPageMode() const {
    return record_->pageMode;
}
void QmFileInfo::setPageMode(PAGE_MODE_TYPE mode) {
    record_->pageMode = mode;
}
NON_FULLSCREEN_TYPE QmFileInfo::getNonFullScreen() const {
    return record_->nonFullScreen;
}
void QmFileInfo::setNonFullScreen(NON_FULLSCREEN_TYPE mode) {
    record_->nonFullScreen = mode;
}
int QmFileInfo::getOpenFirstPage() const {
    return record_->openFirstPage;
}
void QmFileInfo::setOpenFirstPage(int page) {
    record_->openFirstPage = page;
}
OPEN_ACTION_TYPE QmFileInfo::getOpenActionFirstPage() const {
    return record_->openAction;
}
void QmFileInfo::setOpenActionFirstPage(OPEN_ACTION_TYPE zoom) {
    record_->openAction = zoom;
}
URI_STRING_TYPE QmFileInfo::getURIActionsType() const {
    return record_->uriActionsType;
}
void QmFileInfo::setURIActionsType(URI_STRING_TYPE type) {
    record_->uriActionsType = type;
}
std::string QmFileInfo::getURIActionsURI() const {
    return record_->uriActionsUri;
}
std::u16string QmFileInfo::getURIActionsURIW() const {
    return narrowToUtf16(record_->uriActionsUri);
}
char* QmFileInfo::getURIActionsURI(char* buffer, int size) const {
    return copyToBuffer(record_->uriActionsUri, buffer, size);
}
char16_t* QmFileInfo::getURIActionsURIW(char16_t* buffer, int size) const {
    return copyToBuffer(getURIActionsURIW(), buffer, size);
}
void QmFileInfo::setURIActionsURI(const std::string& uri) {
    record_->uriActionsUri = uri;
}
void QmFileInfo::setURIActionsURI(const char* uri) {
    setURIActionsURI(orEmpty(uri));
}
void QmFileInfo::setURIActionsURIW(const std::u16string& uri) {
    setURIActionsURI(utf16ToNarrow(uri));
}
void QmFileInfo::setURIActionsURIW(const char16_t* uri) {
    setURIActionsURIW(orEmpty(uri));
}

void QmFileInfo::setCatalogAppDataName(const std::string& name, const std::string& key) {
    record_->catalogAppName = name;
    record_->catalogAppKey = key;
}
std::string QmFileInfo::getCatalogAppDataString() const {
    return record_->catalogAppDataString;
}
void QmFileInfo::setCatalogAppDataString(const std::string& text) {
    record_->catalogAppDataString = text;
}
std::string QmFileInfo::getPDFHeaderString() const {
    return record_->pdfHeaderString;
}
std::u16string QmFileInfo::getPDFHeaderStringW() const {
    return narrowToUtf16(record_->pdfHeaderString);
}
char* QmFileInfo::getPDFHeaderString(char* buffer, int size) const {
    return copyToBuffer(record_->pdfHeaderString, buffer, size);
}
char16_t* QmFileInfo::getPDFHeaderStringW(char16_t* buffer, int size) const {
    return copyToBuffer(getPDFHeaderStringW(), buffer, size);
}
void QmFileInfo::setPDFHeaderString(const std::string& text) {
    record_->pdfHeaderString = text;
}
void QmFileInfo::setPDFHeaderString(const char* text) {
    setPDFHeaderString(orEmpty(text));
}
void QmFileInfo::setPDFHeaderStringW(const std::u16string& text) {
    setPDFHeaderString(utf16ToNarrow(text));
}
void QmFileInfo::setPDFHeaderStringW(const char16_t* text) {
    setPDFHeaderStringW(orEmpty(text));
}
void QmFileInfo::setIModeRedistributionProhibitedString() {
    setPDFHeaderString("docomo:redistribution prohibited");
}

bool QmFileInfo::getCanOutlines() const {
    return record_->canOutlines;
}
void QmFileInfo::setCanOutlines(bool keep) {
    record_->canOutlines = keep;
}
bool QmFileInfo::getRemoveInvalidOutlines() const {
    return record_->removeInvalidOutlines;
}
void QmFileInfo::setRemoveInvalidOutlines(bool remove) {
    record_->removeInvalidOutlines = remove;
}
void QmFileInfo::setTextAndLineArtCompress(bool compress) {
    record_->textAndLineArtCompress = compress;
}

}  // namespace QMPlexaCP
