// Facts about the document, and settings for its output.

#include <algorithm>
#include <iterator>

#include "editing/guard/callerRecords.h"
#include "editing/outline/editorState.h"
#include "pdfbase/page/page.h"
#include "pdfbase/page/pageGeometry.h"
#include "platform/silentStream.h"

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

// Reads a setting: the value that was set, or else that of the document.
template <class Value, class Given>
bool getSetting(PDFDocument* document, const std::optional<Given>& set, Value& value,
                bool (PDFDocument::*read)(Value&)) {
    if (document && set) {
        value = static_cast<Value>(*set);
    }
    return document && (set || (document->*read)(value));
}

}  // namespace

bool CPdfOLAnnotsEdit::GetFirstPage(unsigned int& page) {
    return getSetting(state_->document, state_->request.view.firstPage, page, &PDFDocument::getPageNo);
}
bool CPdfOLAnnotsEdit::SetFirstPage(unsigned int page) {
    if (state_->document && page >= 1 && static_cast<int>(page) <= state_->document->getPageNum()) {
        state_->request.view.firstPage = static_cast<int>(page);
    }
    return state_->document != nullptr;
}
bool CPdfOLAnnotsEdit::GetDisplayPos(PdfCommon::DisplayPos& position) {
    return getSetting(state_->document, state_->request.view.displayPosition, position,
                      &PDFDocument::getDisplayPos);
}
bool CPdfOLAnnotsEdit::SetDisplayPos(const PdfCommon::DisplayPos* position) {
    if (state_->document && position && *position != PdfCommon::DisplayPos()) {
        state_->request.view.displayPosition = *position;
    }
    return state_->document && position;
}
bool CPdfOLAnnotsEdit::GetPageMode(PdfCommon::PDFPageMode& mode) {
    return getSetting(state_->document, state_->request.view.pageMode, mode, &PDFDocument::getPDFPageMode);
}
bool CPdfOLAnnotsEdit::SetPageMode(const PdfCommon::PDFPageMode& mode) {
    state_->request.view.pageMode = mode;
    return state_->document != nullptr;
}
bool CPdfOLAnnotsEdit::GetPageLayout(PdfCommon::PDFPageLayout& layout) {
    return getSetting(state_->document, state_->request.view.pageLayout, layout,
                      &PDFDocument::getPDFPageLayout);
}
bool CPdfOLAnnotsEdit::SetPageLayout(const PdfCommon::PDFPageLayout& layout) {
    state_->request.view.pageLayout = layout;
    return state_->document != nullptr;
}
bool CPdfOLAnnotsEdit::GetUriEntry(PdfCommon::URIEntry& entry) {
    if (const auto& uri = state_->request.view.baseUri; state_->document && uri) {
        entry = {uri->c_str(), static_cast<std::int32_t>(uri->size()), 0};
        return true;
    }
    return state_->document && state_->document->getURIEntry(entry);
}
bool CPdfOLAnnotsEdit::SetUriEntry(const PdfCommon::URIEntry& entry) {
    if (const auto uri = PLEXO_ENCRYPT::baseUriOf(entry)) {
        state_->request.view.baseUri = uri;
    }
    return state_->document != nullptr;
}
bool CPdfOLAnnotsEdit::GetViewPrefer(PdfCommon::ViewPreference& preference) {
    return getSetting(state_->document, state_->request.view.preference, preference,
                      &PDFDocument::getViewPreference);
}
bool CPdfOLAnnotsEdit::SetViewPrefer(const PdfCommon::ViewPreference& preference) {
    if (PLEXO_ENCRYPT::saysAnything(preference)) {
        state_->request.view.preference = preference;
    }
    return state_->document != nullptr;
}

// --- version, information, language

void CPdfOLAnnotsEdit::SetPDFVersion(const char* header) {
    if (header) {
        state_->request.version = PdfCommon::versionIn(header);
    }
}

bool CPdfOLAnnotsEdit::GetSourceInfoDic(PdfCommon::PdfInfoDic& information) {
    information = {};
    information.creationDate = information.modDate = {0, 0, 0, 0, 0, 0, 0, 0, 0};
    return state_->document && state_->document->getinfoDic(information);
}
bool CPdfOLAnnotsEdit::SetDestInfoDic(const PdfCommon::PdfInfoDic& information) {
    state_->request.information = std::make_shared<const PdfCommon::PdfInfoDic>(information);
    return state_->document != nullptr;
}

bool CPdfOLAnnotsEdit::setPDFUserInfo(const std::string& bytes) {
    return state_->document && PLEXO_ENCRYPT::setPreamble(state_->request, bytes);
}
const char* CPdfOLAnnotsEdit::getPDFUserInfo() {
    return !state_->document                  ? nullptr
           : state_->request.preamble.empty() ? state_->document->getPDFUserInfo()
                                              : state_->request.preamble.c_str();
}
bool CPdfOLAnnotsEdit::setAnnotAPLang(const APLangType& language) {
    return state_->document && state_->document->setAnnotAPLang(language);
}

// --- protection

namespace {

bool isUsable(const EncryptOptionTD& request) {
    return (request.keyLength == 40 || request.keyLength == 128) && request.revision >= 2 &&
           request.revision <= 4 && request.sourcePasswords >= PdfCommon::KEEP_NO_PASSWORD &&
           request.sourcePasswords <= PdfCommon::KEEP_BOTH_PASSWORDS;
}

constexpr const char* handlerEntries[] = {
    "/Filter",    "/SubFilter", "/V", "/Length", "/CF", "/StmF", "/StrF",  "/EFF",
    "/R",         "/O",         "/U", "/OE",     "/UE", "/P",    "/Perms", "/EncryptMetadata",
    "/Recipients"};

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
    if (asksForProtection && (!isUsable(request) ||
                              (keepsPassword && !PLEXO_ENCRYPT::keepPasswords(request, *state_->document)))) {
        return false;
    }
    state_->request.protection = PLEXO_ENCRYPT::protectionFor(request, state_->arePermissionsReady);
    return !state_->request.protection->isPlain();
}

bool CPdfOLAnnotsEdit::GetEncryptOption(EncryptOptionTD& option) {
    if (!state_->document) {
        return false;
    }
    option = PLEXO_ENCRYPT::securityOf(*state_->document);
    if (option.method != PdfCommon::METHOD_AES) {
        option.method = PdfCommon::METHOD_RC4;
    }
    return true;
}

bool CPdfOLAnnotsEdit::SetEncryptionTD(const PdfCommon::EncryptionTD& encryption) {
    const EncryptOptionTD request = PLEXO_ENCRYPT::requestFor(encryption);
    state_->arePermissionsReady = state_->arePermissionsReady || isUsable(request);
    return SetDestEncryptOption(request);
}

bool CPdfOLAnnotsEdit::GetEncryptionTD(PdfCommon::EncryptionTD& encryption) {
    EncryptOptionTD option;
    const bool isFound = GetEncryptOption(option);
    if (isFound) {
        encryption = PLEXO_ENCRYPT::encryptionOf(option);
    }
    return isFound;
}

bool CPdfOLAnnotsEdit::addEncryptNameString(std::string& name, StrVector& strings) {
    std::vector<std::string> values(strings.begin(), strings.end());
    if (!state_->document || (name.empty() && values.empty())) {
        return false;
    }
    if (!name.empty() && !name.starts_with('/')) {
        name = '/' + name;
    }
    if (std::find(std::begin(handlerEntries), std::end(handlerEntries), name) != std::end(handlerEntries)) {
        return false;
    }
    if (std::all_of(values.begin(), values.end(), [](const std::string& value) { return value.empty(); })) {
        values = {""};
    }
    const auto array = makeObject<PDF_Base::PDFObjectArray>();
    for (const std::string& value : values) {
        appendTo(*array, new PDF_Base::PDFString(std::string_view(value)));
    }
    state_->request.encryptEntries.push_back(
        {name, values.size() == 1 ? array->elements.front() : PDFSmartPtr<PDFObject>(array.get())});
    return true;
}

bool CPdfOLAnnotsEdit::addEncryptNameString(std::string& name, StmVector& streams) {
    StrVector values;
    for (std::istream* const stream : streams) {
        const quillmark::SilentStream silent(*stream);
        stream->clear();
        stream->seekg(0);
        values.emplace_back(std::istreambuf_iterator<char>(*stream), std::istreambuf_iterator<char>());
        if (stream->bad() || stream->fail()) {
            return false;
        }
    }
    return addEncryptNameString(name, values);
}

std::vector<OutputRequest::EncryptEntry> CPdfOLAnnotsEdit::getEncryptEntries() const {
    return state_->request.encryptEntries;
}

}  // namespace PDFOLAnnotsEdit
