// The setters of CPDFLinearizer fill an OutputRequest. For each output, the request gets a new Linearization,
// which arranges the objects in the file.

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

#include "editing/guard/callerRecords.h"
#include "linearizer/linearization.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/document/outputRequest.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "platform/fileReplacement.h"

namespace PDF_Linearizer {

using PDF_Base::Failure;
using PDF_Base::OpenedDocument;
using PDF_Base::PDFDocument;
using PdfCommon::EncryptOptionTD;

namespace {

// Whether "%PDF-" is followed by something that is no version.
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

// Returns the comment lines behind the header, each with a line end. The line that only marks the file as
// binary is left out.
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

[[noreturn]] void failWithoutSource() {
    throw Failure(Failure::READING, "There is no source");
}

// Runs the work of a member function. Failures become a PDFLinearizeErr, because callers expect no other
// exception.
template <typename Work>
auto forCallers(Work&& work) {
    PDFLinearizeErr error = LINEARIZE_ERROR;
    try {
        return work();
    } catch (const Failure& failure) {
        error = failure.kind() == Failure::READING ? LINEARIZE_SOURCE_FAILED : LINEARIZE_ERROR;
    } catch (const std::exception&) {
    }
    throw error;
}

}  // namespace

struct CPDFLinearizer::Job {
    template <typename Input>
    Job(Input& input, const PDF_Base::DocumentKey& key)
        : source(input, key, PDF_Base::OpenedFor::REWRITING, PDF_Base::LOAD_PAGES_FOR_OPEN_ACTION) {}

    template <typename Input>
    static std::unique_ptr<Job> open(Input& input, PDFSTATE& state, const PDF_Base::DocumentKey& key);
    PDFSTATE state();
    PDFLinearizeState write(std::ostream& output);
    PDFLinearizeState write(const char* path);

    std::string sourcePath;  // empty for a stream
    OpenedDocument source;
    std::shared_ptr<Linearization> arrangement;  // the arrangement of the last output

    PDF_Base::OutputRequest request;
    bool isRequestRefused = false;
    bool keepsComments = false;
    std::optional<bool> packsObjects;
};

PDFSTATE CPDFLinearizer::Job::state() {
    switch (source.result()) {
        case PDF_Base::LOAD_DONE:
            return source.document().getPageNum() == 0 ? LINEARIZER_NOT_READABLE
                   : source.document().isLinearized()  ? LINEARIZER_OPEN_OPTIMIZED
                                                       : LINEARIZER_OPEN;
        case PDF_Base::LOAD_WRONG_PASSWORD:
        case PDF_Base::LOAD_NO_MATCHING_KEY:
            return LINEARIZER_LOCKED;
        case PDF_Base::LOAD_UNSUPPORTED_SECURITY:
            return LINEARIZER_UNSUPPORTED;
        default:
            return LINEARIZER_NOT_READABLE;
    }
}

template <typename Input>
std::unique_ptr<CPDFLinearizer::Job> CPDFLinearizer::Job::open(Input& input, PDFSTATE& state,
                                                               const PDF_Base::DocumentKey& key) {
    constexpr bool isStream = std::is_same_v<Input, std::istream>;
    if (!input) {
        failWithoutSource();
    }
    std::unique_ptr<Job> job;
    state = LINEARIZER_NOT_READABLE;
    try {
        job = std::make_unique<Job>(input, key);
        state = job->state();
    } catch (const std::bad_alloc&) {
        throw;  // a lack of memory says nothing about the source
    } catch (const std::exception&) {
    }
    if (state == LINEARIZER_NOT_READABLE) {
        bool isUnknown = false;
        if constexpr (isStream) {
            std::istream source(input.rdbuf());  // the caller's stream may throw exceptions
            isUnknown = hasUnknownVersion(source);
        } else {
            std::ifstream file(input, std::ios::binary);
            isUnknown = file && hasUnknownVersion(file);
        }
        if (isUnknown) {
            state = LINEARIZER_UNSUPPORTED;
        }
    }
    if (state != LINEARIZER_OPEN && state != LINEARIZER_OPEN_OPTIMIZED) {
        return nullptr;
    }
    if constexpr (!isStream) {
        job->sourcePath = input;
    }
    return job;
}

CPDFLinearizer::CPDFLinearizer(const char* path, PDFSTATE& state, const unsigned char* password,
                               unsigned int length)
    : job_(forCallers([&] { return Job::open(path, state, PLEXO_ENCRYPT::keyOf(password, length)); })) {}
CPDFLinearizer::CPDFLinearizer(std::istream& source, PDFSTATE& state, const unsigned char* password,
                               unsigned int length)
    : job_(forCallers([&] { return Job::open(source, state, PLEXO_ENCRYPT::keyOf(password, length)); })) {}
CPDFLinearizer::CPDFLinearizer(const char* path, PDFSTATE& state, CryptoHandle privateKey,
                               CryptoHandle certificate)
    : job_(forCallers([&] {
          return Job::open(path, state, {{}, privateKey, certificate});
      })) {}
CPDFLinearizer::CPDFLinearizer(std::istream& source, PDFSTATE& state, CryptoHandle privateKey,
                               CryptoHandle certificate)
    : job_(forCallers([&] {
          return Job::open(source, state, {{}, privateKey, certificate});
      })) {}
CPDFLinearizer::~CPDFLinearizer() = default;

// --- the source

PdfCommon::PassWordTypeOU CPDFLinearizer::SetSourcePassword() const {
    return job_ ? job_->source.passwordState() : PdfCommon::PassWordTypeOU(0);
}
PdfCommon::PassWordTypeOU CPDFLinearizer::GetEncryptState() const {
    return SetSourcePassword();
}
bool CPDFLinearizer::GetSourceFileInfo(PdfCommon::SFileInfo& info) const {
    if (job_) {
        info = PLEXO_ENCRYPT::summaryOf(job_->source.document());
    }
    return job_ != nullptr;
}
bool CPDFLinearizer::GetSourceInfoDic(PdfCommon::PdfInfoDic& information) const {
    if (job_) {
        information = {};
        information.creationDate = information.modDate = {0, 0, 0, 0, 0, 0, 0, 0, 0};
        job_->source.document().getinfoDic(information);
    }
    return job_ != nullptr;
}
bool CPDFLinearizer::GetEncryptOption(EncryptOptionTD& option) const {
    if (job_) {
        option = PLEXO_ENCRYPT::securityOf(job_->source.document());
    }
    return job_ != nullptr;
}

bool CPDFLinearizer::GetEncryptionTD(B_EncryptionTD& encryption) const {
    EncryptOptionTD option;
    if (!GetEncryptOption(option)) {
        return false;
    }
    encryption = {};
    encryption.denied = job_->source.deniedRights();
    encryption.keyLength = option.keyLength;
    encryption.encryptMetadata = option.encryptMetadata > 0;
    encryption.method = option.method;
    encryption.mode =
        job_->source.document().getEncrypt()->getFilterType() == PDF_Base::FILTER_PUBLIC_KEY ? 1 : 0;
    copyText(option.ownerPassword.text(), encryption.ownerPassword);
    copyText(option.userPassword.text(), encryption.userPassword);
    return true;
}

bool CPDFLinearizer::GetFirstPage(unsigned int& page) const {
    return forCallers([&] {
        if (!job_) {
            failWithoutSource();
        }
        page = 0;
        job_->source.document().getPageNo(page);
        return true;
    });
}
bool CPDFLinearizer::GetPageLayout(PdfCommon::PDFPageLayout& layout) const {
    layout = PdfCommon::LAYOUT_SINGLE_PAGE;
    return job_ && (job_->source.document().getPDFPageLayout(layout), true);
}
bool CPDFLinearizer::GetPageMode(PdfCommon::PDFPageMode& mode) const {
    mode = PdfCommon::MODE_USE_NONE;
    return job_ && (job_->source.document().getPDFPageMode(mode), true);
}
bool CPDFLinearizer::GetViewPrefer(PdfCommon::ViewPreference& preference) const {
    preference = {};
    return job_ && (job_->source.document().getViewPreference(preference), true);
}
bool CPDFLinearizer::GetUriEntry(PdfCommon::URIEntry& entry) const {
    entry = {"", 0, 0};
    return job_ && (job_->source.document().getURIEntry(entry), true);
}
const char* CPDFLinearizer::getPDFUserInfo() const {
    return !job_                            ? nullptr
           : job_->request.preamble.empty() ? job_->source.document().getPDFUserInfo()
                                            : job_->request.preamble.c_str();
}

// --- settings for the output

bool CPDFLinearizer::SetDestInfoDic(const PdfCommon::PdfInfoDic& information) {
    if (job_) {
        job_->request.information = std::make_shared<const PdfCommon::PdfInfoDic>(information);
    }
    return job_ != nullptr;
}

bool CPDFLinearizer::SetDestEncryptOption(const EncryptOptionTD& wanted) {
    if (!job_) {
        return false;
    }
    const bool isForRecipients = wanted.forRecipients == 1;
    const std::string_view user = wanted.userPassword.text();
    const bool isUsable = isForRecipients ? wanted.recipients && wanted.recipientCount > 0
                                          : wanted.forRecipients == 0 && wanted.keyLength >= 40 &&
                                                wanted.keyLength <= 128 &&
                                                (user.empty() || user != wanted.ownerPassword.text());
    EncryptOptionTD request = wanted;
    const bool isKnown = PLEXO_ENCRYPT::keepPasswords(request, job_->source.document());
    job_->isRequestRefused = !isUsable || !isKnown || !job_->source.isOpenedByOwner();
    if (isUsable) {
        job_->request.protection = PLEXO_ENCRYPT::protectionFor(request);
    }
    return isUsable;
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
        job_->request.protection.reset();
        job_->isRequestRefused = false;
    }
}

bool CPDFLinearizer::SetFirstPage(unsigned int page) {
    if (job_) {
        job_->request.view.firstPage = page == 0 ? std::nullopt : std::optional(static_cast<int>(page));
    }
    return job_ != nullptr;
}

// The layout that viewers use by default needs no entry, unless the source has one.
void CPDFLinearizer::SetPageLayout(const PdfCommon::PDFPageLayout& layout) {
    PdfCommon::PDFPageLayout old;
    if (job_) {
        const bool isSaid =
            layout != PdfCommon::LAYOUT_SINGLE_PAGE || job_->source.document().getPDFPageLayout(old);
        job_->request.view.pageLayout = isSaid ? std::optional(layout) : std::nullopt;
    }
}
void CPDFLinearizer::SetPageMode(const PdfCommon::PDFPageMode& mode) {
    PdfCommon::PDFPageMode old;
    if (job_) {
        const bool isSaid = mode != PdfCommon::MODE_USE_NONE || job_->source.document().getPDFPageMode(old);
        job_->request.view.pageMode = isSaid ? std::optional(mode) : std::nullopt;
    }
}

bool CPDFLinearizer::SetViewPrefer(const PdfCommon::ViewPreference& preference) {
    PdfCommon::ViewPreference other = preference;
    // saysAnything() takes the mode 0 for a setting, but here 0 means that no mode was set.
    other.nonFullScreenPageMode -= preference.nonFullScreenPageMode == 0 ? 1 : 0;
    if (job_) {
        job_->request.view.preference =
            PLEXO_ENCRYPT::saysAnything(other) ? std::optional(preference) : std::nullopt;
    }
    return true;
}

bool CPDFLinearizer::SetDisplayPos(PdfCommon::DisplayPos* position) {
    if (position && *position == PdfCommon::DisplayPos()) {
        return false;
    }
    if (job_) {
        job_->request.view.displayPosition = position ? std::optional(*position) : std::nullopt;
    }
    return true;
}

bool CPDFLinearizer::SetUriEntry(const PdfCommon::URIEntry& entry) {
    const auto uri = PLEXO_ENCRYPT::baseUriOf(entry);
    const bool isTaken = job_ && uri && entry.uriIsHex == 0;
    if (isTaken) {
        job_->request.view.baseUri = uri;
    }
    return isTaken;
}
void CPDFLinearizer::SetPDFVersion(const char* header) {
    if (job_) {
        job_->request.version = PdfCommon::versionIn(header ? header : "");
    }
}
bool CPDFLinearizer::setPDFUserInfo(const std::string& bytes) {
    return job_ && PLEXO_ENCRYPT::setPreamble(job_->request, bytes);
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

PDFLinearizeState CPDFLinearizer::Job::write(std::ostream& output) {
    if (!output) {
        return LINEARIZE_NOT_WRITTEN;
    }
    if (isRequestRefused) {
        return LINEARIZE_NOT_PROTECTED;
    }
    LinearizationOptions options{.firstPage = static_cast<std::size_t>(request.view.firstPage.value_or(0)),
                                 .packsObjects = packsObjects,
                                 .comments = {}};
    if (keepsComments) {
        std::istream file(
            source.document().getIstream()->rdbuf());  // the caller's stream may throw exceptions
        options.comments = commentsOf(file);
    }
    arrangement = std::make_shared<Linearization>(std::move(options));
    request.arrangement = arrangement;
    try {
        source.document().save(output, request);
    } catch (const Failure& failure) {
        switch (failure.kind()) {
            case Failure::SECURITY:
                return LINEARIZE_NOT_PROTECTED;
            case Failure::WRITING:
            case Failure::UNSUPPORTED:
                return LINEARIZE_NOT_WRITTEN;
            default:
                throw;
        }
    }
    return LINEARIZE_DONE;
}

PDFLinearizeState CPDFLinearizer::Job::write(const char* path) {
    std::error_code notThere;
    if (!sourcePath.empty() && std::filesystem::equivalent(sourcePath, path, notThere)) {
        return LINEARIZE_ONTO_SOURCE;
    }
    quillmark::FileReplacement file(path);
    const PDFLinearizeState state = file.isOpen() ? write(file.stream()) : LINEARIZE_NOT_WRITTEN;
    return state == LINEARIZE_DONE && !file.commit() ? LINEARIZE_NOT_WRITTEN : state;
}

PDFLinearizeState CPDFLinearizer::DoLinearizePDF(std::ostream* output) {
    return forCallers([&] {
        if (!job_) {
            failWithoutSource();
        }
        return output ? job_->write(*output) : LINEARIZE_NOT_WRITTEN;
    });
}

PDFLinearizeState CPDFLinearizer::DoLinearizePDF(const char* path) {
    return forCallers([&] {
        if (!job_ || !path) {
            failWithoutSource();
        }
        return job_->write(path);
    });
}

int CPDFLinearizer::getObjectPos(const unsigned int& number, const unsigned int& generation) const {
    if (!job_) {
        return -1;
    }
    PDF_Base::PDFIndirect reference(number, generation, nullptr);
    const std::int64_t position = job_->source.document().getSourceFileIndPos(&reference);
    return position > std::numeric_limits<int>::max() ? -1 : static_cast<int>(position);
}

unsigned int CPDFLinearizer::getNewObjectNumber(const unsigned int& number,
                                                const unsigned int& generation) const {
    return job_ && job_->arrangement ? job_->arrangement->newNumber({number, generation}) : 0;
}

}  // namespace PDF_Linearizer
