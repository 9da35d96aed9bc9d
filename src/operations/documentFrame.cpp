#include "operations/documentFrame.h"

#include <algorithm>
#include <span>

#include "pdfbase/object/failure.h"
#include "pdfcommon/protection.h"
#include "platform/paths.h"
#include "portability/narrowText.h"

namespace QMPlexaCP {

using TrelCommon::LxUri;

namespace {

bool isFileUri(const std::string& path) {
    return path.starts_with("file:");
}

// Returns the URI of an input. The path may look like a URI and also be the name of an existing file: then
// the file is used.
LxUri inputUri(const std::string& path) {
    const LxUri file = LxUri::fromPath(path);
    const LxUri uri(icu::UnicodeString::fromUTF8(path));
    return (isFileUri(path) || !uri.isFile()) && !file.isFileExists() ? uri : file;
}

}  // namespace

std::string reasonOf(const std::exception& error) {
    if (dynamic_cast<const std::bad_alloc*>(&error)) {
        return "There is not enough memory.";
    }
    std::string reason = error.what();
    if (!reason.empty()) {
        if (reason[0] >= 'a' && reason[0] <= 'z' && !reason.starts_with("lib")) {
            reason[0] = static_cast<char>(reason[0] - 'a' + 'A');
        }
        if (!reason.ends_with('.')) {
            reason += '.';
        }
    }
    return reason;
}

void throwAsToolException(QM_ERROR_CODE step) {
    try {
        throw;
    } catch (const QmToolException&) {
        throw;
    } catch (const std::bad_alloc& error) {
        throw QmToolException(QM_ERROR_MEMORY, reasonOf(error));
    } catch (const PDF_Base::Failure& failure) {
        throw QmToolException(failure.kind() == PDF_Base::Failure::PICTURE ? QM_ERROR_IMAGE : step,
                              reasonOf(failure));
    } catch (const std::exception& error) {
        throw QmToolException(step, reasonOf(error));
    } catch (...) {
        throw QmToolException(step);
    }
}

void throwError(int code) {
    if (code != 0) {
        throw QmToolException(static_cast<QM_ERROR_CODE>(code));
    }
}

CallerPath::CallerPath(const char16_t* path)
    : std::string(path ? quillmark::pathFromUtf16(path).value_or("") : "") {}

InputDocument::InputDocument(std::istream& stream) {
    stream.clear();
    if (stream.seekg(0)) {
        // The caller's stream is read directly, because copying a large document takes a long time.
        stream_ = std::make_unique<std::istream>(stream.rdbuf());
    } else {
        stream.clear();
        stream_ =
            std::make_unique<quillmark::TemporaryStream>(std::make_unique<std::istream>(stream.rdbuf()));
    }
}

InputDocument::InputDocument(const CallerPath& path) {
    if (path.empty()) {
        throw QmToolException(QM_ERROR_OPEN, "No file was named.");
    }
    const LxUri uri = inputUri(path);
    if (uri.isFile() && !uri.isFileExists()) {
        throw QmToolException(QM_ERROR_OPEN, "There is no such file: " + path);
    }
    stream_.reset(uri.getStream());
    if (!stream_) {
        throw QmToolException(QM_ERROR_OPEN, "The file can't be opened: " + path);
    }
    if (!uri.isFile()) {
        stream_ = std::make_unique<quillmark::TemporaryStream>(std::move(stream_));
    }
}

std::istream& InputDocument::fromStart() {
    stream_->clear();
    stream_->seekg(0);
    return *stream_;
}

std::string callerText(const char* text) {
    return text ? text : "";
}
std::string callerText(const std::string& text) {
    return text;
}
std::string callerText(const char16_t* text) {
    return text ? quillmark::utf16ToNarrow(text) : std::string();
}
std::string callerText(const std::u16string& text) {
    return quillmark::utf16ToNarrow(text);
}
std::string callerPassword(const char16_t* password) {
    return password ? quillmark::passwordToNarrow(password) : std::string();
}
std::string callerPassword(const std::u16string& password) {
    return quillmark::passwordToNarrow(password);
}
std::string callerPassword(const PasswordBytes& password) {
    if (!password.bytes) {
        return {};
    }
    // A zero may be a part of the password, or its end. Opening a document tries both. So the result also has
    // the bytes behind the zero, but only up to the greatest length of a password.
    const std::span all(password.bytes, static_cast<std::size_t>(std::max(password.length, 0)));
    const auto zero = std::ranges::find(all, 0);
    const auto limit = all.begin() + std::min<std::ptrdiff_t>(std::ssize(all), PdfCommon::PassWordTD::limit);
    return {all.begin(), std::max(zero, limit)};
}

void refuseSameStream(const std::istream& source, const std::ostream& output) {
    if (const std::string obstacle = PDF_Base::obstacleBetween(source, output); !obstacle.empty()) {
        throw QmToolException(QM_ERROR_WRITE, obstacle);
    }
}

// When the file can't be made, handOut() throws, not this constructor. So when the input is damaged as well,
// the caller hears about the input.
OutputDocument::OutputDocument(const CallerPath& path)
    : path_(path), uri_(isFileUri(path) ? LxUri(icu::UnicodeString::fromUTF8(path)) : LxUri::fromPath(path)) {
    created_.reset(path.empty() ? nullptr : uri_.createOStream(uri_.toString()));
    if (!created_) {
        created_ = std::make_unique<std::ostream>(nullptr);
    }
    target_ = created_.get();
    document_.emplace(*target_);
}

void OutputDocument::throwIfLost() const {
    if (document_->hasFailed()) {
        throw QmToolException(QM_ERROR_WRITE, document_->failure());
    }
}

void OutputDocument::handOut() {
    const bool isComplete = document_->handOut() && (!created_ || uri_.releaseOStream(created_.release()));
    throwIfLost();
    if (!isComplete) {
        throw QmToolException(QM_ERROR_WRITE, path_.empty() ? "" : "The file can't be written: " + path_);
    }
}

}  // namespace QMPlexaCP
