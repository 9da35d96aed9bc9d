/*
 * Checks two small helpers: reading big-endian numbers of a given width from bytes, and handles
 * whose copies share one object or one array.
 */
#include <gtest/gtest.h>

#include <vector>

#include "pdfbase/codecs/bigEndianField.h"
#include "pdfbase/fonts/sharedHandles.h"

using namespace PDF_Base;

TEST(SmallValues, BigEndianFields) {
    const std::vector<std::uint8_t> data = {1, 2, 3, 255, 255, 255, 255, 255, 255, 255, 255};
    std::size_t position = 0;
    std::uint64_t value = 9;
    // A field of width 0 succeeds, sets the value to 0 and uses no bytes.
    EXPECT_TRUE(readBigEndianField(data, position, 0, value));
    EXPECT_EQ(value, 0u);
    EXPECT_TRUE(readBigEndianField(data, position, 3, value));
    // The bytes 1, 2, 3 give 1 * 65536 + 2 * 256 + 3 = 66051.
    EXPECT_EQ(value, 66051u);
    EXPECT_TRUE(readBigEndianField(data, position, 8, value));
    EXPECT_EQ(value, UINT64_MAX);
    EXPECT_EQ(position, 11u);
    EXPECT_FALSE(readBigEndianField(data, position, 1, value));
    position = 0;
    // The data has 11 bytes, but 9 don't fit into 64 bits. The failed read leaves the position
    // alone.
    EXPECT_FALSE(readBigEndianField(data, position, 9, value));
    EXPECT_EQ(position, 0u);
}

TEST(SmallValues, HandlesShareWhatTheyHold) {
    bool alive = true;
    // The destructor clears the flag outside, so the test sees when the object dies.
    struct Watched {
        bool& alive;
        ~Watched() { alive = false; }
    };
    {
        const CountedPtr<Watched> first(new Watched{alive});
        { const CountedPtr<Watched> second(first); }
        EXPECT_TRUE(alive);
    }
    EXPECT_FALSE(alive);

    const multi_array<int, 1> row(10);
    const multi_array<int, 1> same = row;
    same.data()[9] = 4;
    EXPECT_EQ(row.data()[9], 4);
    // Dimensions are counted from 1.
    EXPECT_EQ(row.shape(1), 10u);
    const multi_array<float, 2> table(2, 3);
    table.data()[1][2] = 1.5f;
    EXPECT_EQ(table.data()[1][2], 1.5f);
    EXPECT_EQ(table.shape(2), 3u);
}
