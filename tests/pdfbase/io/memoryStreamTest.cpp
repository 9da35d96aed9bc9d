/*
 * Checks the two in-memory streams through their public iostream interface, mostly against a
 * std::string that holds the expected content. The generated bytes come from numbered(), and the
 * sources are either string streams or BrokenSource, which throws instead of reporting an end. The
 * tests cover separate get and put positions, reading on demand across block borders, the
 * difference between an end and a failure, and giving up memory. Many steps fail on purpose, so
 * clear() has to come before the next call on the same stream.
 */
#include "pdfbase/io/memoryStream.h"

#include <gtest/gtest.h>

#include <random>
#include <sstream>
#include <string>
#include <utility>

#include "pdfbase/io/blockStream.h"

using PDF_Base::MemStrStream;
using PDF_Base::PDFMemStream;

namespace {

// The pattern repeats only after 1792 bytes (7 * 256), which does not divide a block of 8192, so a
// swapped or repeated block shows up in a comparison.
std::string numbered(std::size_t length) {
    std::string text(length, '\0');
    for (std::size_t i = 0; i < length; ++i) {
        text[i] = static_cast<char>(i * 31 / 7);
    }
    return text;
}

// Delivers its text and then breaks, as a lost connection does.
class BrokenSource : public std::streambuf {
public:
    explicit BrokenSource(std::string text) : text_(std::move(text)) {
        // The get area points into text_ itself, so the text must stay unchanged while the buffer
        // is in use.
        setg(text_.data(), text_.data(), text_.data() + text_.size());
    }
    // Runs once the text is used up. An istream catches the exception and sets badbit, whereas a
    // normal end would set eofbit.
    int_type underflow() override { throw std::runtime_error("connection lost"); }

private:
    std::string text_;
};

}  // namespace

TEST(MemoryStream, AgreesWithAString) {
    std::mt19937 random(11);
    for (const int blockSize : {2, 7, 8192}) {
        for (const std::size_t sourceLength : {0U, 14U, 20000U}) {
            std::string model = numbered(sourceLength);
            std::istringstream source(model);
            PDFMemStream stream(sourceLength == 0 ? nullptr : &source, blockSize);
            std::size_t get = 0, put = 0;
            for (int step = 0; step < 20000; ++step) {
                // Lengths reach almost three blocks for the small sizes: block size 7 gives 0 to
                // 20 bytes, so one call can cross several borders. Zero is included.
                const std::size_t length =
                    random() % (3 * static_cast<std::size_t>(std::min(blockSize, 100)));
                // The target may be one more than the size, which is the nearest position that a
                // seek must refuse.
                const std::size_t target = random() % (model.size() + 2);
                switch (random() % 6) {
                    case 0:
                    case 1: {
                        std::string read(length, '\0');
                        stream.read(read.data(), static_cast<std::streamsize>(length));
                        // A read at the end is short, and gcount() cuts the buffer to what
                        // arrived, just as substr() cuts the model.
                        read.resize(static_cast<std::size_t>(stream.gcount()));
                        ASSERT_EQ(read, model.substr(get, length));
                        get += read.size();
                        break;
                    }
                    case 2: {
                        // Stops the model from growing without limit over the 20000 steps.
                        if (model.size() > 50000) {
                            break;
                        }
                        const std::string bytes = numbered(length);
                        stream.write(bytes.data(), static_cast<std::streamsize>(length));
                        // A write overwrites first and then extends. With 14 bytes, put at 12 and
                        // length 5, two bytes are replaced and the size becomes 17.
                        model.replace(put, std::min(length, model.size() - put), bytes);
                        put += length;
                        break;
                    }
                    case 3:
                        stream.seekg(static_cast<std::streamoff>(target));
                        ASSERT_EQ(stream.good(), target <= model.size());
                        get = target <= model.size() ? target : get;
                        break;
                    case 4:
                        stream.seekp(-static_cast<std::streamoff>(target), std::ios::end);
                        ASSERT_EQ(stream.good(), target <= model.size());
                        // A refused seek leaves the position where it was, so the model keeps its
                        // old value too.
                        put = target <= model.size() ? model.size() - target : put;
                        break;
                    case 5:
                        if (get > 0) {
                            ASSERT_TRUE(stream.unget());
                            --get;
                        }
                        break;
                }
                // A short read or refused seek leaves failbit set, and tellg() and tellp() would
                // then return -1 instead of the position.
                stream.clear();
                ASSERT_EQ(stream.tellg(), static_cast<std::streamoff>(get));
                ASSERT_EQ(stream.tellp(), static_cast<std::streamoff>(put));
            }
            EXPECT_EQ(stream.length(), static_cast<std::int64_t>(model.size()));
        }
    }
}

TEST(MemoryStream, SearchesAForwardSource) {
    // 20000 ends inside a third block, 16384 fills exactly two, and 0 has no block at all.
    for (const std::size_t length : {20000U, 16384U, 0U}) {
        std::istringstream source(numbered(length));
        PDFMemStream stream(&source, 8192);
        EXPECT_EQ(stream.length(), static_cast<std::int64_t>(length));
        stream.seekg(static_cast<std::streamoff>(length));
        EXPECT_TRUE(stream.good());
        EXPECT_EQ(stream.get(), EOF);
        EXPECT_FALSE(stream.bad());
        stream.clear();
        EXPECT_FALSE(stream.seekg(static_cast<std::streamoff>(length) + 1));
    }
}

TEST(MemoryStream, AnInterruptedSourceIsNoEnd) {
    BrokenSource buffer(numbered(10000));
    std::istream source(&buffer);
    PDFMemStream stream(&source, 8192);
    std::string read(20000, '\0');
    EXPECT_TRUE(stream.read(read.data(), 20000).bad());
    stream.clear();
    stream.seekg(0);
    // The 10000 bytes delivered before the failure must survive it, including the 1808 in the
    // unfinished second block.
    EXPECT_TRUE(stream.read(read.data(), 10000));
    EXPECT_EQ(read.substr(0, 10000), numbered(10000));
    stream.get();
    EXPECT_TRUE(stream.bad());
    stream.clear();
    EXPECT_FALSE(stream.seekg(0, std::ios::end));
    stream.clear();
    // The length counts what arrived, and badbit tells the caller that this is not the true end.
    EXPECT_EQ(stream.length(), 10000);
    EXPECT_TRUE(stream.bad());

    BrokenSource second(numbered(10));
    std::istream other(&second);
    // No read is made here, so the constructor itself must already have met the failure.
    EXPECT_TRUE(MemStrStream(&other).bad());
}

TEST(MemoryStream, GivesUpOnlyWhatHasBeenRead) {
    const std::string text = numbered(1000);
    std::istringstream source(text);
    PDFMemStream stream(&source, 10);
    stream.setKeepMemory(false);
    std::string head(25, '\0'), rest(1000, '\0');
    stream.read(head.data(), 25);
    EXPECT_EQ(stream.length(), 1000);  // length() reads the whole source
    stream.read(rest.data(), 1000);
    // After 25 bytes of head, 975 remain. They must still be there although length() has gone
    // through the whole source.
    EXPECT_EQ(head + rest.substr(0, static_cast<std::size_t>(stream.gcount())), text);
    stream.clear();
    EXPECT_FALSE(stream.seekg(0));  // the stream has given up its first bytes

    std::istringstream again(text);
    BrokenSource unseekable(text);
    std::istream other(&unseekable);
    // The first source can seek, so it may restart after 100 bytes, ten blocks. BrokenSource
    // cannot seek, and its 5 bytes lie within the first block of 10.
    for (const auto& [from, alreadyRead] : {std::pair<std::istream*, int>(&again, 100), {&other, 5}}) {
        PDFMemStream restarted(from, 10);
        restarted.setKeepMemory(false);
        restarted.read(rest.data(), alreadyRead);
        restarted.initializeBuffer();
        restarted.read(rest.data(), 1000);
        // The count matters because rest still holds the text from the round before, so a read
        // that delivered nothing could pass the comparison alone.
        EXPECT_EQ(restarted.gcount(), 1000);
        EXPECT_EQ(rest, text);
    }
}

TEST(BlockStream, KeepsTwoPositions) {
    const std::string text = numbered(10000);
    std::istringstream source(text);
    MemStrStream stream(&source);
    EXPECT_EQ(stream.pcount(), 10000);
    stream.seekp(4130);
    // Two bytes fill the first block and three go into the next.
    stream.write("12345", 5);  // a block has 4132 bytes, so this text goes into two blocks
    EXPECT_EQ(stream.pcount(), 10000);
    EXPECT_EQ(stream.rdbuf()->pubseekoff(7, std::ios::beg), 7);  // a seek of both positions moves neither
    EXPECT_EQ(stream.tellp(), 4135);
    std::string read(10000, '\0');
    stream.read(read.data(), 10000);
    EXPECT_EQ(read, std::string(text).replace(4130, 5, "12345"));
    EXPECT_EQ(stream.get(), EOF);
    stream.clear();
    EXPECT_FALSE(stream.seekg(10001));
    stream.clear();
    EXPECT_EQ(stream.getGzipStream(), nullptr);
    // The earlier read had left the get position at 10000, so getGzipStream() is expected to bring
    // it back to the start even when it returns null.
    EXPECT_EQ(stream.tellg(), 0);
    stream.initializeBuffer();
    // Here initializeBuffer() empties the stream, unlike PDFMemStream, which starts again from its
    // source.
    EXPECT_EQ(stream.pcount(), 0);
    EXPECT_EQ(stream.get(), EOF);
}
