/*
 * Converts short texts between charsets and compares the bytes written, the last status and the
 * fields of the context. Tables of cases go to check(), which sets up a new Conversion for each
 * row, so no state passes from one row to the next. Where buffer sizes matter to the byte, a test
 * fills the CconvContext itself and calls cconvConvert(). The later tests cover what outlasts one
 * call: texts cut into pieces, a destination that is replaced, a changed language, the list of
 * charsets and a registry shared by threads.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <cstring>
#include <thread>

#include "conversion.h"
#include "portability/kvl.h"

using namespace std::string_literals;

namespace {

const std::string katakana = "\xE3\x82\xA2";  // U+30A2
const std::string kanji = "\xE6\xBC\xA2";     // U+6F22
// Also the substitute expected for wide characters: a smile converted to ISO-10646-UCS-2 comes out
// as 30 13.
const std::string geta = "\xE3\x80\x93";      // U+3013

// Turns off both defaults of ConversionOptions, so the conversion stops with an error status where
// it would otherwise write a substitute or skip bytes.
ConversionOptions strict() {
    ConversionOptions options;
    options.dest.substitute = 0;
    options.source.skipInvalid = 0;
    return options;
}

// The numbers, as WritesTheChosenLineEnd expects them: 0 is CR LF, 2 is CR, 3 is LF, 4 is U+2028
// and 5 is U+2029. Substitution and skipping stay on.
ConversionOptions withLineEnd(std::uint32_t lineEnd) {
    ConversionOptions options;
    options.dest.normaliseLineEnds = 1;
    options.dest.lineEnd = lineEnd;
    return options;
}

ConversionOptions withBomDetection() {
    ConversionOptions options;
    options.source.detectBom = 1;
    return options;
}

// For a row that ends with an error status, `expected` holds what was written before the
// conversion stopped.
struct Case {
    const char* from;
    const char* to;
    std::string source;
    std::string expected;
    ConversionOptions options = {};
    int status = CCONV_DONE;
};

// ASSERT_EQ returns from this function, so a charset that can't be set up ends the whole table. A
// wrong result or status is only recorded, and the next row still runs.
void check(const std::vector<Case>& cases) {
    for (const Case& each : cases) {
        SCOPED_TRACE(std::string(each.from) + " to " + each.to + ": " + testing::PrintToString(each.source));
        Conversion conversion(each.from, each.to, each.options);
        ASSERT_EQ(conversion.setUp, CCONV_DONE);
        // This has to come before the check of the status, because convert() sets it.
        EXPECT_EQ(conversion.convert(each.source), each.expected);
        EXPECT_EQ(conversion.status, each.status);
    }
}

// Each round has 18 bytes of UTF-8 with one-byte and three-byte characters, and the line ends CR
// LF, a lone CR, CR LF and a lone LF. Small pieces therefore cut through characters as well as
// between CR and LF.
std::string longText() {
    std::string text;
    for (int i = 0; i < 40; ++i) {
        text += "ab " + katakana + "\r\n" + kanji + "\xEF\xBD\xB1\r\r\n\n";
    }
    return text;
}

// PiecesDoNotMatter pairs each of these with each other one and with itself. FindsCharsetsByName
// expects 15 charsets too, so a new charset needs an entry here and a higher count there.
const std::vector<const char*> allCharsets = {
    "UTF-8",       "UTF-16",    "ISO-10646-UCS-4", "ISO-10646-UCS-2", "Shift_JIS",
    "WINDOWS31J",  "EUC-JP",    "EUC-JP-FIX",      "ISO-2022-JP",     "ChineseGBK",
    "ChineseBIG5", "KoreanKSC", "ISO8859-1",       "ISO-8859-1",      "ISO-646IRV"};

}  // namespace

TEST(Conversion, MapsWhatHasTwoReadings) {
    check({
        // In Shift_JIS, the wave dash and the full-width tilde have the same code. So have the minus and the
        // full-width minus.
        {"UTF-8", "Shift_JIS", "\xE3\x80\x9C\xEF\xBD\x9E\xE2\x88\x92\xEF\xBC\x8D",
         "\x81\x60\x81\x60\x81\x7C\x81\x7C"},
        {"UTF-8", "WINDOWS31J", "\xE2\x91\xA0", "\x87\x40"},  // a digit in a circle
        {"UTF-8", "Shift_JIS", "\xE2\x91\xA0", "\x81\xAC"},
    });
}

// The substitute depends on the character and on the target. In Shift_JIS, U+00E9 becomes a
// question mark and U+1234 becomes 81 AC, while ISO8859-1 gets a question mark even for a kanji.
// Skipping leaves nothing behind: FF FF in ChineseGBK disappears. A lone C4 at the end is not
// skipped but reported as CCONV_SOURCE_CUT, since its second byte could still come.
TEST(Conversion, ReplacesSkipsOrStops) {
    check({
        {"UTF-8", "Shift_JIS", "\xC3\xA9\xE1\x88\xB4!", "?\x81\xAC!"},
        {"UTF-8", "ISO8859-1", kanji + "!", "?!"},
        {"UTF-8", "Shift_JIS", "a\xC3\xA9!", "a", strict(), CCONV_UNMAPPABLE},
        {"WINDOWS31J", "UTF-8", "\xF0\x40!", geta + "!"},  // F040 is a user-defined character
        {"UTF-8", "UTF-16", "a\0b"s, "\0a"s, strict(), CCONV_SOURCE_INVALID},
        {"UTF-8", "UTF-16", "a\0b"s, "\0a\0b"s},
        {"ISO-10646-UCS-2", "UTF-8", "\0a\0\1\0b"s, "a?b"},
        {"ISO-10646-UCS-2", "UTF-8", "\0a\0\0\0b\x30\xA2"s, "ab" + katakana},
        {"ChineseGBK", "UTF-8", "\0\xC4\xE3"s, "\xE4\xBD\xA0"},
        {"ChineseGBK", "UTF-8", "a\xFF\xFF!", "a!"},
        {"ChineseGBK", "UTF-8", "a\xC4", "a", {}, CCONV_SOURCE_CUT},
    });
}

TEST(Conversion, WritesTheChosenLineEnd) {
    // Each digit is followed by a different line end. The literal is split before the 5, which
    // would otherwise be read as another digit of the escape \xA8.
    const std::string all =
        "1\r\n2\r3\n4\xE2\x80\xA8"
        "5\xE2\x80\xA9";
    // Shift_JIS can't hold U+2028, so line end 4 falls back to CR LF there. In the last row
    // normalising is off, and CR LF passes through as two characters.
    check({
        {"UTF-8", "UTF-8", all, "1\r\n2\r\n3\r\n4\r\n5\r\n", withLineEnd(0)},
        {"UTF-8", "Shift_JIS", all, "1\r2\r3\r4\r5\r", withLineEnd(2)},
        {"UTF-8", "EUC-JP", all, "1\n2\n3\n4\n5\n", withLineEnd(3)},
        {"UTF-8", "UTF-8", "1\n", "1\xE2\x80\xA8", withLineEnd(4)},
        {"UTF-8", "UTF-16", "1\n",
         "\0"
         "1\x20\x29"s,
         withLineEnd(5)},
        {"UTF-8", "Shift_JIS", "1\n", "1\r\n", withLineEnd(4)},
        {"UTF-8", "UTF-16", "\r\n", "\0\r\0\n"s},
    });
}

// The rows for ISO-2022-JP fix how escape sequences are handled. When reading, a CR between
// two-byte characters doesn't end the two-byte mode. When writing, the text ends in ASCII mode: a
// katakana is followed by ESC ( B, and even an empty text gives these three bytes. EUC-JP-FIX has
// two bytes for each character, so A is 00 41, and 8F B0 A1 of EUC-JP becomes B0 21.
TEST(Conversion, JapaneseBytes) {
    check({
        // Control characters don't change the letters behind them. Shift_JIS has the control character 0C,
        // but not 1B (ESC), which is left out.
        {"Shift_JIS", "UTF-8",
         "\x0C"
         "A\x1B"
         "B",
         "\x0C"
         "AB"},
        {"WINDOWS31J", "UTF-8",
         "\x80"
         "A\xA0"
         "B\xFD"
         "C\xFF"
         "D\0E"s,
         "ABCDE"},
        {"Shift_JIS", "UTF-8", "\x81\x7F!", "!"},
        {"Shift_JIS", "UTF-8", "\x87\x40!", "!"},
        {"Shift_JIS", "UTF-8", "A\0"s, "A", {}, CCONV_SOURCE_CUT},
        {"WINDOWS31J", "UTF-8", "A\0"s, "A"},
        {"WINDOWS31J", "UTF-8", "A\0\0B"s, "A"},
        {"Shift_JIS", "UTF-8", "\0\0B"s, "B"},
        {"EUC-JP", "UTF-8",
         "\x7F\x8E"
         "A",
         "A"},
        {"EUC-JP", "UTF-8", "\x8E\xB1\xA5\xA2\x8F\xB0\xA1", "\xEF\xBD\xB1" + katakana + "\xE4\xB8\x82"},
        {"EUC-JP-FIX", "UTF-8", "\0A\0\xB1\xA5\xA2\xB0\x21"s, "A\xEF\xBD\xB1" + katakana + "\xE4\xB8\x82"},
        {"UTF-8", "EUC-JP-FIX", "A\xEF\xBD\xB1" + katakana + "\xE4\xB8\x82", "\0A\0\xB1\xA5\xA2\xB0\x21"s},
        {"ISO-2022-JP", "UTF-8", "a\x1B$A", "a", {}, CCONV_SOURCE_CUT},
        {"ISO-2022-JP", "UTF-8", "\x1B$B\x25\x22\r\x25\x22\x1B$B", katakana + "\r" + katakana},
        {"UTF-8", "ISO-2022-JP", "abc", "\x1B(Babc"},
        {"UTF-8", "ISO-2022-JP", katakana, "\x1B$B\x25\x22\x1B(B"},
        {"UTF-8", "ISO-2022-JP", "", "\x1B(B"},
    });
}

TEST(Conversion, UnicodeBytes) {
    ConversionOptions hexReferences, decimalReferences, marked;
    hexReferences.dest.charRefMode = 1;
    decimalReferences.dest.charRefMode = 2;
    marked.dest.writeBom = 1;
    const std::string smile = "\xF0\x9F\x98\x80";
    // Gives ASCII text as big-endian UCS-2, the form in which character references are expected
    // below.
    const auto wide = [](const std::string& ascii) {
        std::string result;
        for (char letter : ascii) {
            result += '\0';
            result += letter;
        }
        return result;
    };
    // In the first row C3 28 is read as U+00E8: 3 shifted by six bits is C0, and 28 is added. With
    // mark detection on, two bytes are too few to tell whether the three-byte mark of UTF-8
    // follows, so AB stays unconverted. An empty text gets no mark even when one is requested.
    check({
        {"UTF-8", "UTF-8", "\xC3\x28\xFF\x41",
         "\xC3\xA8"
         "A"},
        {"UTF-8", "UTF-8", "AB", "", withBomDetection(), CCONV_SOURCE_CUT},
        {"UTF-8", "UTF-8",
         "\xEF\xBB\xBF"
         "A",
         "A", withBomDetection()},
        {"UTF-16", "UTF-8", "\xDC\0\xD8\0"s, "\xF0\x90\x80\x80"},
        {"UTF-16", "UTF-8",
         "\xFF\xFE"
         "A\0"s,
         "A", withBomDetection()},
        {"UTF-16", "UTF-8", "\xFF\0"s, "\xEF\xBC\x80", withBomDetection()},
        {"ISO-10646-UCS-4", "UTF-8", "\0\0\xFE\xFF\0\0\0A"s, "A", withBomDetection()},
        {"UTF-8", "ISO-10646-UCS-2", smile, "\x30\x13"},
        {"UTF-8", "ISO-10646-UCS-2", "a" + smile + "\n", wide("a&#x1F600;\n"), hexReferences},
        {"UTF-8", "ISO-10646-UCS-2", "\xE1\x88\xB4" + smile, wide("&#4660;&#128512;"), decimalReferences},
        {"WINDOWS31J", "ISO-10646-UCS-2", "\x83\x41\x87\x40", "\x30\xA2\x24\x60", hexReferences},
        {"UTF-8", "UTF-8", "A",
         "\xEF\xBB\xBF"
         "A",
         marked},
        {"UTF-8", "UTF-16", "A", "\xFE\xFF\0A"s, marked},
        {"UTF-8", "ISO-10646-UCS-4", "A", "\0\0\xFE\xFF\0\0\0A"s, marked},
        {"UTF-8", "UTF-16", "", "", marked},
    });
}

// `needed` is the smallest capacity that is accepted, which can be more than the bytes written.
// The reference &#x1F600; has 9 characters, so 18 bytes in UCS-2, but a capacity of 18 is refused
// and 19 is needed.
TEST(Conversion, StopsAtTheEndOfTheDestination) {
    const struct {
        const char* to;
        std::string text;
        std::int32_t needed;
        ConversionOptions options = {};
    } cases[] = {{"UTF-8", kanji, 3},
                 {"Shift_JIS", kanji, 2},
                 {"UTF-16", "\xF0\x9F\x98\x80", 4},
                 {"EUC-JP", "A", 2},  // the conversion to EUC-JP leaves the last byte free
                 {"EUC-JP-FIX", "A", 2},
                 {"UTF-16", "\n", 4, withLineEnd(0)},
                 {"ISO-10646-UCS-2", "\xF0\x9F\x98\x80", 19, [] {
                      ConversionOptions options;
                      options.dest.charRefMode = 1;
                      return options;
                  }()}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.to);
        Conversion conversion("UTF-8", each.to, each.options);
        std::vector<char> dest(static_cast<std::size_t>(each.needed) - 1);
        CconvContext& context = conversion.context;
        context.source = each.text.data();
        context.sourceLength = static_cast<std::int32_t>(each.text.size());
        context.dest = dest.data();
        context.destCapacity = each.needed - 1;
        // The refused call must write nothing and keep the character, because the second call goes
        // on with the same context and doesn't set the source again.
        EXPECT_EQ(cconvConvert(&context), CCONV_DEST_FULL);
        EXPECT_EQ(context.destUsed, 0);
        dest.resize(static_cast<std::size_t>(each.needed));
        // resize() may move the memory, so the old pointer can't be used any longer.
        context.dest = dest.data();
        context.destCapacity = each.needed;
        EXPECT_EQ(cconvConvert(&context), CCONV_DONE);
        // One byte less is accepted for the rows where a byte stays free, such as A in EUC-JP,
        // which takes 1 of 2 bytes.
        EXPECT_GE(context.destUsed, each.needed - 1);
    }
}

TEST(Conversion, PiecesDoNotMatter) {
    for (const char* from : allCharsets) {
        // The text is first brought into the source charset. What that charset lacks is already
        // replaced here, so the comparisons below start from the same bytes.
        const std::string text = Conversion("UTF-8", from).convert(longText());
        for (const char* to : allCharsets) {
            for (const std::uint32_t lineEnd : {0, 3}) {
                SCOPED_TRACE(std::string(from) + " to " + to);
                const ConversionOptions options = withLineEnd(lineEnd);
                const std::string whole = Conversion(from, to, options).convert(text);
                // CR LF is written as a unit and takes 8 bytes in UCS-4, so a smaller buffer could
                // never take it. The suffix s makes this a comparison of texts, not of pointers.
                for (std::size_t size = to == "ISO-10646-UCS-4"s ? 8 : 4; size <= 16; ++size) {
                    ASSERT_EQ(Conversion(from, to, options).convert(text, text.size(), size), whole) << size;
                }
                for (std::size_t piece = 1; piece <= 4; ++piece) {
                    ASSERT_EQ(Conversion(from, to, options).convert(text, piece), whole) << piece;
                }
            }
        }
    }
    // The x puts the two-byte characters at odd offsets, so a border at a multiple of 4096 falls
    // inside one. The result has 1 byte for the x and 3 for each of the 100000 characters.
    std::string chinese = "x";
    for (int i = 0; i < 100000; ++i) {
        chinese += "\xC4\xE3";
    }
    EXPECT_EQ(Conversion("ChineseGBK", "UTF-8").convert(chinese, 4096).size(), 300001u);
}

// The conversion may make the destination larger to write the byte order mark. So the memory of the
// destination has to come from KVL_malloc().
TEST(Conversion, EnlargesTheDestinationForTheMark) {
    ConversionOptions options;
    options.dest.writeBom = 1;
    Conversion conversion("UTF-8", "UTF-8", options);
    CconvContext& context = conversion.context;
    context.source = "abc";
    context.sourceLength = 3;
    // The 3 bytes are just enough for abc. The mark needs 3 more, hence the capacity of 6 below.
    context.dest = KVL_malloc(3);
    context.destCapacity = 3;
    EXPECT_EQ(cconvConvert(&context), CCONV_DONE);
    EXPECT_EQ(context.destCapacity, 6);
    EXPECT_EQ(std::string(static_cast<char*>(context.dest), 6),
              "\xEF\xBB\xBF"
              "abc");
    // The conversion may have put a new block into the context, so the pointer is read from there
    // and not from a copy made earlier.
    KVL_free(context.dest);

    // Closing a conversion that never had a buffer must not make one.
    Conversion unused("UTF-8", "UTF-8", options);
    EXPECT_EQ(cconvTermConvert(&unused.context), CCONV_DONE);
    EXPECT_EQ(unused.context.dest, nullptr);
}

// The language at the start, ja, isn't announced. A change to en writes U+E0001 and the tag
// letters U+E0065 and U+E006E before the next character, and going back to ja writes U+E0001 and
// U+E007F. Each change is announced once, so 4 follows 3 directly.
TEST(Conversion, AnnouncesTheLanguage) {
    ConversionOptions options;
    std::strcpy(options.dest.language, "ja");
    Conversion conversion("UTF-8", "ISO-10646-UCS-4", options);
    std::string text = conversion.convert("1");
    cconvChgLang(&conversion.context, "en");
    // The 16 bytes are just enough for three tag characters and the 2, of 4 bytes each.
    text += conversion.convert("2", 1, 16);
    cconvChgLang(&conversion.context, "ja");
    text += conversion.convert("34");
    EXPECT_EQ(text,
              "\0\0\0"
              "1\0\x0E\0\1\0\x0E\0e\0\x0E\0n\0\0\0"
              "2\0\x0E\0\1\0\x0E\0\x7F\0\0\0"
              "3\0\0\0"
              "4"s);
    // A name that is too long is cut to 259 characters.
    cconvChgLang(&conversion.context, std::string(300, 'x').c_str());
    EXPECT_EQ(std::strlen(conversion.context.requestedLanguage), 259u);
}

TEST(Conversion, FindsCharsetsByName) {
    char name[260];
    int count = 0;
    // The index counts up from 0 until the function returns 0. The names come in small letters, so
    // setting them up also shows that case doesn't matter.
    while (cconvEnumGroup(count, name)) {
        ++count;
        EXPECT_EQ(Conversion(name, "UTF-8").setUp, CCONV_DONE) << name;
    }
    EXPECT_EQ(count, 15);
    EXPECT_EQ(cconvEnumGroup(0, name), 1);
    EXPECT_STREQ(name, "chinesebig5");
    EXPECT_EQ(cconvEnumGroup(-1, name), 0);
    EXPECT_EQ(cconvEnumGroup(0, nullptr), 0);

    // After a failed set-up the context must still be usable: converting reports the same error,
    // and closing succeeds.
    for (const std::string& unknown : {"klingon"s, ""s, std::string(260, 'x'), std::string(100000, 'x')}) {
        Conversion conversion("UTF-8", unknown.c_str());
        EXPECT_EQ(conversion.setUp, CCONV_UNKNOWN_CHARSET);
        EXPECT_EQ(cconvConvert(&conversion.context), CCONV_UNKNOWN_CHARSET);
        EXPECT_EQ(cconvTermConvert(&conversion.context), CCONV_DONE);
        EXPECT_EQ(Conversion(unknown.c_str(), "UTF-8").setUp, CCONV_UNKNOWN_CHARSET);
    }
    startProcess();
    endProcess();
    // This second call has no startProcess() in this test to match it. Charsets must still be
    // found afterwards.
    endProcess();
    EXPECT_EQ(Conversion("utf-8", "SHIFT_jis").setUp, CCONV_DONE);
}

// Several threads start to use different charsets at the same time. These charsets share tables, which a new
// registry hasn't loaded yet.
TEST(Conversion, StartsInSeveralThreads) {
    const auto convertBoth = [](const quillmark::CharsetRegistry* registry) {
        // Each thread writes only its own element, and the elements are read after join(), so they
        // need no lock.
        std::string results[3];
        std::atomic<int> waiting = 3;
        std::vector<std::thread> threads;
        for (int i = 0; i < 3; ++i) {
            // `i` is copied because the loop changes it while the threads run. The other variables
            // can be captured by reference, since they live until all threads have been joined.
            threads.emplace_back([&, i] {
                const char* names[] = {"EUC-JP", "Shift_JIS", "WINDOWS31J"};
                // Each thread counts itself and then spins until all three have arrived, so that
                // they ask for their tables at nearly the same moment.
                for (--waiting; waiting > 0;) {
                }
                Conversion conversion("UTF-8", names[i], {}, registry);
                const std::string text = conversion.convert(katakana + kanji);
                results[i] = Conversion(names[i], "UTF-8", {}, registry).convert(text);
            });
        }
        for (std::thread& thread : threads) {
            thread.join();
        }
        for (const std::string& result : results) {
            EXPECT_EQ(result, katakana + kanji);
        }
    };
    convertBoth(nullptr);
    for (int round = 0; round < 20; ++round) {
        // Tables are loaded on first use, so each round needs a new registry to repeat the race.
        // It outlives its threads, as convertBoth() joins them before it returns.
        const quillmark::CharsetRegistry registry(TABLE_FOLDER "/");
        convertBoth(&registry);
    }
}
