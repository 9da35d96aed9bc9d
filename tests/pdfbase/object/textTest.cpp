/*
 * Checks the text side of strings and names: how their bytes become UTF-16, document encoding,
 * hexadecimal or URI text and back. A PDFString keeps raw bytes, and a leading mark decides how
 * text() reads them. The getters for a certain byte order convert the stored bytes in place, so
 * bytes() and getLenth() can give other results after them. The URI cases run once for each of two
 * values of an environment variable that names the multibyte encoding.
 */
#include "pdfbase/object/text.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "pdfbase/object/documentEncoding.h"
#include "pdfbase/object/originObject.h"
#include "pdfbase/object/uriText.h"
#include "support/environmentVariable.h"

using namespace PDF_Base;
using namespace std::string_literals;

TEST(Text, StoresUnicodeWithItsMark) {
    const PDFString text(u"AB", 2);
    EXPECT_EQ(text.bytes(), "\xFF\xFE\x41\0\x42\0"s);
    // The stored bytes are now 00 41, which a little-endian machine reads as 0x4100.
    EXPECT_EQ(text.getBigEndianUniStr()[0], u'\x4100');
    EXPECT_EQ(text.bytes(), "\xFE\xFF\0\x41\0\x42"s);
    EXPECT_EQ(text.text(), u"AB");
    EXPECT_EQ(std::u16string(text.getCPUEndianUniStr()), u"AB");
    // A mark that is already there isn't added twice: two units stay 4 bytes.
    EXPECT_EQ(PDFString(u"\uFEFFA", 2).getLenth(), 4);

    // One byte is too short for a mark, so it counts as document encoding.
    EXPECT_TRUE(PDFString("\xFE").isPDFDocEncoding());
    EXPECT_TRUE(PDFString("\xFF\xFE").isPDFUnicodeEncoding());
    EXPECT_EQ(PDFString("\xFF\xFE").text(), u"");
    EXPECT_EQ(PDFString("\xFE\xFF\0A\x30"s).text(), u"A");  // half a character at the end is left out
    EXPECT_EQ(PDFString().getString(), nullptr);
    EXPECT_EQ(PDFString().text(), u"");
    EXPECT_EQ(PDFString("\xEF\xBB\xBF\xC3\xB6").text(), u"ö");
}

TEST(Text, WidensTheDocumentEncoding) {
    const PDFString text("A\x80\x9F");
    EXPECT_EQ(text.text(), u"A\u2022?");
    EXPECT_EQ(PDFString("two\tlines\r\n").text(), u"two\tlines\r\n");
    EXPECT_EQ(text.getLenth(), 3);
    EXPECT_EQ(std::u16string(text.getCPUEndianUniStr()), u"A\u2022?");
    // The call before has stored the text as UTF-16: 2 bytes for the mark and 3 times 2 for the
    // characters. This change of form doesn't count as a modification.
    EXPECT_EQ(text.getLenth(), 8);
    EXPECT_FALSE(text.isModified());
}

TEST(Text, DocumentEncodingBothWays) {
    const CDocCode encoding;
    int mapped = 0;
    for (int value = 0; value < 256; ++value) {
        const char16_t unit = encoding.getUnicode(static_cast<unsigned char>(value));
        char byte = 0;
        // Bytes without a character give a question mark, which maps back to 0x3F and not to the
        // byte itself. So only bytes that survive the round trip are counted.
        if (encoding.pfGetPdfDocChar(unit, byte) && static_cast<unsigned char>(byte) == value) {
            ++mapped;
        }
    }
    EXPECT_EQ(mapped, 232);
    EXPECT_EQ(encoding.getUnicode(0x0B), u'?');
    EXPECT_EQ(encoding.getUnicode(0xA0), u'\u20AC');

    std::string bytes = "x";
    EXPECT_TRUE(encoding.IsPdfDocCode(u"a\t\r\n\u0153", bytes));
    // The result is appended, so the "x" stays in front.
    EXPECT_EQ(bytes, "xa\t\r\n\x9C");
    EXPECT_FALSE(encoding.IsPdfDocCode(u"\v", bytes));
    // The byte 0xA0 stands for the euro sign here, so U+00A0 has no byte of its own.
    EXPECT_FALSE(encoding.IsPdfDocCode(u"\u00A0", bytes));
}

TEST(Text, HexadecimalForms) {
    // A missing last digit counts as 0, so "414" gives the bytes 41 40, and a line feed between
    // digits is skipped.
    const struct {
        std::string digits, bytes;
    } cases[] = {{"4142", "AB"}, {"414", "A@"}, {"41 42", "A"}, {"4\n142", "AB"}, {"41\n4", "A@"}, {"", ""}};
    for (const auto& [digits, bytes] : cases) {
        SCOPED_TRACE(digits);
        PDFString text;
        text.setHexStr(digits.data(), static_cast<int>(digits.size()));
        EXPECT_EQ(text.bytes(), bytes);
        EXPECT_TRUE(text.getStringType());
        PDFString other("old");
        other = text;
        // Assignment doesn't take over the hexadecimal form.
        EXPECT_FALSE(other.getStringType());
    }
    const PDFOriginObj hex("<901FA>", 7), literal("(a)", 3);
    EXPECT_EQ(PDFString(&hex).bytes(), "\x90\x1F\xA0");
    EXPECT_EQ(PDFString(&literal).bytes(), "");
}

TEST(Text, ContentIsReplacedSafely) {
    PDFString text("abcdef");
    // The source lies inside the string's own buffer, so it must survive the replacement.
    text.putString(text.getString() + 2, 3);
    EXPECT_EQ(text.bytes(), "cde");
    EXPECT_TRUE(text.isModified());
    EXPECT_THROW(text.putString("x", -1), std::length_error);
    EXPECT_EQ(text.bytes(), "cde");
}

TEST(Text, LanguageEscapesAreDropped) {
    // Between the two escape characters 00 1B stands the language code "ja". The whole run goes,
    // and the mark and the character 30 42 stay.
    PDFString japanese("\xFE\xFF\0\x1B\0j\0a\0\x1B\x30\x42"s);
    japanese.treatUnicodeStr();
    EXPECT_EQ(japanese.bytes(), "\xFE\xFF\x30\x42");
    EXPECT_TRUE(japanese.isModified());
    japanese.setModified(false);
    japanese.treatUnicodeStr();
    EXPECT_FALSE(japanese.isModified());
}

TEST(Text, NamesSortByBytes) {
    EXPECT_LT(PDFName("/A"), PDFName("/B"));
    EXPECT_LT(PDFName("/B"), PDFName("/a"));
    // Bytes compare as unsigned. As a signed char, 0x80 would be negative and sort before "z".
    EXPECT_LT(PDFName("/z"), PDFName("/\x80"));
    EXPECT_LT(PDFName("/A"), PDFName("/AA"));
}

TEST(UriText, InBothEncodings) {
    // The same character in both encodings.
    const std::string utf8 = "\xE3\x81\x82", shiftJis = "\x82\xA0";
    for (const char* encoding : {"UTF-8", "WINDOWS31J"}) {
        SCOPED_TRACE(encoding);
        // The variable has to stay set for all calls in this pass.
        const EnvironmentVariable chosen("PLX_MBCS_ENCODING", encoding);
        const std::string& a = encoding == "UTF-8"s ? utf8 : shiftJis;
        const struct {
            std::string uri, asText, decoded;
        } cases[] = {
            {"%E3%81%82", a, a},
            {"%e3%81%82", a, a},
            {"a%26b%2F%20", "a%26b%2F%20", "a&b/ "},
            {"%41%3e", "%41%3e", "A>"},
            {"%zz%", "%zz%", "%zz%"},
            {"%4", "%4", "%4"},
            {"%FF%41", "%FF%41", "%FF%41"},  // FF can't be UTF-8, so nothing is decoded
        };
        for (const auto& [uri, asText, decoded] : cases) {
            SCOPED_TRACE(uri);
            // uriToText decodes just the bytes beyond ASCII and leaves escapes like %26 as they
            // are, while URIEncodeToCode below decodes both.
            EXPECT_EQ(uriToText(uri), asText);
            EXPECT_EQ(uriToText(textToUri(asText)), asText);
            PDFString string(uri);
            string.URIEncodeToCode();
            EXPECT_EQ(string.bytes(), decoded);
        }
        PDFString string("a b%26" + a);
        string.toURIEncode();
        // The escapes are those of UTF-8 in both passes. ASCII characters, the blank and the
        // existing %26 stay unchanged.
        EXPECT_EQ(string.bytes(), "a b%26%E3%81%82");
    }
}
