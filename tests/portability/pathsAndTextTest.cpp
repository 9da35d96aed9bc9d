/*
 * Exercises the character, string, path, log, file, folder and temporary file functions of kvl.h.
 * Text functions are checked against tables and literals. The functions that touch the disk work
 * mostly in a TemporaryFolder, and their effect is checked through readFile() or std::filesystem
 * as well as through their return values. Several cases pin down results that differ from those of
 * similar functions in the C library, so callers may depend on them.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <string>
#include <vector>

#include "platform/paths.h"
#include "portability/kvl.h"
#include "support/temporaryFolder.h"

using namespace std::string_literals;

TEST(Kvl, ClassifiesCharacters) {
    const struct {
        std::uint16_t character;
        int alnum, ascii, cntrl, digit;
        bool jis, ank, hiragana, katakana;
    } cases[] = {
        {u'A', 1, 1, 0, 0, false, true, false, false},    {u'z', 1, 1, 0, 0, false, true, false, false},
        {u'7', 1, 1, 0, 1, false, true, false, false},    {u'@', 0, 1, 0, 0, false, true, false, false},
        {0x7F, 0, 1, 1, 0, false, false, false, false},   {0x1F, 0, 1, 1, 0, false, false, false, false},
        {0x3042, 0, 0, 0, 0, true, false, true, false},   {0x30A2, 0, 0, 0, 0, true, false, false, true},
        {0x6F22, 0, 0, 0, 0, true, false, false, false},  {0xFF71, 0, 0, 0, 0, false, true, false, false},
        {0xE000, 0, 0, 0, 0, false, false, false, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.character);
        EXPECT_EQ(KVL_isucs2alnum(c.character), c.alnum);
        EXPECT_EQ(KVL_isucs2ascii(c.character), c.ascii);
        EXPECT_EQ(KVL_isucs2cntrl(c.character), c.cntrl);
        EXPECT_EQ(KVL_isucs2digit(c.character), c.digit);
        // The four functions from here on return the character itself when it belongs to the
        // class, and 0 otherwise. The four above return 1 or 0.
        EXPECT_EQ(KVL_isucs2jis(c.character), c.jis ? c.character : 0);
        EXPECT_EQ(KVL_isucs2ank(c.character), c.ank ? c.character : 0);
        EXPECT_EQ(KVL_isucs2zenhira(c.character), c.hiragana ? c.character : 0);
        EXPECT_EQ(KVL_isucs2zenkata(c.character), c.katakana ? c.character : 0);
    }
    for (const std::uint32_t code : {0x8930U, 0x8140U, 0xEAA4U}) {
        EXPECT_EQ(KVL_isjis(code), code);
    }
    // The whole value counts, not only its low 16 bits: 0x8140 is accepted above, but 0x18140 is
    // not.
    for (const std::uint32_t code : {0x8540U, 0x892FU, 0x41U, 0x18140U}) {
        EXPECT_EQ(KVL_isjis(code), 0U);
    }
    EXPECT_EQ(KVL_isank(0x10041), 0x10041U);
    // Unlike KVL_isjis(), this function looks at the low 16 bits only and keeps the upper ones. A
    // rejected code therefore gives 0x10000 here, and not 0.
    EXPECT_EQ(KVL_isank(0x18140), 0x10000U);
}

TEST(Kvl, HandlesUcs2Strings) {
    EXPECT_EQ(KVL_ucs2strcmp(u"ab", u"ab"), 0);
    EXPECT_EQ(KVL_ucs2strcmp(u"ab", u"a"), 1);
    // Compares the code units by number: 0x3042 is below 0xFF21.
    EXPECT_EQ(KVL_ucs2strcmp(u"a\u3042", u"a\uFF21"), -1);
    // The count is the index of the last character compared, not the number of characters. With 2
    // the third characters, c and d, still decide, and with 0 the first ones do.
    EXPECT_EQ(KVL_ucs2strncmp(u"abc", u"abd", 2), -1);
    EXPECT_EQ(KVL_ucs2strncmp(u"abc", u"abd", 1), 0);
    EXPECT_EQ(KVL_ucs2strncmp(u"b", u"a", 0), 1);
    EXPECT_EQ(KVL_ucs2strncmp(u"a", u"a", 100), 0);
    const char16_t text[] = u"abca";
    EXPECT_EQ(KVL_ucs2strchr(text, u'a'), text);
    EXPECT_EQ(KVL_ucs2strchr(text, u'c'), text + 2);
    // Unlike strchr(), a search for the null character doesn't find the end of the string.
    EXPECT_EQ(KVL_ucs2strchr(text, 0), nullptr);
    char16_t buffer[] = u"########";
    EXPECT_EQ(KVL_ucs2strncpy(buffer, u"abcde", 2), buffer);
    // Two characters are copied and a null character is added behind them. The fourth place keeps
    // its old content.
    EXPECT_EQ(std::u16string(buffer, 4), u"ab\0#"s);
    KVL_ucs2strcat(buffer, u"[Z\u00C9");
    EXPECT_EQ(KVL_ucs2strlen(buffer), 5U);
    // Only ASCII letters change. The bracket, which follows Z in ASCII, and the accented letter
    // stay as they are.
    EXPECT_EQ(KVL_ucs2strupr(buffer), u"AB[Z\u00C9"s);
    EXPECT_EQ(KVL_ucs2strlwr(buffer), u"ab[z\u00C9"s);
}

TEST(Kvl, SplitsAndJoinsPaths) {
    const struct {
        std::string path, folder, name, extension;
        int next, last;
    } cases[] = {
        {"/a/b.c/d.tar.gz", "/a/b.c/", "d.tar", ".gz", 0, 6},
        {"a.b/c", "a.b/", "c", "", 3, 3},
        {"a\\b.c", "", "a\\b", ".c", 5, 0},
        {"/a", "/", "a", "", 0, 0},
        {"", "", "", "", 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.path);
        char drive[32], folder[32], name[32], extension[32], joined[32];
        // Only the slash separates folders, so a backslash stays in the name. The extension begins
        // at the last dot of the name, and a dot in a folder doesn't count: "a.b/c" has none.
        KVL_splitpath(c.path.c_str(), drive, folder, name, extension);
        EXPECT_EQ((std::vector<std::string>{drive, folder, name, extension}),
                  (std::vector<std::string>{"", c.folder, c.name, c.extension}));
        KVL_makepath(joined, drive, folder, name, extension);
        EXPECT_EQ(joined, c.path);
        // Without a slash, this gives the length of the text, 5 for "a\\b.c", while
        // KVL_getPathBreak() gives 0. The latter's 0 can therefore also mean a slash at the start,
        // as in "/a".
        EXPECT_EQ(KVL_nextPathDelimiter(c.path.c_str()), c.next);
        EXPECT_EQ(KVL_getPathBreak(c.path.c_str()), c.last);
    }
    EXPECT_EQ(KVL_nextDrivePathDelimiter("ab:c/d"), 2);
    char16_t wide[32];
    // Adds the slash behind the folder and the dot before the extension when the parts lack them.
    // A null part is left out.
    KVL_WIN_makepath(wide, nullptr, u"\u6F22", u"a", u"b");
    EXPECT_EQ(std::u16string(wide), u"\u6F22/a.b");
    KVL_WIN_splitpath(u"\u6F22/a.b", nullptr, wide, nullptr, nullptr);
    EXPECT_EQ(std::u16string(wide), u"\u6F22/");
}

TEST(Kvl, NamesAndWritesLogFiles) {
    const struct {
        std::string base, number, result;
    } cases[] = {
        {"trace.txt", "0012", "trace001.log"},
        {"../trace", "1", "../trace1.log"},
        {"a.b/trace", "123", "a.b/trace123.log"},
        {"", "", ".log"},
        {".trace", "0012", ".trace001.log"},
        {std::string(149, 'a') + "\u6F22", "001", std::string(149, 'a') + "001.log"},
    };
    for (const auto& [base, number, result] : cases) {
        // The longest result has 149 + 3 + 4 = 156 bytes and a null character. With the three
        // bytes of the last kanji it would need 160, which is more than the buffer has. The kanji
        // is dropped whole.
        char buffer[159];
        EXPECT_EQ(GetLogFileName(base.c_str(), number.c_str(), buffer), 0);
        EXPECT_EQ(buffer, result);
    }
    TemporaryFolder folder;
    // This level doesn't switch logging on: no file is opened, and none is created. Each log
    // function gets the level anew, so the call with 0 further down writes nothing to an open
    // file.
    EXPECT_EQ(kvl_logfopen(1, folder.file("log").c_str()), nullptr);
    EXPECT_FALSE(std::filesystem::exists(folder.file("log")));
    FILE* const log = kvl_logfopen(0x10000, folder.file("log").c_str());
    kvl_logfprintf(0x10000, log, "%d %s", 1, "two");
    kvl_logfprintf(0, log, "hidden");
    EXPECT_EQ(kvl_logfclose(0x10000, log), 0);
    EXPECT_EQ(readFile(folder.file("log")), "1 two");

    char name[12] = "###########";
    // The size of 3 leaves no room for a null character, and none is written: the rest of the
    // buffer still shows its filling.
    EXPECT_EQ(KVL_GetResouceString(1, name, 3), 1);
    EXPECT_STREQ(name, "ISO########");
    EXPECT_EQ(KVL_GetResouceString(3, name, 12), 1);
    EXPECT_STREQ(name, "WINDOWS31J");
    EXPECT_EQ(KVL_GetResouceString(5, name, 12), 0);
    int value = 7;
    EXPECT_EQ(KVL_GetResouceInteger(2, &value), 0);
    EXPECT_EQ(KVL_GetResouceInteger(1, &value), 1);
    EXPECT_EQ(value, 0);
}

TEST(Kvl, KeepsTheByteOrderOfFiles) {
    unsigned char bytes[4] = {0x12, 0x34, 0x56, 0x78};
    // Reads the high byte first, whatever the byte order of the machine.
    EXPECT_EQ(KVL_GetW_x(bytes), 0x1234);
    EXPECT_EQ(KVL_GetDW_x(bytes), 0x12345678U);
    KVL_PutDW_x(bytes, 0x9ABCDEF0);
    EXPECT_EQ(KVL_GetDW_x(bytes), 0x9ABCDEF0U);

    TemporaryFolder folder;
    // The order is chosen when the file is opened, and then holds for both writing and reading.
    // The values must come back equal in both rounds, and only the bytes on disk differ.
    for (const std::uint32_t littleEndian : {0U, 1U}) {
        const std::string path = folder.file("ordered");
        KvlOrderedFile* const file = KVL_X_FileOpen(path.c_str(), "w+b", littleEndian);
        ASSERT_NE(file, nullptr);
        EXPECT_EQ(KVL_X_FilePutByte(file, 1) + KVL_X_FilePutWord(file, 0x1234) +
                      KVL_X_FilePutDWord(file, 0x56789ABC),
                  3);
        // A C stream needs a change of position between writing and reading.
        EXPECT_EQ(KVL_X_FileSeek(file, 0, SEEK_SET), 0);
        unsigned char byte = 0;
        std::uint16_t word = 0;
        std::uint32_t doubleWord = 0;
        EXPECT_EQ(KVL_X_FileGetByte(file, &byte) + KVL_X_FileGetWord(file, &word) +
                      KVL_X_FileGetDWord(file, &doubleWord),
                  3);
        EXPECT_EQ(KVL_X_FileGetByte(file, &byte), 0);
        EXPECT_EQ(word, 0x1234);
        EXPECT_EQ(doubleWord, 0x56789ABCU);
        EXPECT_EQ(KVL_X_FileClose(file), 0);
        EXPECT_EQ(readFile(path), littleEndian ? "\1\x34\x12\xBC\x9A\x78\x56" : "\1\x12\x34\x56\x78\x9A\xBC");
    }
    EXPECT_EQ(KVL_X_FileOpen(folder.file("missing").c_str(), "rb", 0), nullptr);
}

TEST(Kvl, ScansFolders) {
    TemporaryFolder folder;
    // The names include one that isn't valid UTF-8, and one with a backslash, which is an ordinary
    // character here.
    for (const char* name : {"b.txt", "\u6F22\u5B57.txt", "a.txt", "a.doc", "\xFF.txt", "a\\b.txt"}) {
        writeFile(folder.file(name), "");
    }
    const std::string pattern = folder.file("*.txt");
    KvlDir scan;
    KvlNarrowDirEntry narrow{};
    std::vector<std::string> names;
    ASSERT_EQ(KVL_ASC_opendir(pattern.c_str(), &scan), 1);
    while (KVL_ASC_readdir(&scan, &narrow)) {
        names.emplace_back(narrow.name);
    }
    KVL_ASC_closedir(&scan);
    // The names come sorted by their bytes. The narrow scan also lists the name that isn't valid
    // UTF-8. The wide scan below leaves it out, because it has no UTF-16 form.
    EXPECT_EQ(names,
              (std::vector<std::string>{"a.txt", "a\\b.txt", "b.txt", "\u6F22\u5B57.txt", "\xFF.txt"}));

    KvlDirEntry wide{{1, 2, 3}, {}};
    std::vector<std::u16string> wideNames;
    ASSERT_EQ(KVL_opendir(quillmark::pathToUtf16(pattern)->c_str(), &scan), 1);
    EXPECT_EQ(scan.first, 1U);
    while (KVL_readdir(&scan, &wide)) {
        wideNames.emplace_back(wide.name);
    }
    KVL_closedir(&scan);
    EXPECT_EQ(wideNames, (std::vector<std::u16string>{u"a.txt", u"a\\b.txt", u"b.txt", u"\u6F22\u5B57.txt"}));
    // The reserved fields were filled before the scan, and reading entries must leave them alone.
    EXPECT_EQ(wide.reserved[2], 3U);
    // Finding nothing gives 0 here, but -1 from KVL_FindFile(), whose 0 means success.
    EXPECT_EQ(KVL_ASC_opendir(folder.file("*.pdf").c_str(), &scan), 0);
    EXPECT_EQ(KVL_FindFile(folder.file("a\\b*").c_str()), 0);
    EXPECT_EQ(KVL_FindFile(folder.file("no/*").c_str()), -1);
    writeFile(folder.file("r[1].txt"), "");
    EXPECT_EQ(KVL_FindFile(folder.file("r[1].txt").c_str()), 0);
    EXPECT_EQ(KVL_FindFile(folder.file("r[?].*").c_str()), 0);
    // Brackets stand for themselves and don't form a set, so this pattern matches neither a.txt
    // nor b.txt. Only * and ? are used as wildcards in these cases.
    EXPECT_EQ(KVL_FindFile(folder.file("[ab].txt").c_str()), -1);
}

TEST(Kvl, MakesTemporaryFiles) {
    TemporaryFolder folder;
    std::string names[3];
    for (std::string& name : names) {
        char buffer[260];
        ASSERT_EQ(KVL_ASC_tmpnam1(folder.file("any").c_str(), buffer), buffer);
        name = buffer;
        // Only the folder of the given path is used: "any" doesn't appear in the new name, which
        // begins with s. The file already exists and is empty when the call returns.
        EXPECT_EQ(name.substr(0, folder.path().size() + 2), folder.path() + "/s");
        EXPECT_EQ(std::filesystem::file_size(name), 0U);
    }
    // When somebody else has already put a file under the next name, that file must stay unchanged.
    const std::string next = names[2].substr(0, names[2].size() - 1) + static_cast<char>(names[2].back() + 1);
    writeFile(folder.file("precious"), "content");
    // A link shows whether the function would follow an existing name: opening it for writing
    // would empty the file behind it.
    std::filesystem::create_symlink(folder.file("precious"), next);
    char buffer[260];
    ASSERT_NE(KVL_ASC_tmpnam1(folder.file("").c_str(), buffer), nullptr);
    EXPECT_NE(buffer, next);
    EXPECT_EQ(readFile(folder.file("precious")), "content");

    EXPECT_EQ(KVL_ASC_tmpnam(nullptr), nullptr);
    EXPECT_EQ(KVL_ASC_tmpnam1("", buffer), nullptr);
    EXPECT_EQ(KVL_ASC_tmpnam1(folder.file("no/folder").c_str(), buffer), nullptr);
    // Repeated slashes still lead to the same existing folder, so it is the length of the path
    // that makes this call fail.
    EXPECT_EQ(KVL_ASC_tmpnam1((folder.path() + std::string(250, '/')).c_str(), buffer), nullptr);
    ASSERT_NE(KVL_ASC_tmpnam(buffer), nullptr);
    EXPECT_EQ(KVL_ASC_remove(buffer), 0);
    // Without a buffer, the wide function returns a name of its own, whereas KVL_ASC_tmpnam()
    // returned null above.
    const char16_t* const wide = KVL_tmpnam(nullptr);
    ASSERT_NE(wide, nullptr);
    EXPECT_EQ(KVL_ASC_remove(quillmark::pathFromUtf16(wide)->c_str()), 0);
    EXPECT_NE(KVL_ASC_remove(folder.path().c_str()), 0);
}
