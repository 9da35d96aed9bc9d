/*
 * Keeps the content of a stream either as bytes in memory or as a source that is read on demand.
 * The constructors and storeContent() choose the state. fetchContent() turns a source into bytes,
 * and the readers call it first, except that copyContentTo() passes a source on piece by piece.
 * The editing functions replace the content through storeContent() and set the modified flag
 * themselves. The length is stored apart from the bytes, so setLength() can make the two differ.
 */
#include "pdfbase/object/stream.h"

#include <algorithm>
#include <istream>
#include <ostream>

#include "pdfbase/syntax/readBytes.h"

namespace PDF_Base {

namespace {

// Empty content becomes null, so erase() and getContent() need no second test for it. The vector
// is constant because clones share it: a change must replace the pointer and not write into the
// bytes.
std::shared_ptr<const std::vector<std::uint8_t>> shared(std::vector<std::uint8_t> bytes) {
    return bytes.empty() ? nullptr : std::make_shared<const std::vector<std::uint8_t>>(std::move(bytes));
}

}  // namespace

ContentSource::~ContentSource() = default;

PDFStream::PDFStream(PDFDictionary* parameters) : PDFObject(OBJ_STREAM), parameters_(parameters) {}

PDFStream::PDFStream(PDFDictionary* parameters, std::istream& source, long start, long end)
    : PDFStream(parameters) {
    if (end > start) {
        // An earlier read may have run into the end and left the fail bit set, and then seekg()
        // would do nothing.
        source.clear();
        source.seekg(start);
        storeContent(readBytes<std::vector<std::uint8_t>>(source, end - start));
    }
}

PDFStream::PDFStream(PDFDictionary* parameters, const char* bytes, long length) : PDFStream(parameters) {
    if (bytes && length > 0) {
        storeContent(std::vector<std::uint8_t>(bytes, bytes + length));
    }
}

PDFStream::PDFStream(PDFDictionary* parameters, std::shared_ptr<ContentSource> source)
    : PDFStream(parameters) {
    storeContent(std::move(source));
}

void PDFStream::storeContent(std::vector<std::uint8_t> bytes) {
    // The size is taken before the move, which leaves `bytes` empty.
    content_.length = static_cast<std::int64_t>(bytes.size());
    content_.bytes = shared(std::move(bytes));
    content_.source.reset();
}

void PDFStream::storeContent(std::shared_ptr<ContentSource> source) {
    // Clears the old content first, so a null or empty source leaves an empty stream.
    storeContent(std::vector<std::uint8_t>());
    if (source && source->length() > 0) {
        content_.length = source->length();
        content_.source = std::move(source);
    }
}

void PDFStream::fetchContent() const {
    if (!content_.source) {
        return;
    }
    const std::int64_t length = content_.source->length();
    std::vector<std::uint8_t> bytes(static_cast<std::size_t>(length));
    std::int64_t done = 0;
    // A source may deliver less than was asked for, so the loop goes on until all is there or a
    // read gives nothing.
    while (done < length) {
        const std::int64_t got =
            content_.source->read(done, reinterpret_cast<char*>(bytes.data()) + done, length - done);
        if (got <= 0) {
            bytes.resize(static_cast<std::size_t>(done));
            // A smaller length from setLength() stays. If a source of 100 bytes ends after 60, the
            // length becomes 60, but a length of 40 remains 40.
            content_.length = std::min(content_.length, done);
            break;
        }
        done += got;
    }
    content_.bytes = shared(std::move(bytes));
    content_.source.reset();
}

std::span<const std::uint8_t> PDFStream::bytes() const {
    fetchContent();
    if (!content_.bytes) {
        return {};
    }
    // The length may be negative or too large after setLength(). With 300 bytes, a length of 500
    // gives 300 bytes and -1 gives none.
    const auto announced = static_cast<std::size_t>(std::max<std::int64_t>(content_.length, 0));
    return std::span(*content_.bytes).first(std::min(announced, content_.bytes->size()));
}

const char* PDFStream::getContent() const {
    fetchContent();
    return content_.bytes ? reinterpret_cast<const char*>(content_.bytes->data()) : nullptr;
}

std::int64_t PDFStream::copyContentTo(std::ostream& output) const {
    if (!content_.source) {
        const auto content = bytes();
        output.write(reinterpret_cast<const char*>(content.data()),
                     static_cast<std::streamsize>(content.size()));
        return output ? static_cast<std::int64_t>(content.size()) : 0;
    }
    constexpr std::int64_t largestPiece = 64 * 1024;
    const std::int64_t length = std::min(content_.length, content_.source->length());
    // A length of 150000 is copied in pieces of 65536, 65536 and 18928 bytes. A negative length
    // gives an empty buffer, and the loop doesn't run.
    std::vector<char> piece(static_cast<std::size_t>(std::clamp<std::int64_t>(length, 0, largestPiece)));
    std::int64_t done = 0;
    while (done < length) {
        const std::int64_t wanted =
            std::min<std::int64_t>(length - done, static_cast<std::int64_t>(piece.size()));
        const std::int64_t got = content_.source->read(done, piece.data(), wanted);
        if (got <= 0 || !output.write(piece.data(), got)) {
            break;
        }
        done += got;
    }
    return done;
}

void PDFStream::erase() {
    if (content_.bytes || content_.source) {
        setModified(true);
        storeContent(std::vector<std::uint8_t>());
    }
}

void PDFStream::resize(int count) {
    // storeContent() sets no flag, so erase() is called for its mark on a stream that had content.
    erase();
    storeContent(std::vector<std::uint8_t>(static_cast<std::size_t>(std::max(count, 0))));
}

void PDFStream::setLength(int length) {
    setModified(true);
    content_.length = length;
}

PDFDictionary& PDFStream::parameters() {
    if (!parameters_) {
        parameters_ = makeObject<PDFDictionary>();
    }
    return *parameters_;
}

void PDFStream::setContent(const char* bytes, long length) {
    // The bytes are copied first, because they may be a part of the old content.
    storeContent(bytes && length > 0 ? std::vector<std::uint8_t>(bytes, bytes + length)
                                     : std::vector<std::uint8_t>());
    setModified(true);
    parameters().setValue("/Length", static_cast<long>(content_.length));
}

void PDFStream::put(const PDFName& name, PDFObject* value) {
    setModified(true);
    parameters().put(name, value);
}

bool PDFStream::readStream(std::istream* source) {
    const std::istream::int_type first = source->peek();
    if (first != '\n' && first != '\r') {
        return false;
    }
    source->get();
    // CR LF counts as one end of line. A CR alone is accepted too, and the next byte then belongs
    // to the content.
    if (first == '\r' && source->peek() == '\n') {
        source->get();
    }
    storeContent(readBytes<std::vector<std::uint8_t>>(*source, content_.length));
    return true;
}

PDFSmartPtr<PDFObject> PDFStream::clone(bool deep) {
    if (!deep) {
        return PDFSmartPtr<PDFObject>(this);
    }
    // The temporary clone lives until the end of this statement, so the smart pointer can take its
    // own reference in time.
    const PDFSmartPtr<PDFDictionary> parameters(parameters_ ? parameters_->clone(true).get() : nullptr);
    const auto copy = makeObject<PDFStream>(parameters.get());
    // bytes() must run before content_ is copied: it fetches the content, so that both streams
    // share the bytes and not the source.
    const std::size_t length = bytes().size();
    copy->content_ = content_;
    copy->content_.length = static_cast<std::int64_t>(length);
    return copy;
}

bool hasChanges(const PDFObject* object) {
    const auto* const stream = dynamic_cast<const PDFStream*>(object);
    return object && (stream ? stream->hasChanges() : object->isModified());
}

}  // namespace PDF_Base
