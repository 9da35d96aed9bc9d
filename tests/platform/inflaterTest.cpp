/*
 * Packs sample data with zlib itself and checks that the Inflater restores it in each of its three
 * formats, however the input is cut into blocks. The helper inflated alternates between give and
 * next until the input is used up; the tests then look at state and rest. Further cases stop at a
 * size limit, at missing input and at damage.
 */
#include "platform/inflater.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <string>
#include <utility>
#include <vector>

using quillmark::Inflater;
using Bytes = std::vector<std::uint8_t>;

namespace {

Bytes deflated(const Bytes& data, int windowBits) {
    z_stream stream{};
    deflateInit2(&stream, 9, Z_DEFLATED, windowBits, 8, Z_DEFAULT_STRATEGY);
    // Enough room for the whole result, since a single deflate call with Z_FINISH must reach the
    // end.
    Bytes result(deflateBound(&stream, data.size()) + 32);
    stream.next_in = const_cast<Bytef*>(data.data());
    stream.avail_in = static_cast<uInt>(data.size());
    stream.next_out = result.data();
    stream.avail_out = static_cast<uInt>(result.size());
    EXPECT_EQ(deflate(&stream, Z_FINISH), Z_STREAM_END);
    result.resize(stream.total_out);
    deflateEnd(&stream);
    return result;
}

// Gives the input to the inflater in blocks of `block` bytes. Returns all that comes out.
Bytes inflated(Inflater& inflater, std::span<const std::uint8_t> input, std::size_t block) {
    Bytes result;
    while (!input.empty()) {
        // The last block may be shorter. A block size of 0 would never use up the input and loop
        // forever.
        const auto part = input.first(std::min(block, input.size()));
        input = input.subspan(part.size());
        inflater.give(part);
        // Takes everything that one block yields before the next block is given. An empty piece
        // means that nothing more comes for now.
        for (auto piece = inflater.next(); !piece.empty(); piece = inflater.next()) {
            result.insert(result.end(), piece.begin(), piece.end());
        }
    }
    return result;
}

Bytes sample(std::size_t size) {
    Bytes data(size);
    for (std::size_t i = 0; i < size; ++i) {
        // Keeps the low eight bits of i * i / 128: the first twelve bytes are 0, byte 12 is 144 /
        // 128 = 1, byte 16 is 2.
        data[i] = static_cast<std::uint8_t>(i * i >> 7U);
    }
    return data;
}

}  // namespace

TEST(Inflater, FormatsInBlocksOfAnySize) {
    using enum Inflater::Format;
    // zlib chooses the format by windowBits: 15 is the zlib format, 16 more means gzip, and a
    // negative value means raw data without header or checksum.
    for (const auto& [format, windowBits] : {std::pair(ZLIB, 15), std::pair(GZIP, 31), std::pair(RAW, -15)}) {
        for (const std::size_t size : {0, 1, 65535, 65536, 65537, 300000}) {
            const Bytes data = sample(size);
            Bytes packed = deflated(data, windowBits);
            for (const std::size_t block : {std::size_t{1}, std::size_t{1000}, packed.size()}) {
                // The limit equals the size of the data, so reaching it exactly must still count
                // as END.
                Inflater inflater(format, size);
                EXPECT_EQ(inflated(inflater, packed, block), data) << windowBits << ' ' << size;
                EXPECT_EQ(inflater.state(), Inflater::State::END);
            }
            // A byte behind the end of the packed data is no damage. It is left over in rest().
            packed.push_back('x');
            Inflater inflater(format, size);
            EXPECT_EQ(inflated(inflater, packed, packed.size()), data);
            EXPECT_EQ(inflater.rest().size(), 1U);
        }
    }
}

TEST(Inflater, NothingComesOutBeyondTheLimitOrOfDamagedData) {
    const Bytes data = sample(200000);
    const Bytes packed = deflated(data, 15);
    for (const std::size_t limit : {0, 1, 65535, 65536, 131072, 199999}) {
        Inflater inflater(Inflater::Format::ZLIB, limit);
        // Exactly the first `limit` bytes come out, even for 199999, one byte short of the whole.
        EXPECT_EQ(inflated(inflater, packed, packed.size()), Bytes(data.begin(), data.begin() + limit));
        EXPECT_EQ(inflater.state(), Inflater::State::OVER_LIMIT) << limit;
        // More input doesn't bring a stopped inflater back to work.
        inflater.give(packed);
        EXPECT_TRUE(inflater.next().empty());
    }
    struct {
        Bytes packed;
        Inflater::State expected;
    } cases[] = {
        {Bytes(packed.begin(), packed.end() - 1), Inflater::State::HUNGRY},
        {packed, Inflater::State::DAMAGED},
        {{'n', 'o'}, Inflater::State::DAMAGED},
    };
    cases[1].packed.back() ^= 1U;  // damages the checksum, which stands at the end
    for (const auto& c : cases) {
        Inflater inflater(Inflater::Format::ZLIB, data.size());
        const Bytes result = inflated(inflater, c.packed, 5000);
        // Damage or loss in the checksum is noticed only after all data has come out, so the
        // result is complete there. The two-byte case is exempt, as it holds no data.
        EXPECT_TRUE(c.packed.size() < 3 || result == data);
        EXPECT_EQ(inflater.state(), c.expected);
    }
}
