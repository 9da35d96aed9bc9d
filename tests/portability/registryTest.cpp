// Most tests here make a small folder with charsets, code sets and tables, and convert text with them.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <map>

#include "conversion.h"
#include "portability/charsetIds.h"

using namespace std::string_literals;
using quillmark::CharsetRegistry;

namespace {

std::string toUcs4(const CharsetFolder& folder, const char* charset, const std::string& text) {
    const auto registry = folder.open();
    return Conversion(charset, "ucs4", {}, registry.get()).convert(text);
}

void addUcs4(CharsetFolder& folder) {
    folder.addCharset("ucs4", "ISO-10646-UCS-4", {{"all", 4, ""}});
}

}  // namespace

TEST(CharsetTables, AreAllThere) {
    const std::map<std::string, std::uintmax_t> pairs = {
        {"iso-10646-bmp", 63485}, {"iso-646irv", 124},  {"jis_x0201latin", 126}, {"jis_x0201kana", 63},
        {"jis_x0208-1990", 6886}, {"nec_extset", 83},   {"ibm_extset", 762},     {"jis_x0212-1990", 6067},
        {"gbk-1byte", 125},       {"gbk-2byte", 21791}, {"big5-1byte", 125},     {"big5-2byte", 13503},
        {"ksc-1byte", 125},       {"ksc-2byte", 17048}, {"iso8859-1", 253},      {"iso-646irv-text", 125}};
    for (const auto& [name, count] : pairs) {
        EXPECT_EQ(std::filesystem::file_size(TABLE_FOLDER "/t-" + name + ".cmp"), 8 * count) << name;
    }
}

TEST(CharsetRegistry, ComputesIds) {
    EXPECT_EQ(quillmark::charsetId("SHIFT_JIS"), 1001u);
    EXPECT_EQ(quillmark::charsetId("ab"), 4293u);
    EXPECT_EQ(quillmark::charsetId(""), 4000u);
}

TEST(CharsetRegistry, ReadsTablesAndKeepsTheirCache) {
    CharsetFolder folder;
    addUcs4(folder);
    // A table consists of pairs of numbers. Markup in the table is skipped. The last number, 43, is ignored,
    // because it has no partner.
    folder.addCharset("Mine", "SAME", {{"one", 1, "<!-- 41 42 -->41 3042\n42: 3043, 43"}});
    EXPECT_EQ(toUcs4(folder, "mine", "ABC"), "\0\0\x30\x42\0\0\x30\x43"s);
    EXPECT_EQ(readFile(folder.file("t-one.cmp")), "\x41\0\0\0\x42\x30\0\0\x42\0\0\0\x43\x30\0\0"s);

    // From now on only the cache is read. The last record in the cache is cut short, so this record is
    // ignored.
    std::filesystem::remove(folder.file("t-one.txt"));
    writeFile(folder.file("t-one.cmp"), "\x41\0\0\0\x44\x30\0\0\x42\0\0\0"s);
    EXPECT_EQ(toUcs4(folder, "mine", "AB"), "\0\0\x30\x44"s);
}

TEST(CharsetRegistry, MissingTablesMapNothing) {
    const struct {
        const char* what;
        void (*spoil)(const CharsetFolder& folder);
    } cases[] = {
        {"no source", [](const CharsetFolder& folder) { std::filesystem::remove(folder.file("t-one.txt")); }},
        {"empty cache", [](const CharsetFolder& folder) { writeFile(folder.file("t-one.cmp"), ""); }},
        {"only key 0",
         [](const CharsetFolder& folder) { writeFile(folder.file("t-one.txt"), toUtf16File("0 0")); }},
    };
    for (const auto& [what, spoil] : cases) {
        SCOPED_TRACE(what);
        CharsetFolder folder;
        addUcs4(folder);
        folder.addCharset("mine", "SAME", {{"one", 1, "41 3042"}});
        spoil(folder);
        const auto registry = folder.open();
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(Conversion("mine", "ucs4", {}, registry.get()).convert("A"), "");
        }
        EXPECT_EQ(std::filesystem::exists(folder.file("t-one.cmp")), what != "no source"s);
    }
}

TEST(CharsetRegistry, LeavesNoPartOfACache) {
    CharsetFolder folder;
    addUcs4(folder);
    std::string pairs;
    for (int i = 0; i < 5000; ++i) {
        pairs += "41 3042 ";
    }
    folder.addCharset("mine", "SAME", {{"one", 1, pairs}});
    rlimit old;
    getrlimit(RLIMIT_FSIZE, &old);
    const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
    const rlimit small = {10000, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const std::string result = toUcs4(folder, "mine", "A");
    setrlimit(RLIMIT_FSIZE, &old);
    std::signal(SIGXFSZ, oldHandler);
    EXPECT_EQ(result, "\0\0\x30\x42"s);
    EXPECT_FALSE(std::filesystem::exists(folder.file("t-one.cmp")));
}

TEST(CharsetRegistry, BlocksOfAnySizeGiveTheSameTable) {
    CharsetFolder folder;
    addUcs4(folder);
    folder.addCharset("mine", "SAME", {{"one", 1, "28 A0 1 A1 20 A2 2F A3 30 A4"}});
    for (const std::uint16_t size : {16, 1, 0}) {
        EXPECT_EQ(setBlockSize(size), size);
        const auto registry = folder.open();
        const std::string text = "\x28\x01\x20\x2F\x30";
        const std::string codePoints = Conversion("mine", "ucs4", {}, registry.get()).convert(text + "\x02");
        EXPECT_EQ(codePoints, "\0\0\0\xA0\0\0\0\xA1\0\0\0\xA2\0\0\0\xA3\0\0\0\xA4"s);
        ConversionOptions strict;
        strict.dest.substitute = 0;
        EXPECT_EQ(Conversion("ucs4", "mine", strict, registry.get()).convert(codePoints), text);
    }
}

TEST(CharsetRegistry, RefusesUnusableRuleFiles) {
    const std::string set = "<subseta><name>one</name><lang domain=\"\"/><code bytenum=\"1\"/></subseta>";
    const std::string start = "<!DOCTYPE c [<!ENTITY one SYSTEM \"one.xml\">]><charset><name>Mine</name>";
    const std::string rule = "<rule construle=\"constSAME\" destrule=\"destSAME\"/>";
    const std::string base = "<baseset>&one;</baseset></charset>";
    const struct {
        const char* what;
        std::string rules, set;
        bool isKnown;
    } cases[] = {
        {"complete", start + rule + base, set, true},
        {"comment", start + "<!-- <rule/> -->" + rule + base, set, true},
        {"no rule", start + base, set, true},
        {"half a rule", start + "<rule construle=\"constSAME\"/>" + base, set, false},
        {"no name", "<charset>" + rule + base, set, false},
        {"no charset", "<name>mine</name>", set, false},
        {"long name", "<charset><name>" + std::string(260, 'x') + "</name></charset>", set, false},
        {"unknown entity", start + rule + "<baseset>&two;</baseset></charset>", set, false},
        {"no reference", start + rule + "<baseset></baseset></charset>", set, false},
        {"set without language", start + rule + base, "<subseta><name>one</name><code/></subseta>", false},
        {"zero bytes", start + rule + base,
         "<subseta><name>one</name><lang /><code bytenum=\"0\"/></subseta>", false},
        {"empty set", start + rule + base, "", false},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.what);
        CharsetFolder folder;
        folder.write("one.xml", each.set);
        folder.write("rules.xml", each.rules);
        const auto registry = folder.open();
        EXPECT_EQ(registry->loadRules(), each.isKnown);
        EXPECT_EQ(registry->findCharset("mine") != nullptr, each.isKnown);
        EXPECT_EQ(registry->charsets().size(), each.isKnown ? 1u : 0u);
    }

    CharsetFolder folder;
    folder.write("one.xml", set);
    folder.write("b.xml", start + base);
    folder.write("a.xml", start + rule + base);
    writeFile(folder.file("c.xml"), "<?xml version=\"1.0\" encoding=\"utf-8\"?>" + start + rule + base);
    std::filesystem::create_directory(folder.file("d.xml"));
    const auto registry = folder.open();
    ASSERT_EQ(registry->charsets().size(), 1u);
    // Both a.xml and b.xml define the charset. The definition in a.xml counts, because its name comes first.
    EXPECT_EQ(registry->charsets()[0]->decodeRuleName, "destSAME");
    EXPECT_FALSE(CharsetRegistry(folder.file("missing/")).loadRules());

    // A charset without a rule is known, but converts nothing.
    CharsetFolder silent;
    silent.write("one.xml", set);
    silent.write("a.xml", start + base);
    Conversion conversion("mine", "mine", {}, silent.open().get());
    EXPECT_EQ(conversion.setUp, CCONV_DONE);
    EXPECT_EQ(cconvConvert(&conversion.context), CCONV_UNKNOWN_CHARSET);
}

TEST(CharsetRegistry, ReadsDifferenceAndUserDefinedSets) {
    CharsetFolder folder;
    addUcs4(folder);
    folder.write(
        "one.xml",
        "<subsetb><name>one</name><lang /><codeb basedon=\"x\"/><srtable>&t-one;</srtable></subsetb>");
    folder.write("own.xml",
                 "<subsetc><name>own</name><codec bytenum=\"2\"/>"
                 "<defrange start=\" F000\" number=\"10\"/></subsetc>");
    writeFile(folder.file("one.txt"), toUtf16File("4141 3042 222E 3013 3F3F 3F"));
    writeFile(folder.file("several.txt"), toUtf16File("41424344 3043"));
    writeFile(folder.file("ignored.txt"), toUtf16File("5151 3044"));
    folder.write("mine.xml",
                 "<!DOCTYPE c [<!ENTITY one SYSTEM \"one.xml\"><!ENTITY t-one SYSTEM \"ONE.TXT\">"
                 "<!ENTITY own SYSTEM \"own.xml\"><!ENTITY several SYSTEM \"several.txt\">"
                 "<!ENTITY ignored SYSTEM \"ignored.txt\">]><charset><name>mine</name>"
                 "<rule construle=\"constSAME\" destrule=\"destSAME\"/>"
                 "<diffset>&one;<dstable bytenum=\"4\">&several;</dstable></diffset>"
                 "<dstable>&ignored;</dstable><eudcset>&own;</eudcset></charset>");
    const auto registry = folder.open();
    // The first character becomes two codes. The table for the second character stands outside <diffset>, so
    // it is ignored.
    const std::string text = "\0\0\x30\x43\0\0\x30\x44"s;
    EXPECT_EQ(Conversion("ucs4", "mine", {}, registry.get()).convert(text), "ABCD\x22\x2E");
    EXPECT_EQ(Conversion("ucs4", "mine", {}, registry.get()).convert(text, 4, 4), "ABCD\x22\x2E");
    EXPECT_EQ(Conversion("mine", "ucs4", {}, registry.get()).convert("AA\xF0\x0F\xF0\x10"),
              "\0\0\x30\x42\0\0\x30\x13"s);
}

TEST(CharsetRegistry, ConvertsTheOasysFormats) {
    CharsetFolder folder;
    addUcs4(folder);
    const CharsetFolder::Set latin = {"jis_x0201latin", 1, "3F 3F 41 41"};
    const CharsetFolder::Set kana = {"jis_x0201kana", 1, "B1 FF71"};
    const CharsetFolder::Set jis = {"jis_x0208-1990", 2, "222E 3013 2522 30A2"};
    const CharsetFolder::Set wideLatin = {"jis_x0201latin", 2, "3F 3F 41 41"};
    const CharsetFolder::Set wideKana = {"jis_x0201kana", 2, "B1 FF71"};
    folder.addCharset("win", "OASYS_WIN", {latin, kana, jis});
    const auto registry = folder.open();
    const std::string codePoints = "\0\0\0A\0\0\xFF\x71\0\0\x30\xA2"s;
    EXPECT_EQ(Conversion("win", "ucs4", {}, registry.get()).convert("A\xB1\x83\x41"), codePoints);
    EXPECT_EQ(Conversion("ucs4", "win", {}, registry.get()).convert(codePoints), "A\xB1\x83\x41");

    CharsetFolder online;
    addUcs4(online);
    online.addCharset("online", "OASYS_ONLINE",
                      {wideLatin,
                       wideKana,
                       {"jis_c6226-1978", 2, "222E 3013 2522 30A2"},
                       {"oasys_extset", 2, "2121 4E00"}});
    const auto onlineRegistry = online.open();
    EXPECT_EQ(
        Conversion("online", "ucs4", {}, onlineRegistry.get()).convert("\0A\0\xB1\x25\x22\x01\xA1\x21"s),
        codePoints + "\0\0\x4E\0"s);
    EXPECT_EQ(Conversion("ucs4", "online", {}, onlineRegistry.get()).convert(codePoints),
              "\0A\0\xB1\x25\x22"s);
}

// Tag characters name a language only when no code set of the charset has them.
TEST(CharsetRegistry, ReadsLanguageTags) {
    CharsetFolder folder;
    folder.addCharset("ucs4", "ISO-10646-UCS-4", {{"some", 4, "41 41 42 42 3F 3F 3013 3013"}});
    const auto registry = folder.open();
    const std::string tag = "\0\x0E\0\1"s, j = "\0\x0E\0j"s, a = "\0\x0E\0a"s, cancel = "\0\x0E\0\x7F"s;
    const std::string letter = "\0\0\0A"s, other = "\0\0\0B"s, invalid = "\0\0\0C"s;
    std::string run, longName, unwritable;
    for (int i = 0; i < 1000000; ++i) {
        run += tag;
    }
    for (int i = 0; i < 300; ++i) {
        longName += a;
        unwritable += i < 40 ? "\0\0\0?"s : "";
    }
    const struct {
        const char* what;
        std::string source, expected;
        const char* language;
    } cases[] = {
        {"tag", tag + j + a + letter, letter, "ja"},
        {"a second tag begins a new name", tag + j + tag + a + letter, letter, "a"},
        {"a cancel tag ends the name", tag + j + cancel + letter, letter, "j"},
        {"invalid character behind the name", tag + j + invalid + letter + other, letter + other, ""},
        {"no character behind the name", tag + j, "", ""},
        {"a million tags", run, "", ""},
        {"a million tags and a letter", run + letter, letter, ""},
        {"long name", tag + longName + letter, unwritable + letter, ""},  // 40 letters of it become "?"
    };
    for (const auto& [what, source, expected, language] : cases) {
        SCOPED_TRACE(what);
        Conversion conversion("ucs4", "ucs4", {}, registry.get());
        EXPECT_EQ(conversion.convert(source), expected);
        EXPECT_STREQ(conversion.context.requestedLanguage, language);
        EXPECT_EQ(conversion.status, CCONV_DONE);
    }
    ConversionOptions strict;
    strict.source.skipInvalid = 0;
    Conversion conversion("ucs4", "ucs4", strict, registry.get());
    conversion.convert(tag + j + invalid + letter);
    EXPECT_EQ(conversion.status, CCONV_SOURCE_INVALID);
    EXPECT_EQ(conversion.context.sourceUsed, 12);
}

// An encoder can refuse a code that a table gives it, and also the code of the substitute.
TEST(CharsetRegistry, GivesUpWhenTheSubstituteIsRefused) {
    CharsetFolder folder;
    addUcs4(folder);
    folder.addCharset("mine", "EUC-JP", {{"strange", 1, "3F 3F 40 3013 41 41"}});
    const auto registry = folder.open();
    Conversion conversion("ucs4", "mine", {}, registry.get());
    EXPECT_EQ(conversion.convert("\0\0\0A"s), "");
    EXPECT_EQ(conversion.status, CCONV_UNMAPPABLE);

    // A charset without "?" and geta mark has nothing that could stand for other characters.
    folder.addCharset("poor", "SAME", {{"letters", 1, "41 41"}});
    EXPECT_EQ(Conversion("ucs4", "poor", {}, folder.open().get()).setUp, CCONV_UNMAPPABLE);
}
