/*
 * Makes the block buffer usable as an iostream, with most functions passing their work on to
 * buffer_. Its own part is the error state. After a call that reads the sources, tellCutOff()
 * turns a source's failure into badbit, and remove() clears that state together with the data.
 */
#include "common/streams/LxMemStream.h"

#include <cstring>

namespace TrelCommon {

LxMemStream::LxMemStream(std::istream* source, unsigned int blockSize, bool ownSource)
    : std::iostream(nullptr), buffer_(source, blockSize, ownSource) {
    // The base is constructed before buffer_, so it starts with nullptr, which sets badbit. This
    // call clears it.
    rdbuf(&buffer_);
    buffer_.stream_ = this;
}

LxMemStream::LxMemStream(const LxMemStream& other)
    : std::ios(), std::iostream(nullptr), buffer_(other.buffer_) {
    rdbuf(&buffer_);
    buffer_.stream_ = this;
    buffer_.copyContent(other.buffer_);
}

LxMemStream::~LxMemStream() = default;

void LxMemStream::tellCutOff() const {
    if (buffer_.isCutOff()) {
        const_cast<LxMemStream*>(this)->setstate(badbit);
    }
}

std::int64_t LxMemStream::length() const {
    const std::int64_t result = buffer_.length();
    tellCutOff();
    return result;
}

void LxMemStream::remove() {
    buffer_.remove();
    if (fail()) {
        clear();
    }
}

LxMemStream& LxMemStream::erase() {
    remove();
    return *this;
}

LxMemStream& LxMemStream::append(const std::string& bytes) {
    write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    return *this;
}

LxMemStream& LxMemStream::writeStr(const char* text) {
    write(text, static_cast<std::streamsize>(std::strlen(text)));
    return *this;
}

unsigned int LxMemStream::getBuffer(const char*& bytes) {
    const unsigned int count = buffer_.getBuffer(bytes);
    // Bytes that arrived before a failure are handed out first, without an error.
    if (count == 0) {
        tellCutOff();
    }
    return count;
}

void LxMemStream::appendToString(std::string& text) {
    buffer_.appendToString(text);
    tellCutOff();
}

}  // namespace TrelCommon
