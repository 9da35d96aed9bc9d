#include <gtest/gtest.h>

#include <chrono>
#include <random>

#include "bitmaps.h"
#include "jbig2Writer.h"
#include "pdfbase/codecs/filterEngine.h"
#include "support/pictureFiles.h"
#include "support/texts.h"

using namespace PDF_Base;

namespace {

// The data with some bits changed, a piece cut out, a piece doubled, or the end cut off.
Bytes damaged(const Bytes& data, std::mt19937& random) {
    const auto below = [&random](std::size_t limit) { return std::ptrdiff_t(random() % limit); };
    Bytes copy = data;
    const std::ptrdiff_t start = below(data.size());
    const std::ptrdiff_t end = std::min(start + 1 + below(16), std::ptrdiff_t(data.size()));
    switch (below(4)) {
        case 0:
            for (std::ptrdiff_t flips = 1 + below(4); flips > 0; --flips) {
                copy[std::size_t(below(copy.size()))] ^= std::uint8_t(1 << below(8));
            }
            break;
        case 1:
            copy.erase(copy.begin() + start, copy.begin() + end);
            break;
        case 2:
            copy.insert(copy.begin() + end, data.begin() + start, data.begin() + end);
            break;
        default:
            copy.resize(std::size_t(start));
    }
    return copy;
}

}  // namespace

// However the data is damaged, decoding ends soon and gives at most 16 MB. When the test is built with
// sanitizers, they also find wrong accesses to memory.
TEST(DamagedPictureData, EndsSoonWithACode) {
    const DotPicture page = drawnPage(100, 60);
    FilterContTD fax;
    fax.type = FILTER_CCITT;
    fax.columns = page.columns;
    fax.encodedByteAlign = 0;
    FilterContTD group4 = fax;
    group4.k = -1;
    FilterContTD jpeg, jpeg2000, jbig2;
    jpeg.type = FILTER_DCT;
    jpeg2000.type = FILTER_JPX;
    jbig2.type = FILTER_JBIG2;

    FilterContTD photograph = jpeg2000;
    photograph.columns = pictureColumns;
    photograph.rows = pictureRows;
    photograph.colors = 3;
    photograph.quality = 100;
    FilterOutput wavelets;
    const std::string colors = pnmPicture(3);
    ASSERT_EQ(encodeFilter(bytesOf(colors.substr(colors.size() - pictureColumns * pictureRows * 3)),
                           photograph, false, wavelets),
              0);
    Jbig2Encoder encoder;
    encoder.picture(page, 0, true);
    const Bytes region = joined({regionInfo(100, 60), genericStart(0, true), encoder.finish()});
    const struct {
        const char* what;
        FilterContTD filter;
        Bytes data;
    } cases[] = {
        {"fax", fax, faxDataOf(page, "g3:1d")},
        {"fax, Group 4", group4, faxDataOf(page, "g4")},
        {"JPEG", jpeg, bytesOf(runPipeline({{"cjpeg"}}, colors))},
        {"JPEG, progressive", jpeg, bytesOf(runPipeline({{"cjpeg", "-progressive"}}, colors))},
        {"JPEG 2000", jpeg2000, wavelets.take()},
        {"JBIG2", jbig2, joined({pageSegment(100, 60), segmentOf(1, 38, {}, region)})},
        {"JBIG2, all kinds", jbig2, annexH()},
    };
    for (const auto& one : cases) {
        std::mt19937 random(11);
        int failures = 0;
        std::chrono::duration<double> longest{};
        for (int i = 0; i < 2000; ++i) {
            const Bytes data = damaged(one.data, random);
            FilterOutput output(16 << 20);
            const auto start = std::chrono::steady_clock::now();
            const int result = decodeFilter(data, one.filter, output);
            longest =
                std::max<std::chrono::duration<double>>(longest, std::chrono::steady_clock::now() - start);
            failures += result != 0 ? 1 : 0;
            EXPECT_TRUE(result == 0 || output.size() == 0) << one.what;
        }
        RecordProperty(std::string(one.what) + ", longest", std::to_string(longest.count()));
        RecordProperty(std::string(one.what) + ", failures", failures);
    }
}
