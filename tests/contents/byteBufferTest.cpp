/*
 * Checks how ByteBuffer turns numbers, characters and texts into bytes, and how it hands them out
 * again. The append() calls return the buffer, so most tests chain them and compare the whole
 * result.
 */
#include "contents/byteBuffer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <sstream>
#include <stdexcept>

#include "support/germanLocale.h"

using PDF_Base::ByteBuffer;

namespace {

struct NumberCase {
    double value;
    int precision;
    std::string text;
};

TEST(ByteBuffer, writesNumbersWithoutExponentInAnyLocale) {
    const GermanLocale locale;
    // Numbers get a blank in front and a decimal point even in the German locale. Trailing zeros
    // are dropped and a negative zero loses its sign. At five places 0.000015 is rounded up to
    // 0.00002, but 0.0000099 is below the smallest step and gives 0.
    const NumberCase cases[] = {
        {10, 5, " 10"},           {0.5, 5, " 0.5"},        {-2.25, 5, " -2.25"},
        {1.0 / 3, 5, " 0.33333"}, {12.300001, 5, " 12.3"}, {0.000015, 5, " 0.00002"},
        {0.00001, 5, " 0.00001"}, {0.0000099, 5, " 0"},    {-0.0, 5, " 0"},
        {-0.000004, 5, " 0"},     {0.1F, 5, " 0.1"},       {1234567.5, 5, " 1234567.5"},
        {1.0 / 3, 2, " 0.33"},    {100, 0, " 100"},        {100, 5, " 100"},
        {100, -7, " 100"},        {0.5, 99, " 0.5"},
    };
    for (const NumberCase& number : cases) {
        EXPECT_EQ(ByteBuffer().append(number.value, number.precision).toString(), number.text);
    }
    // The blank, the minus sign and 309 digits make 311.
    EXPECT_EQ(ByteBuffer().append(-std::numeric_limits<double>::max(), 30).size(), 311U);
    EXPECT_EQ(ByteBuffer().append(100).append(0.1F).toString(), " 100 0.1");
}

TEST(ByteBuffer, refusesWhatIsNoNumber) {
    ByteBuffer buffer;
    for (const double value : {std::nan(""), HUGE_VAL, -HUGE_VAL}) {
        EXPECT_THROW(buffer.append(value), std::runtime_error);
    }
    // The refused values have not even left their blank behind.
    EXPECT_EQ(buffer.size(), 0U);
}

TEST(ByteBuffer, takesItsPrecisionFromTheClass) {
    ByteBuffer::HIGH_PRECISION = 2;
    const std::string text = ByteBuffer().append(1.0 / 3).toString();
    // The precision is shared by all buffers, so it is put back before the check, or later tests
    // would round to two places.
    ByteBuffer::HIGH_PRECISION = 5;
    EXPECT_EQ(text, " 0.33");
}

TEST(ByteBuffer, putsBlanksInFrontOfCTextsOnly) {
    ByteBuffer other;
    other.append('q').append('\n');
    ByteBuffer buffer;
    buffer.append("re").append(std::string("re")).append("xaby", 1, 2).append(other);
    // Only the low byte 0x41 is kept, which is A.
    buffer.write(0x141);
    buffer.append(static_cast<unsigned char>('a'));
    buffer.appendHex('a');
    EXPECT_EQ(buffer.toString(), " rereabq\nA 97");
    EXPECT_EQ(other.size(), 2U);
}

TEST(ByteBuffer, handsOutCopies) {
    ByteBuffer buffer;
    EXPECT_EQ(buffer.size(), 0U);
    buffer.append('a');
    EXPECT_EQ(*buffer.getBuffer(), 'a');
    buffer.append('\0').append('b');
    // The zero byte is part of the contents, so the length has to come from size().
    EXPECT_EQ(std::string(buffer.getBuffer(), buffer.size()), std::string("a\0b", 3));
    std::ostringstream output;
    buffer.writeTo(output);
    EXPECT_EQ(output.str(), buffer.toByteArray());
    buffer.reset();
    EXPECT_EQ(buffer.size(), 0U);
}

}  // namespace
