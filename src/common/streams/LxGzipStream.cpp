// How it works. Reading: the first bytes tell whether the data is compressed. If so, an inflater unpacks each
// member, and zlib checks the header, checksum and length of the member. Writing: a deflater writes a member
// until the next flush.
#include "common/streams/LxGzipStream.h"

#include <zlib.h>

#include <algorithm>
#include <limits>
#include <optional>
#include <utility>

#include "common/streams/LxFileStream.h"
#include "common/streams/readSome.h"
#include "platform/fileReplacement.h"
#include "platform/inflater.h"
#include "platform/paths.h"

namespace TrelCommon {

namespace {

std::string toPath(const icu::UnicodeString& text) {
    return quillmark::pathFromUtf16({text.getBuffer(), static_cast<std::size_t>(text.length())})
        .value_or(std::string());
}

}  // namespace

class LxGzipStreamBuf::Reader {
public:
    explicit Reader(std::unique_ptr<std::istream> file) : file_(std::move(file)), source_(*file_) {}
    explicit Reader(std::istream& source) : source_(source) {
        if (!source.fail() && source.rdbuf()->pubseekoff(0, std::ios_base::beg, std::ios_base::in) != -1) {
            source.clear();
        }
    }

    std::span<const std::uint8_t> next();

private:
    void load(std::size_t wanted);
    bool startsMember();
    std::span<const std::uint8_t> nextPlain();

    std::unique_ptr<std::istream> file_;
    std::istream& source_;
    std::array<std::uint8_t, 65536> block_;
    std::span<const std::uint8_t> input_;  // the part of block_ that was not used yet
    bool isStarted_ = false;
    bool isOver_ = false;
    std::optional<quillmark::Inflater> member_;  // empty for plain data
};

// Reads until input_ has at least `wanted` bytes, or until the source has no more. Throws when the source has
// failed and input_ is empty.
void LxGzipStreamBuf::Reader::load(std::size_t wanted) {
    std::copy(input_.begin(), input_.end(), block_.begin());
    std::size_t length = input_.size();
    while (length < wanted) {
        const std::streamsize count =
            readSome(source_, reinterpret_cast<char*>(block_.data()) + length, block_.size() - length);
        if (count <= 0) {
            break;
        }
        length += static_cast<std::size_t>(count);
    }
    input_ = std::span(block_).first(length);
    if (length == 0 && source_.bad()) {
        throw std::ios_base::failure("The compressed data cannot be read.");
    }
}

bool LxGzipStreamBuf::Reader::startsMember() {
    // A member starts with 1F 8B, the method 8 ("deflate") and a byte of flags, whose upper three bits must
    // be 0. When the source ends after two or three bytes, only these bytes are compared.
    load(4);
    return input_.size() >= 2 && input_[0] == 0x1F && input_[1] == 0x8B &&
           (input_.size() < 3 || input_[2] == 8) && (input_.size() < 4 || (input_[3] & 0xE0) == 0);
}

std::span<const std::uint8_t> LxGzipStreamBuf::Reader::nextPlain() {
    if (input_.empty()) {
        load(1);
    }
    return std::exchange(input_, {});
}

std::span<const std::uint8_t> LxGzipStreamBuf::Reader::next() {
    using State = quillmark::Inflater::State;
    // No limit is needed: code that reads this stream can stop when it has enough.
    constexpr std::uint64_t noLimit = std::numeric_limits<std::uint64_t>::max();
    if (!isStarted_) {
        isStarted_ = true;
        if (startsMember()) {
            member_.emplace(quillmark::Inflater::Format::GZIP, noLimit);
            member_->give(input_);
        }
    }
    if (!member_) {
        return nextPlain();
    }
    while (!isOver_) {
        const std::span<const std::uint8_t> piece = member_->next();
        if (!piece.empty()) {
            return piece;
        }
        input_ = member_->rest();
        if (member_->state() == State::END) {
            isOver_ = !startsMember();
            if (!isOver_) {
                member_.emplace(quillmark::Inflater::Format::GZIP, noLimit);
                member_->give(input_);
            }
        } else {
            if (member_->state() == State::HUNGRY) {
                load(1);
            }
            if (member_->state() != State::HUNGRY || input_.empty()) {
                throw std::ios_base::failure("The compressed data is damaged or cut short.");
            }
            member_->give(input_);
        }
    }
    if (source_.bad()) {
        throw std::ios_base::failure("What follows the compressed data cannot be read.");
    }
    return {};
}

LxGzipStreamBuf::LxGzipStreamBuf(const icu::UnicodeString& path, std::ios* stream)
    : LxGzipStreamBuf(toPath(path).c_str(), stream) {}

LxGzipStreamBuf::LxGzipStreamBuf(const char* path, std::ios* stream) : PieceStreamBuf(stream) {
    auto file = std::make_unique<LxIFileStream>(path);
    if (file->is_open()) {
        reader_ = std::make_unique<Reader>(std::move(file));
    }
}

LxGzipStreamBuf::LxGzipStreamBuf(std::istream& source, std::ios* stream)
    : PieceStreamBuf(stream), reader_(std::make_unique<Reader>(source)) {}

LxGzipStreamBuf::~LxGzipStreamBuf() = default;

std::span<const std::uint8_t> LxGzipStreamBuf::nextPiece() {
    return reader_ ? reader_->next() : std::span<const std::uint8_t>();
}

LxGzipStream::LxGzipStream(const icu::UnicodeString& path) : std::istream(nullptr), buffer_(path, this) {
    rdbuf(&buffer_);
}

LxGzipStream::LxGzipStream(const char* path) : std::istream(nullptr), buffer_(path, this) {
    rdbuf(&buffer_);
}

LxGzipStream::LxGzipStream(std::istream& source) : std::istream(nullptr), buffer_(source, this) {
    rdbuf(&buffer_);
}

LxGzipStream::~LxGzipStream() = default;

class LxGzipOStreamBuf::Writer {
public:
    explicit Writer(const std::string& path) : file_(std::in_place, path), target_(file_->stream()) {}
    explicit Writer(std::ostream& target) : target_(target) {}
    ~Writer() { deflateEnd(&deflater_); }
    Writer(const Writer&) = delete;
    Writer& operator=(const Writer&) = delete;

    bool write(std::span<char> input, bool finish);
    bool close();
    bool isGood() const { return isGood_; }

private:
    bool begin();

    std::optional<quillmark::FileReplacement> file_;
    std::ostream& target_;
    z_stream deflater_{};
    bool isInMember_ = false;
    bool hasMember_ = false;
    bool isGood_ = true;
    bool isClosed_ = false;
    std::array<char, 65536> output_;
};

bool LxGzipOStreamBuf::Writer::begin() {
    constexpr int windowBits = MAX_WBITS + 16;  // with the header and trailer of gzip
    constexpr int memoryLevel = 9;
    const bool isReady = deflater_.state ? deflateReset(&deflater_) == Z_OK
                                         : deflateInit2(&deflater_, Z_BEST_COMPRESSION, Z_DEFLATED,
                                                        windowBits, memoryLevel, Z_DEFAULT_STRATEGY) == Z_OK;
    isInMember_ = hasMember_ = isReady;
    return isReady;
}

bool LxGzipOStreamBuf::Writer::write(std::span<char> input, bool finish) {
    // A flush completes the open member. When no member is open, only the very first flush writes something:
    // an empty member, because the target has to become a gzip file.
    const bool hasWork = !input.empty() || (finish && (isInMember_ || !hasMember_));
    if (!isGood_ || isClosed_) {
        return isGood_ && !hasWork;
    }
    if (!hasWork) {
        return true;
    }
    bool isGood = isInMember_ || begin();
    isGood_ = false;  // stays false when the target throws
    deflater_.next_in = reinterpret_cast<Bytef*>(input.data());
    deflater_.avail_in = static_cast<uInt>(input.size());
    int result = Z_OK;
    do {
        deflater_.next_out = reinterpret_cast<Bytef*>(output_.data());
        deflater_.avail_out = static_cast<uInt>(output_.size());
        result = isGood ? deflate(&deflater_, finish ? Z_FINISH : Z_NO_FLUSH) : Z_MEM_ERROR;
        const std::size_t length = output_.size() - deflater_.avail_out;
        isGood = (result == Z_OK || result == Z_STREAM_END || result == Z_BUF_ERROR) &&
                 target_.write(output_.data(), static_cast<std::streamsize>(length)).good();
    } while (isGood && (finish ? result != Z_STREAM_END : deflater_.avail_out == 0));
    isInMember_ = !finish;
    isGood_ = isGood && (!finish || target_.flush().good());
    return isGood_;
}

bool LxGzipOStreamBuf::Writer::close() {
    if (!isClosed_) {
        isClosed_ = true;
        isGood_ = isGood_ && (!file_ || file_->commit());
        file_.reset();
    }
    return isGood_;
}

LxGzipOStreamBuf::LxGzipOStreamBuf(const icu::UnicodeString& path)
    : writer_(std::make_unique<Writer>(toPath(path))) {
    setp(input_.data(), input_.data() + input_.size());
}

LxGzipOStreamBuf::LxGzipOStreamBuf(std::ostream& target) : writer_(std::make_unique<Writer>(target)) {
    setp(input_.data(), input_.data() + input_.size());
}

LxGzipOStreamBuf::~LxGzipOStreamBuf() {
    try {
        static_cast<void>(close());
    } catch (...) {
        // The target throws exceptions, but a destructor can't report them.
    }
}

bool LxGzipOStreamBuf::compress(bool finish) {
    const std::span pending(pbase(), pptr());
    setp(input_.data(), input_.data() + input_.size());
    return writer_->write(pending, finish);
}

bool LxGzipOStreamBuf::close() {
    const bool isComplete = compress(true);
    return writer_->close() && isComplete;
}

LxGzipOStreamBuf::int_type LxGzipOStreamBuf::overflow(int_type character) {
    if (!compress(false)) {
        return traits_type::eof();
    }
    if (!traits_type::eq_int_type(character, traits_type::eof())) {
        *pptr() = traits_type::to_char_type(character);
        pbump(1);
    }
    return traits_type::not_eof(character);
}

int LxGzipOStreamBuf::sync() {
    return compress(true) ? 0 : -1;
}

LxGzipOStream::LxGzipOStream(const icu::UnicodeString& path) : std::ostream(nullptr), buffer_(path) {
    rdbuf(&buffer_);
}

LxGzipOStream::LxGzipOStream(std::ostream& target) : std::ostream(nullptr), buffer_(target) {
    rdbuf(&buffer_);
}

LxGzipOStream::~LxGzipOStream() = default;

void LxGzipOStream::close() {
    if (!buffer_.close()) {
        setstate(std::ios_base::failbit);
    }
}

}  // namespace TrelCommon
