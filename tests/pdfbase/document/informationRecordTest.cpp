/*
 * Checks the way of a document's title, author and dates between three forms: the dictionary in
 * the file, the strings of PDFInfoObj, and the InfoDic record with arrays of fixed size.
 * readInfo() fills the strings from a dictionary, getInfoDic() copies them to a record, and
 * setInfoDic() takes them back from one. The last test checks the offset in the text of the
 * current date.
 */
#include "pdfbase/document/informationRecord.h"

#include <gtest/gtest.h>

#include <ctime>
#include <memory>

#include "pdfcommon/date.h"
#include "support/environmentVariable.h"

using namespace PDF_Base;
using namespace std::string_literals;

namespace {

std::string written(const B_DateDic& date) {
    const auto record = std::make_unique<InfoDic>();
    record->modDate = date;
    PDFInfoObj info;
    // The old text shows whether setInfoDic() leaves the date alone, replaces it or empties it.
    info.modDate = "D:1999";
    info.setInfoDic(*record);
    return info.modDate;
}

B_DateDic parsed(const char* text) {
    B_DateDic date;
    PDFInfoObj::parseDate(text, date);
    return date;
}

}  // namespace

TEST(InformationRecord, ReadsTheDictionaryWithoutTouchingIt) {
    PDFDictionary dictionary;
    // A number isn't a text, so the title keeps its old value.
    dictionary.setValue("/Title", 5);
    // The text is UTF-16 with a language code between two escape characters. The code isn't part
    // of the author's name and is left out.
    dictionary.put("/Author", new PDFString("\xFE\xFF\0\x1B\0j\0a\0\x1B\x30\x42"s));
    // In PDFDocEncoding, byte 80 hexadecimal is the bullet, U+2022.
    dictionary.put("/Subject", new PDFString("\x80"));
    dictionary.put("/ModDate", new PDFString("D:2006\0x"s));
    dictionary.put("/CreationDate", new PDFString(u"D:2007"));
    // Cleared after the entries are set, so that the check below tells only of readInfo().
    dictionary.setModified(false);
    PDFInfoObj info;
    info.title = u"old";
    info.keywords = u"kept";
    EXPECT_FALSE(info.readInfo(nullptr));
    EXPECT_TRUE(info.readInfo(&dictionary));
    EXPECT_EQ(info.title, u"old");
    EXPECT_EQ(info.author, u"\u3042");
    EXPECT_EQ(info.modDate, "D:2006");
    EXPECT_EQ(info.creationDate, "D:2007");
    EXPECT_FALSE(dictionary.isModified());
    EXPECT_EQ(objectAs<PDFString>(dictionary.getValueOf("/Subject"))->bytes(), "\x80");

    const auto record = std::make_unique<InfoDic>();
    // Leftovers in the array show whether the copied text gets its ending zero.
    std::fill(std::begin(record->subject), std::end(record->subject), u'x');
    info.getInfoDic(*record);
    EXPECT_EQ(std::u16string(record->subject), u"\u2022");
    EXPECT_EQ(std::u16string(record->keywords), u"kept");
    EXPECT_EQ(record->modDate, (B_DateDic{2006, 0, 0, 0, 0, 0, '\0', 0, 0}));
}

TEST(InformationRecord, TextsAreCutAndNeverRunOn) {
    const auto record = std::make_unique<InfoDic>();
    std::fill(std::begin(record->author), std::end(record->author), u'a');
    std::fill(std::begin(record->creator), std::end(record->creator), u'c');
    // The array has no ending zero, so the length has to stop at 4,096 characters of 2 bytes each.
    EXPECT_EQ(wideByteLength(record->author), 8192u);
    EXPECT_EQ(wideByteLength(nullptr), 0u);
    PDFInfoObj info;
    info.setInfoDic(*record);
    EXPECT_EQ(info.author, std::u16string(4096, u'a'));
    info.author = std::u16string(5000, u'b');
    info.getInfoDic(*record);
    // The last place holds a letter, so a text that fills the array has no ending zero.
    EXPECT_EQ(record->author[4095], u'b');
    EXPECT_EQ(record->creator[0], u'c');
}

TEST(InformationRecord, Dates) {
    EXPECT_EQ(written({2006, 3, 7, 9, 5, 1, '+', 9, 0}), "D:20060307090501+09'00'");
    EXPECT_EQ(written({}), "D:1999");  // a default date leaves the old text
    EXPECT_EQ(written({1980, 1, 1, 0, 0, 0, '+', 0, 0}), "D:19800101000000+00'00'");
    // Unlike a default date, a date of zeros removes the text.
    EXPECT_EQ(written({0, 0, 0, 0, 0, 0, '\0', 0, 0}), "");
    for (const char* text : {"D:2006", "D:200603", "D:20060307090501", "D:20060307090501-00'30'"}) {
        EXPECT_EQ(written(parsed(text)), text);
    }
    // Reading stops at the first character that doesn't fit. The year is 20, and the rest stays
    // zero.
    EXPECT_EQ(parsed("D:20x6-1"), (B_DateDic{20, 0, 0, 0, 0, 0, '\0', 0, 0}));
    EXPECT_EQ(parsed(""), (B_DateDic{0, 0, 0, 0, 0, 0, '\0', 0, 0}));
}

TEST(InformationRecord, TheCurrentDateKnowsItsOffset) {
    const struct {
        const char *zone, *offset;
    } cases[] = {
        {"AAA0:30", "-00'30'"},
        {"AAA-9", "+09'00'"},
        {"AAA0", "+00'00'"},
        {"AAA-1BBB-3,0/0,J365/25", "+03'00'"},  // daylight saving time all year
    };
    for (const auto& [zone, offset] : cases) {
        SCOPED_TRACE(zone);
        const EnvironmentVariable chosen("TZ", zone);
        tzset();
        const std::string text = PdfCommon::currentDateText();
        // "D:" and 14 digits take 16 characters, and the offset takes 7 more.
        ASSERT_EQ(text.size(), 23u);
        EXPECT_EQ(text.substr(16), offset);
    }
    // By now the variable of the last round is gone, so this makes the C library read the zone
    // anew for later tests.
    tzset();
}
