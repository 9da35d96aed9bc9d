// What the document says about itself, and how it is to be written. The document keeps all of it.

#include <algorithm>
#include <iterator>

#include "editing/guard/outputSettings.h"
#include "editing/outline/editorState.h"
#include "pdfbase/page/page.h"
#include "pdfbase/page/pageGeometry.h"

namespace PDFOLAnnotsEdit {

using namespace PDF_Base;
using PdfCommon::EncryptOptionTD;

// --- facts

int CPdfOLAnnotsEdit::PdfGetPDFPageNum() {
    return state_->document ? state_->document->getPageNum() : 0;
}

int CPdfOLAnnotsEdit::PdfGetPageSize(float& width, float& height, int page) {
    PDFPage* const found = state_->page(page);
    if (found) {
        const PageGeometry geometry(found);
        width = static_cast<float>(geometry.width());
        height = static_cast<float>(geometry.height());
    }
    return found ? 0 : 1;
}

int CPdfOLAnnotsEdit::getPageRotation(int page, int& rotation) {
    PDFPage* const found = state_->page(page);
    if (!found) {
        return 1;
    }
    const auto* const stored = found->getRotation();
    rotation = stored ? static_cast<int>((stored->getInt() % 360 + 360) % 360) : 0;
    return rotation % 90 == 0 ? 0 : 1;
}

bool CPdfOLAnnotsEdit::GetSourceFileInfo(PdfCommon::SFileInfo& info) {
    if (state_->document) {
        info = PLEXO_ENCRYPT::summaryOf(*state_->document);
    }
    return state_->document != nullptr;
}

PdfCommon::PassWordTypeOU CPdfOLAnnotsEdit::GetEncryptState() {
    return state_->passwordState;
}
PdfCommon::PassWordTypeOU CPdfOLAnnotsEdit::SetSourcePassword() {
    return state_->passwordState;
}

// --- view settings

namespace {

bool saysAnything(const PdfCommon::ViewPreference& preference) {
    return preference.hideToolbar || preference.hideMenubar || preference.hideWindowUI ||
           preference.fitWindow || preference.centerWindow || preference.displayDocTitle ||
           preference.rightToLeft ||
           (preference.nonFullScreenPageMode >= 0 && preference.nonFullScreenPageMode <= 4);
}

}  // namespace

bool CPdfOLAnnotsEdit::GetFirstPage(unsigned int& page) {
    return state_->document && state_->document->getPageNo(page);
}
bool CPdfOLAnnotsEdit::SetFirstPage(unsigned int page) {
    if (state_->document) {
        state_->document->setPageNo(static_cast<int>(page));
    }
    return state_->document != nullptr;
}
bool CPdfOLAnnotsEdit::GetDisplayPos(PdfCommon::DisplayPos& position) {
    return state_->document && state_->document->getDisplayPos(position);
}
bool CPdfOLAnnotsEdit::SetDisplayPos(const PdfCommon::DisplayPos* position) {
    if (!state_->document || !position) {
        return false;
    }
    if (*position != PdfCommon::DisplayPos()) {
        state_->document->setDisplayPos(*position);
    }
    return true;
}
bool CPdfOLAnnotsEdit::GetPageMode(PdfCommon::PDFPageMode& mode) {
    return state_->document && state_->document->getPDFPageMode(mode);
}
bool CPdfOLAnnotsEdit::SetPageMode(const PdfCommon::PDFPageMode& mode) {
    if (state_->document) {
        state_->document->setPDFPageMode(mode);
    }
    return state_->document != nullptr;
}
bool CPdfOLAnnotsEdit::GetPageLayout(PdfCommon::PDFPageLayout& layout) {
    return state_->document && state_->document->getPDFPageLayout(layout);
}
bool CPdfOLAnnotsEdit::SetPageLayout(const PdfCommon::PDFPageLayout& layout) {
    if (state_->document) {
        state_->document->setPDFPageLayout(layout);
    }
    return state_->document != nullptr;
}
bool CPdfOLAnnotsEdit::GetUriEntry(PdfCommon::URIEntry& entry) {
    return state_->document && state_->document->getURIEntry(entry);
}
bool CPdfOLAnnotsEdit::SetUriEntry(const PdfCommon::URIEntry& entry) {
    if (state_->document) {
        state_->document->setURIEntry(entry);
    }
    return state_->document != nullptr;
}
bool CPdfOLAnnotsEdit::GetViewPrefer(PdfCommon::ViewPreference& preference) {
    return state_->document && state_->document->getViewPreference(preference);
}
bool CPdfOLAnnotsEdit::SetViewPrefer(const PdfCommon::ViewPreference& preference) {
    if (state_->document && saysAnything(preference)) {
        state_->document->setViewPreference(preference);
    }
    return state_->document != nullptr;
}

// --- version, information, language

void CPdfOLAnnotsEdit::SetPDFVersion(const char* header) {
    PDFDocument* const document = state_->document;
    if (document && header) {
        const bool isLower = document->CheckPDFVersion(header) < document->CheckSourceFilePDFVersion();
        document->setVersion(isLower ? "" : header);  // none: that of the source
    }
}

bool CPdfOLAnnotsEdit::GetSourceInfoDic(PdfCommon::PdfInfoDic& information) {
    information = {};
    information.creationDate = information.modDate = {0, 0, 0, 0, 0, 0, 0, 0, 0};
    return state_->document && state_->document->getinfoDic(information);
}
bool CPdfOLAnnotsEdit::SetDestInfoDic(const PdfCommon::PdfInfoDic& information) {
    if (state_->document) {
        PLEXO_ENCRYPT::applyInformation(*state_->document, information);
    }
    return state_->document != nullptr;
}

bool CPdfOLAnnotsEdit::setPDFUserInfo(const std::string& bytes) {
    return state_->document && state_->document->setPDFUserInfo(bytes);
}
const char* CPdfOLAnnotsEdit::getPDFUserInfo() {
    return state_->document ? state_->document->getPDFUserInfo() : nullptr;
}
bool CPdfOLAnnotsEdit::setAnnotAPLang(const APLangType& language) {
    return state_->document && state_->document->setAnnotAPLang(language);
}

// --- protection

namespace {

// Puts the passwords that are to be kept into the request. False when one isn't known.
bool keepPasswords(EncryptOptionTD& request, const EncryptOptionTD& source, PdfCommon::PassWordTypeOU state) {
    const int kept = request.sourcePasswords;
    if (kept == PdfCommon::KEEP_OWNER_PASSWORD || kept == PdfCommon::KEEP_BOTH_PASSWORDS) {
        if (state == PdfCommon::PASSWORD_USER || state == PdfCommon::PASSWORD_WRONG_NO_USER) {
            return false;
        }
        request.ownerPassword = source.ownerPassword;
    }
    if (kept == PdfCommon::KEEP_USER_PASSWORD || kept == PdfCommon::KEEP_BOTH_PASSWORDS) {
        request.userPassword = source.userPassword;
    }
    return true;
}

bool isUsable(const EncryptOptionTD& request) {
    return (request.keyLength == 40 || request.keyLength == 128) &&
           (request.revision == 2 || request.revision == 3) &&
           request.sourcePasswords >= PdfCommon::KEEP_NO_PASSWORD &&
           request.sourcePasswords <= PdfCommon::KEEP_BOTH_PASSWORDS;
}

constexpr const char* handlerEntries[] = {
    "/Filter",    "/SubFilter", "/V", "/Length", "/CF", "/StmF", "/StrF",  "/EFF",
    "/R",         "/O",         "/U", "/OE",     "/UE", "/P",    "/Perms", "/EncryptMetadata",
    "/Recipients"};

bool addEntry(PDFDocument* document, std::string& name, const StrVector& values) {
    if (!document || (name.empty() && values.empty())) {
        return false;
    }
    if (!name.empty() && !name.starts_with('/')) {
        name = '/' + name;
    }
    if (std::find(std::begin(handlerEntries), std::end(handlerEntries), name) != std::end(handlerEntries)) {
        return false;
    }
    const bool isEmpty =
        std::all_of(values.begin(), values.end(), [](const std::string& value) { return value.empty(); });
    if (values.size() == 1 || isEmpty) {
        std::string value = values.empty() ? std::string() : values.front();
        document->SetEncString(name, value);
        return true;
    }
    const auto array = makeObject<PDFObjectArray>();
    for (const std::string& value : values) {
        storeIn(*array, new PDFString(std::string_view(value)));
    }
    document->SetEncString(name, array.get());
    return true;
}

}  // namespace

bool CPdfOLAnnotsEdit::SetDestEncryptOption(const EncryptOptionTD& wanted) {
    if (!state_->document) {
        return false;
    }
    EncryptOptionTD request = wanted;
    const bool keepsPassword =
        request.sourcePasswords != PdfCommon::KEEP_NO_PASSWORD && state_->document->isEncrypted();
    const bool asksForProtection = keepsPassword || !request.ownerPassword.text().empty() ||
                                   !request.userPassword.text().empty() || request.permissions != -4;
    if (asksForProtection &&
        (!isUsable(request) ||
         (keepsPassword && !keepPasswords(request, state_->security, state_->passwordState)))) {
        return false;
    }
    const bool isProtected = PLEXO_ENCRYPT::completeRequest(request, state_->arePermissionsReady);
    PLEXO_ENCRYPT::applySecurity(*state_->document, request);
    return isProtected;
}

bool CPdfOLAnnotsEdit::GetEncryptOption(EncryptOptionTD& option) {
    if (!state_->document) {
        return false;
    }
    option = state_->security;
    const bool isAes = option.method == PdfCommon::METHOD_AES;
    option.encryptMetadata = isAes ? 1 : 0;
    option.method = isAes ? PdfCommon::METHOD_AES : PdfCommon::METHOD_RC4;
    return true;
}

bool CPdfOLAnnotsEdit::SetEncryptionTD(const PdfCommon::EncryptionTD& encryption) {
    const EncryptOptionTD request = PLEXO_ENCRYPT::requestFor(encryption);
    state_->arePermissionsReady = state_->arePermissionsReady || isUsable(request);
    return SetDestEncryptOption(request);
}

bool CPdfOLAnnotsEdit::GetEncryptionTD(PdfCommon::EncryptionTD& encryption) {
    EncryptOptionTD option;
    if (!GetEncryptOption(option)) {
        return false;
    }
    encryption = {PdfCommon::deniedRights(option.permissions), option.userPassword, option.ownerPassword,
                  option.keyLength, option.encryptMetadata > 0};
    return true;
}

bool CPdfOLAnnotsEdit::addEncryptNameString(std::string& name, StrVector& values) {
    return addEntry(state_->document, name, values);
}

bool CPdfOLAnnotsEdit::addEncryptNameString(std::string& name, StmVector& streams) {
    StrVector values;
    for (std::istream* const stream : streams) {
        stream->clear();
        stream->seekg(0);
        values.emplace_back(std::istreambuf_iterator<char>(*stream), std::istreambuf_iterator<char>());
        if (stream->bad() || stream->fail()) {
            return false;
        }
    }
    return addEntry(state_->document, name, values);
}

}  // namespace PDFOLAnnotsEdit
