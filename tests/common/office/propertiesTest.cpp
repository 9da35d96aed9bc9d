/*
 * Checks how the properties of OLE compound files are read, both through the classes
 * OlePropertySet and OleSummaryInformation and through the function SummaryInfo(), which writes
 * texts to fixed places in a buffer. Apart from two sample documents, the tests build their input:
 * buildProperties() makes a property set, buildCompound() wraps it as a named stream, and Summary
 * or summaryOf() runs a reader on the result. Damaged sets are good ones that were cut or
 * overwritten at known offsets. Summary turns values into text, with "none" for absent ones, while
 * Result keeps the raw buffer, so both readers can be compared on the same bytes.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <memory>
#include <sstream>

#include "common/office/OleCompFile.h"
#include "common/office/OleSummaryInformation.h"
#include "common/office/compoundBuilder.h"
#include "common/utf8.h"
#include "common/values/LxValue.h"
#include "portability/compound/summaryInfo.h"
#include "support/iconvText.h"
#include "support/temporaryFolder.h"

using namespace std::string_literals;
using namespace TrelCommon;

namespace {

constexpr const char* japanese = "\u5951\u7D04\u66F8\u306E\u78BA\u8A8D";
constexpr const char* utf16Le = "UTF-16LE";

// Opens a compound file in memory that holds one property set, and keeps the objects that the
// reader works on alive. Members are initialised in the order of their declaration, and device_
// takes the address of file_, so file_ must stay in front of device_. information stands behind
// compound_ and is therefore destroyed before it.
class Summary {
public:
    explicit Summary(const std::string& set, bool isDocument = false)
        : file_(
              buildCompound({{isDocument ? u"\5DocumentSummaryInformation" : u"\5SummaryInformation", set}})),
          device_(&file_) {
        EXPECT_TRUE(compound_.OLEopen(&device_));
        // The return code is kept instead of being checked here, because some tests pass damaged
        // sets on purpose. They expect 1 for a good set and -1 for a damaged one.
        result = isDocument ? information.initDocumentSummaryInformation(&compound_)
                            : information.initSummaryInformation(&compound_);
    }

    std::string get(std::uint32_t id) const {
        // The value starts with a text that no set contains. If getProperty() returned 1 without
        // setting the value, "as before" would come out and the comparison in the test would fail.
        LxValue value(icu::UnicodeString(u"as before"));
        return information.getProperty(id, value) == 1 ? utf8(value.toString()) : "none";
    }

private:
    std::istringstream file_;
    JZStreamIOobj device_;
    OleCompFile compound_;

public:
    OleSummaryInformation information;
    int result;
};

struct Result {
    std::int32_t code;
    std::string bytes;

    // Reads from the given place up to the next zero byte, as a C caller of SummaryInfo() would.
    // If no zero byte follows, the text runs on into later places, so a missing terminator shows
    // up as a text that is too long.
    std::string at(std::size_t place) const { return bytes.c_str() + place; }
};

Result summaryOf(const std::string& path, std::uint16_t kind, const char* charset, std::uint16_t codePage = 0,
                 const char* language = "English") {
    SummaryInfoSettings settings{};
    // The structure was zeroed above and the last byte is left out of the copy, so the name stays
    // terminated even if it fills the array.
    std::strncpy(settings.charset, charset, sizeof settings.charset - 1);
    std::strncpy(settings.language, language, sizeof settings.language - 1);
    const SummaryInfoDoc document{kind, 0, codePage};
    // The buffer is filled with 'x' so that bytes which SummaryInfo() leaves untouched can be told
    // from bytes that it sets to zero.
    Result result{0, std::string(SUMMARY_SIZE, 'x')};
    result.code = SummaryInfo(path.c_str(), &settings, result.bytes.data(), &document);
    return result;
}

Result summaryOf(const NamedStreams& streams, std::uint16_t kind, std::uint16_t codePage = 0,
                 const char* language = "English") {
    // SummaryInfo() takes a path, so the compound file has to be on disk. The folder lives until
    // the result of the inner call has been made.
    TemporaryFolder folder;
    writeFile(folder.file("file"), buildCompound(streams));
    return summaryOf(folder.file("file"), kind, "UTF-8", codePage, language);
}

// A property value of type 64, which is a FILETIME: the type in 4 bytes, then the time in 8 bytes
// as a count of 100-nanosecond steps since the start of 1601.
std::string fileTime(std::uint64_t ticks) {
    std::string value;
    putNumber(value, 64, 4);
    putNumber(value, ticks, 8);
    return value;
}

}  // namespace

TEST(Properties, OfRealDocuments) {
    for (const std::string name : {"letter.doc", "table.xls"}) {
        const std::string path = OFFICE_FILES "/" + name;
        OleCompFile file;
        ASSERT_TRUE(file.OLEopen(path.c_str()));
        OlePropertySet properties;
        properties.init(&file);
        EXPECT_EQ(utf8(properties.getTitle()), "Contract");
        EXPECT_EQ(utf8(properties.getSubject()), japanese);
        EXPECT_EQ(utf8(properties.getAuthor()), "Ann Author");
        for (const char* charset : {"UTF-8", "WINDOWS31J", "ISO-10646-UCS-2"}) {
            const Result result = summaryOf(path, 5000, charset);
            EXPECT_EQ(result.code, SUMMARY_DONE);
            // The first letter is enough to tell the three charsets apart: 'U' is UTF-8, 'W' is
            // the Windows form of Shift_JIS, and 'I' is left for UTF-16LE.
            const std::string encoding = *charset == 'U' ? "UTF-8" : *charset == 'W' ? "CP932" : utf16Le;
            const auto expect = [&](std::size_t place, const char* text) {
                // Two zero bytes are needed to end a UTF-16 text. In the other encodings, the
                // second one checks that the byte behind the terminator is zero too. The literal
                // needs its suffix, since without it the text would end at the first zero byte and
                // add nothing.
                const std::string expected = iconvText("UTF-8", encoding.c_str(), text) + "\0\0"s;
                EXPECT_EQ(result.bytes.substr(place, expected.size()), expected) << charset;
            };
            expect(SUMMARY_TITLE, "Contract");
            expect(SUMMARY_SUBJECT, japanese);
            expect(SUMMARY_AUTHOR, "Ann Author");
        }
    }
}

TEST(Properties, AreThoseOfTheLastFile) {
    // The count of properties stands at offset 52 and their list begins at 56, so a cut after 60
    // bytes ends inside the first entry of the list.
    const std::string damaged = buildProperties({{2, textValue("title")}}).substr(0, 60);
    // One object serves all rounds of the loop. Each round first loads a document with a title and
    // an author, then a file without them: one that has only a subject, one that is damaged, and
    // one without a summary stream. Anything left over from the document would show up in the last
    // two checks of the round.
    OlePropertySet properties;
    for (const NamedStreams& streams :
         {NamedStreams{{u"\5SummaryInformation", buildProperties({{3, textValue("subject")}})}},
          NamedStreams{{u"\5SummaryInformation", damaged}}, NamedStreams{{u"other", "a"}}}) {
        OleCompFile file;
        ASSERT_TRUE(file.OLEopen(OFFICE_FILES "/letter.doc"));
        properties.init(&file);
        EXPECT_EQ(properties.getTitle(), u"Contract");
        const TemporaryFolder folder;
        writeFile(folder.file("file"), buildCompound(streams));
        ASSERT_TRUE(file.OLEopen(folder.file("file").c_str()));
        properties.init(&file);
        EXPECT_TRUE(properties.getTitle().isEmpty());
        EXPECT_TRUE(properties.getAuthor().isEmpty());
    }
}

TEST(Properties, InTheCodePageOfTheSet) {
    const struct {
        std::uint32_t codePage;
        const char* encoding;
        std::string text;
    } cases[] = {
        {932, "CP932", japanese},      {936, "GBK", "\u5408\u540C"}, {949, "CP949", "\uACC4\uC57D\uC11C"},
        {1252, "CP1252", "caf\u00E9"}, {65001, "UTF-8", japanese},   {1200, nullptr, "a\u6F22"},
    };
    for (const auto& [codePage, encoding, text] : cases) {
        for (const bool isBigEndian : {false, true}) {
            SCOPED_TRACE(codePage);
            // Code page 1200 has no encoding in the table because its bytes depend on the byte
            // order of the set. The other encodings give the same bytes in both rounds.
            const std::string stored = iconvText("UTF-8",
                                                 encoding      ? encoding
                                                 : isBigEndian ? "UTF-16BE"
                                                               : utf16Le,
                                                 text);
            const std::string wide = iconvText("UTF-8", isBigEndian ? "UTF-16BE" : utf16Le, text) + "\0\0"s;
            // The length of a wide text counts units of two bytes and includes the terminator. For
            // the four letters of the CP1252 case, wide has 10 bytes, so units is 5.
            const auto units = static_cast<std::uint32_t>(wide.size() / 2);
            // The code page is property 1, but it comes behind both texts here, so a reader must
            // look it up before it decodes property 2. Property 4 is UTF-16 and must come out the
            // same whatever the code page says. Code page 65001 doesn't fit into a signed 16-bit
            // number: with its sign kept, it would be read as -535. The text for code page 1200
            // gets one more zero byte, as its terminator is two bytes wide.
            const std::string set =
                buildProperties({{4, numberValue(31, units, isBigEndian) + wide},
                                 {2, textValue(stored + (encoding ? "" : "\0"s), isBigEndian)},
                                 {1, numberValue(2, codePage, isBigEndian)},
                                 {14, numberValue(3, 7, isBigEndian)},
                                 {15, numberValue(2, 8, isBigEndian)}},
                                isBigEndian);
            const Summary summary(set);
            EXPECT_EQ(summary.result, 1);
            EXPECT_EQ(summary.get(2), text);
            EXPECT_EQ(summary.get(4), text);
            EXPECT_EQ(summary.get(14), "7");
            EXPECT_EQ(summary.get(15), "8");
            // SummaryInfo() is run on the little-endian sets only, so this test says nothing about
            // what it does with the other byte order.
            if (!isBigEndian) {
                const Result result = summaryOf({{u"\5SummaryInformation", set}}, 5000);
                EXPECT_EQ(result.at(SUMMARY_TITLE), text);
                EXPECT_EQ(result.at(SUMMARY_AUTHOR), text);
            }
        }
    }
    // When a set names no code page, or an unknown one, OleSummaryInformation reads its texts as Shift_JIS.
    // When a set names none, SummaryInfo() uses the code page or the language that its caller gives.
    const std::string set = buildProperties({{2, textValue(iconvText("UTF-8", "CP932", japanese))}});
    EXPECT_EQ(Summary(set).get(2), japanese);
    const std::string unknown =
        buildProperties({{1, numberValue(2, 12345)}, {2, textValue(iconvText("UTF-8", "CP932", japanese))}});
    EXPECT_EQ(Summary(unknown).get(2), japanese);
    EXPECT_EQ(summaryOf({{u"\5SummaryInformation", set}}, 5000, 932).at(SUMMARY_TITLE), japanese);
    EXPECT_EQ(summaryOf({{u"\5SummaryInformation", set}}, 5000, 0, "Japanese").at(SUMMARY_TITLE), japanese);
}

TEST(Properties, ThatAreNotGiven) {
    // A vector of two 32-bit numbers, 5 and 6: the type, the count, then the elements. The check
    // below expects "6", so the last element becomes the value.
    std::string vector;
    putNumber(vector, 0x1003, 4);
    putNumber(vector, 2, 4);
    putNumber(vector, 5, 4);
    putNumber(vector, 6, 4);
    // A vector of times that claims about four billion elements but has none. The reader has to
    // notice the end of the set instead of trusting the count.
    std::string endless = numberValue(0x1040, 0xFFFFFFFF);
    const std::string set = buildProperties({{2, numberValue(72, 1)},
                                             {3, vector},
                                             {4, endless},
                                             {5, numberValue(30, 0x7FFFFFFF)},
                                             {12, fileTime(0)},
                                             {20, numberValue(3, 1)},
                                             {14, numberValue(3, 0xFFFFFFFF)}});
    const Summary summary(set);
    EXPECT_EQ(summary.result, 1);
    // Properties 2 to 20 in this list are in the set but have no usable value: a type that isn't
    // supported, counts and lengths beyond the end, a time of zero, and an id that isn't reported.
    // Properties 6 and 1 aren't in the set. None of this makes the set itself count as damaged, as
    // the result above is still 1.
    for (const std::uint32_t id : {2U, 4U, 5U, 12U, 20U, 6U, 1U}) {
        EXPECT_EQ(summary.get(id), "none") << id;
    }
    EXPECT_EQ(summary.get(3), "6");
    // 32-bit numbers are signed, so 0xFFFFFFFF is reported as -1.
    EXPECT_EQ(summary.get(14), "-1");
    // The same bytes under the name of the other stream. The set isn't built with documentFormat,
    // and its property 14 isn't reported.
    EXPECT_EQ(Summary(set, true).get(14), "none");

    // Damaged sets: a section of 4 bytes, a section that is too long, a section that begins behind the end, a
    // count of properties that is too high, and a count of sections that is too high.
    const std::string title = buildProperties({{2, textValue("title")}});
    // The fields are the count of sections at 24, the offset of the section at 44, its size at 48
    // and its count of properties at 52. The offset 0xFFFFFFF0 is so high that adding 16 or more
    // to it in 32 bits wraps around to a small number, which would look like a place inside the
    // set.
    for (const auto& [offset, value, expected] :
         std::initializer_list<std::tuple<std::size_t, std::uint32_t, const char*>>{{48, 4, "none"},
                                                                                    {48, 0xFFFFFFFF, "none"},
                                                                                    {44, 0xFFFFFFF0, "none"},
                                                                                    {52, 0xFFFFFFFF, "title"},
                                                                                    {24, 2, "title"}}) {
        std::string damaged = title;
        std::string bytes;
        putNumber(bytes, value, 4);
        damaged.replace(offset, 4, bytes);
        const Summary broken(damaged);
        EXPECT_EQ(broken.result, -1) << offset;
        // A result of -1 doesn't mean that nothing was read: with the counts that are too high,
        // the title is still available.
        EXPECT_EQ(broken.get(2), expected) << offset;
        // In the last case, the set claims to have a second section. The bytes in its place don't begin with
        // the format ID of a summary, so SummaryInfo() ignores them.
        EXPECT_EQ(summaryOf({{u"\5SummaryInformation", damaged}}, 5000).code,
                  offset == 24 ? SUMMARY_DONE : SUMMARY_DAMAGED)
            << offset;
    }
    EXPECT_EQ(Summary("short").result, -1);
}

TEST(Properties, Hyperlinks) {
    // The list of names, which is property 0: one entry, which gives property 2 a name of 12
    // bytes, counting the zero byte at its end.
    std::string names;
    putNumber(names, 1, 4);
    putNumber(names, 2, 4);
    putNumber(names, 12, 4);
    names += "_PID_HLINKS\0"s;
    std::string links;
    putNumber(links, 65, 4);
    putNumber(links, 100, 4);
    // The links are stored as a flat list of 12 values, six for each of the two links: four
    // numbers and two texts.
    putNumber(links, 12, 4);
    for (const char* text : {"http://a.example/", ""}) {
        for (int number = 0; number < 4; ++number) {
            links += numberValue(3, 9);
        }
        for (const std::string part : {text, *text ? "top" : ""}) {
            putNumber(links, 31, 4);
            putNumber(links, part.size() + 1, 4);
            links += iconvText("UTF-8", utf16Le, part) + "\0\0"s;
            // Texts are padded to a multiple of four bytes. "top" has four units with its
            // terminator, so 8 bytes and no padding. The empty text has one unit, so its 2 bytes
            // need 2 more.
            links += part.size() % 2 == 0 ? "\0\0"s : ""s;
        }
    }
    std::vector<icu::UnicodeString> found;
    const Summary summary(buildProperties({{0, names}, {2, links}}, false, documentFormat), true);
    EXPECT_EQ(summary.information.getHyperLinks(found), 1);
    // The address and the place inside it are separate elements of the result. The second link,
    // where both are empty, adds nothing.
    EXPECT_EQ(found, (std::vector<icu::UnicodeString>{u"http://a.example/", u"top"}));
    // Here nothing gives property 2 its name, and the set isn't built with documentFormat either.
    EXPECT_EQ(Summary(buildProperties({{2, links}}), true).information.getHyperLinks(found), -1);
}

TEST(SummaryInfo, FillsThePlacesOfTheKind) {
    constexpr std::uint64_t second = 10'000'000;
    // From 1601 to 2000 there are 145,731 days of 86,400 seconds, which makes this many steps of
    // 100 nanoseconds.
    constexpr std::uint64_t year2000 = 125'911'584'000'000'000;
    const NamedStreams streams = {
        {u"\5SummaryInformation", buildProperties({{2, textValue("title")},
                                                   {3, textValue(std::string(40, 's'))},
                                                   {4, textValue("author\0hidden"s)},
                                                   {5, textValue("")},
                                                   {12, fileTime(year2000)},
                                                   {13, fileTime(year2000 - second * 4 / 10)},
                                                   {18, textValue("program")}})},
        {u"\5DocumentSummaryInformation", buildProperties({{2, textValue("category")},
                                                           {4, numberValue(3, 0xFFFFFFFF)},
                                                           {7, textValue(std::string(256, 'n'))},
                                                           {6, numberValue(3, 12)}},
                                                          false, documentFormat)}};
    // The same streams are read as three kinds of document. This kind cuts the subject to 16
    // bytes, and has the application but no category.
    const Result typeset = summaryOf(streams, 10002);
    EXPECT_EQ(typeset.at(SUMMARY_SUBJECT), std::string(16, 's'));
    EXPECT_EQ(typeset.at(SUMMARY_CREATION_TIME), "2000-01-01 00:00:00");
    // The save time is 0.4 seconds before midnight. It is rounded to the nearest second, which
    // carries over into the next year; cutting the fraction off would give 23:59:59.
    EXPECT_EQ(typeset.at(SUMMARY_SAVE_TIME), "2000-01-01 00:00:00");
    EXPECT_EQ(typeset.at(SUMMARY_APPLICATION), "program");
    EXPECT_EQ(typeset.at(SUMMARY_CATEGORY), "");
    const Result sheet = summaryOf(streams, 9003);
    EXPECT_EQ(sheet.at(SUMMARY_SUBJECT), std::string(40, 's'));
    EXPECT_EQ(sheet.at(SUMMARY_AUTHOR), "author");
    EXPECT_EQ(sheet.at(SUMMARY_CATEGORY), "category");
    EXPECT_EQ(sheet.at(SUMMARY_BYTES), "-1");
    EXPECT_EQ(sheet.at(SUMMARY_SLIDES), std::string(252, 'n'));  // the text doesn't reach into the next place
    EXPECT_EQ(sheet.at(SUMMARY_PARAGRAPHS), "12");
    EXPECT_EQ(sheet.at(SUMMARY_APPLICATION), "");
    // For this kind, no property is written, but the whole buffer must still be cleared: an 'x'
    // left from summaryOf() would fail the comparison.
    EXPECT_EQ(summaryOf(streams, 1).bytes, std::string(SUMMARY_SIZE, '\0'));

    // Long texts are cut between characters.
    std::string longText = "a";
    while (longText.size() < 300) {
        longText += "\u6F22";
    }
    const NamedStreams utf8 = {
        {u"\5SummaryInformation", buildProperties({{1, numberValue(2, 65001)}, {2, textValue(longText)}})}};
    // After the "a", each character takes three bytes, so characters end at 1 + 3n bytes. The
    // expected 256 bytes are 1 + 3 * 85, which is a whole number of characters.
    EXPECT_EQ(summaryOf(utf8, 5000).at(SUMMARY_TITLE), longText.substr(0, 256));
    EXPECT_EQ(summaryOf({{u"other", "a"}}, 5000).code, SUMMARY_MISSING);
    EXPECT_EQ(summaryOf("missing", 5000, "UTF-8").code, SUMMARY_NO_COMPOUND_FILE);
}
