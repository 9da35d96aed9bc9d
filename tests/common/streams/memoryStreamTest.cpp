/*
 * Checks how an LxMemStream keeps what its sources deliver in memory blocks and reads it back,
 * with LxMemStreamBuf as its buffer. The helpers build a source that throws after a chosen number
 * of bytes, with a second source queued behind it. The tests on it expect the delivered bytes to
 * stay readable and the failure to show as bad(), not as an end. The other tests use intact
 * sources, often with tiny blocks, so that searches, steps back and changes of source meet block
 * borders within short texts.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <memory>
#include <sstream>
#include <stdexcept>

#include "common/streams/LxMemStream.h"

using std::ios_base;
using TrelCommon::LxMemStream;
using TrelCommon::LxMemStreamBuf;

namespace {

// Character i is the digit i % 10, so digits(12) gives "012345678901". A lost or repeated byte
// therefore shows in a comparison.
std::string digits(std::size_t length) {
    std::string text;
    for (std::size_t i = 0; i < length; ++i) {
        text += static_cast<char>('0' + i % 10);
    }
    return text;
}

// The loop stops at an end and at a failure alike, so callers look at bad() or eof() afterwards.
// It leaves failbit set, and seekg() works again only after clear().
std::string readRest(std::istream& in) {
    std::string text;
    for (char c; in.get(c);) {
        text += c;
    }
    return text;
}

// A connection that breaks after some bytes, which it hands out in small portions.
class BrokenSource : public std::istream {
public:
    // The base class is built before buffer_ exists, so it starts without a buffer. The later
    // rdbuf() call also clears the badbit that the null buffer had set.
    BrokenSource(std::string bytes, bool& deleted)
        : std::istream(nullptr), buffer_(bytes), deleted_(deleted) {
        rdbuf(&buffer_);
    }
    ~BrokenSource() override { deleted_ = true; }

private:
    class Buffer : public std::streambuf {
    public:
        explicit Buffer(std::string bytes) : bytes_(std::move(bytes)) {}

    protected:
        // Hands out at most 5 bytes a call: 19 bytes come as 5, 5, 5 and 4, and the next call
        // throws. The get area points straight into bytes_, which must stay unchanged while it is
        // read.
        int_type underflow() override {
            const std::size_t length = std::min<std::size_t>(5, bytes_.size() - given_);
            if (length == 0) {
                throw std::runtime_error("connection lost");
            }
            setg(bytes_.data() + given_, bytes_.data() + given_, bytes_.data() + given_ + length);
            given_ += length;
            return traits_type::to_int_type(*gptr());
        }

    private:
        std::string bytes_;
        std::size_t given_ = 0;
    };

    Buffer buffer_;
    bool& deleted_;
};

// The flags stand before the stream, so they are set to false before the sources refer to them and
// still exist when the stream's destructor deletes a source.
struct BrokenStream {
    explicit BrokenStream(std::size_t length)
        : stream(new BrokenSource(digits(length), brokenDeleted), 8, true) {
        stream.setSource(new BrokenSource("behind", behindDeleted), true);
    }
    bool brokenDeleted = false, behindDeleted = false;
    LxMemStream stream;
};

}  // namespace

TEST(MemoryStream, CutOffSourceIsNoEnd) {
    // With portions of 5 and blocks of 8, the source fails at once, inside the first block,
    // exactly after one or two full blocks, or 3 bytes into the third.
    for (const std::size_t length : {0, 5, 8, 16, 19}) {
        SCOPED_TRACE(length);
        {
            BrokenStream broken(length);
            EXPECT_EQ(readRest(broken.stream), digits(length));
            EXPECT_TRUE(broken.stream.bad());
            // Both sources must be gone while the stream still lives, the second one without
            // having given a byte.
            EXPECT_TRUE(broken.brokenDeleted && broken.behindDeleted);
            if (length > 0) {
                broken.stream.clear();
                EXPECT_EQ(broken.stream.seekg(0).get(), '0');
                EXPECT_TRUE(broken.stream.good());
            }
            // The copy has no source left to ask, so it must take over the failure along with the
            // bytes.
            LxMemStream copy(broken.stream);
            if (length > 0) {
                copy.seekg(0);
            }
            EXPECT_EQ(readRest(copy), digits(length));
            EXPECT_TRUE(copy.bad());
            // remove() drops the bytes and the remembered failure, so the next read meets an
            // ordinary end.
            copy.remove();
            EXPECT_EQ(copy.get(), EOF);
            EXPECT_FALSE(copy.bad());
        }
        BrokenStream inOneBlock(length);
        std::string block(100, ' ');
        inOneBlock.stream.read(block.data(), 100);
        EXPECT_EQ(block.substr(0, static_cast<std::size_t>(inOneBlock.stream.gcount())), digits(length));
        EXPECT_TRUE(inOneBlock.stream.bad());
        // Where the data would have ended is unknown, so no position can be counted from there,
        // not even one that falls on a delivered byte.
        for (const std::streamoff offset : {-1, 0}) {
            BrokenStream broken(length);
            EXPECT_TRUE(broken.stream.seekg(offset, ios_base::end).fail());
        }
        BrokenStream sought(length);
        EXPECT_TRUE(sought.stream.seekg(static_cast<std::streamoff>(length)).fail());
        BrokenStream measured(length);
        EXPECT_EQ(measured.stream.length(), static_cast<std::int64_t>(length));
        EXPECT_TRUE(measured.stream.bad());
        BrokenStream taken(length);
        std::string text;
        taken.stream.appendToString(text);
        EXPECT_EQ(text, digits(length));
        EXPECT_TRUE(taken.stream.bad());
        BrokenStream searched(length);
        EXPECT_FALSE(searched.stream.searchSeek("behind"));
        EXPECT_FALSE(searched.stream.skipSeek((digits(length) + "behind").c_str()));
        const char* bytes;
        // text still holds the digits from above. It becomes empty only if the blocks cover all of
        // them, which shows that the two failed searches left the position at the start.
        for (unsigned count; (count = searched.stream.getBuffer(bytes)) > 0;) {
            text.erase(0, count);
        }
        EXPECT_EQ(text, "");
        EXPECT_TRUE(searched.stream.bad());
    }
    // Trimming to 19 keeps every byte and the failure behind them. Trimming to 18 cuts in front of
    // the failure, which turns position 18 into a normal end.
    BrokenStream cut(19);
    cut.stream.trim(19);
    EXPECT_TRUE(cut.stream.seekg(0, ios_base::end).fail());
    cut.stream.clear();
    cut.stream.trim(18);
    EXPECT_TRUE(cut.stream.seekg(0, ios_base::end).good());
    EXPECT_FALSE(cut.stream.isEmpty());
    EXPECT_TRUE(cut.stream.good());
}

TEST(MemoryStream, SourcesFollowEachOther) {
    std::istringstream first("abcd"), second("ef"), used("x");
    // The second get() runs into the end, so this source has nothing left to give. Like the null
    // source, it must be passed over without ending the stream.
    used.get(), used.get();
    LxMemStream stream(&first, 4);
    stream.setSource(&used, false);
    stream.setSource(nullptr, true);
    stream.setSource(&second, false);
    EXPECT_EQ(readRest(stream), "abcdef");
    EXPECT_TRUE(stream.eof() && !stream.bad());
    std::istringstream late("gh");
    stream.setSource(&late, false);
    stream.clear();
    EXPECT_EQ(readRest(stream), "gh");
    EXPECT_EQ(stream.length(), 8);

    // A source that throws at its end isn't broken.
    std::istringstream throwing("abcd");
    throwing.exceptions(ios_base::failbit | ios_base::eofbit);
    // Blocks of 3 leave a single byte for the second block, and "d" must survive although the
    // source throws there.
    LxMemStream over(&throwing, 3);
    EXPECT_EQ(readRest(over), "abcd");
    EXPECT_FALSE(over.bad());
}

TEST(MemoryStream, ReadsSequentiallyInTwoBlocks) {
    std::istringstream source(digits(1000));
    LxMemStream stream(&source, 10);
    stream.setKeepMemory(false);
    EXPECT_EQ(readRest(stream), digits(1000));
    // Without kept memory, length() counts only what is still held, here at most two blocks of 10.
    EXPECT_LE(stream.length(), 20);
}

TEST(MemoryStream, SearchesAcrossBlocks) {
    std::istringstream source("ab\r\n\r\ncd aabaab!");
    LxMemStream stream(&source, 4);
    stream.seekEOL();
    EXPECT_EQ(stream.tellg(), std::streampos(6));
    // The "aab" at 9 runs over the block border at 12 and then fails on its fourth character. The
    // search must go back and find the match that begins at 12.
    EXPECT_TRUE(stream.searchSeek("aab!"));
    EXPECT_EQ(stream.tellg(), std::streampos(12));
    EXPECT_FALSE(stream.skipSeek("aab?"));
    EXPECT_FALSE(stream.searchSeek(""));
    EXPECT_EQ(stream.tellg(), std::streampos(12));
    // Only the first 3 characters are compared and skipped, which leads from 12 to the "!" at 15.
    EXPECT_TRUE(stream.skipSeek("aab?", 3));
    EXPECT_EQ(stream.get(), '!');
    stream.seekg(9);
    stream.seekEOL();
    EXPECT_EQ(stream.get(), EOF);
}

TEST(MemoryStream, HandsOutBlocks) {
    std::istringstream source(digits(20000));
    LxMemStream stream(&source);
    const char* bytes;
    for (const unsigned expected : {8192, 8192, 3616, 0}) {
        EXPECT_EQ(stream.getBuffer(bytes), expected);
    }
}

TEST(MemoryStream, StepsBackWithoutChangingTheData) {
    std::istringstream source("abcdef");
    LxMemStream stream(&source, 3);
    stream.seekg(3);
    // Position 3 begins the second block. putback() steps back into the first one but ignores the
    // "x", so "c" is read again. unget(), which names no character, fails at the same place.
    EXPECT_TRUE(stream.putback('x').good());
    EXPECT_EQ(stream.get(), 'c');
    EXPECT_EQ(stream.get(), 'd');
    stream.seekg(3);
    EXPECT_TRUE(stream.unget().fail());
    stream.clear();
    stream.seekg(0);
    EXPECT_TRUE(stream.putback('x').fail());
}

TEST(MemoryStream, RefusesImpossiblePositions) {
    LxMemStreamBuf buffer(nullptr, 0, false);  // a block size of 0 is replaced by a larger one
    EXPECT_EQ(buffer.sputn("abc", 3), 3);
    const std::streampos nowhere(std::streamoff(-1));
    EXPECT_EQ(buffer.pubseekoff(1, ios_base::beg), std::streampos(1));
    EXPECT_EQ(buffer.pubseekoff(-1, ios_base::beg), nowhere);
    EXPECT_EQ(buffer.pubseekoff(4, ios_base::beg), nowhere);
    // The position is 1 here, so adding the largest offset would overflow. Refused seeks must not
    // move it, which the final sgetc() confirms.
    EXPECT_EQ(buffer.pubseekoff(std::numeric_limits<std::streamoff>::max(), ios_base::cur), nowhere);
    EXPECT_EQ(buffer.pubseekoff(0, static_cast<ios_base::seekdir>(7)), nowhere);
    EXPECT_EQ(buffer.sgetc(), 'b');
}
