// Random operations on a memory stream and on its model: a string and two positions.

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <random>
#include <sstream>

#include "common/streams/LxMemStream.h"

using std::ios_base;
using TrelCommon::LxMemStream;

namespace {

// Runs each random operation on the stream and on a simple model, and compares the results at
// once. data_ is all that the stream should hold, including what it hasn't yet fetched from a
// source. read_ and write_ are independent positions between 0 and the size of data_. After a
// difference the two no longer match, so the caller must stop at the first failure.
class Comparison {
public:
    // The block size is also the seed, so a failing run can be repeated. random_ and blockSize_
    // are set before the body calls randomText.
    Comparison(unsigned blockSize, bool withSource) : random_(blockSize), blockSize_(blockSize) {
        if (withSource) {
            data_ = randomText(3 * blockSize_);
            stream_ = std::make_unique<LxMemStream>(new std::istringstream(data_), blockSize, true);
        } else {
            stream_ = std::make_unique<LxMemStream>(nullptr, blockSize, false);
        }
    }

    // Reads and writes get two of the 14 cases each. The last case empties the stream only once in
    // 20 times, or once in 280 steps, so that content can build up.
    void step() {
        switch (below(14)) {
            case 0:
            case 1:
                return read();
            case 2:
            case 3:
                return write();
            case 4:
                return seek(ios_base::in, read_);
            case 5:
                return seek(ios_base::out, write_);
            case 6:
                return search();
            case 7:
                return skip();
            case 8:
                return takeBuffer();
            case 9:
                return copyIn();
            case 10:
                return trim();
            case 11:
                return addSource();
            case 12:
                return replaceByCopy();
            default:
                return below(20) == 0 ? remove() : abandon();
        }
    }

    // Taking the whole content must not move the read position; the model leaves read_ alone and
    // later steps would notice.
    void compareAll() {
        ASSERT_EQ(stream_->length(), size());
        std::string content;
        stream_->appendToString(content);
        ASSERT_EQ(content, data_);
    }

private:
    // Gives a number from 0 to limit - 1, so the limit must be at least 1.
    std::int64_t below(std::int64_t limit) {
        return std::uniform_int_distribution<std::int64_t>(0, limit - 1)(random_);
    }
    std::int64_t size() const { return static_cast<std::int64_t>(data_.size()); }

    // A text of few different characters, so that searches often find the beginning of what they look for.
    std::string randomText(std::int64_t longest) {
        std::string text(static_cast<std::size_t>(below(longest + 1)), ' ');
        for (char& character : text) {
            character = "ab\n\xFF"[below(4)];
        }
        return text;
    }

    // Overwrites from the write position and grows only past the end: "ab" written at 3 into
    // "abab" gives "abaab" and moves write_ to 5.
    void put(const std::string& text) {
        const auto start = static_cast<std::size_t>(write_);
        data_.resize(std::max(data_.size(), start + text.size()));
        std::copy(text.begin(), text.end(), data_.begin() + write_);
        write_ += static_cast<std::int64_t>(text.size());
    }

    void read() {
        std::string got(static_cast<std::size_t>(below(2 * blockSize_)), ' ');
        stream_->read(got.data(), static_cast<std::streamsize>(got.size()));
        const std::string expected = data_.substr(static_cast<std::size_t>(read_), got.size());
        // A read fails only if it gets less than it asked for; asking for nothing at the end is no
        // failure.
        ASSERT_EQ(stream_->fail(), expected.size() < got.size());
        got.resize(static_cast<std::size_t>(stream_->gcount()));
        ASSERT_EQ(got, expected);
        read_ += static_cast<std::int64_t>(expected.size());
        // A short read leaves state bits that would block the operations after it.
        stream_->clear();
    }

    void write() {
        const std::string text = randomText(2 * blockSize_);
        // Despite its name, append writes at the write position, so after a seek it replaces old
        // text.
        ASSERT_TRUE(stream_->append(text).good());
        put(text);
    }

    void seek(ios_base::openmode which, std::int64_t& position) {
        const ios_base::seekdir directions[] = {ios_base::beg, ios_base::cur, ios_base::end};
        const std::int64_t bases[] = {0, position, size()};
        const std::int64_t kind = below(3);
        // Targets run from -2 to one past the end, so some are impossible. With size 10, position
        // 4 and target 7, the three directions get the offsets 7, 3 and -3. An impossible target
        // gives -1 and moves nothing.
        const std::int64_t target = below(size() + 4) - 2;
        const std::streampos result =
            stream_->rdbuf()->pubseekoff(target - bases[kind], directions[kind], which);
        const bool possible = target >= 0 && target <= size();
        ASSERT_EQ(result, std::streampos(possible ? target : -1));
        position = possible ? target : position;
    }

    void search() {
        const std::string text = randomText(4);
        const std::size_t found = data_.find(text, static_cast<std::size_t>(read_));
        // std::string finds an empty text anywhere, but the stream never does. After a match the
        // read position is at its start, otherwise it stays.
        const bool expected = !text.empty() && found != std::string::npos;
        ASSERT_EQ(stream_->searchSeek(text.c_str(), static_cast<unsigned>(text.size())), expected);
        read_ = expected ? static_cast<std::int64_t>(found) : read_;
        ASSERT_EQ(stream_->tellg(), std::streampos(read_));
    }

    void skip() {
        // Half of the time the text is what comes next, because random texts would seldom match.
        // At the end this text is empty, which must count as no match.
        const std::string text = below(2) ? randomText(3) : data_.substr(static_cast<std::size_t>(read_), 9);
        const bool expected =
            !text.empty() && data_.compare(static_cast<std::size_t>(read_), text.size(), text) == 0;
        ASSERT_EQ(stream_->skipSeek(text.c_str(), static_cast<unsigned>(text.size())), expected);
        read_ += expected ? static_cast<std::int64_t>(text.size()) : 0;
    }

    void takeBuffer() {
        const char* bytes;
        const unsigned count = stream_->getBuffer(bytes);
        // The stream decides how much it hands out, so the model accepts any length, but zero only
        // at the end.
        ASSERT_EQ(count == 0, read_ == size());
        ASSERT_EQ(std::string(bytes, count), data_.substr(static_cast<std::size_t>(read_), count));
        read_ += count;
    }

    void copyIn() {
        const std::string text = randomText(2 * blockSize_);
        std::istringstream in(text);
        // The maximum may be zero or more than the text has; the smaller of the two lengths is
        // copied.
        const std::int64_t maximum = below(2 * blockSize_);
        const std::string expected = text.substr(0, static_cast<std::size_t>(maximum));
        ASSERT_EQ(stream_->copyStream(in, maximum), static_cast<std::int64_t>(expected.size()));
        put(expected);
    }

    void trim() {
        // The target lies between one past the end and a block before it. Targets that are
        // negative or not below the size must change nothing; otherwise positions behind the new
        // end move back to it.
        const std::int64_t target = size() - below(blockSize_ + 2) + 1;
        stream_->trim(target);
        if (target >= 0 && target < size()) {
            data_.resize(static_cast<std::size_t>(target));
            read_ = std::min(read_, target);
            write_ = std::min(write_, target);
        }
    }

    void addSource() {
        const std::string text = randomText(blockSize_);
        stream_->setSource(new std::istringstream(text), true);
        // A new source continues the content at its end, and both positions stay.
        data_ += text;
    }

    void replaceByCopy() {
        if (below(10) == 0) {
            // The copy is made before the old stream is deleted. It must have the same content and
            // positions and work without the original.
            stream_ = std::make_unique<LxMemStream>(*stream_);
        }
    }

    void abandon() {
        stream_->tellg();  // moves from the end of a block to the next block
        stream_->abandonBuffer();
        // Only whole blocks before the read position go. With blocks of 3 and read_ at 7, 6 bytes
        // are dropped and read_ becomes 1; a write position of 4 lay in the dropped part and
        // becomes 0.
        const std::int64_t gone = read_ / blockSize_ * blockSize_;
        data_.erase(0, static_cast<std::size_t>(gone));
        read_ -= gone;
        write_ = std::max<std::int64_t>(write_ - gone, 0);
    }

    void remove() {
        stream_->remove();
        data_.clear();
        read_ = write_ = 0;
    }

    std::mt19937 random_;
    std::int64_t blockSize_;
    std::unique_ptr<LxMemStream> stream_;
    std::string data_;
    std::int64_t read_ = 0, write_ = 0;
};

}  // namespace

TEST(MemoryStreamModel, AgreesOverRandomOperations) {
    // With the tiny blocks, nearly every operation crosses the border of a block.
    for (const unsigned blockSize : {2, 3, 7, 8192}) {
        for (const bool withSource : {false, true}) {
            SCOPED_TRACE(testing::Message() << blockSize << (withSource ? " with source" : ""));
            Comparison comparison(blockSize, withSource);
            for (int i = 0; i < 12500; ++i) {
                comparison.step();
                // Comparing everything takes time in proportion to the content, so it is done only
                // every 50 steps.
                if (i % 50 == 49) {
                    comparison.compareAll();
                }
                // An ASSERT in a method of Comparison leaves only that method, so the loop must
                // ask for failures itself to stop.
                ASSERT_FALSE(testing::Test::HasFailure()) << "step " << i;
            }
        }
    }
}
