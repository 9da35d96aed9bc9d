#include "pdfbase/syntax/byteCursor.h"

#include <gtest/gtest.h>

#include <sstream>
#include <stdexcept>

using namespace PDF_Base;

namespace {

std::string manyBytes() {
    std::string bytes;
    for (int i = 0; i < 100000; ++i) {
        bytes += static_cast<char>(i * 7 + i / 256);
    }
    return bytes;
}

// Throws an exception after its last byte, like a download that breaks off.
struct BrokenBuffer : std::stringbuf {
    using std::stringbuf::stringbuf;
    int_type underflow() override {
        const int_type c = std::stringbuf::underflow();
        return c == traits_type::eof() ? throw std::runtime_error("broken off") : c;
    }
    std::streamsize xsgetn(char* to, std::streamsize count) override {
        return std::streambuf::xsgetn(to, count);
    }
};

}  // namespace

TEST(ByteCursor, ReadsAnywhereWhileOthersUseTheStream) {
    const std::string bytes = manyBytes();
    std::istringstream source(bytes);
    ByteCursor fromStream(source), fromMemory(bytes);
    for (ByteCursor* cursor : {&fromStream, &fromMemory}) {
        std::string read;
        for (int c = cursor->get(); c != ByteCursor::atEnd; c = cursor->get()) {
            read += static_cast<char>(c);
            if (read.size() % 5000 == 0) {
                source.seekg(3);
                const PositionGuard guard(*cursor);
                cursor->seek(99999);
                EXPECT_EQ(cursor->get(), static_cast<unsigned char>(bytes.back()));
                EXPECT_EQ(cursor->get(), ByteCursor::atEnd);
            }
        }
        EXPECT_TRUE(read == bytes);
        EXPECT_EQ(cursor->position(), 100000);
        cursor->seek(5000000000);
        EXPECT_EQ(cursor->peek(), ByteCursor::atEnd);
        cursor->seek(1);
        EXPECT_EQ(cursor->get(), static_cast<unsigned char>(bytes[1]));
        EXPECT_FALSE(cursor->failed());
    }
}

TEST(ByteCursor, ABrokenSourceIsNoEnd) {
    BrokenBuffer buffer("abc");
    std::istream source(&buffer);
    ByteCursor cursor(source);
    EXPECT_EQ(cursor.get(), 'a');
    cursor.seek(2);
    EXPECT_EQ(cursor.get(), 'c');
    EXPECT_EQ(cursor.get(), ByteCursor::atEnd);
    EXPECT_TRUE(cursor.failed());
}
