// How it works: the put area collects text until it is full or flushed. Then all of it is converted, except a
// last unit whose meaning depends on the next unit. The conversion goes in rounds, and the bytes of each
// round are written.
#include "common/streams/LxKVLOStream.h"

#include <algorithm>
#include <cstring>
#include <istream>
#include <new>

#include "platform/silentStream.h"
#include "portability/cconv.h"
#include "portability/conversionEngine.h"
#include "portability/kvl.h"

namespace TrelCommon {

namespace {

constexpr std::int32_t blockSize = 4096;

std::unique_ptr<CconvContext> openEncoder(const char* charset, bool bigEndian, int lineEnd, bool writeBOM) {
    auto context = std::make_unique<CconvContext>();
    CconvDestAttr destination{};
    destination.bigEndian = bigEndian;
    destination.writeBom = writeBOM;
    destination.substitute = 1;
    destination.narrowSubstitute = '?';
    destination.wideSubstitute = 0x3013;
    destination.normaliseLineEnds = 1;
    destination.lineEnd = static_cast<std::uint32_t>(lineEnd);
    const CconvSourceAttr source{0, 0, 1};
    const bool isKnown = cconvInitConvert(context.get(), &destination, charset) == CCONV_DONE &&
                         cconvChgCharset(context.get(), &source, "UTF-16") == CCONV_DONE;
    quillmark::useByteOrderOfCharset(*context);
    return isKnown ? std::move(context) : nullptr;
}

char16_t unitAt(const char* text) {
    return static_cast<char16_t>(static_cast<unsigned char>(text[0]) | static_cast<unsigned char>(text[1])
                                                                           << 8);
}

bool isNulBeforeLineEnd(const char* text, std::size_t length) {
    return length >= 4 && unitAt(text) == 0 && unitAt(text + 2) == u'\n';
}

}  // namespace

LxKVLOStreamBuf::LxKVLOStreamBuf(std::ostream* target, const char* charset, bool bigEndian,
                                 LF_CONVERT lineEnd, bool writeBOM)
    : target_(target), context_(openEncoder(charset, bigEndian, lineEnd, writeBOM)) {
    if (context_) {
        // The converter may replace this buffer by another buffer.
        context_->dest = KVL_malloc(blockSize);
        context_->destCapacity = blockSize;
        pending_ = std::make_unique<char[]>(blockSize);
        setp(pending_.get(), pending_.get() + blockSize - 1);
    }
}

LxKVLOStreamBuf::~LxKVLOStreamBuf() {
    if (!context_) {
        return;
    }
    try {
        if (sync() == 0 && !isOver()) {
            context_->destUsed = 0;
            cconvTermConvert(context_.get());
            writeConverted();
        }
    } catch (...) {  // the target throws exceptions, but a destructor can't report them
    }
    KVL_free(context_->dest);
}

LxKVLOStreamBuf::int_type LxKVLOStreamBuf::overflow(int_type character) {
    if (!is_open() || traits_type::eq_int_type(character, traits_type::eof())) {
        return traits_type::eof();
    }
    *pptr() = traits_type::to_char_type(character);  // the spare place behind the put area
    pbump(1);
    return sync() == 0 ? character : traits_type::eof();
}

int LxKVLOStreamBuf::sync() {
    if (!is_open()) {
        return -1;
    }
    const auto count = static_cast<std::size_t>(pptr() - pbase());
    std::size_t length = count & ~std::size_t{1};
    if (length >= 2) {
        const char16_t last = unitAt(pbase() + length - 2);
        if (last == 0 || (last >= 0xD800 && last < 0xDC00)) {
            length -= 2;
        }
    }
    const bool done = convert(pbase(), length);
    std::memmove(pending_.get(), pbase() + length, count - length);
    setp(pending_.get(), pending_.get() + blockSize - 1);
    pbump(static_cast<int>(count - length));
    return done && target_->good() ? 0 : -1;
}

bool LxKVLOStreamBuf::convert(const char* text, std::size_t length) {
    constexpr char blank[] = {' ', 0};
    for (std::size_t start = 0; start < length;) {
        if (isNulBeforeLineEnd(text + start, length - start)) {
            if (!convertPart(blank, 2)) {
                return false;
            }
            start += 2;
        }
        std::size_t end = start + 2;
        while (end < length && !isNulBeforeLineEnd(text + end, length - end)) {
            end += 2;
        }
        if (!convertPart(text + start, end - start)) {
            return false;
        }
        start = end;
    }
    return true;
}

bool LxKVLOStreamBuf::convertPart(const char* text, std::size_t length) {
    std::int32_t capacity = context_->destCapacity;
    context_->source = text;
    context_->sourceUsed = 0;
    context_->sourceLength = static_cast<std::int32_t>(length);
    bool done = true;
    int status = CCONV_DONE;
    // When the buffer is full, a character may still wait to be written, even if the whole source was read.
    while (done && !isOver() &&
           (context_->sourceUsed < context_->sourceLength || status == CCONV_DEST_FULL)) {
        const std::int32_t before = context_->sourceUsed;
        const std::int64_t room = limit_ != 0 ? limit_ - outputLength_ : blockSize;
        context_->destUsed = 0;
        const std::int32_t given = room > 0 && room < capacity ? static_cast<std::int32_t>(room) : capacity;
        context_->destCapacity = given;
        status = cconvConvert(context_.get());
        if (context_->destCapacity != given) {
            // There is a new buffer, which may be too small for the next character.
            capacity = std::max(context_->destCapacity, blockSize);
            void* const buffer = KVL_realloc(context_->dest, static_cast<std::size_t>(capacity));
            if (!buffer) {
                throw std::bad_alloc();
            }
            context_->dest = buffer;
        }
        if (context_->destUsed == 0 && status == CCONV_DEST_FULL && limit_ != 0) {
            outputLength_ = limit_ + 1;  // there is no room for the next character
        } else if (context_->destUsed == 0 && context_->sourceUsed == before) {
            context_->sourceUsed += 2;  // the converter doesn't move on: skip a unit, so that this loop ends
        }
        done = writeConverted();
    }
    context_->destCapacity = capacity;
    return done;
}

bool LxKVLOStreamBuf::writeConverted() {
    const std::int32_t count = context_->destUsed;
    const quillmark::SilentStream silent(*target_);
    if (limit_ == 0 || outputLength_ + count <= limit_) {
        target_->write(static_cast<const char*>(context_->dest), count);
    }
    outputLength_ += count;
    return target_->good();
}

bool LxKVLOStreamBuf::isLimitOver() {
    sync();
    return isOver();
}

std::ostream* LxKVLOStreamBuf::getOutputStream() {
    sync();
    return target_;
}

bool LxKVLOStreamBuf::writeRawBuffer(const char* bytes, std::size_t length) {
    if (sync() != 0) {
        return false;
    }
    const quillmark::SilentStream silent(*target_);
    const auto count = static_cast<std::int64_t>(length);
    const std::int64_t room = limit_ != 0 ? std::max<std::int64_t>(limit_ - outputLength_, 0) : count;
    target_->write(bytes, std::min(room, count));
    outputLength_ += count;
    return target_->good();
}

bool LxKVLOStreamBuf::writeRawStream(std::istream& input) {
    if (sync() != 0) {
        return false;
    }
    const quillmark::SilentStream silent(input);
    char block[blockSize];
    const std::int64_t before = outputLength_;
    while (input.good() && !isOver()) {
        input.read(block, sizeof block);
        if (!writeRawBuffer(block, static_cast<std::size_t>(input.gcount()))) {
            return false;
        }
    }
    if (limit_ == 0) {
        outputLength_ = before;
    }
    // Reading to the end sets eofbit and failbit. A file that couldn't be opened has only failbit.
    return !input.bad() && (input.eof() || !input.fail());
}

LxKVLOStream& LxKVLOStream::writeString(const icu::UnicodeString& text) {
    // The units in memory already have the order of bytes that this stream wants.
    write(reinterpret_cast<const char*>(text.getBuffer()), std::streamsize{2} * text.length());
    return *this;
}

LxKVLOStream& LxKVLOStream::writeRawBuffer(const char* bytes, std::size_t length) {
    if (!buffer_.writeRawBuffer(bytes, length)) {
        setstate(badbit);
    }
    return *this;
}

LxKVLOStream& LxKVLOStream::writeRawStream(std::istream& input) {
    if (!buffer_.writeRawStream(input)) {
        setstate(badbit);
    }
    return *this;
}

}  // namespace TrelCommon
