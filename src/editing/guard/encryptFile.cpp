// The source is read when the object is made. Settings are only collected; each output first finds out which
// passwords it keeps, then applies everything to the document and saves it.

#include "editing/guard/encryptFile.h"

#include <algorithm>
#include <array>
#include <exception>
#include <ostream>
#include <string_view>

#include "editing/guard/outputSettings.h"
#include "editing/guard/sourceFile.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "platform/hexText.h"

namespace PLEXO_ENCRYPT {

using PDF_Base::PDFDictionary;
using PDF_Base::PDFDocument;
using PDF_Base::PDFEncrypt;
using PDF_Base::PDFString;
using PdfCommon::EncryptOptionTD;
using PdfCommon::PdfInfoDic;

namespace {

enum Result : int {
    WRITTEN = 0,
    CANNOT_WRITE = 1003,
    OWNER_PASSWORD_NEEDED = 3002,
    NO_DOCUMENT = 5000,
    WRONG_PASSWORD = 5002,
};

constexpr std::array<const char*, 8> headers = {"%PDF-1.0", "%PDF-1.1", "%PDF-1.2", "%PDF-1.3",
                                                "%PDF-1.4", "%PDF-1.5", "%PDF-1.6", "%PDF-1.7"};

std::shared_ptr<CSourFile> openToRewrite(const SourceLoader& load, int& result) {
    const auto source = openSource(
        [&load](PDFDocument& document) {
            // Bookmarks and named places are only copied.
            document.setLoadOption(PDF_Base::LOAD_PAGES_FOR_OPEN_ACTION);
            return load(document);
        },
        &result);
    if (source) {
        describe(*source);
    }
    return source;
}

bool isHexDigits(std::string_view text) {
    return std::ranges::all_of(text, [](char c) { return quillmark::hexDigitValue(c) >= 0; });
}

}  // namespace

CPDFEncryptFile::CPDFEncryptFile(const char* path, const unsigned char* password, unsigned int length)
    : source_(openToRewrite(loadFrom(path, password, length), loadResult_)) {}

CPDFEncryptFile::CPDFEncryptFile(std::istream& source, const unsigned char* password, unsigned int length)
    : source_(openToRewrite(loadFrom(source, password, length), loadResult_)) {}

CPDFEncryptFile::CPDFEncryptFile(const char* path, CryptoHandle privateKey, CryptoHandle certificate)
    : source_(openToRewrite(loadFrom(path, privateKey, certificate), loadResult_)) {}

CPDFEncryptFile::CPDFEncryptFile(std::istream& source, CryptoHandle privateKey, CryptoHandle certificate)
    : source_(openToRewrite(loadFrom(source, privateKey, certificate), loadResult_)) {}

// --- the source

PDFDocument* CPDFEncryptFile::getDocument() const {
    return source_ && !source_->needsPassword ? &source_->document : nullptr;
}

PdfCommon::PassWordTypeOU CPDFEncryptFile::SetSourcePassword() const {
    return source_ ? source_->passwordState : PdfCommon::PASSWORD_NONE_FITS;
}

bool CPDFEncryptFile::GetSourceFileInfo(PdfCommon::SFileInfo& info) const {
    if (source_) {
        info = source_->summary;
    }
    return source_ != nullptr;
}

bool CPDFEncryptFile::GetSourInfoDic(PdfInfoDic& information) const {
    if (source_) {
        information = source_->information;
    }
    return source_ != nullptr;
}

bool CPDFEncryptFile::GetEncryptOption(EncryptOptionTD& option) const {
    if (source_) {
        option = source_->security;
    }
    return source_ != nullptr;
}

bool CPDFEncryptFile::GetEncryptionTD(PdfCommon::EncryptionTD& encryption) const {
    if (source_) {
        const EncryptOptionTD& security = source_->security;
        encryption = {PdfCommon::deniedRights(security.permissions), security.userPassword,
                      security.ownerPassword, security.keyLength, security.encryptMetadata > 0};
    }
    return source_ != nullptr;
}

bool CPDFEncryptFile::GetFirstPage(unsigned& page) const {
    return source_ && source_->document.getPageNo(page);
}
bool CPDFEncryptFile::GetDisplayPos(PdfCommon::DisplayPos& position) const {
    return source_ && source_->document.getDisplayPos(position);
}
bool CPDFEncryptFile::GetPageLayout(PdfCommon::PDFPageLayout& layout) const {
    return source_ && source_->document.getPDFPageLayout(layout);
}
bool CPDFEncryptFile::GetPageMode(PdfCommon::PDFPageMode& mode) const {
    return source_ && source_->document.getPDFPageMode(mode);
}
bool CPDFEncryptFile::GetViewPrefer(PdfCommon::ViewPreference& preference) const {
    return source_ && source_->document.getViewPreference(preference);
}

bool CPDFEncryptFile::GetUriEntry(PdfCommon::URIEntry& entry) const {
    if (!source_ || !source_->document.getURIEntry(entry)) {
        return false;
    }
    source_->uriText.assign(entry.uriText, static_cast<std::size_t>(entry.uriLength));
    entry.uriText = source_->uriText.c_str();
    return true;
}

bool CPDFEncryptFile::PDFIsLinearized() const {
    return source_ && source_->document.isLinearized();
}

bool CPDFEncryptFile::GetPageSize(float& width, float& height, int page) const {
    return source_ && page >= 1 && page <= source_->document.getPageNum() &&
           source_->document.getPageSize(width, height, page);
}

const char* CPDFEncryptFile::getPDFUserInfo() const {
    return source_ ? source_->document.getPDFUserInfo() : nullptr;
}

bool CPDFEncryptFile::GetCatalogAppData(std::string application, std::string key, std::string& text) const {
    PDFDocument* const document = source_ ? &source_->document : nullptr;
    PDFDictionary* dictionary = document ? document->getCatalog() : nullptr;
    for (const std::string& name :
         {std::string("/PieceInfo"), PDF_Base::withSlash(application), std::string("/Private")}) {
        dictionary = entry<PDFDictionary>(dictionary, name, document);
    }
    const auto* const value = entry<PDFString>(dictionary, PDF_Base::withSlash(key), document);
    if (value) {
        text = value->bytes();
    }
    return value != nullptr;
}

// --- settings for the output

void CPDFEncryptFile::SetDestInfoDic(const PdfInfoDic& information) {
    if (source_) {
        information_ = std::make_shared<const PdfInfoDic>(information);
    }
}
bool CPDFEncryptFile::SetViewPrefer(const PdfCommon::ViewPreference& preference) {
    viewPreference_ = preference;
    return true;
}
void CPDFEncryptFile::SetPageLayout(const PdfCommon::PDFPageLayout& layout) {
    pageLayout_ = layout;
}
void CPDFEncryptFile::SetPageMode(const PdfCommon::PDFPageMode& mode) {
    pageMode_ = mode;
}
bool CPDFEncryptFile::SetFirstPage(unsigned int page) {
    firstPage_ = static_cast<int>(page);
    return true;
}
bool CPDFEncryptFile::SetDisplayPos(const PdfCommon::DisplayPos* position) {
    if (position) {
        displayPosition_ = *position;
    }
    return position != nullptr;
}

bool CPDFEncryptFile::SetUriEntry(const PdfCommon::URIEntry& entry) {
    if (entry.uriLength == 0 && !entry.uriText) {
        return true;
    }
    if (entry.uriLength <= 0 || !entry.uriText || (entry.uriIsHex != 0 && entry.uriIsHex != 1)) {
        return false;
    }
    std::string text(entry.uriText, static_cast<std::size_t>(entry.uriLength));
    const bool isHex = entry.uriIsHex == 1;
    if (isHex && !isHexDigits(text)) {
        return false;
    }
    uri_ = {std::move(text), isHex};
    return true;
}

void CPDFEncryptFile::SetPDFVersion(const char* header) {
    version_ = std::string(header ? header : "").substr(0, 9);
}
const char* CPDFEncryptFile::GetPDFVersion() const {
    return version_ ? version_->c_str() : "";
}

bool CPDFEncryptFile::setPDFUserInfo(const std::string& bytes) {
    return source_ && source_->document.setPDFUserInfo(bytes);
}

bool CPDFEncryptFile::SetDestEncryptOption(const EncryptOptionTD& request) {
    EncryptOptionTD& security = security_.emplace(request);
    const bool isProtected = completeRequest(security, arePermissionsReady_);
    // Whoever keeps a password of the source asks for protection, too.
    const bool keepsPassword =
        security.sourcePasswords != PdfCommon::KEEP_NO_PASSWORD && source_ && source_->document.isEncrypted();
    if (isProtected || keepsPassword) {
        return true;
    }
    security.sourcePasswords = PdfCommon::KEEP_NO_PASSWORD;
    security.method = PdfCommon::METHOD_NONE;
    return false;
}

bool CPDFEncryptFile::SetEncryptionTD(const PdfCommon::EncryptionTD& request) {
    arePermissionsReady_ = true;
    return SetDestEncryptOption(requestFor(request));
}

// --- the output

template <typename Save>
int CPDFEncryptFile::writeTo(std::ostream& output, Save&& save) {
    if (const int code = prepareOutput(); code != WRITTEN) {
        return code;
    }
    try {
        save(source_->document);
        output.flush();
    } catch (const std::exception&) {
        if (output) {
            throw;
        }
    }
    return output ? WRITTEN : CANNOT_WRITE;
}

int CPDFEncryptFile::DoEncryptFile(std::ostream& output) {
    return writeTo(output, [&](PDFDocument& document) { document.save(output, false); });
}
int CPDFEncryptFile::DoEncryptFile(std::ostream& output, PDF_Base::FileArrangement& arrangement) {
    return writeTo(output, [&](PDFDocument& document) { document.save(output, arrangement); });
}

int CPDFEncryptFile::DoEncryptFile(const char* path) {
    const int code = path ? prepareOutput() : CANNOT_WRITE;
    if (code == WRITTEN) {
        source_->document.save(path, false);
    }
    return code;
}

int CPDFEncryptFile::prepareOutput() {
    if (!source_) {
        return NO_DOCUMENT;
    }
    if (source_->needsPassword) {
        return WRONG_PASSWORD;
    }
    const int code = keepSourcePasswords();
    if (code == WRITTEN) {
        applySettings();
    }
    return code;
}

// The rest of the protection then also stays that of the source.
int CPDFEncryptFile::keepSourcePasswords() {
    const int kept = security_ && source_->document.isEncrypted() ? security_->sourcePasswords
                                                                  : PdfCommon::KEEP_NO_PASSWORD;
    if (kept == PdfCommon::KEEP_NO_PASSWORD) {
        return WRITTEN;
    }
    const bool keepsOwner = kept != PdfCommon::KEEP_USER_PASSWORD;
    const auto state = source_->passwordState;
    if (keepsOwner && (state == PdfCommon::PASSWORD_USER || state == PdfCommon::PASSWORD_WRONG_NO_USER)) {
        return OWNER_PASSWORD_NEEDED;
    }
    EncryptOptionTD request = source_->security;
    if (!keepsOwner) {
        request.ownerPassword = security_->ownerPassword;
    }
    if (kept == PdfCommon::KEEP_OWNER_PASSWORD) {
        request.userPassword = security_->userPassword;
    }
    SetDestEncryptOption(request);
    return WRITTEN;
}

void CPDFEncryptFile::applySettings() const {
    PDFDocument& document = source_->document;
    if (information_) {
        applyInformation(document, *information_);
    }
    if (displayPosition_) {
        document.setDisplayPos(*displayPosition_);
    }
    if (security_) {
        applySecurity(document, *security_);
    }
    if (firstPage_) {
        document.setPageNo(*firstPage_);
    }
    if (uri_) {
        document.setURIEntry({uri_->text.c_str(), static_cast<std::int32_t>(uri_->text.size()), uri_->isHex});
    }
    if (pageLayout_) {
        document.setPDFPageLayout(*pageLayout_);
    }
    if (pageMode_) {
        document.setPDFPageMode(*pageMode_);
    }
    if (viewPreference_) {
        document.setViewPreference(*viewPreference_);
    }
    if (version_) {
        const bool isLower = version_->empty() || version_->substr(1) < source_->summary.version;
        document.setVersion(isLower ? "" : version_->c_str());  // none: that of the source
    }
}

int CPDFEncryptFile::CheckPDFVersion(const char* header) {
    const auto found = std::find(headers.begin(), headers.end(), std::string_view(header ? header : ""));
    return found == headers.end() ? 0 : 100 + 10 * static_cast<int>(found - headers.begin());
}

const char* CPDFEncryptFile::FindPDFVersion(const std::string& text) {
    const auto found = std::find_if(headers.begin(), headers.end(), [&text](const char* header) {
        return text.find(header) != std::string::npos;
    });
    return found == headers.end() ? nullptr : *found;
}

}  // namespace PLEXO_ENCRYPT
