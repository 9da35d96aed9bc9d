#include "pdfbase/io/memoryStream.h"

#include <algorithm>
#include <limits>

#include "pdfbase/io/sourceReading.h"

// The get area and the put area of the stream buffer always begin at the start of a block. So a position is
// the start of the block plus the offset in the area. Every operation first calls flushBuffer(). After that,
// `length_` includes what was written into the put area. Then the operation reads as much of the source as it
// needs, and only then it moves an area.
namespace PDF_Base {

PDFMemStreamBuf::PDFMemStreamBuf(std::istream* source, int blockSize, bool ownsSource)
    : blockSize_(std::max(1, blockSize)), source_(source), ownsSource_(ownsSource) {}

PDFMemStreamBuf::~PDFMemStreamBuf() {
    dropSource();
}

void PDFMemStreamBuf::setSource(std::istream* source, bool ownsSource) {
    if (source != source_) {
        dropSource();
    }
    source_ = source;
    ownsSource_ = ownsSource;
    broken_ = false;
}

void PDFMemStreamBuf::initialize() {
    flushBuffer();
    setg(nullptr, nullptr, nullptr);
    setp(nullptr, nullptr);
    getStart_ = putStart_ = 0;
    if (keepMemory_ || source_ == nullptr) {
        return;
    }
    source_->clear();
    if (source_->seekg(0)) {
        blocks_.clear();
        firstStart_ = length_ = 0;
    }
    source_->clear();  // when the source can't seek, reading goes on behind what is in memory
}

std::int64_t PDFMemStreamBuf::length() {
    flushBuffer();
    readSourceTo(std::numeric_limits<std::int64_t>::max());
    return length_;
}

std::int64_t PDFMemStreamBuf::endOfBlocks() const {
    return firstStart_ + static_cast<std::int64_t>(blocks_.size()) * blockSize_;
}

void PDFMemStreamBuf::flushBuffer() {
    length_ = std::max(length_, putPosition());
}

void PDFMemStreamBuf::appendBuffer() {
    // Only blocks that neither position needs any more are given up: reading ahead must not lose unread data.
    const std::int64_t needed = pbase() == nullptr ? getStart_ : std::min(getStart_, putStart_);
    std::unique_ptr<char[]> block;
    while (!keepMemory_ && blocks_.size() > 1 && firstStart_ < needed) {
        block = std::move(blocks_.front());
        blocks_.pop_front();
        firstStart_ += blockSize_;
    }
    if (block) {
        std::fill_n(block.get(), blockSize_, '\0');
    } else {
        block = std::make_unique<char[]>(static_cast<std::size_t>(blockSize_));
    }
    blocks_.push_back(std::move(block));
}

// Reads from the source until the last block is full or the source ends.
void PDFMemStreamBuf::readSource() {
    if (length_ == endOfBlocks()) {
        appendBuffer();
    }
    const std::int64_t start = blockOf(length_);
    const std::int64_t offset = length_ - start;
    length_ += readUntilInterrupted(*source_, block(start) + offset, blockSize_ - offset);
    broken_ = source_->bad();
    if (broken_ || !source_->good()) {
        dropSource();
    }
}

void PDFMemStreamBuf::readSourceTo(std::int64_t position) {
    while (source_ != nullptr && length_ < position) {
        readSource();
    }
}

void PDFMemStreamBuf::dropSource() {
    if (ownsSource_) {
        delete source_;
    }
    source_ = nullptr;
}

bool PDFMemStreamBuf::holds(std::int64_t position) const {
    return position >= firstStart_ && position <= length_;
}

std::int64_t PDFMemStreamBuf::blockOf(std::int64_t position) const {
    return position - position % blockSize_;
}

char* PDFMemStreamBuf::block(std::int64_t start) const {
    return blocks_[static_cast<std::size_t>((start - firstStart_) / blockSize_)].get();
}

// The position may be the end of the last block, where no other block begins. The get area is then the last
// block.
void PDFMemStreamBuf::setGetArea(std::int64_t position) {
    getStart_ = blockOf(position == endOfBlocks() ? std::max<std::int64_t>(0, position - 1) : position);
    if (blocks_.empty()) {
        return setg(nullptr, nullptr, nullptr);
    }
    char* start = block(getStart_);
    setg(start, start + (position - getStart_),
         start + std::min<std::int64_t>(blockSize_, length_ - getStart_));
}

void PDFMemStreamBuf::setPutArea(std::int64_t position) {
    putStart_ = blockOf(position == endOfBlocks() ? std::max<std::int64_t>(0, position - 1) : position);
    if (blocks_.empty()) {
        return setp(nullptr, nullptr);
    }
    char* start = block(putStart_);
    setp(start, start + blockSize_);
    pbump(static_cast<int>(position - putStart_));
}

PDFMemStreamBuf::int_type PDFMemStreamBuf::underflow() {
    flushBuffer();
    const std::int64_t position = getPosition();
    if (position == length_) {
        readSourceTo(position + 1);
    }
    if (!holds(position)) {
        throw std::ios_base::failure("this part of the stream is no longer in memory");
    }
    if (position == length_) {
        if (broken_) {
            throw std::ios_base::failure("the source of the stream broke off");
        }
        return traits_type::eof();
    }
    setGetArea(position);
    return traits_type::to_int_type(*gptr());
}

PDFMemStreamBuf::int_type PDFMemStreamBuf::overflow(int_type character) {
    if (traits_type::eq_int_type(character, traits_type::eof())) {
        return traits_type::not_eof(character);
    }
    flushBuffer();
    const std::int64_t position = putPosition();
    if (position == length_) {
        readSourceTo(position + 1);
    }
    if (!holds(position)) {
        return traits_type::eof();
    }
    if (position == endOfBlocks()) {
        appendBuffer();
    }
    setPutArea(position);
    *pptr() = traits_type::to_char_type(character);
    pbump(1);
    return character;
}

// Steps back without changing the byte there.
PDFMemStreamBuf::int_type PDFMemStreamBuf::pbackfail(int_type character) {
    flushBuffer();
    const std::int64_t position = getPosition() - 1;
    if (!holds(position)) {
        return traits_type::eof();
    }
    setGetArea(position);
    return traits_type::not_eof(character);
}

PDFMemStreamBuf::pos_type PDFMemStreamBuf::seekoff(off_type offset, std::ios_base::seekdir direction,
                                                   std::ios_base::openmode which) {
    flushBuffer();
    std::int64_t base = 0;
    if (direction == std::ios_base::cur) {
        base = which == std::ios_base::in ? getPosition() : putPosition();
    } else if (direction == std::ios_base::end) {
        base = length();
        if (broken_) {
            return pos_type(off_type(-1));
        }
    } else if (direction != std::ios_base::beg) {
        return pos_type(off_type(-1));
    }
    if (offset > std::numeric_limits<off_type>::max() - base) {
        return pos_type(off_type(-1));
    }
    return seekpos(base + offset, which);
}

PDFMemStreamBuf::pos_type PDFMemStreamBuf::seekpos(pos_type position, std::ios_base::openmode which) {
    flushBuffer();
    const std::int64_t target = position;
    readSourceTo(target);
    if (!holds(target)) {
        return pos_type(off_type(-1));
    }
    if ((which & std::ios_base::in) != 0) {
        setGetArea(target);
    }
    if ((which & std::ios_base::out) != 0) {
        setPutArea(target);
    }
    return position;
}

PDFMemStream::PDFMemStream(std::istream* source, int blockSize, bool ownsSource)
    : std::iostream(nullptr), buffer_(source, blockSize, ownsSource) {
    rdbuf(&buffer_);
}

std::int64_t PDFMemStream::length() {
    const std::int64_t result = buffer_.length();
    if (buffer_.isBroken()) {
        setstate(std::ios_base::badbit);
    }
    return result;
}

}  // namespace PDF_Base
