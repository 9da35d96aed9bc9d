// Bytes collect in the put area. A flush encrypts these bytes into the work buffer and passes the result on.
// AES encrypts only whole blocks: the bytes of an incomplete block move to the front of the put area, and
// wait there for more bytes or for finish().

#include "pdfbase/security/encryptStream.h"

#include <algorithm>
#include <istream>

#include "platform/fileReplacement.h"

namespace PDF_Base {

EncryptStreamBuf::EncryptStreamBuf() {
    clearArea();
}

EncryptStreamBuf::~EncryptStreamBuf() {
    try {
        close();
    } catch (...) {
        // A destination may be set to throw; a destructor must not.
    }
}

// The `kept` bytes at the front of the area count as already written, so new ones go behind them.
void EncryptStreamBuf::clearArea(std::size_t kept) {
    setp(area_.data(), area_.data() + area_.size());
    pbump(static_cast<int>(kept));
}

bool EncryptStreamBuf::setDestination(std::ostream* destination) {
    // Read before close(), whose flush can itself make the destination fail.
    const bool wasGood = destination_ && destination_->good();
    const bool isComplete = close() || !wasGood;  // a destination that had failed before isn't reported
    // Bytes that the old destination didn't get, such as an incomplete AES block, must not reach
    // the new one.
    clearArea();
    destination_ = destination;
    return isComplete;
}

bool EncryptStreamBuf::open(const std::string& path) {
    if (!setDestination(nullptr)) {
        return false;
    }
    file_ = std::make_unique<quillmark::FileReplacement>(path);
    destination_ = &file_->stream();
    return file_->isOpen();
}

bool EncryptStreamBuf::close() {
    // With AES, this passes on whole blocks only; finish() isn't called here.
    bool good = sync() == 0;
    if (file_) {
        destination_ = nullptr;
        clearArea();
        good = good && file_->commit();  // the old file stays when writing has failed
        file_.reset();
    } else if (destination_) {
        good = destination_->flush().good() && good;
    }
    return good;
}

// Nothing is flushed here or in setAESKey(): bytes still waiting get the new cipher, so end the
// old content with finish() first.
void EncryptStreamBuf::setRC4Key(const unsigned char* key, int length) {
    aes_.reset();
    rc4_.emplace(key, length);
}

void EncryptStreamBuf::setAESKey(const char* key, const char* vector) {
    rc4_.reset();
    aes_.emplace();
    aes_->init(1, 0, key, 0, vector);
}

bool EncryptStreamBuf::flush() {
    const int waiting = static_cast<int>(pptr() - pbase());
    // Succeeds without a destination too, so a stream that was never used can be closed without an
    // error.
    if (waiting == 0) {
        return !destination_ || destination_->good();
    }
    if (!destination_ || !destination_->good()) {
        return false;
    }
    int ready = 0;
    if (rc4_) {
        ready = waiting;
        std::copy_n(pbase(), waiting, work_.data());
        rc4_->crypt(work_.data(), ready);
    } else if (aes_) {
        // With 20 bytes waiting, `ready` is 16 and 4 bytes stay. The cipher keeps its chain from
        // one call to the next.
        ready = aes_->encryptChained(pbase(), waiting, work_.data());
    } else {
        return false;
    }
    if (ready < 0) {
        return false;
    }
    // Must come before clearArea(), which resets pptr(). The area is emptied before the write, so
    // a failed write doesn't send these bytes again.
    std::copy(pbase() + ready, pptr(), area_.data());
    clearArea(static_cast<std::size_t>(waiting - ready));
    return destination_->write(work_.data(), ready).good();
}

bool EncryptStreamBuf::finish() {
    if (!flush()) {
        return false;
    }
    if (!aes_) {
        return true;
    }
    // An empty area passes flush() without a destination, but the padding needs one.
    if (!destination_) {
        return false;
    }
    // At most 15 bytes are left after flush(). The final block is due even when none are: 20 bytes
    // become 32, and 16 also become 32.
    const int written = aes_->encryptChainedFinal(pbase(), static_cast<int>(pptr() - pbase()), work_.data());
    if (written <= 0) {
        return false;
    }
    clearArea();
    return destination_->write(work_.data(), written).good();
}

EncryptStreamBuf::int_type EncryptStreamBuf::overflow(int_type character) {
    // A full area is 256 AES blocks, so a successful flush() empties it and makes room for
    // `character`.
    if (!flush() || pptr() == epptr()) {
        return traits_type::eof();
    }
    if (!traits_type::eq_int_type(character, traits_type::eof())) {
        *pptr() = traits_type::to_char_type(character);
        pbump(1);
    }
    return traits_type::not_eof(character);
}

int EncryptStreamBuf::sync() {
    // With AES, success may still leave up to 15 bytes waiting.
    return flush() ? 0 : -1;
}

EncryptStream::EncryptStream() : std::ostream(nullptr) {
    // rdbuf() also clears the badbit that the null buffer had set; without that, every write would
    // fail.
    rdbuf(&buffer_);
}

EncryptStream::EncryptStream(std::ostream* destination) : EncryptStream() {
    setDestination(destination);
}

EncryptStream::EncryptStream(const char* path) : EncryptStream(std::string(path)) {}

EncryptStream::EncryptStream(const std::string& path) : EncryptStream() {
    open(path);
}

void EncryptStream::setDestination(std::ostream* destination) {
    if (!buffer_.setDestination(destination)) {
        setstate(failbit);
    }
}

void EncryptStream::open(const char* path) {
    open(std::string(path));
}

void EncryptStream::open(const std::string& path) {
    if (!buffer_.open(path)) {
        setstate(failbit);
    }
}

void EncryptStream::close() {
    if (!buffer_.close()) {
        setstate(failbit);
    }
}

void EncryptStream::setRC4Key(const unsigned char* key, int length) {
    buffer_.setRC4Key(key, length);
}

void EncryptStream::setAESKey(const char* key, const char* vector) {
    buffer_.setAESKey(key, vector);
}

void EncryptStream::finish() {
    if (!buffer_.finish()) {
        setstate(badbit);
    }
}

}  // namespace PDF_Base
