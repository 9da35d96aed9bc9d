/*
 * Checks how LxZipFile reads ZIP archives and the Office packages in them, and how LxUri opens
 * members through "jar:" addresses. Archives come from a sample document, from Python's zipfile
 * module, or are put together byte by byte where a packer wouldn't write them. contentOf() turns a
 * stream into a text that also tells whether it was missing or ended badly, and describe() joins
 * what can be asked of an archive into one text. Different archives with the same members can thus
 * be compared with a single check. Running the tests needs python3 and the tools zip and unzip.
 */
#include "common/office/LxZipFile.h"

#include <gtest/gtest.h>

#include <memory>
#include <sstream>

#include "common/office/compoundBuilder.h"
#include "common/streams/LxMemStream.h"
#include "common/uri/LxUri.h"
#include "common/utf8.h"
#include "support/environmentVariable.h"
#include "support/faults.h"
#include "support/localHttpServer.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace std::string_literals;
using namespace TrelCommon;
using icu::UnicodeString;
using Stream = std::unique_ptr<std::istream>;

namespace {

constexpr const char* letter = OFFICE_FILES "/letter.docx";

UnicodeString text(const std::string& bytes) {
    return UnicodeString::fromUTF8(bytes);
}

// Gives "none" if there is no stream, and adds " bad" if the stream reports damage. The stream
// still belongs to the caller. At most 1 MiB is read, so longer content would be cut without a
// sign.
std::string contentOf(std::istream* in) {
    if (!in) {
        return "none";
    }
    std::string content(1 << 20, '\0');
    in->read(content.data(), static_cast<std::streamsize>(content.size()));
    content.resize(static_cast<std::size_t>(in->gcount()));
    // A read that reaches the end early sets the fail bit on intact streams too, so only the bad
    // bit can stand for damage.
    return in->bad() ? content + " bad" : content;
}

// Runs a program with the arguments in sys.argv[1] and up, and returns what it prints. If it
// fails, the test is marked as failed but goes on with whatever was printed.
std::string python(const std::string& program, const std::vector<std::string>& arguments) {
    std::vector<std::string> all = {"python3", "-c", "import io,sys,zipfile\n" + program};
    all.insert(all.end(), arguments.begin(), arguments.end());
    const ToolResult result = runTool(all);
    EXPECT_EQ(result.exitCode, 0) << result.errors;
    return result.output;
}

// An archive of these members. Members with "!" before their names are stored without compression.
std::string zip(const std::vector<std::pair<std::string, std::string>>& members) {
    // Contents go through files because arguments of a process can't contain zero bytes. The files
    // are named by index and not by member, so two members may have the same name. The program
    // takes names and files in turns from its arguments. Method 0 stores a member and method 8
    // deflates it.
    TemporaryFolder folder;
    std::vector<std::string> arguments = {folder.file("zip")};
    for (std::size_t index = 0; index < members.size(); ++index) {
        writeFile(folder.file(std::to_string(index)), members[index].second);
        arguments.push_back(members[index].first);
        arguments.push_back(folder.file(std::to_string(index)));
    }
    python(
        "with zipfile.ZipFile(sys.argv[1], 'w') as z:\n"
        " for name, file in zip(sys.argv[2::2], sys.argv[3::2]):\n"
        "  z.writestr(name.lstrip('!'), open(file, 'rb').read(), 0 if name[0] == '!' else 8)",
        arguments);
    return readFile(folder.file("zip"));
}

// Puts the detected type, then the name, content type and content of each member, then some
// relationships into one text. Two archives with equal texts look the same to a user of LxZipFile.
std::string describe(LxZipFile& file) {
    std::string all = std::to_string(file.detectOOXDocument()) + "\n";
    for (unsigned index = 0; index < file.getFileEntryCount(); ++index) {
        LxZipFileEntry* const entry = file.getFileEntry(index);
        const std::string content = contentOf(entry->getUncompressedStream(false));
        // With false, the entry keeps the stream, and asking again must start from the beginning
        // rather than where the last read stopped. With true, the caller gets a stream of its own
        // and has to delete it.
        EXPECT_EQ(contentOf(entry->getUncompressedStream(false)), content);
        EXPECT_EQ(contentOf(Stream(entry->getUncompressedStream(true)).get()), content);
        all += utf8(entry->getFileName()) + " " + utf8(file.getContentType(entry)) + "\n" + content + "\n";
    }
    LxZipFileEntry* const main = file.getOfficeDocument();
    for (const char16_t* id : {u"rId1", u"rId4"}) {
        // A null entry asks for the relationships of the package itself. main is null too when an
        // archive is so damaged that its document can't be found.
        all += utf8(file.getRelationshipTargetFromId(id, main)) + "\n" +
               utf8(file.getRelationshipTargetFromId(id, nullptr)) + "\n";
    }
    return all;
}

std::string describe(const std::string& archive) {
    // The stream has to outlive the archive, which reads members from it only when they are asked
    // for.
    std::istringstream source(archive);
    LxZipFile file(&source, false);
    return describe(file);
}

}  // namespace

TEST(ZipFile, ReadsADocumentHoweverItWasWritten) {
    LxZipFile file(letter);
    EXPECT_EQ(file.detectOOXDocument(), LxZipFile::OOX_WORDPROCESSING_DOCUMENT);
    ASSERT_EQ(file.getFileEntryCount(), 13U);
    LxZipFileEntry* const main = file.getOfficeDocument();
    ASSERT_NE(main, nullptr);
    EXPECT_EQ(main->getFileName(), u"word/document.xml");
    // The expected content comes from another program, so an error in LxZipFile can't hide by
    // appearing on both sides.
    EXPECT_EQ(contentOf(main->getUncompressedStream(false)),
              runTool({"unzip", "-p", letter, "word/document.xml"}).output);
    EXPECT_EQ(file.getRelationshipTargetFromType(
                  u"http://schemas.openxmlformats.org/officeDocument/2006/relationships/customXml", main),
              u"customXml/item1.xml");
    const std::string expected = describe(file);
    // Makes sure that the text which the copies are compared with has no unreadable member in it.
    // Otherwise, equal failures would pass as equal content.
    EXPECT_EQ(expected.find("none"), std::string::npos);

    TemporaryFolder folder;
    // In this copy, the sizes of each member stand behind its data. They have 64 bits, as in large archives.
    const std::string copy = python(
        "class Pipe(io.RawIOBase):\n"
        " def writable(self): return True\n"
        " def write(self, data): sys.stdout.buffer.write(data); return len(data)\n"
        "source = zipfile.ZipFile(sys.argv[1])\n"
        "with zipfile.ZipFile(Pipe(), 'w', 8) as target:\n"
        " for info in source.infolist():\n"
        "  with target.open(info.filename, 'w', force_zip64=True) as member: member.write(source.read(info))",
        {letter});
    EXPECT_EQ(describe(copy), expected);
    // The offsets in the archive are now 1000 too low, as with a program in front of an archive.
    // The reader has to work out the shift itself.
    EXPECT_EQ(describe(std::string(1000, 'x') + copy), expected);
    // The added bytes begin like an end record but are only 11 bytes long, and a real one has at
    // least 22. The search has to go on to the true record in front of them.
    EXPECT_EQ(describe(copy + "PK\5\6 behind"), expected);
    // With a limit of one member, Python also writes the 64-bit end records. Then 12 bytes of the
    // ordinary end record, its two counts and the size and offset of the directory, are set to
    // 0xFF, so the true values can only come from the 64-bit record.
    const std::string large = python(
        "zipfile.ZIP_FILECOUNT_LIMIT = 1\n"
        "source = zipfile.ZipFile(sys.argv[1])\n"
        "out = io.BytesIO()\n"
        "with zipfile.ZipFile(out, 'w', 8) as target:\n"
        " for info in source.infolist(): target.writestr(info.filename, source.read(info))\n"
        "data = out.getvalue()\n"
        "end = data.rfind(b'PK\\5\\6')\n"
        "sys.stdout.buffer.write(data[:end + 8] + b'\\xff' * 12 + data[end + 20:])",
        {letter});
    EXPECT_NE(large.find("PK\6\6"), std::string::npos);
    EXPECT_EQ(describe("before" + large), expected);

    // The first call adds a member to the archive, and the second replaces it. The option -j drops
    // the folder from the name, so both calls mean the same member.
    writeFile(folder.file("updated.docx"), readFile(letter));
    writeFile(folder.file("new"), "new");
    EXPECT_EQ(runTool({"zip", "-q", "-j", folder.file("updated.docx"), folder.file("new")}).exitCode, 0);
    writeFile(folder.file("new"), "newer");
    EXPECT_EQ(runTool({"zip", "-q", "-j", folder.file("updated.docx"), folder.file("new")}).exitCode, 0);
    LxZipFile updated(folder.file("updated.docx").c_str());
    EXPECT_EQ(updated.detectOOXDocument(), LxZipFile::OOX_WORDPROCESSING_DOCUMENT);
    EXPECT_EQ(contentOf(updated.getFileEntry(u"new")->getUncompressedStream(false)), "newer");

    std::istringstream stream(readFile(letter));
    EXPECT_EQ(LxZipFile::detectOOXDocument(&stream), LxZipFile::OOX_WORDPROCESSING_DOCUMENT);
    // Detection puts the stream back to its start and leaves it usable: after a failure, tellg()
    // would return -1.
    EXPECT_EQ(stream.tellg(), 0);
}

// Packers write names in several ways. Each member is found by its own name, and has its own content.
TEST(ZipFile, KeepsNamesApart) {
    // Has to be set before the archive is opened, as it decides how names without the UTF-8 flag
    // are read.
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    const TemporaryFolder folder;
    // The old names of the members, their flags, and the names in Unicode with the old names that they belong
    // to.
    python(R"(
import struct, zlib
class Named(zipfile.ZipInfo):
  def _encodeFilenameFlags(self): return self.old, self.flags
with zipfile.ZipFile(sys.argv[1], 'w') as z:
  for old, flags, new, owner in [
      (b'M\x81ller', 0, '', b''), (b'M\x94ller', 0, '', b''), ('Jäger'.encode(), 0, '', b''),
      ('Krüger'.encode(), 0x800, '', b''), (b'K\xFF', 0x800, '', b''), (b'K\xFE', 0x800, '', b''),
      (b'?', 0, '\u5951', b'?'), (b'?', 0, '\u7D04', b'?'), (b'renamed', 0, 'Old', b'name')]:
    member = Named('x')
    member.old, member.flags = old, flags
    if new: member.extra = struct.pack('<HHBI', 0x7075, 5 + len(new.encode()), 1, zlib.crc32(owner)) + new.encode()
    z.writestr(member, str(len(z.infolist())))
)",
           {folder.file("zip")});
    LxZipFile file(folder.file("zip").c_str());
    // Names without the flag are read as UTF-8 if they are valid, as with the third one, and else
    // as code page 437, where 0x81 is "ü" and 0x94 is "ö". The fifth and sixth have the flag but
    // aren't valid UTF-8, so they fall back to code page 437 as well. The two members called "?"
    // differ only in their Unicode names. The last one has a Unicode name whose checksum belongs
    // to "name" and not to "renamed", so that name is out of date and is ignored.
    const char16_t* const names[] = {u"Müller",  u"Möller", u"Jäger",  u"Krüger", u"K\u00A0",
                                     u"K\u25A0", u"\u5951", u"\u7D04", u"renamed"};
    ASSERT_EQ(file.getFileEntryCount(), std::size(names));
    for (std::size_t index = 0; index < std::size(names); ++index) {
        LxZipFileEntry* const entry = file.getFileEntry(names[index]);
        ASSERT_NE(entry, nullptr) << index;
        // The program gives each member its own index as content, so a lookup that finds the wrong
        // member is noticed.
        EXPECT_EQ(contentOf(entry->getUncompressedStream(false)), std::to_string(index));
    }
}

TEST(ZipFile, ReadsStreamsThatThrow) {
    const std::string archive = readFile(letter);
    // The whole archive, a half without its directory, and a text that is too short to be an
    // archive.
    for (const std::string& content : {archive, archive.substr(0, archive.size() / 2), std::string("PK")}) {
        std::istringstream source(content);
        source.exceptions(std::ios::failbit | std::ios::badbit);
        EXPECT_EQ(LxZipFile::isZipFile(&source), content.size() > 2);
        // Reading up to the end may have left the fail bit set, and seekg() does nothing on a
        // failed stream.
        source.clear();
        source.seekg(0);
        LxZipFile file(&source, false);
        // A source that throws must lead to the same description as an ordinary stream with the
        // same bytes, so no exception may get out of LxZipFile.
        EXPECT_EQ(describe(file), describe(content));
        // The caller's setting for exceptions has to be in place again after reading.
        EXPECT_EQ(source.exceptions(), std::ios::failbit | std::ios::badbit);
    }
}

TEST(ZipFile, ShowsDamageAtTheEndOfAMember) {
    const std::string content(3000, 'a');
    const std::string good = zip({{"!stored", content}, {"packed", content + "end"}});
    // The content can be found in the archive because the first member is stored without
    // compression.
    const std::size_t data = good.find(content);
    std::string damaged = good;
    // The size stays right and only the checksum is wrong, so the damage can't be known before the
    // last byte. That is why the reader delivers the full content and reports the damage at the
    // end.
    damaged[data + 7] = 'b';
    const auto read = [](const std::string& archive, const char16_t* name) {
        std::istringstream source(archive);
        const LxZipFile file(&source, false);
        LxZipFileEntry* const entry = file.getFileEntry(name);
        return entry ? contentOf(entry->getUncompressedStream(false)) : "no entry";
    };
    EXPECT_EQ(read(good, u"stored"), content);
    EXPECT_EQ(read(damaged, u"stored"), damaged.substr(data, 3000) + " bad");
    EXPECT_EQ(read(damaged, u"packed"), content + "end");
    // Wrong fields in the directory: the size, the checksum, the method, the flags, the offset.
    const std::size_t record = good.rfind("PK\1\2");
    // The size 0x0BB8 is 3000, but the data unpack to 3003 bytes, so the content stops before
    // "end". Method 12 and the flag for encryption aren't supported, which gives an entry without
    // a stream. An offset of 0 leads to the header of the other member: its letters are then
    // unpacked as deflated data, and 'a' is 0x61, which opens a block whose length check fails at
    // once. So there is no content in front of " bad".
    const struct {
        std::size_t offset;
        std::string bytes, expected;
    } cases[] = {
        {24, "\xB8\x0B", content + " bad"},
        {24, "\xFF\xFF", content + "end bad"},
        {16, "wxyz", content + "end bad"},
        {10, "\x0C", "none"},
        {8, "\1", "none"},
        {42, "\1", "none"},
        {42, "\xFF\xFF\xFF\xF0", "none"},
        {42, "\0\0\0\0"s, " bad"},
    };
    for (const auto& [offset, bytes, expected] : cases) {
        // Each case starts from the good archive, so it has exactly one wrong field in the last
        // record, which is that of "packed".
        std::string archive = good;
        archive.replace(record + offset, bytes.size(), bytes);
        // The first four characters tell "none" from content and from an empty text with damage.
        // Together with the ending this is a rough check: the length of the content isn't
        // compared.
        EXPECT_EQ(read(archive, u"packed").substr(0, 4), expected.substr(0, 4)) << offset;
        EXPECT_EQ(read(archive, u"packed").ends_with("bad"), expected.ends_with("bad")) << offset;
    }
    // When the directory is missing, members can still be found by the headers in front of their data.
    EXPECT_EQ(read(good.substr(0, record - 60), u"stored"), content);
    // Only 10 bytes of the content are left, so these are delivered and then the missing rest is
    // reported.
    EXPECT_EQ(read(good.substr(0, data + 10), u"stored"), "aaaaaaaaaa bad");

    failAtEveryPoint("read a ZIP member", [&](Faults& faults) {
        FaultyInput source(faults, good);
        const LxZipFile file(&source, false);
        LxZipFileEntry* const entry = file.getFileEntry(u"packed");
        const std::string result = entry ? contentOf(entry->getUncompressedStream(false)) : "none";
        // A read that fails may show up as a missing entry, a missing stream or a bad stream. Each
        // is turned into an exception, so a text is returned only if the content seems complete. A
        // fault that just shortened the content would then come out as a wrong result.
        return result == "none" || result.ends_with("bad") ? throw std::runtime_error("failed") : result;
    });
}

TEST(ZipFile, ReadsContentTypesAndRelationships) {
    const std::string types = "<Types xmlns='http://schemas.openxmlformats.org/package/2006/content-types'>";
    const std::string relationships =
        "<Relationships xmlns='http://schemas.openxmlformats.org/package/2006/relationships'>";
    // The id is used as the type as well, so each relationship has a type of its own.
    const auto relation = [](const std::string& id, const std::string& target, const std::string& rest = {}) {
        return "<Relationship Id='" + id + "' Type='" + id + "' Target='" + target + "' " + rest + "/>";
    };
    // This part has a prefix for the namespace. In the other parts, it is the default namespace.
    const std::string main =
        "<p:Relationships xmlns:p='http://schemas.openxmlformats.org/package/2006/relationships'>"
        "<p:Relationship Id='1' "
        "Type='http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument' "
        "Target='/a/main%20part.xml'/></p:Relationships>";
    std::istringstream source(zip(
        {{"[Content_Types].xml",
          types + "<Default Extension='xml' ContentType='text/x'/><Default Extension='.bin' ContentType='b'/>"
                  "<Override PartName='/a/main part.xml' "
                  "ContentType='application/vnd.ms-excel.sheet.binary.macroEnabled.main'/></Types>"},
         {"_rels/.rels", main},
         {"a/main part.xml", "m"},
         {"a/_rels/main part.xml.rels", relationships + relation("up", "../b.xml") +
                                            relation("root", "/c.XML") +
                                            relation("web", "http://x/", "TargetMode='External'") +
                                            relation("bad", "") + relation("late", "x")},
         {"b.xml", ""},
         {"b.xml", "second"},
         {"c.XML", ""},
         {"d.bin", ""}}));
    LxZipFile file(&source, false);
    // Detection goes through three parts: the relationships of the package name the main part,
    // "%20" in that address is decoded to find the member, and its Override gives the type. The
    // Default for "xml" would also match this member, but the Override wins.
    EXPECT_EQ(file.detectOOXDocument(), LxZipFile::OOX_SPREADSHEET_BINARY_MACRO);
    LxZipFileEntry* const part = file.getFileEntry(u"a/main part.xml");
    const auto target = [&](const char16_t* id) { return utf8(file.getRelationshipTargetFromId(id, part)); };
    // Targets are resolved against the folder of the part, so "../b.xml" seen from "a/" is
    // "b.xml". A target with a slash in front starts at the root of the package and loses the
    // slash. An external target stays as it is.
    EXPECT_EQ(target(u"up"), "b.xml");
    EXPECT_EQ(target(u"root"), "c.XML");
    EXPECT_EQ(target(u"web"), "http://x/");
    // This relationship has a target, but it stands behind one whose target is empty, and nothing
    // from there on is taken over.
    EXPECT_EQ(target(u"late"), "");
    EXPECT_EQ(file.getRelationshipTargetMode(u"http://x/", part), u"External");
    EXPECT_EQ(file.getRelationshipTargetMode(u"b.xml", part), u"Internal");
    EXPECT_EQ(file.getContentType(file.getFileEntry(u"b.xml")), u"text/x");
    // Extensions are compared with their case, so the Default for "xml" doesn't apply to "XML".
    // For "d.bin", the Default is found although its extension is written with a dot.
    EXPECT_EQ(file.getContentType(file.getFileEntry(u"c.XML")), u"");
    EXPECT_EQ(file.getContentType(file.getFileEntry(u"d.bin")), u"b");
    // Both members called "b.xml" count as entries, but looking up the name finds the first one,
    // whose content is empty.
    EXPECT_EQ(file.getFileEntryCount(), 8U);
    EXPECT_EQ(contentOf(file.getFileEntry(u"b.xml")->getUncompressedStream(false)), "");

    EXPECT_EQ(LxZipFile::detectOOXDocument(OFFICE_FILES "/letter.doc"), LxZipFile::OOX_UNKNOWN);
    EXPECT_EQ(LxZipFile::detectOOXDocument("missing"), LxZipFile::OOX_UNKNOWN);
    EXPECT_TRUE(LxZipFile::isZipFile(letter));
    EXPECT_FALSE(LxZipFile::isZipFile(OFFICE_FILES "/letter.doc"));
    // An archive without members is just an end record: the signature and 18 more bytes.
    std::istringstream empty("PK\5\6"s + std::string(18, '\0'));
    EXPECT_TRUE(LxZipFile::isZipFile(&empty));
    EXPECT_EQ(LxZipFile(&empty, false).getFileEntryCount(), 0U);
}

// The archive ends with thousands of end records. Each of them names a long directory whose last entry is
// damaged.
TEST(ZipFile, ReadsFewDirectoriesOfAHostileComment) {
    std::string archive;
    for (int count = 0; count < 20'000; ++count) {
        archive += "PK\1\2"s + std::string(42, '\0');
    }
    // The 20,000 records of 46 bytes and the 46 wrong bytes behind them make a directory of
    // 920,046 bytes.
    const std::size_t size = archive.size() + 46;
    archive += std::string(46, 'x');
    // The 2900 end records of 22 bytes take 63,800 bytes, which is less than the 65,535 that a
    // comment may have, so a search for the end record can reach each of them.
    for (std::size_t behind = 0; behind < 2900; ++behind) {
        archive += "PK\5\6\0\0\0\0"s;
        putNumber(archive, 0xFFFF, 2);
        putNumber(archive, 20'001, 2);
        // The size grows with each record so that its directory ends right in front of it and
        // begins at 0. Each one looks plausible until its last entry. Following them all would
        // mean reading about 58 million directory entries.
        putNumber(archive, size + 22 * behind, 4);
        archive += std::string(6, '\0');
    }
    std::istringstream source(archive);
    EXPECT_EQ(LxZipFile(&source, false).getFileEntryCount(), 0U);
}

TEST(ZipFile, StopsAtPartsWithoutEnd) {
    // Small archives whose parts unpack to much more than anybody reads.
    for (const std::string filling : {"\\0", " ", "a", "<a/>"}) {
        // The program writes 80 blocks of 2^20 fillings behind an opening tag that is never
        // closed. That is 80 MiB, or 320 MiB for the element, which is four bytes long. The zero
        // byte is escaped twice so that Python and not C++ turns it into a byte.
        const std::string archive = python(
            "out = io.BytesIO()\n"
            "with zipfile.ZipFile(out, 'w', 8, compresslevel=1) as z:\n"
            " with z.open('[Content_Types].xml', 'w') as part:\n"
            "  part.write(b\"<Types "
            "xmlns='http://schemas.openxmlformats.org/package/2006/content-types'>\")\n"
            "  for i in range(80): part.write(b'" +
                filling +
                "' * (1 << 20))\n"
                " z.writestr('a.xml', 'a')\n"
                "sys.stdout.buffer.write(out.getvalue())",
            {});
        std::istringstream source(archive);
        LxZipFile file(&source, false);
        ASSERT_EQ(file.getFileEntryCount(), 2U);
        // The part with the content types can't be read to its end, so the other member has no
        // type. It is still listed, as the directory is intact.
        EXPECT_EQ(file.getContentType(file.getFileEntry(1)), u"");
    }
}

TEST(PackageAddresses, OpenMembers) {
    TemporaryFolder folder;
    const std::string inner = zip({{"deep/\u6F22\u5B57.txt", "inner"}});
    writeFile(
        folder.file("a b.zip"),
        zip({{"with blank", "blank"}, {"50%25", "escaped"}, {"inner.zip", inner}, {"text", "no archive"}}));
    const UnicodeString archive = u"jar:" + LxUri::fromPath(folder.file("a b.zip")).toString();
    // getStream() gives the stream to the caller, so it is held by a Stream until its content has
    // been read.
    const auto read = [](const UnicodeString& address) {
        return contentOf(Stream(LxUri(address).getStream()).get());
    };
    EXPECT_EQ(read(archive + u"!/with blank"), "blank");
    EXPECT_EQ(read(archive + u"!/with%20blank"), "blank");
    // The name of this member really contains "%25". It is found as it is written, although
    // decoding the address would give "50%".
    EXPECT_EQ(read(archive + u"!/50%25"), "escaped");
    EXPECT_EQ(read(archive + u"!/inner.zip!/deep/\u6F22\u5B57.txt"), "inner");
    // The prefix may be repeated for each level and written in capitals, and names in inner
    // archives may be escaped.
    EXPECT_EQ(read(u"JAR:" + archive + u"!/inner.zip!/deep/%E6%BC%A2%E5%AD%97.txt"), "inner");
    // Without "!/", the address means the archive itself.
    EXPECT_EQ(read(archive), readFile(folder.file("a b.zip")));
    // A relative address is resolved inside the archive: from "a/b", one step up leads to its
    // root.
    EXPECT_EQ(read(LxUri(LxUri(archive + u"!/a/b"), u"../with blank")), "blank");
    // In turn: a member that doesn't exist, a member that isn't an archive, a missing member of an
    // inner archive, and an empty name.
    for (const char16_t* missing : {u"!/missing", u"!/text!/a", u"!/inner.zip!/missing", u"!/!/"}) {
        EXPECT_EQ(read(archive + missing), "none") << utf8(missing);
    }
    EXPECT_EQ(read(u"jar:missing.zip!/a"), "none");

    // The answer with status 404 has the same valid archive as its body, so only the status can
    // make the second address fail.
    LocalHttpServer server([&](const LocalHttpServer::Request& request) {
        return LocalHttpServer::Reply{.status = request.target == "/a.zip" ? 200 : 404,
                                      .headers = {{"Content-Type", "application/zip"}},
                                      .body = readFile(folder.file("a b.zip"))};
    });
    UnicodeString type;
    UnicodeString error;
    EXPECT_EQ(
        contentOf(
            Stream(LxUri(text("jar:" + server.address("/a.zip") + "!/with blank")).getStream(&type, &error))
                .get()),
        "blank");
    // The server gives a type for the archive. It must not be reported as the type of the member.
    EXPECT_EQ(type, u"");
    EXPECT_EQ(LxUri(text("jar:" + server.address("/b.zip") + "!/a")).getStream(&type, &error), nullptr);
    EXPECT_EQ(error, u"HTTP status is 404");

    // Each file packs the one before it, so "nested1" has the text as its member "a", and
    // "nested17" has it 17 levels deep.
    python(
        "data = b'bottom'\n"
        "for level in range(1, 18):\n"
        " out = io.BytesIO()\n"
        " with zipfile.ZipFile(out, 'w') as z: z.writestr('a', data)\n"
        " data = out.getvalue()\n"
        " open(sys.argv[1] + str(level), 'wb').write(data)",
        {folder.file("nested")});
    const auto readNested = [&](int levels) {
        UnicodeString address =
            u"jar:" + LxUri::fromPath(folder.file("nested" + std::to_string(levels))).toString();
        for (int level = 0; level < levels; ++level) {
            address += u"!/a";
        }
        return read(address);
    };
    EXPECT_EQ(readNested(16), "bottom");
    // The only difference to the call before is one more level, so this fixes the limit at 16.
    EXPECT_EQ(readNested(17), "none");
    UnicodeString prefixes;
    // The limit holds for prefixes too. These 17 stand in front of a file that exists, and there
    // is no "!/" in the address, so only their number can be the reason for "none".
    for (int count = 0; count < 17; ++count) {
        prefixes += u"jar:";
    }
    EXPECT_EQ(read(prefixes + LxUri::fromPath(letter).toString()), "none");
}
