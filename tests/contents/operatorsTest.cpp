/*
 * Calls on a writer are compared, byte for byte, with the operators they should leave behind. A
 * table pairs drawing calls with that text, and each row runs on a new writer, so nothing carries
 * over from the row before. The other tests look at failing calls and at what remains in the
 * writer afterwards.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <stdexcept>

#include "plainWriter.h"
#include "support/germanLocale.h"

namespace {

TEST(ContentWriter, writesOneLineForEachOperator) {
    // Numbers in a content stream need a decimal point, while German uses a comma, so 0.5 shows
    // whether formatting follows the locale.
    const GermanLocale locale;
    // Values out of range are dropped without an error: 3 and -1 are no cap or join, 100 is still
    // a flatness but 100.5 is not, and a miter limit of 1 writes nothing.
    const WriterCase cases[] = {
        {[](auto& w) { w.moveTo(10, 20); }, " 10  20  m\n"},
        {[](auto& w) { w.lineTo(0.5F, -1); }, " 0.5  -1  l\n"},
        {[](auto& w) { w.curveTo(1, 2, 3, 4, 5, 6); }, " 1  2  3  4  5  6  c\n"},
        {[](auto& w) { w.curveTo(1, 2, 3, 4); }, " 1  2  3  4  v\n"},
        {[](auto& w) { w.curveFromTo(1, 2, 3, 4); }, " 1  2  3  4  y\n"},
        {[](auto& w) { w.rectangle(1, 2, 3, 4); }, " 1  2  3  4  re\n"},
        {[](auto& w) { w.closePath(), w.newPath(), w.stroke(), w.closePathStroke(); }, " h\n n\n S\n s\n"},
        {[](auto& w) { w.fill(), w.eoFill(), w.fillStroke(), w.closePathFillStroke(); }, " f\n f*\n B\n b\n"},
        {[](auto& w) { w.eoFillStroke(), w.closePathEoFillStroke(), w.clip(), w.eoClip(), w.setDo(); },
         " B*\n b*\n W\n W*\n Do\n"},
        {[](auto& w) { w.setLineWidth(0.5F); }, " 0.5  w\n"},
        {[](auto& w) { w.setLineCap(1), w.setLineCap(3), w.setLineCap(-1); }, " 1  J\n"},
        {[](auto& w) { w.setLineJoin(2), w.setLineJoin(3), w.setLineJoin(-1); }, " 2  j\n"},
        {[](auto& w) { w.setMiterLimit(1.5F), w.setMiterLimit(1); }, " 1.5  M\n"},
        {[](auto& w) { w.setFlatness(0), w.setFlatness(100), w.setFlatness(100.5F); }, " 0  i\n 100  i\n"},
        {[](auto& w) { w.setLineDash(1); }, " []  1  d\n"},
        {[](auto& w) { w.setLineDash(3, 1); }, " [ 3 ]  1  d\n"},
        {[](auto& w) { w.setLineDash(3, 2, 1); }, " [ 3  2 ]  1  d\n"},
        {[](auto& w) {
             w.setLineDash({3, 2, 1}, 0.5F);
         },
         " [ 3  2  1 ]  0.5  d\n"},
        {[](auto& w) { w.setLineDash(std::vector<float>(), 0); }, " [ ]  0  d\n"},
        {[](auto& w) { w.concatCTM(1, 0, 0.5F, 1, 7, 8); }, " 1  0  0.5  1  7  8  cm\n"},
        {[](auto& w) { w.saveState(), w.restoreState(); }, " q\n Q\n"},
        {[](auto& w) { w.setLiteral("/G gs"), w.setLiteral('\n'), w.setLiteral(1.5F); }, "/G gs\n 1.5"},
        {[](auto& w) { w.add(PlainWriter()); }, ""},
    };
    for (const WriterCase& line : cases) {
        PlainWriter writer;
        line.draw(writer);
        EXPECT_EQ(writer.text(), line.written);
    }
}

TEST(ContentWriter, writesNothingOfALineWithAWrongNumber) {
    PlainWriter writer;
    // The wrong number comes last, so a writer that put out one number after the other would leave
    // the first five behind.
    EXPECT_THROW(writer.curveTo(1, 2, 3, 4, 5, NAN), std::runtime_error);
    EXPECT_THROW(writer.setLineDash({1, INFINITY}, 0), std::runtime_error);
    EXPECT_THROW(writer.setLineDash({1, 2}, INFINITY), std::runtime_error);
    EXPECT_THROW(writer.setMiterLimit(NAN), std::runtime_error);
    EXPECT_THROW(writer.setFlatness(NAN), std::runtime_error);
    EXPECT_EQ(writer.size(), 0U);
}

TEST(ContentWriter, refusesToRestoreWhatWasNotSaved) {
    PlainWriter writer;
    EXPECT_THROW(writer.restoreState(), std::runtime_error);
    // The Q is already written when the call fails. Below, reset clears the text and also forgets
    // the saved state, so restoreState fails again.
    EXPECT_EQ(writer.text(), " Q\n");
    writer.saveState();
    writer.reset();
    EXPECT_EQ(writer.size(), 0U);
    EXPECT_THROW(writer.restoreState(), std::runtime_error);
}

}  // namespace
