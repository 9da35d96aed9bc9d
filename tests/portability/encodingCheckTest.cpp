/*
 * Checks cconvChkEncode(), which names the charset of a block of text and reports byte order, line
 * end, XML declaration and mark. The tests go through detect(), which also verifies that the input
 * fields are left alone and that the return value agrees with the name. One test uses small
 * handmade texts for the rules of marks and declarations. The other makes its texts with
 * Conversion, so it depends on the conversion working.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "conversion.h"

using namespace std::string_literals;

namespace {

CconvDetectBlock detect(const std::string& text, int offset = 0) {
    // The copy has exactly the size of the text, so that the sanitizer finds reads beyond its end.
    const std::vector<char> copy(text.begin(), text.end());
    CconvDetectBlock block;
    // Fills the fields with a pattern before the input is set, so that a result the function
    // forgets to write doesn't pass as 0.
    std::memset(&block, 0xAA, sizeof block);
    block.data = copy.data();
    block.offset = offset;
    block.count = static_cast<int>(copy.size());
    const int isFound = cconvChkEncode(&block);
    EXPECT_EQ(isFound, std::strcmp(block.charset, "unknown") != 0);
    EXPECT_EQ(block.offset, offset);
    EXPECT_EQ(block.count, static_cast<int>(copy.size()));
    // `copy` ends with this function, so the returned block must not point to it.
    block.data = nullptr;
    return block;
}

// Puts width - 1 zero bytes before or after each letter: a with width 4 and little-endian order
// becomes 61 00 00 00.
std::string widen(const std::string& ascii, std::size_t width, bool bigEndian) {
    std::string result;
    for (char letter : ascii) {
        const std::string zeros(width - 1, '\0');
        result += bigEndian ? zeros + letter : letter + zeros;
    }
    return result;
}

}  // namespace

TEST(EncodingCheck, ReadsMarksDeclarationsAndLineEnds) {
    // The quotation marks differ on purpose of the expected result: the name still has to be found
    // between them.
    const std::string declaration = "<?xml version='1.0' encoding=\"Shift_JIS'?>";
    // A declared name wins over the mark: a UTF-8 mark before the declaration still gives
    // Shift_JIS. Only an encoding inside the declaration counts, not the attribute of a later
    // element, and a name of 300 characters is ignored. A line feed at the very end of a\n isn't
    // reported as a line end.
    const struct {
        std::string text;
        const char* charset;
        std::uint32_t bigEndian, lineEnd = 0, xml = 0, mark = 0;
    } cases[] = {
        {"", "unknown", 1},
        {" \t ", "ISO-646IRV", 1},
        {"plain text", "ISO-646IRV", 1},
        {"\xFF\xFE\0\0"s, "ISO-10646-UCS-4", 0, 0, 0, 1},
        {"\0\0\xFE\xFF"s, "ISO-10646-UCS-4", 1, 0, 0, 1},
        {"\xFE\xFF", "UTF-16", 1, 0, 0, 1},
        {"\xFF\xFE"
         "a\0"s,
         "UTF-16", 0, 0, 0, 1},
        {"\xEF\xBB\xBF"
         "a\nb",
         "UTF-8", 1, 3, 0, 1},
        {declaration, "Shift_JIS", 1, 0, 1},
        {"\xEF\xBB\xBF" + declaration, "Shift_JIS", 1, 0, 1, 1},
        {widen(declaration, 2, true), "Shift_JIS", 1, 0, 1},
        {widen(declaration, 4, false), "Shift_JIS", 0, 0, 1},
        {widen("<?xml version='1.0'?>\r\n<a/>", 2, true), "UTF-16", 1, 1, 1},
        {"<?XML version='1.0'?>\n<a encoding='x'/>", "UTF-8", 1, 3, 1},
        {"<?xml version='1.0'?><a encoding='x'/>", "UTF-8", 1, 0, 1},
        {widen("<?xml version='1.0'?><a encoding='x'/>", 2, false), "UTF-16", 0, 0, 1},
        {"<?xml version='1.0'\nencoding='EUC-JP'?><a/>", "EUC-JP", 1, 3, 1},
        {"\xFF\xFE" + widen("<?xml encoding=''?>", 2, false), "UTF-16", 0, 0, 1, 1},
        {"<?xml encoding='" + std::string(300, 'x') + "'?>", "UTF-8", 1, 0, 1},
        {"a\r\nb\r\nc\nd", "ISO-646IRV", 1, 1},
        {"a\rb\rc\nd", "ISO-646IRV", 1, 2},
        {"a\n", "ISO-646IRV", 1, 0},
        {"\0a\x20\x28\0b\x20\x28\0c"s, "UTF-16", 1, 4},
        {"a\xE2\x80\xA9"
         "b\xE2\x80\xA9",
         "UTF-8", 1, 5},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(testing::PrintToString(each.text.substr(0, 60)));
        const CconvDetectBlock block = detect(each.text);
        EXPECT_STREQ(block.charset, each.charset);
        EXPECT_EQ(block.bigEndian, each.bigEndian);
        EXPECT_EQ(block.lineEnd, each.lineEnd);
        EXPECT_EQ(block.xmlDeclared, each.xml);
        EXPECT_EQ(block.bomFound, each.mark);
        // The suffix s makes this compare the characters of the name and not two addresses.
        EXPECT_EQ(block.wideClass, block.charset == "unknown"s              ? 0u
                                   : cconvIsEndianAware(block.charset) == 1 ? 4098u
                                                                            : 1u);
    }
    EXPECT_STREQ(detect("\xFF\xFF\xFF"
                        "text",
                        3)
                     .charset,
                 "ISO-646IRV");
    // The offset lies behind the 4 bytes of the text, so nothing is left to judge.
    EXPECT_STREQ(detect("text", 9).charset, "unknown");
    // The offset 13 is the length of the part in front, so its encoding='x' must not be noticed.
    EXPECT_STREQ(detect("encoding='x'>" + declaration, 13).charset, "Shift_JIS");
    EXPECT_EQ(cconvIsEndianAware("utf-16"), 0);
}

// Ordinary text in different encodings, whole and cut short.
TEST(EncodingCheck, RecognisesTexts) {
    std::string japanese, latin = "Store at 20 \xC2\xB0 C \xC2\xB1 5. Price \xC2\xA3 5.";
    for (int i = 0; i < 60; ++i) {
        japanese +=
            "\xE5\xA5\x91\xE7\xB4\x84\xE6\x9B\xB8\xE3\x81\xAB\xE7\xBD\xB2\xE5\x90\x8D\xE3\x81\x97\xE3\x81\xBE"
            "\xE3\x81\x97\xE3\x81\x9F\xE3\x80\x82 Signed.\r\n";
    }
    const struct {
        // `charset` is the name given to the conversion and `name` the one detection reports. They
        // differ for ISO8859-1.
        const char* charset;
        const char* name;
        std::string text;
        bool bigEndian = true;
    } cases[] = {
        {"UTF-8", "UTF-8", japanese},
        {"UTF-16", "UTF-16", japanese},
        {"UTF-16", "UTF-16", japanese, false},
        {"ISO-10646-UCS-4", "ISO-10646-UCS-4", japanese},
        {"ISO-10646-UCS-4", "ISO-10646-UCS-4", japanese, false},
        {"EUC-JP", "EUC-JP", japanese},
        {"EUC-JP-FIX", "EUC-JP-FIX", japanese},
        {"ISO-2022-JP", "ISO-2022-JP", japanese},
        {"WINDOWS31J", "WINDOWS31J", japanese},
        {"ISO8859-1", "ISO-8859-1", latin},
    };
    for (const auto& each : cases) {
        ConversionOptions options;
        options.dest.bigEndian = each.bigEndian;
        const std::string text = Conversion("UTF-8", each.charset, options).convert(each.text);
        // A cut may fall inside a character: 50 bytes of UCS-4 are twelve and a half. Where the
        // text is shorter than the length, as with the Latin one, substr() returns all of it.
        for (const std::size_t length : {text.size(), std::size_t{2048}, std::size_t{50}, std::size_t{3}}) {
            SCOPED_TRACE(std::string(each.charset) + " cut after " + std::to_string(length));
            // Runs for three bytes as well, because detect() has checks of its own.
            const CconvDetectBlock block = detect(text.substr(0, length));
            if (length > 3) {  // three bytes can be a text in several encodings
                EXPECT_STREQ(block.charset, each.name);
                EXPECT_EQ(block.bigEndian, each.bigEndian);
            }
        }
    }
}
