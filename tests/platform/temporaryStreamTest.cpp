#include "platform/temporaryStream.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <sstream>

using quillmark::TemporaryStream;

// A stream that grows moves from memory into a file. It must still give back the same bytes.
TEST(TemporaryStream, ReadsBackWhatWasWritten) {
    std::mt19937 random(1);
    const auto upTo = [&random](std::size_t most) { return random() % (most + 1); };
    TemporaryStream stream;
    std::string expected;
    const auto compareAt = [&](std::size_t place, std::size_t count) {
        std::string read(count, '?');
        stream.clear();
        stream.seekg(static_cast<std::streamoff>(place));
        stream.read(read.data(), static_cast<std::streamsize>(count));
        read.resize(static_cast<std::size_t>(stream.gcount()));
        EXPECT_TRUE(read == expected.substr(place, count)) << place << " " << count;
    };
    for (int turn = 0; turn < 300; ++turn) {
        const std::size_t place = upTo(expected.size() + (turn % 10 == 0 ? 3'000'000 : 0));
        const std::string piece(upTo(turn % 3 == 0 ? 300'000 : 50), static_cast<char>('a' + turn % 26));
        stream.clear();
        stream.seekp(static_cast<std::streamoff>(place));
        stream << piece;
        if (!piece.empty()) {
            expected.resize(std::max(expected.size(), place + piece.size()));
            expected.replace(place, piece.size(), piece);
        }
        const std::size_t start = upTo(expected.size());
        compareAt(start, upTo(200'000));
        // The next place is near the last one, so its first bytes may still be in the buffer.
        compareAt(std::min(start + upTo(9'000), expected.size()), upTo(200'000));
    }
    EXPECT_GT(expected.size(), 5'000'000u);
    compareAt(0, expected.size() + 1);
    EXPECT_EQ(stream.failure(), "");
}

TEST(TemporaryStream, HoldsAWholeSourceOrNothing) {
    class Source : public std::stringbuf {
    public:
        Source(const std::string& text, bool breaks) : std::stringbuf(text, std::ios::in), breaks_(breaks) {}
        int_type underflow() override {
            const int_type next = std::stringbuf::underflow();
            return next == traits_type::eof() && breaks_ ? throw std::runtime_error("broken") : next;
        }

    private:
        bool breaks_;
    };
    for (const std::size_t size : {0, 10, 10'000'000}) {
        const std::string text(size, 'x');
        for (const bool breaks : {false, true}) {
            Source source(text, breaks);
            TemporaryStream stream(std::make_unique<std::istream>(&source));
            stream.seekg(0, std::ios::end);
            EXPECT_EQ(stream.tellg(), breaks ? -1 : static_cast<std::streamoff>(size));
            stream.clear();
            stream.seekg(0);
            std::string read(size + 1, '?');
            stream.read(read.data(), std::ssize(read));
            EXPECT_EQ(stream.bad(), breaks);
            EXPECT_EQ(stream.gcount(), breaks ? 0 : static_cast<std::streamsize>(size));
            EXPECT_EQ(stream.failure(), "") << "the bytes could be stored, even if the source broke off";
        }
    }
}
