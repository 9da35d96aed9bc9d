#include "pdfbase/object/stream.h"

#include <algorithm>
#include <istream>
#include <ostream>

#include "pdfbase/syntax/readBytes.h"

namespace PDF_Base {

ContentSource::~ContentSource() = default;

PDFStream::PDFStream(PDFDictionary* parameters) : PDFObject(OBJ_STREAM), parameters_(parameters) {}

PDFStream::PDFStream(PDFDictionary* parameters, std::istream& source, long start, long end)
    : PDFStream(parameters) {
    if (end > start) {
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
    source_.reset();
    content_ = std::move(bytes);
    length_ = static_cast<std::int64_t>(content_.size());
}

void PDFStream::storeContent(std::shared_ptr<ContentSource> source) {
    storeContent(std::vector<std::uint8_t>());
    if (source && source->length() > 0) {
        length_ = source->length();
        source_ = std::move(source);
    }
}

void PDFStream::fetchContent() const {
    if (!source_) {
        return;
    }
    const std::int64_t length = source_->length();
    std::vector<std::uint8_t> bytes(static_cast<std::size_t>(length));
    std::int64_t done = 0;
    while (done < length) {
        const std::int64_t got =
            source_->read(done, reinterpret_cast<char*>(bytes.data()) + done, length - done);
        if (got <= 0) {
            bytes.resize(static_cast<std::size_t>(done));
            length_ = std::min(length_, done);
            break;
        }
        done += got;
    }
    content_ = std::move(bytes);
    source_.reset();
}

std::span<const std::uint8_t> PDFStream::bytes() const {
    fetchContent();
    const auto announced = static_cast<std::size_t>(std::max<std::int64_t>(length_, 0));
    return std::span<const std::uint8_t>(content_).first(std::min(announced, content_.size()));
}

const char* PDFStream::getContent() const {
    fetchContent();
    return content_.empty() ? nullptr : reinterpret_cast<const char*>(content_.data());
}

std::int64_t PDFStream::copyContentTo(std::ostream& output) const {
    if (!source_) {
        const auto content = bytes();
        output.write(reinterpret_cast<const char*>(content.data()),
                     static_cast<std::streamsize>(content.size()));
        return output ? static_cast<std::int64_t>(content.size()) : 0;
    }
    constexpr std::int64_t largestPiece = 64 * 1024;
    const std::int64_t length = std::min(length_, source_->length());
    std::vector<char> piece(static_cast<std::size_t>(std::clamp<std::int64_t>(length, 0, largestPiece)));
    std::int64_t done = 0;
    while (done < length) {
        const std::int64_t wanted =
            std::min<std::int64_t>(length - done, static_cast<std::int64_t>(piece.size()));
        const std::int64_t got = source_->read(done, piece.data(), wanted);
        if (got <= 0 || !output.write(piece.data(), got)) {
            break;
        }
        done += got;
    }
    return done;
}

void PDFStream::erase() {
    if (!content_.empty() || source_) {
        setModified(true);
        storeContent(std::vector<std::uint8_t>());
    }
}

void PDFStream::resize(int count) {
    erase();
    storeContent(std::vector<std::uint8_t>(static_cast<std::size_t>(std::max(count, 0))));
}

void PDFStream::setLength(int length) {
    setModified(true);
    length_ = length;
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
    parameters().setValue("/Length", static_cast<long>(length_));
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
    if (first == '\r' && source->peek() == '\n') {
        source->get();
    }
    storeContent(readBytes<std::vector<std::uint8_t>>(*source, length_));
    return true;
}

PDFSmartPtr<PDFObject> PDFStream::clone(bool deep) {
    if (!deep) {
        return PDFSmartPtr<PDFObject>(this);
    }
    const PDFSmartPtr<PDFDictionary> parameters(parameters_ ? parameters_->clone(true).get() : nullptr);
    const auto copy = makeObject<PDFStream>(parameters.get());
    const auto content = bytes();
    copy->storeContent(std::vector<std::uint8_t>(content.begin(), content.end()));
    copy->decoded_ = decoded_;
    return copy;
}

bool hasChanges(const PDFObject* object) {
    const auto* const stream = dynamic_cast<const PDFStream*>(object);
    return object && (stream ? stream->hasChanges() : object->isModified());
}

}  // namespace PDF_Base
