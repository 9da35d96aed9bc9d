/*
 * Checks two readers of compound files, OleCompFile and the KVL_2OLE functions, mostly by giving
 * both the same file and expecting the same bytes. The files are real documents, files made by the
 * gsf tool, or files from buildCompound(), whose layout the tests know exactly. The two content()
 * helpers read a whole stream through one reader each. The last test damages single numbers in a
 * good file, makes chains that loop or run past the file, and lets the input fail.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <memory>
#include <random>
#include <sstream>

#include "common/office/OleCompFile.h"
#include "common/office/compoundBuilder.h"
#include "common/utf8.h"
#include "portability/compound/kvlOle.h"
#include "support/faults.h"
#include "support/peakOfMemory.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace std::string_literals;
using namespace TrelCommon;

namespace {

// Copying an empty stream sets the fail bit of `content`, but the result is still the empty
// string.
std::string contentOf(std::istream& in) {
    std::ostringstream content;
    content << in.rdbuf();
    return content.str();
}

// A stream that doesn't open gives "none", so that tests can tell it from an empty one. `in` reads
// through `stream` and is destroyed before it.
std::string content(OleCompFile& file, const OleDirPath& path) {
    const std::unique_ptr<OleStream> stream(file.OLEopenStream(&path));
    if (!stream) {
        return "none";
    }
    LxOleStream in(stream.get(), -1);
    return contentOf(in);
}

// Finds the size by seeking to the end (origin 2), then goes back to the start to read. The result
// shrinks to the number of bytes that were really read. The storage stays open for the caller.
std::string content(Kvl2OleFile* storage, const std::string& name) {
    Kvl2OleStream* const stream = KVL_2OLEopenStream(storage, name.c_str());
    if (!stream) {
        return "none";
    }
    std::string result(static_cast<std::size_t>(KVL_2OLEseekStream(stream, 0, 2)), '\0');
    KVL_2OLEseekStream(stream, 0, 0);
    result.resize(static_cast<std::size_t>(
        KVL_2OLEreadStream(stream, result.data(), static_cast<std::int32_t>(result.size()))));
    KVL_2OLEcloseStream(stream);
    return result;
}

std::string randomBytes(std::size_t size, std::mt19937& random) {
    std::string bytes(size, '\0');
    for (char& byte : bytes) {
        byte = static_cast<char>(random());
    }
    return bytes;
}

}  // namespace

TEST(CompoundFile, ReadsRealDocuments) {
    const struct {
        std::string name;
        OleCompFile::OLEDOCUMENT_TYPE kind;
        std::size_t streams;
    } cases[] = {{"letter.doc", OleCompFile::OLE_WORD_DOCUMENT, 6},
                 {"table.xls", OleCompFile::OLE_WORKBOOK, 5}};
    for (const auto& [name, kind, streams] : cases) {
        const std::string path = OFFICE_FILES "/" + name;
        EXPECT_TRUE(OleCompFile::isOLEUri(LxUri::fromPath(path)));
        EXPECT_EQ(OleCompFile::detectOLEDocument(LxUri::fromPath(path)), kind);
        OleCompFile file;
        ASSERT_TRUE(file.OLEopen(path.c_str()));
        EXPECT_EQ(file.getVersion(), u"03 00");
        Kvl2OleFile* const other = KVL_2OLEopen(path.c_str());
        ASSERT_NE(other, nullptr);
        // The number of streams is checked at the end, because a reader that lists no streams
        // would otherwise pass the loop without a single comparison.
        std::size_t found = 0;
        for (const OleDirInfo& entry : file.getDirVec()) {
            if (entry.isStream()) {
                const std::string stream = utf8(entry.getName());
                // gsf serves as an independent third reader. The path has one level, so the
                // streams have to be directly below the root.
                const std::string expected = runTool({"gsf", "cat", path, stream}).output;
                EXPECT_EQ(static_cast<std::int64_t>(expected.size()), entry.getStreamSize());
                EXPECT_EQ(content(file, {1, {stream.c_str()}}), expected) << stream;
                EXPECT_EQ(content(other, stream), expected) << stream;
                ++found;
            }
        }
        EXPECT_EQ(found, streams);
        EXPECT_EQ(KVL_2OLEclose(other), 1);
    }
    EXPECT_FALSE(OleCompFile::isOLEUri(LxUri::fromPath(OFFICE_FILES "/letter.docx")));
    EXPECT_EQ(OleCompFile::detectOLEDocument(LxUri(u"missing")), OleCompFile::OLE_UNKNOWN);
    // The path is a directory, which can't be opened as a compound file.
    EXPECT_EQ(KVL_2OLEopen(OFFICE_FILES), nullptr);
}

TEST(CompoundFile, TellsPresentations) {
    using enum OleCompFile::OLEDOCUMENT_TYPE;
    const std::u16string presentation = u"PowerPoint Document";
    // The first three cases show that a presentation needs both streams, and that "Current User"
    // needs 20 bytes: 19 are too few. The name "workbook" is recognized in lower case as well.
    const struct {
        NamedStreams streams;
        OleCompFile::OLEDOCUMENT_TYPE kind;
    } cases[] = {
        {{{u"Current User", std::string(20, 'a')}, {presentation, "b"}}, OLE_PRESENTATION},
        {{{u"Current User", std::string(19, 'a')}, {presentation, "b"}}, OLE_UNKNOWN},
        {{{u"Current User", std::string(20, 'a')}}, OLE_UNKNOWN},
        {{{u"DocumentViewStyles", "a"}}, OLE_VIEW_STYLES_DOCUMENT},
        {{{u"workbook", "a"}}, OLE_WORKBOOK},
        {{}, OLE_UNKNOWN},
    };
    for (const auto& [streams, kind] : cases) {
        std::istringstream file(buildCompound(streams));
        EXPECT_EQ(OleCompFile::detectOLEDocument(file), kind);
    }
    // The two streams may also be in a storage of this name. There, a "Current User" of a single
    // byte is enough.
    TemporaryFolder folder;
    std::filesystem::create_directory(folder.file("PP97_DUALSTORAGE"));
    writeFile(folder.file("PP97_DUALSTORAGE/Current User"), "a");
    writeFile(folder.file("PP97_DUALSTORAGE/PowerPoint Document"), "b");
    const ToolResult made =
        runTool({"gsf", "createole", folder.file("dual"), folder.file("PP97_DUALSTORAGE")});
    ASSERT_EQ(made.exitCode, 0) << made.errors;
    EXPECT_EQ(OleCompFile::detectOLEDocument(LxUri::fromPath(folder.file("dual"))), OLE_PRESENTATION);
}

TEST(CompoundFile, ReadsLargeNestedFilesInAnyOrder) {
    TemporaryFolder folder;
    std::mt19937 random(7);
    std::vector<std::pair<std::array<std::string, 3>, std::string>> streams;
    // 20 and 7 have no common factor, so the streams spread over all 140 pairs of folders. The
    // sizes for index 0, 4, 8 and 12 are 4094, 4095, 4096 and 4097, which covers both sides of the
    // limit for small streams.
    for (int index = 0; index < 2000; ++index) {
        const std::array<std::string, 3> path = {"s" + std::to_string(index % 20),
                                                 "t" + std::to_string(index % 7), std::to_string(index)};
        std::filesystem::create_directories(folder.file("all/" + path[0] + "/" + path[1]));
        // Every fourth stream has about 4096 bytes. Streams with fewer bytes are stored in another way.
        const std::size_t size =
            index % 4 == 0 ? 4094 + static_cast<std::size_t>(index) / 4 % 4 : random() % 26'000;
        streams.emplace_back(path, randomBytes(size, random));
        writeFile(folder.file("all/" + path[0] + "/" + path[1] + "/" + path[2]), streams.back().second);
    }
    const std::string path = folder.file("file");
    const ToolResult made = runTool({"gsf", "createole", path, folder.file("all")});
    ASSERT_EQ(made.exitCode, 0) << made.errors;
    OleCompFile file;
    ASSERT_TRUE(file.OLEopen(path.c_str()));
    // The header has room for 109 FAT sectors. A larger number proves that the reader also has to
    // use the DIFAT sectors, which list the rest.
    EXPECT_GT(file.getFatBlockCount(), 109);
    Kvl2OleFile* const root = KVL_2OLEopen(path.c_str());
    ASSERT_NE(root, nullptr);
    // Stays open during the whole loop and beyond the first attempt to close the root.
    Kvl2OleFile* const all = KVL_2OLEopenStorage(root, "all");
    for (const auto& [names, expected] : streams) {
        const OleDirPath place{4, {"all", names[0].c_str(), names[1].c_str(), names[2].c_str()}};
        const std::unique_ptr<OleStream> stream(file.OLEopenStream(&place));
        Kvl2OleFile* const outer = KVL_2OLEopenStorage(all, names[0].c_str());
        Kvl2OleFile* const inner = KVL_2OLEopenStorage(outer, names[1].c_str());
        Kvl2OleStream* const other = KVL_2OLEopenStream(inner, names[2].c_str());
        ASSERT_TRUE(stream && other);
        for (int piece = 0; piece < 5; ++piece) {
            // The start may be equal to the size, where nothing is left to read. The piece may
            // also reach beyond the end; substr() then cuts the expected bytes in the same way.
            const std::size_t start = random() % (expected.size() + 1);
            std::string bytes(random() % 9000, '\0');
            EXPECT_EQ(stream->OLEseek(static_cast<std::int64_t>(start), 0), start);
            const int count = stream->OLEread(reinterpret_cast<unsigned char*>(bytes.data()),
                                              static_cast<unsigned>(bytes.size()));
            ASSERT_EQ(bytes.substr(0, static_cast<std::size_t>(count)), expected.substr(start, bytes.size()));
            KVL_2OLEseekStream(other, static_cast<std::int64_t>(start), 0);
            // The second reader has to return as many bytes as the first one for the same place,
            // also at the end of the stream.
            ASSERT_EQ(KVL_2OLEreadStream(other, bytes.data(), static_cast<std::int32_t>(bytes.size())),
                      count);
            ASSERT_EQ(bytes.substr(0, static_cast<std::size_t>(count)), expected.substr(start, bytes.size()));
        }
        EXPECT_EQ(KVL_2OLEcloseStorage(inner), 0);  // its stream is still open
        EXPECT_EQ(KVL_2OLEcloseStream(other) + KVL_2OLEcloseStorage(inner) + KVL_2OLEcloseStorage(outer), 3);
    }
    // With `all` still open, closing the root gives 4096 instead of 1, and the root stays open.
    // The next line closes both.
    EXPECT_EQ(KVL_2OLEclose(root), 4096);
    EXPECT_EQ(KVL_2OLEcloseStorage(all) + KVL_2OLEclose(root), 2);
}

TEST(CompoundFile, ReadsAllFormsAndSeeks) {
    std::mt19937 random(8);
    const std::string large = randomBytes(8192, random);
    // "Small" goes to the mini stream and "Large" to sectors of its own. The last name isn't
    // ASCII.
    const NamedStreams streams = {
        {u"Small", "0123456789"}, {u"Large", large}, {u"Empty", ""}, {u"\u6F22", "kanji"}};
    // The values are the sector shift, the byte order and the version. Shift 12 means sectors of
    // 4096 bytes, and version 4 has sizes of 8 bytes in the directory.
    for (const CompoundForm form :
         {CompoundForm{}, {12, false, 4}, {12, true, 4}, {9, true, 3}, {10, false, 3}}) {
        // `device` and `file` read from `source` later on, so it has to outlive them.
        std::istringstream source(buildCompound(streams, form));
        JZStreamIOobj device(&source);
        OleCompFile file;
        ASSERT_TRUE(file.OLEopen(&device)) << form.sectorShift;
        EXPECT_EQ(file.isLittleEndian(), !form.isBigEndian);
        // OleCompFile ignores the case of names, as this line and the next show.
        EXPECT_EQ(content(file, {1, {"small"}}), "0123456789");
        EXPECT_TRUE(content(file, {1, {"LARGE"}}) == large);
        EXPECT_EQ(content(file, {1, {"Empty"}}), "");
        // A missing storage must not lead to the stream of the same name in the root.
        EXPECT_EQ(content(file, {2, {"missing", "Small"}}), "none");
        const OleDirPath path{1, {"Large"}};
        const std::unique_ptr<OleStream> stream(file.OLEopenStream(&path));
        // The seeks run in this order, and those with origin 1 start where the one before ended:
        // 8182 + 5 is 8187. With origin 2, a positive offset counts back from the end, so 10 gives
        // 8182. Positions outside the stream are moved to 0 or 8192, and an unknown origin gives
        // -1.
        const struct {
            std::int64_t offset;
            int origin;
            std::int64_t result;
        } seeks[] = {{0, 2, 8192},    {10, 2, 8182}, {5, 1, 8187},     {-5, 0, 0},
                     {9000, 0, 8192}, {0, 3, -1},    {INT64_MIN, 1, 0}};
        for (const auto& [offset, origin, result] : seeks) {
            EXPECT_EQ(stream->OLEseek(offset, origin), result);
        }
    }
    TemporaryFolder folder;
    writeFile(folder.file("file"), buildCompound(streams));
    Kvl2OleFile* const file = KVL_2OLEopen(folder.file("file").c_str());
    // Unlike OleCompFile, this reader heeds the case of names.
    EXPECT_EQ(content(file, "small"), "none");
    // These are the bytes of U+6F22 in Shift_JIS, the form in which this reader takes the name.
    EXPECT_EQ(content(file, "\x8A\xBF"), "kanji");
    Kvl2OleStream* const stream = KVL_2OLEopenStream(file, "Small");
    // Here a negative offset counts back from the end: 10 - 3 is 7. OLEseek() above has the
    // opposite sign.
    EXPECT_EQ(KVL_2OLEseekStream(stream, -3, 2), 7);
    EXPECT_EQ(KVL_2OLEseekStream(stream, 100, 1), 10);
    EXPECT_EQ(KVL_2OLEseekStream(stream, 0, 3), -1);
    KVL_2OLEcloseStream(stream);
    KVL_2OLEclose(file);
    // The readers differ for a file without streams: the KVL functions refuse it, while
    // OleCompFile opens it.
    writeFile(folder.file("file"), buildCompound({}));
    EXPECT_EQ(KVL_2OLEopen(folder.file("file").c_str()), nullptr);
    EXPECT_TRUE(OleCompFile().OLEopen(folder.file("file").c_str()));
}

TEST(CompoundFile, CopiesStreamsToFiles) {
    TemporaryFolder folder;
    const std::string path = folder.file("copy");
    // Returns false if the stream doesn't open or the copy fails. Everything is built anew for
    // each call, so the calls share nothing but the target file.
    const auto copy = [&](const std::string& stream, const std::string& target) {
        std::istringstream source(buildCompound({{u"A", stream}}));
        JZStreamIOobj device(&source);
        OleCompFile file;
        file.OLEopen(&device);
        const OleDirPath place{1, {"A"}};
        const std::unique_ptr<OleStream> opened(file.OLEopenStream(&place));
        return opened && opened->CopyToFile(reinterpret_cast<const unsigned char*>(target.c_str()));
    };
    // The copy leaves out the first four bytes. The `s` suffix is needed because the second one is
    // zero.
    EXPECT_TRUE(copy("\4\0xxcontent"s, path));
    EXPECT_EQ(readFile(path), "content");
    // The stream is too short to have content after those bytes.
    EXPECT_FALSE(copy("\4", path));
    // On Linux, /dev/full can be opened, but writing to it fails for lack of space.
    EXPECT_FALSE(copy("\4\0xxcontent"s, "/dev/full"));
    // The copy that failed for the same path has left the old file as it was.
    EXPECT_EQ(readFile(path), "content");
}

// Each case but the first writes a wrong number into the file.
TEST(CompoundFile, EndsQuicklyOnHostileFiles) {
    // A takes sectors 0 to 9. The mini stream with B is sector 10, the directory 11, the mini FAT
    // 12 and the FAT 13.
    const std::string good = buildCompound({{u"A", std::string(5000, 'a')}, {u"B", std::string(300, 'b')}});
    // Reads two bytes in little-endian order. This is enough, since the sector numbers of this
    // file are below 128.
    const auto number = [&](std::size_t offset) {
        return static_cast<std::size_t>(static_cast<unsigned char>(good[offset])) +
               0x100U * static_cast<unsigned char>(good[offset + 1]);
    };
    // The header fills the first 512 bytes, so sector n starts at 512 * (n + 1). The directory in
    // sector 11 is thus at 6144. The places 0x30, 0x4C and 0x3C in the header hold the first
    // sectors of the three tables.
    const std::size_t directory = 512 * (number(0x30) + 1);
    const std::size_t fat = 512 * (number(0x4C) + 1);
    const std::size_t miniFat = 512 * (number(0x3C) + 1);
    // Offsets follow the layout of Builder. In the directory, the root is at 0, A at 128 and B at
    // 256; in an entry, 64 is the length of the name, 72 the right sibling and 120 the size. The
    // FAT entry of sector n is at fat + 4 * n.
    const struct {
        const char* name;
        std::size_t offset;
        std::uint32_t value;
        int width;
        bool opens;
        // A chain that loops ends before its first repeated sector. With entry 1 set to 0, A keeps
        // sectors 0 and 1, which is 1024 bytes, and B keeps two pieces of 64 bytes. If A claims
        // more than it has, its ten whole sectors can be read, 5120 bytes with the padding.
        std::size_t a, b;  // how many bytes of A and B can be read; npos: the stream doesn't open
    } cases[] = {
        {"nothing is wrong", 0x28, 0, 4, true, 5000, 300},
        {"sector shift 0", 0x1E, 0, 2, false, 0, 0},
        {"sector shift 31", 0x1E, 31, 2, false, 0, 0},
        {"mini shift 40", 0x20, 40, 2, false, 0, 0},
        {"far too many FAT sectors", 0x2C, 0xFFFFFFFF, 4, false, 0, 0},
        {"more FAT sectors than listed", 0x2C, 15, 4, false, 0, 0},
        {"far too many mini FAT sectors", 0x40, 0xFFFFFFFF, 4, false, 0, 0},
        {"more mini FAT sectors than linked", 0x40, 2, 4, false, 0, 0},
        {"unused DIFAT begins nowhere", 0x44, 0xFFFFFFFF, 4, true, 5000, 300},
        {"far too many DIFAT sectors", 0x48, 0xFFFFFFFF, 4, false, 0, 0},
        {"directory loops", fat + 4 * number(0x30), static_cast<std::uint32_t>(number(0x30)), 4, false, 0, 0},
        {"directory outside", 0x30, 1000, 4, false, 0, 0},
        {"sibling loops", directory + 256 + 72, 1, 4, true, 5000, 300},
        {"sibling outside", directory + 128 + 72, 70000, 4, true, 5000, std::string::npos},
        {"long name", directory + 128 + 64, 66, 2, false, 0, 0},
        {"stream loops", fat + 4, 0, 4, true, 1024, 300},
        {"stream breaks", fat + 4, 0xFFFFFFFF, 4, true, 1024, 300},
        {"mini stream loops", miniFat + 4, 0, 4, true, 5000, 128},
        {"stream claims more", directory + 128 + 120, 0x7FFFFFFF, 4, true, 5120, 300},
    };
    TemporaryFolder folder;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        std::string bytes = good;
        std::string value;
        putNumber(value, c.value, c.width);
        // Replaces bytes without changing the length, so everything else stays in place.
        bytes.replace(c.offset, value.size(), value);
        writeFile(folder.file("file"), bytes);
        OleCompFile file;
        ASSERT_EQ(file.OLEopen(folder.file("file").c_str()), c.opens);
        Kvl2OleFile* const other = KVL_2OLEopen(folder.file("file").c_str());
        EXPECT_EQ(other != nullptr, c.opens);
        for (const char* name : {"A", "B"}) {
            const std::size_t size = *name == 'A' ? c.a : c.b;
            const OleDirPath path{1, {name}};
            const std::unique_ptr<OleStream> stream(c.opens ? file.OLEopenStream(&path) : nullptr);
            EXPECT_EQ(stream != nullptr, c.opens && size != std::string::npos);
            if (stream) {
                // The buffer is larger than any readable size in the table, so the read has to
                // stop by itself.
                std::vector<unsigned char> buffer(6000);
                EXPECT_EQ(stream->OLEread(buffer.data(), 6000), static_cast<int>(size));
                LxOleStream in(stream.get(), -1);
                // The read above has moved the position, and `in` has to start from the beginning.
                stream->OLEseek(0, 0);
                std::string all(10'000, '\0');
                in.read(all.data(), 10'000);
                EXPECT_EQ(in.gcount(), static_cast<std::streamsize>(size));
                // If the chain ends before the size in the directory, the stream has to report an
                // error and not just the end. 1024 of 5000 bytes is an error; 5000 of 5000 is not.
                EXPECT_EQ(in.bad(), static_cast<std::int64_t>(size) < stream->GetStreamSize());
            }
        }
        if (other) {
            KVL_2OLEclose(other);
        }
    }
    // The sector of the DIFAT names itself as the next one. The file is large enough for the 250 sectors that
    // its header claims for the FAT.
    std::string looping = good;
    // The number of the first sector to be appended. `good` has the header and sectors 0 to 13, so
    // this is 14.
    const std::size_t sector = good.size() / 512 - 1;
    // Appends 300 sectors of 128 numbers, each number being 14. Whichever place holds the link to
    // the next sector, it leads back to 14.
    for (int count = 0; count < 300 * 128; ++count) {
        putNumber(looping, sector, 4);
    }
    std::string number32;
    putNumber(number32, 250, 4);
    // 250 is more than the 109 sectors that the header can list and the 127 that one DIFAT sector
    // adds, so the reader has to follow the link.
    looping.replace(0x2C, 4, number32);
    looping.replace(0x44, 4, looping.substr(good.size(), 4));
    std::istringstream endless(looping);
    JZStreamIOobj endlessDevice(&endless);
    EXPECT_FALSE(OleCompFile().OLEopen(&endlessDevice));

    // The FAT gives the directory thousands of sectors, but the file has only a few.
    std::string small = buildCompound({{u"A", "a"}}, {.sectorShift = 16});
    // A sector has 0x10000 bytes here, and the header fills the first one.
    const std::size_t numbers = 0x10000 * (std::size_t{1} + static_cast<unsigned char>(small[0x4C]));
    std::string links;
    // Each entry names the next sector. With the end mark, the 0x4000 entries fill exactly one FAT
    // sector of 64 KiB. The directory chain then claims almost 1 GiB.
    for (std::uint32_t next = 1; next < 0x4000; ++next) {
        putNumber(links, next, 4);
    }
    putNumber(links, 0xFFFFFFFE, 4);  // the end of the chain
    small.replace(numbers, links.size(), links);
    writeFile(folder.file("small"), small);
    // Taken after the file is built, so that the growth comes from opening it. It has to stay far
    // below what the chain claims.
    const long before = peakOfMemory();
    EXPECT_EQ(KVL_2OLEopen(folder.file("small").c_str()), nullptr);
    EXPECT_LT(peakOfMemory() - before, 100 << 10);

    const std::string file = buildCompound({{u"A", std::string(5000, 'a')}, {u"B", "b"}});
    // The function gives either all 5000 bytes or an exception. A refused file or a short read
    // therefore can't pass as a success.
    failAtEveryPoint("read a compound file", [&](Faults& faults) {
        FaultyInput source(faults, file);
        JZStreamIOobj device(&source);
        OleCompFile opened;
        if (!opened.OLEopen(&device)) {
            throw std::runtime_error("not open");
        }
        const OleDirPath path{1, {"A"}};
        const std::unique_ptr<OleStream> stream(opened.OLEopenStream(&path));
        std::string bytes(5000, '\0');
        if (!stream || stream->OLEread(reinterpret_cast<unsigned char*>(bytes.data()), 5000) != 5000) {
            throw std::runtime_error("not read");
        }
        return bytes;
    });
}
