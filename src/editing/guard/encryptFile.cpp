// The source is opened when the object is made. Settings don't change the document: they only fill the
// request for the output.

#include "editing/guard/encryptFile.h"

#include <algorithm>
#include <exception>
#include <ostream>
#include <string_view>

#include "editing/guard/callerRecords.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/object/entries.h"
#include "pdfcommon/resultCodes.h"

namespace PLEXO_ENCRYPT {

using PDF_Base::OpenedDocument;
using PDF_Base::OutputRequest;
using PDF_Base::PDFDictionary;
using PDF_Base::PDFDocument;
using PDF_Base::PDFString;
using PdfCommon::EncryptOptionTD;
using PdfCommon::PdfInfoDic;

namespace {

template <typename Input>
std::shared_ptr<OpenedDocument> open(Input& input, const PDF_Base::DocumentKey& key) {
    // Names, bookmarks and articles needn't be loaded, because they are only copied.
    return openSource(input, key, PDF_Base::OpenedFor::REWRITING, PDF_Base::LOAD_PAGES_FOR_OPEN_ACTION);
}

template <typename Value>
bool ask(PDFDocument* document, bool (PDFDocument::*get)(Value&), Value& value) {
    return document && (document->*get)(value);
}

}  // namespace

CPDFEncryptFile::CPDFEncryptFile(const char* path, const unsigned char* password, unsigned int length)
    : source_(open(path, keyOf(password, length))) {}
CPDFEncryptFile::CPDFEncryptFile(std::istream& source, const unsigned char* password, unsigned int length)
    : source_(open(source, keyOf(password, length))) {}
CPDFEncryptFile::CPDFEncryptFile(const char* path, CryptoHandle privateKey, CryptoHandle certificate)
    : source_(open(path, {{}, privateKey, certificate})) {}
CPDFEncryptFile::CPDFEncryptFile(std::istream& source, CryptoHandle privateKey, CryptoHandle certificate)
    : source_(open(source, {{}, privateKey, certificate})) {}
CPDFEncryptFile::CPDFEncryptFile(std::shared_ptr<OpenedDocument> source) : source_(std::move(source)) {}

// --- the source

PDFDocument* CPDFEncryptFile::getDocument() const {
    return source_ && source_->isOpen() ? &source_->document() : nullptr;
}

PdfCommon::PassWordTypeOU CPDFEncryptFile::SetSourcePassword() const {
    return source_ ? source_->passwordState() : PdfCommon::PASSWORD_NONE_FITS;
}

bool CPDFEncryptFile::GetSourceFileInfo(PdfCommon::SFileInfo& info) const {
    if (source_) {
        info = source_->isOpen() ? summaryOf(source_->document()) : PdfCommon::SFileInfo();
    }
    return source_ != nullptr;
}

bool CPDFEncryptFile::GetSourInfoDic(PdfInfoDic& information) const {
    if (source_) {
        information = {};
        information.creationDate = information.modDate = {0, 0, 0, 0, 0, 0, 0, 0, 0};
    }
    if (PDFDocument* const document = getDocument()) {
        document->getinfoDic(information);
    }
    return source_ != nullptr;
}

bool CPDFEncryptFile::GetEncryptOption(EncryptOptionTD& option) const {
    if (source_) {
        option = source_->isOpen() ? securityOf(source_->document()) : EncryptOptionTD();
    }
    return source_ != nullptr;
}

bool CPDFEncryptFile::GetEncryptionTD(PdfCommon::EncryptionTD& encryption) const {
    EncryptOptionTD option;
    if (GetEncryptOption(option)) {
        encryption = encryptionOf(option);
    }
    return source_ != nullptr;
}

bool CPDFEncryptFile::GetFirstPage(unsigned& page) const {
    return ask(getDocument(), &PDFDocument::getPageNo, page);
}
bool CPDFEncryptFile::GetDisplayPos(PdfCommon::DisplayPos& position) const {
    return ask(getDocument(), &PDFDocument::getDisplayPos, position);
}
bool CPDFEncryptFile::GetPageLayout(PdfCommon::PDFPageLayout& layout) const {
    return ask(getDocument(), &PDFDocument::getPDFPageLayout, layout);
}
bool CPDFEncryptFile::GetPageMode(PdfCommon::PDFPageMode& mode) const {
    return ask(getDocument(), &PDFDocument::getPDFPageMode, mode);
}
bool CPDFEncryptFile::GetViewPrefer(PdfCommon::ViewPreference& preference) const {
    return ask(getDocument(), &PDFDocument::getViewPreference, preference);
}

bool CPDFEncryptFile::GetUriEntry(PdfCommon::URIEntry& entry) const {
    PDFDocument* const document = getDocument();
    if (!document || !document->getURIEntry(entry)) {
        return false;
    }
    uriText_.assign(entry.uriText, static_cast<std::size_t>(entry.uriLength));
    entry.uriText = uriText_.c_str();
    return true;
}

bool CPDFEncryptFile::PDFIsLinearized() const {
    return source_ && source_->document().isLinearized();
}

bool CPDFEncryptFile::GetPageSize(float& width, float& height, int page) const {
    PDFDocument* const document = getDocument();
    return document && page >= 1 && page <= document->getPageNum() &&
           document->getPageSize(width, height, page);
}

const char* CPDFEncryptFile::getPDFUserInfo() const {
    return !source_                    ? nullptr
           : request_.preamble.empty() ? source_->document().getPDFUserInfo()
                                       : request_.preamble.c_str();
}

bool CPDFEncryptFile::GetCatalogAppData(std::string application, std::string key, std::string& text) const {
    PDFDocument* const document = getDocument();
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
    request_.information = std::make_shared<const PdfInfoDic>(information);
}
bool CPDFEncryptFile::SetViewPrefer(const PdfCommon::ViewPreference& preference) {
    request_.view.preference = preference;
    return true;
}
void CPDFEncryptFile::SetPageLayout(const PdfCommon::PDFPageLayout& layout) {
    request_.view.pageLayout = layout;
}
void CPDFEncryptFile::SetPageMode(const PdfCommon::PDFPageMode& mode) {
    request_.view.pageMode = mode;
}
bool CPDFEncryptFile::SetFirstPage(unsigned int page) {
    request_.view.firstPage = static_cast<int>(page);
    return true;
}
bool CPDFEncryptFile::SetDisplayPos(const PdfCommon::DisplayPos* position) {
    if (position) {
        request_.view.displayPosition = *position;
    }
    return position != nullptr;
}

bool CPDFEncryptFile::SetUriEntry(const PdfCommon::URIEntry& entry) {
    if (entry.uriLength == 0 && !entry.uriText) {
        return true;
    }
    const auto uri = baseUriOf(entry);
    if (uri) {
        request_.view.baseUri = uri;
    }
    return uri.has_value();
}

void CPDFEncryptFile::SetPDFVersion(const char* header) {
    version_ = std::string(header ? header : "").substr(0, 9);
    request_.version = PdfCommon::versionIn(version_);
}
const char* CPDFEncryptFile::GetPDFVersion() const {
    return version_.c_str();
}

bool CPDFEncryptFile::setPDFUserInfo(const std::string& bytes) {
    return source_ && setPreamble(request_, bytes);
}

bool CPDFEncryptFile::SetDestEncryptOption(const EncryptOptionTD& request) {
    security_ = request;
    // A request to keep a password of the source is a request for protection, too.
    return (source_ && asksToKeepPasswords(request, source_->document())) ||
           !protectionFor(request, arePermissionsReady_).isPlain();
}

bool CPDFEncryptFile::SetEncryptionTD(const PdfCommon::EncryptionTD& request) {
    arePermissionsReady_ = true;
    return SetDestEncryptOption(requestFor(request));
}

// --- the output

// Puts the protection that was asked for into the request.
int CPDFEncryptFile::protectAsAsked(OutputRequest& request) const {
    if (!security_) {
        return PdfCommon::RESULT_DONE;
    }
    request.protection = protectionForRewriting(*security_, source_->document(), arePermissionsReady_);
    return request.protection ? PdfCommon::RESULT_DONE : PdfCommon::RESULT_OWNER_PASSWORD;
}

template <typename Save>
int CPDFEncryptFile::write(Save&& save) const {
    if (!source_) {
        return PdfCommon::RESULT_NO_MEMORY;
    }
    if (!source_->isOpen()) {
        return PdfCommon::RESULT_PASSWORD;
    }
    OutputRequest request = request_;
    const int code = protectAsAsked(request);
    return code == PdfCommon::RESULT_DONE ? save(source_->document(), request) : code;
}

int CPDFEncryptFile::DoEncryptFile(std::ostream& output) {
    return write([&](PDFDocument& document, const OutputRequest& request) {
        try {
            document.save(output, request);
        } catch (const std::exception&) {
            if (output) {
                throw;
            }
        }
        return output ? PdfCommon::RESULT_DONE : PdfCommon::RESULT_NOT_WRITTEN;
    });
}

int CPDFEncryptFile::DoEncryptFile(std::ostream& output, PDF_Base::FileArrangement& arrangement) {
    CPDFEncryptFile arranged(*this);
    // This pointer deletes nothing, because the arrangement belongs to the caller.
    arranged.request_.arrangement = {std::shared_ptr<void>(), &arrangement};
    return arranged.DoEncryptFile(output);
}

int CPDFEncryptFile::DoEncryptFile(const char* path) {
    return write([&](PDFDocument& document, const OutputRequest& request) {
        document.save(path, request);
        return path ? PdfCommon::RESULT_DONE : PdfCommon::RESULT_NOT_WRITTEN;
    });
}

int CPDFEncryptFile::CheckPDFVersion(const char* header) {
    const PdfCommon::PdfVersion version = PdfCommon::versionIn(header ? header : "");
    const bool isHeader =
        version != PdfCommon::PdfVersion::UNKNOWN && header == std::string_view(headerOf(version));
    return isHeader ? 90 + 10 * static_cast<int>(version) : 0;
}

const char* CPDFEncryptFile::FindPDFVersion(const std::string& text) {
    const auto found =
        std::find_if(PdfCommon::versionHeaders.begin() + 1, PdfCommon::versionHeaders.end(),
                     [&text](const char* header) { return text.find(header) != std::string::npos; });
    return found == PdfCommon::versionHeaders.end() ? nullptr : *found;
}

}  // namespace PLEXO_ENCRYPT
