/*
 * Decrypts a source piece by piece: underflow() fetches up to 4096 encrypted bytes, decrypts them
 * in place and offers them as the get area. DecryptStream forwards to its buffer and turns a
 * failed open() into failbit. Source, key and length may be set in any order, but all three must
 * be set before the first read. The key and the remaining length outlive a change of source, so
 * set both anew for each content.
 */
#include "pdfbase/security/decryptStream.h"

#include <algorithm>

namespace PDF_Base {

void DecryptStreamBuf::setSource(std::istream* source) {
    close();
    source_ = source;
}

bool DecryptStreamBuf::open(const std::string& path) {
    close();
    file_ = std::make_unique<std::ifstream>(path, std::ios::binary);
    source_ = file_.get();
    return file_->is_open();
}

void DecryptStreamBuf::close() {
    setg(nullptr, nullptr, nullptr);  // nobody gets the rest of the old source
    source_ = nullptr;
    file_.reset();
}

// Counts encrypted bytes, AES padding included: 20 bytes of plain text take 32.
void DecryptStreamBuf::setLength(int length) {
    remaining_ = length;
}

void DecryptStreamBuf::setRC4Key(const unsigned char* key, int length) {
    aes_.reset();
    rc4_.emplace(key, length);
}

void DecryptStreamBuf::setAESKey(const char* key, const char* vector) {
    rc4_.reset();
    aes_.emplace();
    aes_->init(1, 1, key, 0, vector);
}

int DecryptStreamBuf::readRc4() {
    const int wanted = std::min(remaining_, static_cast<int>(area_.size()));
    remaining_ -= wanted;
    source_->read(area_.data(), wanted);
    const int length = static_cast<int>(source_->gcount());
    rc4_->crypt(area_.data(), length);
    return length;
}

// Decrypts the next part of the source into `area_`. The last part ends with the padding. When the source
// ends early, or when the padding or the length is wrong, returns 0, and nothing of this part is handed out.
int DecryptStreamBuf::readAes() {
    const int size = static_cast<int>(area_.size());
    // A content of exactly 4096 bytes is already the last part; otherwise its padding would be
    // handed out as data. With 4112 bytes, the first call takes 4096 and the second the final 16.
    const bool isLast = remaining_ <= size;
    const int length = std::min(remaining_, size);
    remaining_ -= length;
    if (length % 16 != 0 || !source_->read(area_.data(), length)) {
        return 0;
    }
    if (!isLast) {
        return aes_->decryptChained(area_.data(), length, area_.data());
    }
    char* const lastBlock = area_.data() + length - 16;
    const int whole = aes_->decryptChained(area_.data(), length - 16, area_.data());
    const int rest = aes_->decryptChainedFinal(lastBlock, 16, lastBlock);
    return whole < 0 || rest < 0 ? 0 : whole + rest;
}

DecryptStreamBuf::int_type DecryptStreamBuf::underflow() {
    if (source_ && remaining_ > 0 && (rc4_ || aes_)) {
        const int length = rc4_ ? readRc4() : readAes();
        if (length > 0) {
            setg(area_.data(), area_.data(), area_.data() + length);
            return traits_type::to_int_type(area_[0]);
        }
        // After a failure, later reads must not go on in the middle of the data.
        remaining_ = 0;
    }
    // Only a file opened here is closed. A read before setLength() gets here too, and closes the
    // file.
    if (file_ && remaining_ <= 0) {
        close();
    }
    setg(area_.data(), area_.data(), area_.data());
    return traits_type::eof();
}

DecryptStream::DecryptStream() : std::istream(nullptr) {
    // The base class is built before `buffer_`, so the buffer is attached here. rdbuf() also
    // clears the badbit that the null buffer had set.
    rdbuf(&buffer_);
}

DecryptStream::DecryptStream(std::istream* source) : DecryptStream() {
    setSource(source);
}

DecryptStream::DecryptStream(const char* path) : DecryptStream(std::string(path)) {}

DecryptStream::DecryptStream(const std::string& path) : DecryptStream() {
    open(path);
}

void DecryptStream::setSource(std::istream* source) {
    buffer_.setSource(source);
}

void DecryptStream::open(const char* path) {
    open(std::string(path));
}

void DecryptStream::open(const std::string& path) {
    if (!buffer_.open(path)) {
        setstate(failbit);
    }
}

void DecryptStream::close() {
    buffer_.close();
}

void DecryptStream::setLength(int length) {
    buffer_.setLength(length);
}

void DecryptStream::setRC4Key(const unsigned char* key, int length) {
    buffer_.setRC4Key(key, length);
}

void DecryptStream::setAESKey(const char* key, const char* vector) {
    buffer_.setAESKey(key, vector);
}

}  // namespace PDF_Base
