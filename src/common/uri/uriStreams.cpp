// How URIs are opened. getStream() asks the application's resolver first. When the resolver gives no stream,
// the URI is opened as a file, as a member of a ZIP archive ("jar:") or as a web address. getGzipStream()
// opens only files. For writing, the data goes to a new file. releaseOStream() puts the new file in the place
// of the old one, unless something failed.
#include <array>
#include <memory>
#include <ostream>
#include <utility>

#include "common/streams/LxFileStream.h"
#include "common/streams/LxGzipStream.h"
#include "common/uri/LxHttpStream.h"
#include "common/uri/LxUri.h"
#include "common/uri/packageStreams.h"
#include "common/uri/uriText.h"
#include "platform/fileReplacement.h"

namespace TrelCommon {

namespace {

class ReplacingStream : public std::ostream {
public:
    explicit ReplacingStream(const std::string& path) : std::ostream(nullptr), file_(path) {
        rdbuf(file_.stream().rdbuf());
    }

    bool isOpen() const { return file_.isOpen(); }
    [[nodiscard]] bool commit() { return good() && file_.commit(); }

private:
    quillmark::FileReplacement file_;
};

}  // namespace

std::unique_ptr<std::istream> openWebAddress(const UnicodeString& url, const AddressUse& use) {
    std::unique_ptr<LxHttpStream> stream(new LxHttpStream(url, use.folder));
    if (use.errorText) {
        *use.errorText = stream->rdbuf()->getErrorText();
    }
    if (use.hasLeftFolder) {
        *use.hasLeftFolder = stream->hasLeftFolder();
    }
    if (!stream->rdbuf()->is_open()) {
        return nullptr;
    }
    if (use.contentType) {
        *use.contentType = stream->rdbuf()->getContentType();
    }
    if (use.redirectedTo) {
        *use.redirectedTo = stream->redirectedTo();
    }
    return stream;
}

LxUriReferenceResolver::~LxUriReferenceResolver() = default;

LxUriReferenceResolver* LxUri::s_resolver = nullptr;

LxUriReferenceResolver* LxUri::setUriReferenceResolver(LxUriReferenceResolver* resolver) {
    return std::exchange(s_resolver, resolver);
}

std::istream* LxUri::getStreamFromResolver() const {
    return s_resolver ? s_resolver->resolveStream(text_) : nullptr;
}

std::unique_ptr<std::istream> openAddress(const LxUri& uri, const AddressUse& use) {
    try {
        if (std::istream* const resolved = uri.getStreamFromResolver()) {
            return std::unique_ptr<std::istream>(resolved);
        }
        if (uri.getScheme().caseCompare(u"jar", 0) == 0) {
            return openPackageMember(uri, use);
        }
        if (!uri.isFile()) {
            return openWebAddress(uri, use);
        }
        const std::optional<std::string> path = uriText::openablePath(uri);
        if (!path) {
            return nullptr;
        }
        auto stream = std::make_unique<LxIFileStream>(*path, std::ios_base::binary);
        return stream->is_open() ? std::move(stream) : nullptr;
    } catch (...) {
        if (use.errorText) {
            *use.errorText = u"Unknown exception";
        }
        return nullptr;
    }
}

std::istream* LxUri::getStream(UnicodeString* contentType, UnicodeString* errorText) const {
    return openAddress(*this, {.contentType = contentType, .errorText = errorText}).release();
}

bool LxUri::isGzip() const {
    const std::unique_ptr<std::istream> stream(getStream());
    return stream && isGzip(*stream);
}

bool LxUri::isGzip(std::istream& stream) {
    if (stream.fail()) {
        return false;
    }
    try {
        // Reads from the buffer, not from the stream: a file of one byte must not set error bits on the
        // stream.
        std::array<char, 2> start{};
        stream.rdbuf()->pubseekoff(0, std::ios_base::beg, std::ios_base::in);
        return stream.rdbuf()->sgetn(start.data(), 2) == 2 && start == std::array{'\x1F', '\x8B'};
    } catch (...) {
        return false;
    }
}

std::istream* LxUri::getGzipStream() const {
    try {
        const std::optional<std::string> path = uriText::openablePath(text_);
        auto stream = path ? std::make_unique<LxGzipStream>(path->c_str()) : nullptr;
        return stream && stream->is_open() ? stream.release() : nullptr;
    } catch (...) {
        return nullptr;
    }
}

std::istream* LxUri::getGzipStream(std::istream& source) {
    return new LxGzipStream(source);
}

std::ostream* LxUri::createOStream(const UnicodeString& target) {
    try {
        const std::optional<std::string> path = uriText::openablePath(LxUri(target));
        if (!path) {
            return nullptr;
        }
        auto stream = std::make_unique<ReplacingStream>(*path);
        return stream->isOpen() ? stream.release() : nullptr;
    } catch (...) {
        return nullptr;
    }
}

bool LxUri::releaseOStream(std::ostream* stream) {
    const std::unique_ptr<std::ostream> owner(stream);
    auto* const replacing = dynamic_cast<ReplacingStream*>(stream);
    return replacing && replacing->commit();
}

}  // namespace TrelCommon
