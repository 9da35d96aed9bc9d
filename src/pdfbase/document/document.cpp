// PDFDocument makes and replaces the document's state (PDFDocImpl), and passes most calls on to it.
// signaturesave() is in signatureForm.cpp, getOutlineTree() in documentOutline.cpp.

#include "pdfbase/document/document.h"

#include "pdfbase/document/documentState.h"
#include "pdfbase/document/documentVersion.h"
#include "pdfbase/fonts/font.h"
#include "pdfbase/io/reader.h"

namespace PDF_Base {

PDFDocument::PDFDocument() : impl_(std::make_unique<PDFDocImpl>(this)) {}

PDFDocument::~PDFDocument() = default;

// Returns the state for a load. The first load uses the present state, which has the settings that the caller
// has already made. Each later load gets a new state.
PDFDocImpl& PDFDocument::freshState() {
    if (impl_->source.reader) {
        impl_ = std::make_unique<PDFDocImpl>(this);
    }
    return *impl_;
}

namespace {

int reported(int result) {
    return result == LOAD_SOURCE_FAILED ? throw PLEXA_SOURCE_FAILED : result;
}

}  // namespace

void PDFDocument::setLoadOption(const int& option) {
    impl_->source.loadOption = option;
}

void PDFDocument::setScreenShowLoad(const bool& quick) {
    impl_->source.screenShowLoad = quick;
}

void PDFDocument::acceptLaterVersions() {
    impl_->source.acceptsLaterVersions = true;
}

int PDFDocument::load(std::istream& source) {
    return reported(freshState().load(source));
}

int PDFDocument::load(std::istream& source, const unsigned char* password, unsigned length) {
    PDFDocImpl& state = freshState();
    state.security.setOpenPwd(password, length);
    return reported(state.load(source));
}

int PDFDocument::load(std::istream& source, CryptoHandle privateKey, CryptoHandle certificate) {
    PDFDocImpl& state = freshState();
    state.setRecipient(privateKey, certificate);
    return reported(state.load(source));
}

int PDFDocument::load(const char* path) {
    return reported(freshState().load(path));
}

int PDFDocument::load(const char* path, const unsigned char* password, unsigned length) {
    PDFDocImpl& state = freshState();
    state.security.setOpenPwd(password, length);
    return reported(state.load(path));
}

int PDFDocument::load(const char* path, CryptoHandle privateKey, CryptoHandle certificate) {
    PDFDocImpl& state = freshState();
    state.setRecipient(privateKey, certificate);
    return reported(state.load(path));
}

PDFObject* PDFDocument::parseIndirectObj(PDFIndirect* reference, bool decrypt) {
    return reference ? impl_->parseIndirectObj(reference->getReference(), decrypt) : nullptr;
}

// This function stands here because the library's code for objects knows nothing of documents.
PDFObject* PDFIndirect::parse(PDFDocument* document, ParseType) {
    return document ? document->parseIndirectObj(this) : nullptr;
}

PDFSmartPtr<PDFIndirect> PDFDocument::addObject(PDFObject* object) {
    return impl_->addObject(object);
}

bool PDFDocument::putObject(PDFObject* target, const char* key, PDFDocument* source, PDFIndirect* value) {
    return impl_->putObject(target, key, source, value);
}

bool PDFDocument::putObject(PDFObject* target, const char* key, PDFDocument* source, PDFObject* value) {
    return impl_->putObject(target, key, source, value);
}

PDFDictionary* PDFDocument::getCatalog() {
    return impl_->getCatalog();
}

PDFDictionary* PDFDocument::getFileInfo() {
    return impl_->getFileInfo();
}

std::istream* PDFDocument::getIstream() {
    return impl_->getIstream();
}

std::int64_t PDFDocument::getSourceFileIndPos(PDFIndirect* reference) {
    return impl_->getSourceFileIndPos(reference);
}

PDFPage* PDFDocument::getPage(const int& number) {
    return impl_->getOwnPage(number);
}

int PDFDocument::getPageNum() const {
    return impl_->getPageNum();
}

void PDFDocument::setPageNum(int count) {
    impl_->setPageNum(count);
}

bool PDFDocument::getPageSize(float& width, float& height, int number) {
    return impl_->getPageSize(width, height, number);
}

bool PDFDocument::addPage(PDFPage* page) {
    return impl_->addPage(page);
}

void PDFDocument::getPDFFile(CFileKey& key) {
    impl_->getPDFFile(key);
}

bool PDFDocument::deletePage(const int& number) {
    return impl_->deletePage(number);
}

bool PDFDocument::movePage(const int& from, const int& to) {
    return impl_->movePage(from, to);
}

bool PDFDocument::swapPage(const int& first, const int& second) {
    return impl_->swapPage(first, second);
}

bool PDFDocument::insertBlankPage(const int& before, const float& width, const float& height, int rotation) {
    return impl_->insertBlankPage(before, width, height, rotation);
}

bool PDFDocument::isThisPageInDoc(PDFDocument* source, PDFIndirect page) {
    return source && impl_->isThisPageInDoc(source->getDocImpl(), page.getReference());
}

std::string& PDFDocument::getVersion() {
    return impl_->getVersion();
}

void PDFDocument::setVersion(const char* header) {
    const std::string text = header ? header : "";
    impl_->output.version = text.empty() ? std::nullopt : std::optional(impl_->versionOf(text));
}

namespace {

int codeOf(PdfCommon::PdfVersion version) {
    return version == PdfCommon::PdfVersion::UNKNOWN ? 0 : 99 + static_cast<int>(version);
}

}  // namespace

int PDFDocument::CheckPDFVersion(const char* text) {
    return codeOf(PdfCommon::versionIn(text ? text : ""));
}

int PDFDocument::CheckSourceFilePDFVersion() {
    return codeOf(sourceVersion(*this));
}

int PDFDocument::CheckDestFilePDFVersion() {
    return codeOf(outputVersion(*this));
}

int PDFDocument::CheckPDFVersion() {
    return CheckDestFilePDFVersion();
}

bool PDFDocument::isEncrypted() const {
    return impl_->source.encrypted;
}

PDFEncrypt* PDFDocument::getEncrypt() {
    return &impl_->security;
}

void PDFDocument::SetEncString(std::string& key, std::string& value) {
    impl_->output.encryptEntries.push_back(
        {key, PDFSmartPtr<PDFObject>(new PDFString(std::string_view(value)))});
}

void PDFDocument::SetEncString(std::string& key, PDFObjectArray* value) {
    impl_->output.encryptEntries.push_back({key, PDFSmartPtr<PDFObject>(value)});
}

bool PDFDocument::isLinearized() const {
    return impl_->source.linearized;
}

bool PDFDocument::readViewPreference() {
    B_ViewPreference preference;
    return impl_->getViewPreference(preference);
}

bool PDFDocument::getViewPreference(B_ViewPreference& preference) {
    return impl_->getViewPreference(preference);
}

void PDFDocument::setViewPreference(const B_ViewPreference& preference) {
    impl_->setViewPreference(preference);
}

bool PDFDocument::getPDFPageMode(B_PDFPageMode& mode) {
    return impl_->getPDFPageMode(mode);
}

void PDFDocument::setPDFPageMode(const B_PDFPageMode& mode) {
    impl_->setPDFPageMode(mode);
}

bool PDFDocument::getPDFPageLayout(B_PDFPageLayout& layout) {
    return impl_->getPDFPageLayout(layout);
}

void PDFDocument::setPDFPageLayout(const B_PDFPageLayout& layout) {
    impl_->setPDFPageLayout(layout);
}

bool PDFDocument::getURIEntry(B_URIEntry& entry) {
    return impl_->getURIEntry(entry);
}

void PDFDocument::setURIEntry(const B_URIEntry& entry) {
    impl_->setURIEntry(entry);
}

bool PDFDocument::getDisplayPos(B_DisplayPos& position) {
    return impl_->getDisplayPos(position);
}

void PDFDocument::setDisplayPos(const B_DisplayPos& position) {
    impl_->setDisplayPos(position);
}

bool PDFDocument::getPageNo(unsigned& number) {
    return impl_->getPageNo(number);
}

void PDFDocument::setPageNo(const int& number) {
    impl_->setPageNo(number);
}

bool PDFDocument::getinfoDic(InfoDic& information) {
    return impl_->getinfoDic(information);
}

void PDFDocument::setinfoDic(const InfoDic& information) {
    impl_->setinfoDic(information);
}

bool PDFDocument::setPDFUserInfo(const std::string& bytes) {
    if (bytes.empty() || !canPrecedeHeader(bytes)) {
        return false;
    }
    impl_->source.preamble = bytes;
    return true;
}

const char* PDFDocument::getPDFUserInfo() {
    return impl_->source.preamble.empty() ? nullptr : impl_->source.preamble.c_str();
}

PDFOutlineEdit* PDFDocument::getOutlineEdit() {
    return impl_->getOutlineEdit();
}

void PDFDocument::setWriteOutlineType(int type) {
    impl_->setWriteOutlineType(type);
}

bool PDFDocument::setAnnotAPLang(const APLangType& language) {
    impl_->output.annotAPLang = language;
    return true;
}

const APLangType& PDFDocument::getAnnotAPLang() const {
    return impl_->output.annotAPLang;
}

void PDFDocument::setHasSig(bool hasSignature) {
    impl_->output.hasSig = hasSignature;
}

bool PDFDocument::hasMDPSig() {
    return impl_->hasMDPSig();
}

void PDFDocument::setCheckAnnotation(bool check) {
    impl_->output.checkAnnotation = check;
}

void PDFDocument::compressAllStreams() {
    impl_->output.compressesAll = true;
    impl_->source.preamble.clear();
}
void PDFDocument::SetTextAndLineArtCompress(bool compress) {
    impl_->output.textAndLineArtCompress = compress ? OutputState::COMPRESS : OutputState::LEAVE;
}

Font* PDFDocument::createFont(const char16_t* family, int weight, bool italic, bool vertical, bool embed) {
    // A font that was made before is used again also when only `embed` differs. Callers rely on it.
    if (Font* const copy = impl_->copyOfFont({family, weight, italic, vertical, embed})) {
        return copy;
    }
    Font font(this, family, weight, italic, vertical, embed);
    return font.good() ? impl_->keepFont(std::move(font)) : nullptr;
}

namespace {

// The arrangement belongs to the caller, so the request doesn't delete it.
OutputRequest arrangedBy(FileArrangement& arrangement) {
    return {.arrangement = {std::shared_ptr<void>(), &arrangement}};
}

}  // namespace

void PDFDocument::save(std::ostream& output, bool incremental) {
    save(output, OutputRequest{.isUpdate = incremental});
}

void PDFDocument::save(const char* path, bool incremental) {
    save(path, OutputRequest{.isUpdate = incremental});
}

void PDFDocument::save(std::ostream& output, FileArrangement& arrangement) {
    save(output, arrangedBy(arrangement));
}

void PDFDocument::save(const char* path, FileArrangement& arrangement) {
    save(path, arrangedBy(arrangement));
}

void PDFDocument::save(std::ostream& output, const OutputRequest& request) {
    impl_->save(output, request);
}

void PDFDocument::save(const char* path, const OutputRequest& request) {
    impl_->save(path, request);
}

}  // namespace PDF_Base
