// How the blocks are used: appendBuffer() makes a block and fills it from the sources. The get area shows the
// valid bytes of one block. The put area shows a whole block without its last byte. That byte is written by
// overflow(), which then moves the put area to the next block. flushBuffer() counts the written bytes as
// valid; operations that need the valid bytes call it first.

#include "common/streams/LxMemStreamBuf.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "common/streams/readSome.h"

namespace TrelCommon {

namespace {

using std::ios_base;

constexpr auto nowhere = std::streamoff(-1);

// A block has at least two bytes. The put area leaves out the last byte of a block, so the put area of a
// smaller block would be empty. A block has at most 1 GiB, because gbump() and pbump() take an int.
unsigned int soundBlockSize(unsigned int size) {
    return std::clamp(size, 2U, 1U << 30);
}

std::string_view patternText(const char* pattern, unsigned int length) {
    return length ? std::string_view(pattern, length) : std::string_view(pattern);
}

}  // namespace

LxMemStreamBuf::LxMemStreamBuf(std::istream* source, unsigned int blockSize, bool ownSource)
    : blockSize_(soundBlockSize(blockSize)) {
    if (source) {
        sources_.emplace_back(source, ownSource);
    }
}

LxMemStreamBuf::LxMemStreamBuf(const LxMemStreamBuf& other)
    : std::streambuf(), blockSize_(other.blockSize_), keepMemory_(other.keepMemory_) {}

LxMemStreamBuf::~LxMemStreamBuf() = default;

void LxMemStreamBuf::setGrowBytes(unsigned int blockSize) {
    if (blocks_.empty()) {
        blockSize_ = soundBlockSize(blockSize);
    }
}

// Adds a block at the end. When `allocate` is false and there are two or more blocks already, the new block
// takes the memory of an older block, and only the new block and the one before it are left.
void LxMemStreamBuf::appendBuffer(bool allocate) {
    std::unique_ptr<char[]> memory;
    if (allocate || blocks_.size() < 2) {
        memory.reset(new char[blockSize_]);
    } else {
        dropFront(blocks_.size() - 2);
        memory = std::move(blocks_.front());
        dropFront(1);
    }
    blocks_.push_back(std::move(memory));
    used_ = 0;
    fillLastBlock();
}

void LxMemStreamBuf::fillLastBlock() {
    while (!sources_.empty() && used_ < blockSize_) {
        std::istream& source = *sources_.front().stream;
        const std::streamsize count = readSome(source, blocks_.back().get() + used_, blockSize_ - used_);
        used_ += static_cast<std::size_t>(count);
        if (count == 0) {
            cutOff_ = source.bad();
            // The sources behind a failed source are dropped, because their data doesn't continue the data
            // that broke off.
            sources_.erase(sources_.begin(), cutOff_ ? sources_.end() : sources_.begin() + 1);
        }
    }
}

void LxMemStreamBuf::dropFront(std::size_t count) {
    blocks_.erase(blocks_.begin(), blocks_.begin() + static_cast<std::ptrdiff_t>(count));
    if (readBlock_ < count) {
        setg(nullptr, nullptr, nullptr);
    }
    if (writeBlock_ < count) {
        setp(nullptr, nullptr);
    }
    readBlock_ -= std::min(count, readBlock_);
    writeBlock_ -= std::min(count, writeBlock_);
}

void LxMemStreamBuf::flushBuffer() {
    if (pbase() && writeBlock_ + 1 == blocks_.size()) {
        used_ = std::max(used_, writePlace().offset);
    }
}

void LxMemStreamBuf::loadAll() {
    flushBuffer();
    while (!sources_.empty()) {
        appendBuffer(true);
    }
}

std::size_t LxMemStreamBuf::validBytes(std::size_t block) const {
    return block + 1 == blocks_.size() ? used_ : blockSize_;
}

std::int64_t LxMemStreamBuf::loadedLength() const {
    return blocks_.empty() ? 0 : position({blocks_.size() - 1, used_});
}

std::int64_t LxMemStreamBuf::position(Place place) const {
    return static_cast<std::int64_t>(place.block * blockSize_ + place.offset);
}

std::int64_t LxMemStreamBuf::length() {
    loadAll();
    return loadedLength();
}

void LxMemStreamBuf::setSource(std::istream* source, bool ownSource) {
    if (!source) {
        return;
    }
    flushBuffer();
    sources_.emplace_back(source, ownSource);
    if (cutOff_) {
        sources_.clear();
    } else if (!blocks_.empty()) {
        fillLastBlock();
    }
    moveTo(readPosition(), ios_base::in);
}

void LxMemStreamBuf::readFrom(Place place) {
    char* start = blocks_[place.block].get();
    setg(start, start + place.offset, start + validBytes(place.block));
    readBlock_ = place.block;
}

void LxMemStreamBuf::writeFrom(Place place) {
    char* start = blocks_[place.block].get();
    setp(start, start + blockSize_ - 1);
    pbump(static_cast<int>(place.offset));
    writeBlock_ = place.block;
}

LxMemStreamBuf::int_type LxMemStreamBuf::underflow() {
    flushBuffer();
    if (!eback()) {
        if (blocks_.empty()) {
            appendBuffer(keepMemory_);
        }
        readFrom({0, 0});
    } else if (gptr() == egptr()) {
        const Place place = readPlace();
        if (place.offset < validBytes(readBlock_)) {
            readFrom(place);  // more was written behind this place
        } else if (readBlock_ + 1 < blocks_.size()) {
            readFrom({readBlock_ + 1, 0});
        } else if (!sources_.empty()) {
            appendBuffer(keepMemory_);
            readFrom({blocks_.size() - 1, 0});
        }
    }
    if (gptr() != egptr()) {
        return traits_type::to_int_type(*gptr());
    }
    if (cutOff_) {
        // The exception makes the stream set badbit. If this function returned the end of the file instead,
        // the data would look complete.
        throw ios_base::failure("The source of the data ended in an error.");
    }
    return traits_type::eof();
}

std::streamsize LxMemStreamBuf::xsgetn(char* target, std::streamsize size) {
    return readUpToFailure(stream_, size, [&](std::streamsize done) {
        if (gptr() == egptr() && traits_type::eq_int_type(underflow(), traits_type::eof())) {
            return std::streamsize{0};
        }
        const std::streamsize part = std::min<std::streamsize>(size - done, egptr() - gptr());
        std::copy_n(gptr(), part, target + done);
        gbump(static_cast<int>(part));
        return part;
    });
}

LxMemStreamBuf::int_type LxMemStreamBuf::overflow(int_type character) {
    if (traits_type::eq_int_type(character, traits_type::eof())) {
        return traits_type::not_eof(character);
    }
    if (!pbase()) {
        if (blocks_.empty()) {
            appendBuffer(true);
        }
        writeFrom({0, 0});
    }
    *pptr() = traits_type::to_char_type(character);
    if (pptr() != epptr()) {
        pbump(1);
        return character;
    }
    if (writeBlock_ + 1 == blocks_.size()) {
        used_ = blockSize_;
        appendBuffer(true);  // if this throws, pptr() still points to the last byte
    }
    writeFrom({writeBlock_ + 1, 0});
    return character;
}

// Moves back by one character for putback(). The data isn't changed, whatever `character` is. Fails at the
// start of the data. Also fails when `character` is eof(), which unget() passes at the start of a block.
LxMemStreamBuf::int_type LxMemStreamBuf::pbackfail(int_type character) {
    if (traits_type::eq_int_type(character, traits_type::eof()) || !eback()) {
        return traits_type::eof();
    }
    if (gptr() != eback()) {
        gbump(-1);
    } else if (readBlock_ > 0) {
        readFrom({readBlock_ - 1, blockSize_ - 1});
    } else {
        return traits_type::eof();
    }
    return character;
}

// Loads blocks until they contain the position or the sources have ended. Returns false when the position
// lies outside of the data. The position behind the last byte counts as inside.
bool LxMemStreamBuf::load(std::int64_t position) {
    flushBuffer();
    if (blocks_.empty()) {
        appendBuffer(true);
    }
    while (position >= loadedLength() && !sources_.empty()) {
        appendBuffer(true);
    }
    return position >= 0 && position <= loadedLength();
}

std::int64_t LxMemStreamBuf::moveTo(std::int64_t position, ios_base::openmode which) {
    if (!load(position)) {
        return nowhere;
    }
    const auto size = static_cast<std::int64_t>(blockSize_);
    const Place place{static_cast<std::size_t>(position / size), static_cast<std::size_t>(position % size)};
    if (place.block == blocks_.size()) {
        appendBuffer(true);
    }
    if (which & ios_base::in) {
        readFrom(place);
    }
    if (which & ios_base::out) {
        writeFrom(place);
    }
    return position;
}

LxMemStreamBuf::pos_type LxMemStreamBuf::seekpos(pos_type position, ios_base::openmode which) {
    const auto target = static_cast<std::int64_t>(off_type(position));
    if (!load(target) || (cutOff_ && target >= loadedLength())) {
        return pos_type(nowhere);
    }
    return pos_type(moveTo(target, which));
}

LxMemStreamBuf::pos_type LxMemStreamBuf::seekoff(off_type offset, ios_base::seekdir direction,
                                                 ios_base::openmode which) {
    std::int64_t base = 0;
    if (direction == ios_base::cur) {
        base = which == ios_base::in ? readPosition() : writePosition();
        if (offset == 0) {
            // The caller only asks for the position. This also works after a source has failed.
            return pos_type(moveTo(base, which));
        }
    } else if (direction == ios_base::end) {
        base = length();
        if (cutOff_) {
            return pos_type(nowhere);  // the real end is unknown
        }
    } else if (direction != ios_base::beg) {
        return pos_type(nowhere);
    }
    std::int64_t target;
    if (__builtin_add_overflow(base, std::int64_t{offset}, &target)) {
        return pos_type(nowhere);
    }
    return seekpos(pos_type(target), which);
}

// Searching: a Place moves ahead through the blocks, and the read position follows only on success.

LxMemStreamBuf::Place LxMemStreamBuf::startReading() {
    moveTo(readPosition(), ios_base::in);
    return readPlace();
}

// When the place is at the end of a block, moves it to the next block, which is loaded if needed. Returns
// false at the end of the data.
bool LxMemStreamBuf::findByte(Place& place) {
    while (place.offset >= validBytes(place.block)) {
        if (place.block + 1 == blocks_.size()) {
            if (sources_.empty()) {
                return false;
            }
            appendBuffer(true);
        }
        place = {place.block + 1, 0};
    }
    return true;
}

bool LxMemStreamBuf::passText(Place& place, std::string_view text) {
    Place next = place;
    for (const char character : text) {
        if (!findByte(next) || blocks_[next.block][next.offset] != character) {
            return false;
        }
        ++next.offset;
    }
    place = next;
    return true;
}

bool LxMemStreamBuf::searchSeek(const char* pattern, unsigned int length) {
    const std::string_view text = patternText(pattern, length);
    if (text.empty()) {
        return false;
    }
    Place place = startReading();
    while (findByte(place)) {
        const char* block = blocks_[place.block].get();
        const std::size_t valid = validBytes(place.block);
        const void* first = std::memchr(block + place.offset, text.front(), valid - place.offset);
        if (!first) {
            place.offset = valid;
            continue;
        }
        place.offset = static_cast<std::size_t>(static_cast<const char*>(first) - block);
        if (Place behind = place; passText(behind, text)) {
            readFrom(place);
            return true;
        }
        ++place.offset;
    }
    return false;
}

bool LxMemStreamBuf::skipSeek(const char* pattern, unsigned int length) {
    const std::string_view text = patternText(pattern, length);
    Place place = startReading();
    if (text.empty() || !passText(place, text)) {
        return false;
    }
    readFrom(place);
    return true;
}

void LxMemStreamBuf::seekEOL() {
    Place place = startReading();
    for (bool lineEnded = false; findByte(place); ++place.offset) {
        const char character = blocks_[place.block][place.offset];
        const bool lineEnd = character == '\r' || character == '\n';
        if (lineEnded && !lineEnd) {
            break;
        }
        lineEnded = lineEnd;
    }
    readFrom(place);
}

unsigned int LxMemStreamBuf::getBuffer(const char*& bytes) {
    startReading();
    bytes = gptr();
    const unsigned int count = getRemains();
    moveTo(readPosition() + count, ios_base::in);
    return count;
}

void LxMemStreamBuf::appendToString(std::string& text) {
    text.reserve(text.size() + static_cast<std::size_t>(length()));
    for (std::size_t block = 0; block < blocks_.size(); ++block) {
        text.append(blocks_[block].get(), validBytes(block));
    }
}

std::int64_t LxMemStreamBuf::copyStream(std::istream& in, std::int64_t maximum) {
    std::int64_t total = 0;
    while (in.good() && total < maximum) {
        moveTo(writePosition(), ios_base::out);
        const auto [block, offset] = writePlace();
        const auto size = std::min(static_cast<std::int64_t>(blockSize_ - offset), maximum - total);
        const std::streamsize count = readSome(in, pptr(), static_cast<std::size_t>(size));
        if (block + 1 == blocks_.size()) {
            used_ = std::max(used_, offset + static_cast<std::size_t>(count));
        }
        moveTo(writePosition() + count, ios_base::out);
        total += count;
    }
    return total;
}

void LxMemStreamBuf::remove() {
    sources_.clear();
    cutOff_ = false;
    if (!blocks_.empty()) {
        blocks_.resize(1);
        used_ = 0;
        setp(nullptr, nullptr);
        moveTo(0, ios_base::in | ios_base::out);
    }
}

void LxMemStreamBuf::trim(std::int64_t size) {
    if (size < 0 || size >= length()) {
        return;
    }
    // The areas may lie in a block that is going to be deleted.
    const std::int64_t readTarget = std::min(readPosition(), size);
    const std::int64_t writeTarget = std::min(writePosition(), size);
    setg(nullptr, nullptr, nullptr);
    setp(nullptr, nullptr);
    blocks_.resize(static_cast<std::size_t>((size + blockSize_ - 1) / blockSize_));
    used_ = blocks_.empty() ? 0 : static_cast<std::size_t>((size - 1) % blockSize_ + 1);
    cutOff_ = false;
    moveTo(readTarget, ios_base::in);
    moveTo(writeTarget, ios_base::out);
}

void LxMemStreamBuf::abandonBuffer() {
    if (eback()) {
        flushBuffer();
        dropFront(readBlock_);
    }
}

// Reads the sources of the other buffer to their end, and then copies its data and positions.
void LxMemStreamBuf::copyContent(LxMemStreamBuf& other) {
    other.loadAll();
    for (const std::unique_ptr<char[]>& block : other.blocks_) {
        blocks_.emplace_back(new char[blockSize_]);
        std::memcpy(blocks_.back().get(), block.get(), other.validBytes(blocks_.size() - 1));
    }
    used_ = other.used_;
    cutOff_ = other.cutOff_;
    if (other.eback()) {
        readFrom(other.readPlace());
    }
    if (other.pbase()) {
        writeFrom(other.writePlace());
    }
}

}  // namespace TrelCommon
