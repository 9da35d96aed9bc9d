// Source and settings are those of a CPDFEncryptFile. What this class takes differently is kept here until
// the output.

#include "linearizer/linearizer.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <istream>
#include <limits>
#include <optional>
#include <string_view>
#include <vector>

#include "editing/guard/encryptFile.h"
#include "linearizer/linearization.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "platform/fileReplacement.h"

namespace PDF_Linearizer {

using PDF_Base::PDFDocument;
using PdfCommon::EncryptOptionTD;
using PLEXO_ENCRYPT::CPDFEncryptFile;

namespace {

// "%PDF-" and no version behind it that is one.
bool hasUnknownVersion(std::istream& source) {
    constexpr std::string_view keyword = "%PDF-";
    std::string start(12 * 1024, '\0');
    source.clear();
    source.seekg(0);
    source.read(start.data(), static_cast<std::streamsize>(start.size()));
    start.resize(static_cast<std::size_t>(source.gcount()));
    source.clear();
    const std::size_t at = start.find(keyword);
    if (at == std::string::npos) {
        return false;
    }
    const std::string version = start.substr(at + keyword.size(), 3);
    const auto isDigit = [&](std::size_t place) { return version[place] >= '0' && version[place] <= '9'; };
    return version.size() < 3 || !isDigit(0) || version[1] != '.' || !isDigit(2);
}

// The comment lines behind the header, each with its end. The first one is often no comment but marks the
// file as binary.
std::string commentsOf(std::istream& source) {
    constexpr std::size_t longest = 64 * 1024;
    constexpr std::string_view lineEnds = "\r\n";
    constexpr std::size_t markerLength = 5;
    std::string text(longest, '\0');
    source.clear();
    source.seekg(0);
    source.read(text.data(), static_cast<std::streamsize>(text.size()));
    text.resize(static_cast<std::size_t>(source.gcount()));
    source.clear();
    std::string comments;
    const std::size_t header = std::min(text.find("%PDF-"), text.size());
    std::size_t line = text.find_first_not_of(lineEnds, text.find_first_of(lineEnds, header));
    while (line < text.size() && text[line] == '%') {
        const std::size_t end = text.find_first_of(lineEnds, line);
        if (end == std::string::npos) {
            break;
        }
        const std::string_view comment(text.data() + line, end - line);
        const bool isMarker = comment.size() == markerLength &&
                              std::all_of(comment.begin() + 1, comment.end(),
                                          [](char c) { return static_cast<unsigned char>(c) >= 0x80; });
        if (!isMarker) {
            comments += comment;
            comments += lineEnds;
        }
        line = text.find_first_not_of(lineEnds, end);
    }
    return comments;
}

std::string_view textOf(const unsigned char (&password)[33]) {
    const auto* const begin = reinterpret_cast<const char*>(password);
    return {begin, strnlen(begin, PdfCommon::PassWordTD::limit)};
}

void copyText(std::string_view text, unsigned char (&password)[33]) {
    std::fill(std::begin(password), std::end(password), 0);
    std::copy(text.begin(), text.end(), password);
}

}  // namespace

struct CPDFLinearizer::Job {
    template <typename... Access>
    explicit Job(const char* path, Access... access) : sourcePath(path), file(path, access...) {}
    template <typename... Access>
    explicit Job(std::istream& source, Access... access) : file(source, access...) {}

    template <typename Input, typename... Access>
    static std::unique_ptr<Job> open(Input& input, PDFSTATE& state, Access... access);
    PDFSTATE state() const;
    void applySettings();
    std::string version() const;
    PDFLinearizeState write(std::ostream& output);

    std::string sourcePath;  // empty for a stream
    CPDFEncryptFile file;
    std::optional<Linearization> arrangement;  // that of the last output

    std::vector<PdfCommon::Recipient> recipients;
    bool isRequestRefused = false;
    std::string wantedVersion;
    unsigned firstPage = 0;
    std::optional<PdfCommon::PDFPageLayout> layout;
    std::optional<PdfCommon::PDFPageMode> mode;
    std::optional<PdfCommon::ViewPreference> preference;
    std::optional<PdfCommon::DisplayPos> position;
    bool keepsComments = false;
    bool packsObjects = false;
};

PDFSTATE CPDFLinearizer::Job::state() const {
    switch (file.getLoadResult()) {
        case PDF_Base::LOAD_DONE: {
            PDFDocument& document = *file.getDocument();
            return !document.getPage(1)      ? LINEARIZER_NOT_READABLE
                   : document.isLinearized() ? LINEARIZER_OPEN_OPTIMIZED
                                             : LINEARIZER_OPEN;
        }
        case PDF_Base::LOAD_WRONG_PASSWORD:
        case PDF_Base::LOAD_NO_MATCHING_KEY:
            return LINEARIZER_LOCKED;
        case PDF_Base::LOAD_UNSUPPORTED_SECURITY:
            return LINEARIZER_UNSUPPORTED;
        default:
            return LINEARIZER_NOT_READABLE;
    }
}

template <typename Input, typename... Access>
std::unique_ptr<CPDFLinearizer::Job> CPDFLinearizer::Job::open(Input& input, PDFSTATE& state,
                                                               Access... access) {
    std::unique_ptr<Job> job;
    state = LINEARIZER_NOT_READABLE;
    try {
        job = std::make_unique<Job>(input, access...);
        state = job->state();
    } catch (const PDF_Base::B_PlexaErr&) {
    } catch (const std::exception&) {
    }
    if (state == LINEARIZER_NOT_READABLE) {
        bool isUnknown = false;
        if constexpr (std::is_same_v<Input, std::istream>) {
            isUnknown = hasUnknownVersion(input);
        } else {
            std::ifstream file(input, std::ios::binary);
            isUnknown = file && hasUnknownVersion(file);
        }
        state = isUnknown ? LINEARIZER_UNSUPPORTED : state;
    }
    return state == LINEARIZER_OPEN || state == LINEARIZER_OPEN_OPTIMIZED ? std::move(job) : nullptr;
}

namespace {

void check(const char* path) {
    if (!path) {
        throw LINEARIZE_SOURCE_FAILED;
    }
}
void check(const std::istream& source) {
    if (!source) {
        throw LINEARIZE_SOURCE_FAILED;
    }
}

}  // namespace

CPDFLinearizer::CPDFLinearizer(const char* path, PDFSTATE& state, const unsigned char* password,
                               unsigned int length) {
    check(path);
    job_ = Job::open(path, state, password, length);
}
CPDFLinearizer::CPDFLinearizer(std::istream& source, PDFSTATE& state, const unsigned char* password,
                               unsigned int length) {
    check(source);
    job_ = Job::open(source, state, password, length);
}
CPDFLinearizer::CPDFLinearizer(const char* path, PDFSTATE& state, CryptoHandle privateKey,
                               CryptoHandle certificate) {
    check(path);
    job_ = Job::open(path, state, privateKey, certificate);
}
CPDFLinearizer::CPDFLinearizer(std::istream& source, PDFSTATE& state, CryptoHandle privateKey,
                               CryptoHandle certificate) {
    check(source);
    job_ = Job::open(source, state, privateKey, certificate);
}
CPDFLinearizer::~CPDFLinearizer() = default;

// --- the source

PdfCommon::PassWordTypeOU CPDFLinearizer::SetSourcePassword() const {
    return job_ ? job_->file.SetSourcePassword() : PdfCommon::PassWordTypeOU(0);
}
PdfCommon::PassWordTypeOU CPDFLinearizer::GetEncryptState() const {
    return SetSourcePassword();
}
bool CPDFLinearizer::GetSourceFileInfo(PdfCommon::SFileInfo& info) const {
    return job_ && job_->file.GetSourceFileInfo(info);
}
bool CPDFLinearizer::GetSourceInfoDic(PdfCommon::PdfInfoDic& information) const {
    return job_ && job_->file.GetSourInfoDic(information);
}
bool CPDFLinearizer::GetEncryptOption(EncryptOptionTD& option) const {
    return job_ && job_->file.GetEncryptOption(option);
}

bool CPDFLinearizer::GetEncryptionTD(B_EncryptionTD& encryption) const {
    EncryptOptionTD option;
    if (!GetEncryptOption(option)) {
        return false;
    }
    const bool isForRecipients =
        job_->file.getDocument()->getEncrypt()->getFilterType() == PDF_Base::FILTER_PUBLIC_KEY;
    encryption = {};
    encryption.denied = PdfCommon::deniedRights(
        isForRecipients ? PDF_Base::recipientPermission(option.permissions) : option.permissions);
    encryption.keyLength = option.keyLength;
    encryption.encryptMetadata = option.encryptMetadata > 0;
    encryption.method = option.method;
    encryption.mode = isForRecipients ? 1 : 0;
    copyText(option.ownerPassword.text(), encryption.ownerPassword);
    copyText(option.userPassword.text(), encryption.userPassword);
    return true;
}

bool CPDFLinearizer::GetFirstPage(unsigned int& page) const {
    if (!job_) {
        throw LINEARIZE_SOURCE_FAILED;
    }
    page = 0;
    job_->file.GetFirstPage(page);
    return true;
}
bool CPDFLinearizer::GetPageLayout(PdfCommon::PDFPageLayout& layout) const {
    layout = PdfCommon::LAYOUT_SINGLE_PAGE;
    return job_ && (job_->file.GetPageLayout(layout), true);
}
bool CPDFLinearizer::GetPageMode(PdfCommon::PDFPageMode& mode) const {
    mode = PdfCommon::MODE_USE_NONE;
    return job_ && (job_->file.GetPageMode(mode), true);
}
bool CPDFLinearizer::GetViewPrefer(PdfCommon::ViewPreference& preference) const {
    preference = {};
    return job_ && (job_->file.GetViewPrefer(preference), true);
}
bool CPDFLinearizer::GetUriEntry(PdfCommon::URIEntry& entry) const {
    entry = {"", 0, 0};
    return job_ && (job_->file.GetUriEntry(entry), true);
}
const char* CPDFLinearizer::getPDFUserInfo() const {
    return job_ ? job_->file.getPDFUserInfo() : nullptr;
}

// --- settings for the output

bool CPDFLinearizer::SetDestInfoDic(const PdfCommon::PdfInfoDic& information) {
    if (job_) {
        job_->file.SetDestInfoDic(information);
    }
    return job_ != nullptr;
}

bool CPDFLinearizer::SetDestEncryptOption(const EncryptOptionTD& request) {
    if (!job_) {
        return false;
    }
    const auto opened = job_->file.SetSourcePassword();
    const bool isOwner = opened != PdfCommon::PASSWORD_USER && opened != PdfCommon::PASSWORD_WRONG_NO_USER;
    const bool isForRecipients = request.forRecipients == 1;
    const std::string_view user = request.userPassword.text();
    const bool isUsable = isForRecipients ? request.recipients && request.recipientCount > 0
                                          : request.forRecipients == 0 && request.keyLength >= 40 &&
                                                request.keyLength <= 128 &&
                                                (user.empty() || user != request.ownerPassword.text());
    job_->isRequestRefused = !isUsable || !isOwner;
    if (!isUsable) {
        return false;
    }
    EncryptOptionTD kept = request;
    if (isForRecipients) {
        job_->recipients.assign(request.recipients, request.recipients + request.recipientCount);
        kept.recipients = job_->recipients.data();
    }
    job_->file.SetDestEncryptOption(kept);
    return true;
}

bool CPDFLinearizer::SetEncryptionTD(const B_EncryptionTD& request) {
    EncryptOptionTD option;
    option.forRecipients = request.mode;
    option.encryptMetadata = request.encryptMetadata ? 1 : 0;
    option.method = request.method;
    std::vector<PdfCommon::Recipient> recipients;
    if (request.mode == 1) {
        for (int i = 0; request.recipients && i < request.recipientCount; ++i) {
            const B_EncryptionTD::Recipient& recipient = request.recipients[i];
            recipients.push_back({recipient.certificate, PDF_Base::recipientPermission(
                                                             1 + PdfCommon::allowedBits(recipient.denied))});
        }
        option.recipients = recipients.data();
        option.recipientCount = static_cast<std::int32_t>(recipients.size());
    } else {
        option.ownerPassword.assign(textOf(request.ownerPassword));
        option.userPassword.assign(textOf(request.userPassword));
        option.permissions = PdfCommon::permissionWord(request.denied);
        option.keyLength = request.keyLength;
        option.revision = request.keyLength == 128 ? 3 : 2;
    }
    return SetDestEncryptOption(option);
}

void CPDFLinearizer::reservePKIEncryption() {
    if (job_) {
        job_->file.keepSourceProtection();
        job_->isRequestRefused = false;
    }
}

bool CPDFLinearizer::SetFirstPage(unsigned int page) {
    if (job_) {
        job_->firstPage = page;
    }
    return job_ != nullptr;
}
void CPDFLinearizer::SetPageLayout(const PdfCommon::PDFPageLayout& layout) {
    if (job_) {
        job_->layout = layout;
    }
}
void CPDFLinearizer::SetPageMode(const PdfCommon::PDFPageMode& mode) {
    if (job_) {
        job_->mode = mode;
    }
}

bool CPDFLinearizer::SetViewPrefer(const PdfCommon::ViewPreference& preference) {
    const bool hasFlag = preference.hideToolbar || preference.hideMenubar || preference.hideWindowUI ||
                         preference.fitWindow || preference.centerWindow || preference.displayDocTitle ||
                         preference.rightToLeft;
    const bool hasMode = preference.nonFullScreenPageMode >= 1 && preference.nonFullScreenPageMode <= 4;
    if (job_) {
        job_->preference = hasFlag || hasMode ? std::optional(preference) : std::nullopt;
    }
    return true;
}

bool CPDFLinearizer::SetDisplayPos(PdfCommon::DisplayPos* position) {
    if (position && *position == PdfCommon::DisplayPos()) {
        return false;
    }
    if (job_) {
        job_->position = position ? std::optional(*position) : std::nullopt;
    }
    return true;
}

bool CPDFLinearizer::SetUriEntry(const PdfCommon::URIEntry& entry) {
    return job_ && entry.uriLength >= 1 && entry.uriIsHex != 1 && job_->file.SetUriEntry(entry);
}
void CPDFLinearizer::SetPDFVersion(const char* header) {
    if (job_) {
        job_->wantedVersion = CPDFEncryptFile::CheckPDFVersion(header) == 0 ? "" : header;
    }
}
bool CPDFLinearizer::setPDFUserInfo(const std::string& bytes) {
    return job_ && job_->file.setPDFUserInfo(bytes);
}
void CPDFLinearizer::SetOutputCommentMode(const bool& keepsComments) {
    if (job_) {
        job_->keepsComments = keepsComments;
    }
}
bool CPDFLinearizer::GetOutputCommentMode() const {
    return job_ && job_->keepsComments;
}
void CPDFLinearizer::setObjectCompress(const bool& packs) {
    if (job_) {
        job_->packsObjects = packs;
    }
}

// --- the output

// The one asked for, or that in which viewers know the view settings.
std::string CPDFLinearizer::Job::version() const {
    std::string version = wantedVersion;
    if (layout && *layout >= PdfCommon::LAYOUT_TWO_PAGE_LEFT) {
        version = std::max<std::string>(version, "%PDF-1.5");
    }
    if (mode && *mode >= PdfCommon::MODE_USE_OC) {
        version = std::max<std::string>(version, *mode == PdfCommon::MODE_USE_OC ? "%PDF-1.5" : "%PDF-1.6");
    }
    return version;
}

void CPDFLinearizer::Job::applySettings() {
    file.SetPDFVersion(version().c_str());
    PdfCommon::PDFPageLayout oldLayout;
    if (layout && (*layout != PdfCommon::LAYOUT_SINGLE_PAGE || file.GetPageLayout(oldLayout))) {
        file.SetPageLayout(*layout);
    }
    PdfCommon::PDFPageMode oldMode;
    if (mode && (*mode != PdfCommon::MODE_USE_NONE || file.GetPageMode(oldMode))) {
        file.SetPageMode(*mode);
    }
    if (preference) {
        file.SetViewPrefer(*preference);
    }
    if (position) {
        file.SetDisplayPos(&*position);
    }
    if (firstPage != 0) {
        file.SetFirstPage(firstPage);
    }
}

PDFLinearizeState CPDFLinearizer::Job::write(std::ostream& output) {
    if (isRequestRefused) {
        return LINEARIZE_NOT_PROTECTED;
    }
    applySettings();
    LinearizationOptions options{.firstPage = firstPage, .packsObjects = packsObjects, .comments = {}};
    if (keepsComments) {
        options.comments = commentsOf(*file.getDocument()->getIstream());
    }
    arrangement.emplace(std::move(options));
    constexpr int ownerPasswordNeeded = 3002;
    switch (file.DoEncryptFile(output, *arrangement)) {
        case 0:
            return LINEARIZE_DONE;
        case ownerPasswordNeeded:
            return LINEARIZE_NOT_PROTECTED;
        default:
            return LINEARIZE_NOT_WRITTEN;
    }
}

PDFLinearizeState CPDFLinearizer::DoLinearizePDF(std::ostream* output) {
    if (!job_) {
        throw LINEARIZE_SOURCE_FAILED;
    }
    if (!output || !*output) {
        return LINEARIZE_NOT_WRITTEN;
    }
    try {
        return job_->write(*output);
    } catch (const PDF_Base::Failure& failure) {
        switch (failure.kind()) {
            case PDF_Base::Failure::SECURITY:
                return LINEARIZE_NOT_PROTECTED;
            case PDF_Base::Failure::WRITING:
            case PDF_Base::Failure::UNSUPPORTED:
                return LINEARIZE_NOT_WRITTEN;
            case PDF_Base::Failure::READING:
                throw LINEARIZE_SOURCE_FAILED;
            default:
                throw LINEARIZE_ERROR;
        }
    } catch (const std::exception&) {
        throw LINEARIZE_ERROR;
    }
}

PDFLinearizeState CPDFLinearizer::DoLinearizePDF(const char* path) {
    if (!job_ || !path) {
        throw LINEARIZE_SOURCE_FAILED;
    }
    std::error_code notThere;
    if (!job_->sourcePath.empty() && std::filesystem::equivalent(job_->sourcePath, path, notThere)) {
        return LINEARIZE_ONTO_SOURCE;
    }
    quillmark::FileReplacement file(path);
    const PDFLinearizeState state = file.isOpen() ? DoLinearizePDF(&file.stream()) : LINEARIZE_NOT_WRITTEN;
    return state == LINEARIZE_DONE && !file.commit() ? LINEARIZE_NOT_WRITTEN : state;
}

int CPDFLinearizer::getObjectPos(const unsigned int& number, const unsigned int& generation) const {
    if (!job_) {
        return -1;
    }
    PDF_Base::PDFIndirect reference(number, generation, nullptr);
    const std::int64_t position = job_->file.getDocument()->getSourceFileIndPos(&reference);
    return position > std::numeric_limits<int>::max() ? -1 : static_cast<int>(position);
}

unsigned int CPDFLinearizer::getNewObjectNumber(const unsigned int& number,
                                                const unsigned int& generation) const {
    return job_ && job_->arrangement ? job_->arrangement->newNumber({number, generation}) : 0;
}

}  // namespace PDF_Linearizer
