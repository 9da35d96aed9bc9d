/*
 * Gives checkedByteRange() the numbers of a /ByteRange together with an input, and checks which
 * ranges it takes and which bytes it decodes from the hole between the two signed parts. An
 * accepted range then goes to readSignedBytes(), which hands the signed bytes to a callback in
 * blocks, or to coversWholeInput(), which judges what follows the last signed byte. The first
 * three tests use inputs of a few bytes, so that offsets can be counted by hand. The last one
 * loads a whole document and reads the same signature until the time runs out.
 */
#include "pdfbase/signature/byteRange.h"

#include <gtest/gtest.h>

#include <limits>
#include <sstream>
#include <vector>

#include "pdfbase/document/document.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/signature/documentSignature.h"
#include "support/hurriedClock.h"
#include "support/pdfBuilder.h"

using namespace PDF_Base;

namespace {

// With these limits, 15 + largest and smallest - largest don't fit into 64 bits, so the range has
// to be checked without computing them.
constexpr std::int64_t largest = std::numeric_limits<std::int64_t>::max();
constexpr std::int64_t smallest = std::numeric_limits<std::int64_t>::min();

}  // namespace

TEST(CheckedByteRange, TakesOnlyAWholeFileWithOneHole) {
    // The < is at offset 4, the > at 10, four blanks at 11 to 14, and the text behind them at 15
    // and 16. The length is 17.
    const std::string file = "0123<4a4b5>    89";
    const struct {
        const char* what;
        // Offset and length of the first signed part, then offset and length of the second.
        std::vector<std::int64_t> numbers;
        bool accepted;
    } cases[] = {
        {"blanks behind the digits are not signed", {0, 4, 15, 2}, true},
        {"some of the blanks are signed", {0, 4, 13, 4}, true},
        {"does not reach the end", {0, 4, 15, 1}, true},
        {"first offset is not 0", {1, 3, 15, 2}, false},
        {"text before the digits is not signed", {0, 3, 15, 2}, false},
        {"text behind the digits is not signed", {0, 4, 16, 1}, false},
        {"the < before the digits is signed", {0, 5, 15, 2}, false},
        {"the > behind the digits is signed", {0, 4, 10, 7}, false},
        {"one byte beyond the end", {0, 4, 15, 3}, false},
        {"nothing behind the hole", {0, 4, 17, 0}, false},
        {"nothing before the hole", {0, 0, 15, 2}, false},
        {"the signed parts overlap", {0, 14, 4, 2}, false},
        {"no hole", {0, 4, 4, 13}, false},
        {"negative offset", {0, 4, -1, 2}, false},
        {"negative length", {0, 4, 15, -2}, false},
        {"2^62 bytes", {0, 4, 15, std::int64_t{1} << 62}, false},
        {"sum overflows", {0, 4, 15, largest}, false},
        {"difference overflows", {0, largest, smallest, 2}, false},
        {"three numbers", {0, 4, 15}, false},
        {"two more numbers", {0, 4, 15, 1, 16, 1}, false},
    };
    for (const auto& [what, numbers, accepted] : cases) {
        SCOPED_TRACE(what);
        std::istringstream in(file);
        in.setstate(std::ios::failbit);  // an earlier read may have failed
        const auto range = checkedByteRange(in, numbers);
        ASSERT_EQ(range.has_value(), accepted);
        if (range) {
            // 4a and 4b are J and K. The last digit has no partner and counts as 50, which is P.
            EXPECT_EQ(range->hole, "JKP");
            std::string bytes;
            EXPECT_TRUE(readSignedBytes(in, *range, [&](std::string_view block) {
                bytes += block;
                return true;
            }));
            // The blanks that the second part includes must arrive too: {0, 4, 13, 4} gives "0123"
            // and then two blanks and "89".
            EXPECT_EQ(bytes, file.substr(0, 4) + file.substr(numbers[2], numbers[3]));
        }
    }
}

TEST(CheckedByteRange, TakesDigitsInAllTheirForms) {
    // White space may stand between the digits, even between the two digits of one byte. Behind
    // the > only blanks are accepted, not a line feed.
    for (const auto& [hole, accepted] : {std::pair("<4a0b>  ", true),
                                         {"<4A0b>", true},
                                         {"< 4a0\n\tB\r\n>", true},
                                         {"<4a0b>\n", false},
                                         {"<4a0b%>", false},
                                         {"<4a0b>%", false}}) {
        std::istringstream in("a" + std::string(hole) + "b");
        // The hole begins behind the "a", and the second part is the single "b" behind it.
        const std::int64_t numbers[] = {0, 1, 1 + std::ssize(std::string_view(hole)), 1};
        const auto range = checkedByteRange(in, numbers);
        ASSERT_EQ(range.has_value(), accepted) << hole;
        // For a refused range this compares the expected text with itself, so that only accepted
        // ones are judged.
        EXPECT_EQ(range ? range->hole : "J\v", "J\v") << hole;
    }
}

TEST(CheckedByteRange, TellsWhetherSomethingFollows) {
    using namespace std::string_literals;
    // One line end, \n or \r\n, may follow the signed bytes. The same two characters in the order
    // \n\r are already too much.
    for (const auto& [rest, covers] : {std::pair(""s, true),
                                       {"\n"s, true},
                                       {"\r\n"s, true},
                                       {"\n\r"s, false},
                                       {" "s, false},
                                       {"x"s, false}}) {
        std::istringstream in("a<00>b" + rest);
        // The hole is at offsets 1 to 4, so the signed bytes end at offset 6, where `rest` begins.
        const std::int64_t numbers[] = {0, 1, 5, 1};
        const auto range = checkedByteRange(in, numbers);
        ASSERT_TRUE(range);
        EXPECT_EQ(coversWholeInput(in, *range), covers) << rest;
    }
}

// A small file may hold thousands of signatures that share one large hole. Reading the hole for each of them
// would take too long, so reading fails when the time for the document's signatures is used up.
TEST(CheckedByteRange, IsReadAsLongAsThereIsTime) {
    const HurriedClock clock(100);
    constexpr std::size_t size = 4'000'000;
    PdfBuilder builder = PdfBuilder::withPages(1);
    // The true offsets are known only after the file is built. These numbers hold the place, and
    // must not be shorter than the true ones.
    const std::string range = "/ByteRange[0 1000000 5000002 9]";
    builder.objects[9] = "<<" + range + "/Contents <" + std::string(size, '0') + ">>>";
    std::string file = builder.build();
    // The < is the eleventh character of the text searched for, so it lies 10 behind the start.
    const std::size_t hole = file.find("/Contents <") + 10;
    const std::string actual =
        "/ByteRange[0 " + std::to_string(hole) + ' ' + std::to_string(hole + size + 2) + " 9]";
    // Blanks fill up the old length. Otherwise everything behind would move, and neither the new
    // range nor the offsets in the file would fit.
    file.replace(file.find(range), range.size(), actual + std::string(range.size() - actual.size(), ' '));
    std::istringstream input(file);
    PDFDocument document;
    ASSERT_EQ(document.load(input), LOAD_DONE);
    PDFIndirect reference(9U, 0U, &document);
    const PDFSmartPtr<PDFDictionary> signature(document.parseIndirectObj(&reference, false));
    ASSERT_TRUE(signature);
    std::vector<PDFSmartPtr<PDFDictionary>> same;
    bool isRead = true;
    // The limit of 500 ends the loop if the time is never used up. The test then fails below,
    // because isRead is still true.
    while (isRead && same.size() < 500) {
        same.emplace_back(signature->clone(true).get());
        const auto found = DocumentSignature::read(document, *same.back(), nullptr);
        isRead = found && found->range;
    }
    // More than one element means that the first read succeeded, so it is not the range itself
    // that makes the last read fail.
    EXPECT_GT(same.size(), 1u);
    EXPECT_FALSE(isRead);
}
