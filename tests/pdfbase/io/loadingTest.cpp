// How PDFDocument::load() reads a file, and how the objects are then read from it.

#include <gtest/gtest.h>

#include <limits>
#include <sstream>
#include <stdexcept>

#include "objectJson.h"
#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"
#include "support/failingMemory.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"
#include "support/texts.h"

using namespace PDF_Base;

namespace {

// Loads a document from bytes in memory and keeps the outcome. A thrown B_PlexaErr is stored as a
// negative number, so that one int can hold both kinds of outcome. Other exceptions leave the
// constructor, and the tests of the limits rely on that.
struct Loaded {
    explicit Loaded(const std::string& bytes) : file(bytes) {
        try {
            result = document.load(file);
        } catch (B_PlexaErr error) {
            result = -error;
        }
    }
    PDFObject* object(unsigned number, unsigned generation = 0, bool decrypt = true) {
        PDFIndirect reference(number, generation, nullptr);
        return document.parseIndirectObj(&reference, decrypt);
    }
    std::string json(unsigned number, unsigned generation = 0) {
        return objectJson(object(number, generation));
    }

    // The file must be declared before the document. Members are destroyed in reverse order, and
    // the document still reads from the file while it is being closed.
    std::istringstream file;
    PDFDocument document;
    int result = 0;
};

// Gives a revision with a single object, to be put behind an existing file with update(). A second
// object with the same number then replaces the first without removing it from the file.
PdfBuilder revisionOf(int number, const std::string& object) {
    PdfBuilder revision;
    revision.objects[number] = object;
    return revision;
}

// A file on a disk that fails from the position `failsFrom` on.
class FailingFile : public std::stringbuf {
public:
    using std::stringbuf::stringbuf;
    // Stays at the maximum until a test lowers it, so a document can be loaded first and lose its
    // disk afterwards.
    std::streamoff failsFrom = std::numeric_limits<std::streamoff>::max();

protected:
    // Throws when a read would reach beyond the limit, even if it starts in front of it: with a
    // limit of 20000, reading 4096 bytes at 16000 fails. When istream::read() makes the call, it
    // catches the exception and only sets badbit, so the reader has to look at the state of the
    // stream.
    std::streamsize xsgetn(char* to, std::streamsize count) override {
        if (gptr() - eback() + count > failsFrom) {
            throw std::runtime_error("disk error");
        }
        return std::stringbuf::xsgetn(to, count);
    }
};

}  // namespace

TEST(Loading, Results) {
    // Two pages let the page count below tell a document that was really read from an empty one.
    PdfBuilder builder = PdfBuilder::withPages(2);
    const std::string good = builder.build();
    builder.header = "%PDF-1.8";
    const std::string tooNew = builder.build();
    builder.header = "%PDF-1.4";
    builder.preamble = std::string(200, 'x');
    const std::string shifted = builder.build();
    builder.preamble = "1\n2\n3\n4\n5\n6\n7\n8\n9\n10\n11\n";
    const std::string onLine12 = builder.build();
    builder.preamble += "12\n";
    const std::string onLine13 = builder.build();
    const std::string streamForm = PdfBuilder::withPages(2).build(PdfBuilder::XREF_STREAM);
    const struct {
        const char* what;
        std::string file;
        int result;
    } cases[] = {
        {"good", good, LOAD_DONE},
        {"version 1.8", tooNew, LOAD_NO_PDF},
        {"bytes in front", shifted, LOAD_DONE},
        {"header on line 12", onLine12, LOAD_DONE},
        {"header on line 13", onLine13, LOAD_NO_PDF},
        {"empty", "", LOAD_NO_PDF},
        {"only a header", "%PDF-1.4\n", -PLEXA_SOURCE_FAILED},
        {"no startxref", replaced(good, "startxref", "startxxxx"), LOAD_NO_PDF},
        {"many blanks behind the end", good + std::string(100000, ' '), LOAD_DONE},
        // Only the last startxref counts, but a longer word is none, wherever the search for it is
        // interrupted.
        {"0 behind the last startxref", good + "startxref\n0\n%%EOF\n", LOAD_NO_PDF},
        {"nothing behind the last startxref", good + "startxref", LOAD_NO_PDF},
        {"no number behind it, and many blanks", good + "startxref\nx" + std::string(100000, ' '),
         LOAD_NO_PDF},
        {"a longer word behind it", good + "xstartxref\n0" + std::string(289, ' '), LOAD_DONE},
        {"rows with other white space and a comment", replaced(good, " 00000 n \n", "\r\n00000\tn %x\n"),
         LOAD_DONE},
        {"words behind a row", replaced(good, " 00000 n \n", " 00000 n word\n"), LOAD_NO_PDF},
        {"no catalog", replaced(good, "/Root", "/Rood"), LOAD_NO_CATALOG},
        {"/Encrypt without dictionary", replaced(good, "/Root", "/Encrypt 99 0 R/Root"),
         LOAD_UNSUPPORTED_SECURITY},
        {"unknown handler", replaced(good, "/Root", "/Encrypt<</Filter/Mine>>/Root"),
         LOAD_UNSUPPORTED_SECURITY},
        {"/Prev to itself",
         replaced(good, "/Root", "/Prev " + std::to_string(good.rfind("xref\n0")) + "/Root"), LOAD_DONE},
        {"/Prev 0", replaced(good, "/Root", "/Prev 0/Root"), LOAD_DONE},
        {"/Prev into nowhere", replaced(good, "/Root", "/Prev 99999/Root"), LOAD_NO_PDF},
        {"offset with too many digits", replaced(good, "startxref\n", "startxref\n99999999999999999999"),
         LOAD_NO_PDF},
        {"widths of 100", replaced(streamForm, "/W[1 4 2]", "/W[100 100 100]"), LOAD_NO_PDF},
        {"widths of 0", replaced(streamForm, "/W[1 4 2]", "/W[0 0 0]"), LOAD_NO_PDF},
        {"damaged rows", replaced(streamForm, "/W[1 4 2]", "/W[1 4 2]/Filter/FlateDecode"), LOAD_NO_PDF},
        {"an empty range of rows in front", replaced(streamForm, "/Index[", "/Index[0 0 "), LOAD_DONE},
        {"/Size of 2^31", replaced(streamForm, "/Size 8", "/Size 2147483648"), LOAD_DONE},
    };
    // A damaged file must give a result and not an endless loop or a wrong number. A /Prev that
    // leads to its own section has to end the chain. An offset of more than 19 digits fits no
    // 64-bit integer and must not wrap around to a usable one. Rows with widths of 0 have no
    // bytes, so their number couldn't be told from the data.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Loaded loaded(c.file);
        EXPECT_EQ(loaded.result, c.result);
        // After a failed load, the document must have no pages, even if parts of the file were
        // read before the failure.
        EXPECT_EQ(loaded.document.getPageNum(), c.result == LOAD_DONE ? 2 : 0);
    }
    // The overload that takes a path reports a missing file by its result and doesn't throw.
    EXPECT_EQ(PDFDocument().load("/no/such/file.pdf"), LOAD_NOT_READABLE);
}

TEST(Loading, NewestDefinitionCounts) {
    // The later revisions always have plain tables, so a table must also win over older
    // cross-reference streams and object streams.
    for (const auto form :
         {PdfBuilder::TABLE, PdfBuilder::XREF_STREAM, PdfBuilder::OBJECT_STREAMS, PdfBuilder::HYBRID}) {
        SCOPED_TRACE(form);
        PdfBuilder builder = PdfBuilder::withPages(1);
        builder.objects[10] = "(old)";
        builder.objects[11] = "(kept)";
        std::string file = builder.build(form);
        for (const char* text : {"(newer)", "(newest)"}) {
            // load() first looks for "startxref" in the last 300 bytes. The revisions are so short that
            // several "startxref" stand there. The last one counts.
            file = revisionOf(10, text).update(file, PdfBuilder::TABLE);
        }
        Loaded loaded(file);
        ASSERT_EQ(loaded.result, LOAD_DONE);
        EXPECT_EQ(loaded.json(10), R"("u:newest")");
        // Only the first revision has a row for object 11, so it is found by following /Prev
        // through both newer sections.
        EXPECT_EQ(loaded.json(11), R"("u:kept")");
    }
}

TEST(Loading, RowsOfCrossReferenceStreams) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.objects[10] = "(ten)";
    const std::string base = builder.build();
    // Appends a cross-reference stream as object 11 with the given rows. Its /Prev is the number
    // behind the old "startxref": 9 letters and a line end make the 10 that are skipped, and
    // std::stol() stops at the next line end. The new "startxref" is the old file size, because
    // object 11 begins there.
    const auto withRows = [&base](const std::string& entries, const std::string& rows) {
        const std::string previous = base.substr(base.rfind("startxref") + 10);
        return base + "11 0 obj\n" +
               streamObject(
                   "/Type/XRef/Size 21/Root 1 0 R" + entries + "/Prev " + std::to_string(std::stol(previous)),
                   rows) +
               "\nendobj\nstartxref\n" + std::to_string(base.size()) + "\n%%EOF\n";
    };
    // Object 1 stands near the start of the file, so its offset fits the single byte that the rows
    // below have for it.
    const auto at = static_cast<char>(base.find("1 0 obj"));

    // These rows give object 5 the generation 1 and the place of object 1, and delete object 10.
    Loaded generations(withRows("/W[1 1 1]/Index[5 1 10 1]", std::string{1, at, 1, 0, 0, 0}));
    // With /W[1 1 1] the six bytes are two rows: 1, at, 1 for object 5 and 0, 0, 0 for object 10.
    // A request with another generation than that of the row gives nothing.
    ASSERT_EQ(generations.result, LOAD_DONE);
    EXPECT_EQ(generations.json(5, 1), generations.json(1));
    EXPECT_EQ(generations.json(5, 0), "null");
    EXPECT_EQ(generations.json(10), "null");

    // These rows have no type, which means type 1. They, too, lead to the place of object 1.
    Loaded offsets(withRows("/W[0 2 0]/Index[5 2 12 1]", std::string{0, at, 0, at, 0, at}));
    ASSERT_EQ(offsets.result, LOAD_DONE);
    // /Index[5 2 12 1] means two rows from 5 on and one for 12. The place has "1 0 obj", yet it is
    // read for all three numbers: the row decides, not the number in front of the object.
    for (const unsigned number : {5U, 6U, 12U}) {
        EXPECT_EQ(offsets.json(number), offsets.json(1));
    }
    // The number of a new object is one above the highest number that has a row, or that the stream itself
    // has. Numbers outside the valid range don't count.
    EXPECT_EQ(offsets.document.addObject(new PDFNull)->getNumber(), 13U);
    // 8388608 is 2^23, one more than the highest valid number. 4294967301 is 2^32 + 5 and would
    // turn into object 5 if it were cut to 32 bits. So only the stream's own number 11 counts, and
    // the new object gets 12.
    Loaded far(withRows("/W[0 2 0]/Index[8388608 1 -5 1 4294967301 1]", std::string{0, at, 0, at, 0, at}));
    EXPECT_EQ(far.document.addObject(new PDFNull)->getNumber(), 12U);
}

// If deleted objects were still read, a save would bring them back, although other programs don't show them.
TEST(Loading, DeletedObjectsStayDeleted) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.objects[10] = "(ten)";
    const std::string file = revisionOf(10, "(deleted)").update(builder.build());
    // The bytes of both definitions, "(ten)" and "(deleted)", are still in the file. The free row
    // must hide the older one as well, so the search may not go on to the previous section.
    Loaded deleted(replaced(file, " 00000 n ", " 00001 f "));
    EXPECT_EQ(deleted.json(10), "null");
    // A deleted object keeps its number, so the new object gets 11 and not 10.
    EXPECT_EQ(deleted.document.addObject(new PDFNull)->getNumber(), 11U);
    // In a hybrid file, the table may call an object free, although the cross-reference stream tells where
    // the object is. Such an object isn't deleted.
    const std::string hybrid =
        replaced(builder.build(PdfBuilder::HYBRID), " 65535 f \n", " 65535 f \n10 1\n0000000000 00000 f \n");
    EXPECT_EQ(Loaded(hybrid).json(10), R"("u:ten")");
}

TEST(Loading, AnObjectIsFoundByItsNumber) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.objects[10] = "(ten)";
    const std::string file = builder.build(PdfBuilder::OBJECT_STREAMS);
    // Builds a row of type 2: one byte for the type, four for the number of the object stream,
    // which is 11, and two for the index in it. The right index is 3. Index 0 belongs to another
    // object and 7 to none, so the object must be found by the number in the stream's own list.
    const auto row = [](int index) { return bigEndian(2, 1) + bigEndian(11, 4) + bigEndian(index, 2); };
    for (const int index : {0, 3, 7}) {
        Loaded loaded(replaced(file, row(3), row(index)));
        EXPECT_EQ(loaded.json(10), R"("u:ten")") << index;
    }
}

// A few kilobytes of packed data may hold millions of objects, or gigabytes of blanks.
TEST(Loading, UnpacksNoMoreThanADocumentNeeds) {
    const struct {
        std::string object;
        bool isLoaded;
        // /First is the length of the list of numbers and offsets in front of the objects, and "20
        // 0 " has 5 characters. In the last case nearly everything is list: 2,000,000 pairs of 4
        // characters and these 5 make 8,000,005.
        std::size_t first = 5;
    } cases[] = {{'[' + repeated("0 ", 100'000) + ']', true},
                 {'[' + repeated("0 ", 3'000'000) + ']', false},
                 {std::string(150'000'000, ' ') + "[0]", false},
                 {repeated("1 0 ", 2'000'000), false, 8'000'005}};
    for (const auto& [object, isLoaded, first] : cases) {
        std::string content = "20 0 " + object;
        // Packing repeated data gives data that repeats itself, so the second round shrinks it
        // once more. That keeps the file small while the content stays huge.
        for (int i = 0; i < 2; ++i) {
            const auto packed =
                packWithFlate({reinterpret_cast<const std::uint8_t*>(content.data()), content.size()}, 1);
            content.assign(packed->begin(), packed->end());
        }
        PdfBuilder builder = PdfBuilder::withPages(1);
        builder.objects[10] = streamObject(
            "/Type/ObjStm/N 1/First " + std::to_string(first) + "/Filter[/FlateDecode/FlateDecode]", content);
        // The builder writes object 20 as an ordinary object, so that the file has a row for it.
        // This row is then exchanged for one of the same length that leads to index 0 of object
        // stream 10.
        builder.objects[20] = "(elsewhere)";
        std::string file = builder.build(PdfBuilder::XREF_STREAM);
        const std::string row = bigEndian(1, 1) + bigEndian(file.find("20 0 obj"), 4) + bigEndian(0, 2);
        file = replaced(file, row, bigEndian(2, 1) + bigEndian(10, 4) + bigEndian(0, 2));
        Loaded loaded(file);
        // Loading succeeds in all cases, because the object stream is unpacked only when one of
        // its objects is asked for.
        ASSERT_EQ(loaded.result, LOAD_DONE);
        if (isLoaded) {
            EXPECT_TRUE(loaded.object(20));
        } else {
            EXPECT_THROW(loaded.object(20), std::runtime_error);
            // The second request must fail like the first. A null would tell the caller that the
            // object doesn't exist.
            EXPECT_THROW(loaded.object(20), std::runtime_error);
        }
    }
    // With /W[0 1 0] each row is one byte, so these are 3 million rows. They are read during
    // load(), which is why the constructor throws here.
    const auto rows = packWithFlate(std::vector<std::uint8_t>(3'000'000, 1), 9);
    const std::string section = streamObject("/Type/XRef/Size 3000000/W[0 1 0]/Root 1 0 R/Filter/FlateDecode",
                                             {rows->begin(), rows->end()});
    const std::string good = PdfBuilder::withPages(1).build();
    EXPECT_THROW(Loaded(good + "20 0 obj" + section + "endobj startxref " + std::to_string(good.size())),
                 std::runtime_error);
}

// Each of these object streams alone may be unpacked, but not all of them one after the other.
TEST(Loading, UnpacksNoMoreOneAfterTheOther) {
    // Each of the eight streams unpacks to about 50 MB, together about 400 MB. The limit must
    // therefore add up over the whole document and not start anew for each stream.
    std::string content = "20 0 " + std::string(50'000'000, ' ') + "0";
    for (int i = 0; i < 2; ++i) {
        const auto packed =
            packWithFlate({reinterpret_cast<const std::uint8_t*>(content.data()), content.size()}, 1);
        content.assign(packed->begin(), packed->end());
    }
    // With the last filter, almost nothing is left of the content. The failure is still expected,
    // so the output of the filters before it has to count.
    for (const std::string last : {"", "/ASCIIHexDecode"}) {  // ASCIIHexDecode drops the blanks
        PdfBuilder builder = PdfBuilder::withPages(1);
        for (int i = 0; i < 8; ++i) {
            builder.objects[10 + i] = streamObject(
                "/Type/ObjStm/N 1/First 5/Filter[/FlateDecode/FlateDecode" + last + "]", content);
            builder.objects[20 + i] = "(elsewhere)";
        }
        std::string file = builder.build(PdfBuilder::XREF_STREAM);
        for (std::size_t i = 0; i < 8; ++i) {
            const std::string row = bigEndian(1, 1) +
                                    bigEndian(file.find(std::to_string(20 + i) + " 0 obj"), 4) +
                                    bigEndian(0, 2);
            // As in the test above, the row of an ordinary object is exchanged for one that leads
            // into an object stream, here a different stream for each object.
            file = replaced(file, row, bigEndian(2, 1) + bigEndian(10 + i, 4) + bigEndian(0, 2));
        }
        std::istringstream source(file);
        const OpenedDocument opened(source, DocumentKey(), OpenedFor::UPDATING);
        const auto loadAll = [&] {
            for (unsigned number = 20; number < 28; ++number) {
                PDFIndirect reference(number, 0, &opened.document());
                opened.document().parseIndirectObj(&reference);
            }
        };
        // It doesn't matter which of the eight objects is the first to fail.
        EXPECT_THROW(loadAll(), Failure);
    }
}

// The last filter of each cross-reference stream drops the blanks that the other filters unpack. The limit
// counts these blanks, too.
TEST(Loading, CountsWhatSectionsUnpackOnTheWay) {
    const auto blanks = packWithFlate(*packWithFlate(std::vector<std::uint8_t>(1'000'000, ' ')));
    // Each section unpacks a million blanks on the way, so 10 sections make 10 MB and 300 make 300
    // MB.
    for (const auto& [sections, isLoaded] : {std::pair(10, true), {300, false}}) {
        std::string file = PdfBuilder::withPages(1).build();
        std::size_t last = file.find("\nxref") + 1;
        for (int number = 10; number < 10 + sections; ++number) {
            // std::exchange() gives the start of the section before and stores the start of this
            // one. That makes a chain from the newest section back to the original table. /Index[0
            // 0] promises no rows, so a section that is empty in the end is valid.
            const std::string entries = "/Type/XRef/Size 5/Index[0 0]/W[1 1 1]/Root 1 0 R/Prev " +
                                        std::to_string(std::exchange(last, file.size())) +
                                        "/Filter[/FlateDecode/FlateDecode/ASCIIHexDecode]";
            file += std::to_string(number) + " 0 obj" +
                    streamObject(entries, {blanks->begin(), blanks->end()}) + "\nendobj\n";
        }
        EXPECT_EQ(Loaded(file + "startxref\n" + std::to_string(last) + "\n%%EOF\n").result == LOAD_DONE,
                  isLoaded);
    }
}

// Each of these objects is a string or a stream without an end, so it goes on to the end of the file. Reading
// many such objects would take very long.
TEST(Loading, ReadsObjectsThatLieInEachOtherForAWhile) {
    // Both kinds of objects need a search for their end, the string for its bracket and the stream
    // for its "endstream".
    for (const std::string start : {"(", "<</Length 0>>stream\n"}) {
        PdfBuilder builder = PdfBuilder::withPages(1);
        constexpr unsigned last = 60;
        for (unsigned number = 10; number <= last; ++number) {
            builder.objects[static_cast<int>(number)] = start + std::string(50'000, ' ');
        }
        std::string file = builder.build();
        for (std::size_t at = file.find("endobj"); at != std::string::npos; at = file.find("endobj", at)) {
            // The word is replaced by as many blanks, so that the offsets in the cross references
            // stay right.
            file.replace(at, 6, 6, ' ');
        }
        Loaded loaded(file);
        ASSERT_EQ(loaded.result, LOAD_DONE);
        // The last object is read first, while little has been read. It runs over about 50,000
        // bytes, object 10 over 51 times as many, and all objects together over more than 66
        // million.
        EXPECT_TRUE(loaded.object(last));
        EXPECT_THROW(
            for (unsigned number = 10; number < last; ++number) { loaded.object(number); },
            std::runtime_error);
        EXPECT_THROW(loaded.object(last - 1), std::runtime_error);  // null would mean that it is missing
    }
}

// Each cross-reference section has a trailer that isn't closed. The next section stands behind a "%", so it
// is a comment in this trailer. That is why each section goes on to the end of the file.
TEST(Loading, ReadsSectionsThatLieInEachOtherForAWhile) {
    for (const auto& [sections, isLoaded] : {std::pair(100, true), {2000, false}}) {
        std::string file = PdfBuilder::withPages(1).build();
        std::size_t last = file.rfind("\nxref") + 1;
        for (int i = 0; i < sections; ++i) {
            // The section begins behind its "%", hence the 1. Seen from its own offset it starts
            // with "xref", but seen from the section before it is a comment up to the line end.
            const std::size_t previous = std::exchange(last, file.size() + 1);
            file += "%xref trailer<</Prev " + std::to_string(previous) + "\n";
        }
        // This single ">>" closes the trailers of all sections. With 2000 sections of about 27
        // bytes, reading each to the end takes some 50 million bytes, with 100 sections little
        // more than 100 thousand.
        file += "/Root 1 0 R>>\nstartxref\n" + std::to_string(last) + "\n%%EOF\n";
        if (isLoaded) {
            EXPECT_EQ(Loaded(file).document.getPageNum(), 1);
        } else {
            // The braces are needed: with round brackets, the statement would declare a variable
            // named file.
            EXPECT_THROW(Loaded{file}, std::runtime_error);
        }
    }
}

TEST(Loading, ObjectStreamWithoutTheObject) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.objects[10] = "(ten)";
    const std::string file = builder.build(PdfBuilder::OBJECT_STREAMS);
    // The cross references still lead to the object stream, but its list now has 12 in place of
    // 10. The new number is as long as the old, so nothing moves. The object at that index must
    // not be given out under the wrong number.
    Loaded loaded(replaced(file, " 10 ", " 12 "));
    ASSERT_EQ(loaded.result, LOAD_DONE);
    EXPECT_EQ(loaded.json(10), "null");
}

TEST(Loading, ObjectsStayTheSame) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.objects[10] = "<</A(text)>>";
    Loaded plain(builder.build());
    PDFObject* const object = plain.object(10);
    // The change is made on the object that the document gave out. The lookups below must return
    // this very object and not read it from the file again, or the change would be lost.
    objectAs<PDFDictionary>(object)->setValue("/B", 1);
    EXPECT_EQ(plain.object(10, 0, false), object);
    EXPECT_EQ(plain.json(10), R"({"/A":"u:text","/B":1})");
    // An object that was only read doesn't count as modified.
    EXPECT_FALSE(plain.object(2)->isModified());

    // In an encrypted document, the encrypted content and the decrypted content are two objects.
    const TemporaryFolder folder;
    writeFile(folder.file("plain.pdf"), builder.build());
    ASSERT_EQ(runTool({"qpdf", "--allow-weak-crypto", "--encrypt", "user", "owner", "128", "--use-aes=y",
                       "--", folder.file("plain.pdf"), folder.file("secret.pdf")})
                  .exitCode,
              0);
    const std::string path = folder.file("secret.pdf");
    PDFDocument secret;
    const auto* const password = reinterpret_cast<const unsigned char*>("user and more");
    // The same document is used for all three attempts, so a refused password must leave it ready
    // for the next load.
    EXPECT_EQ(secret.load(path.c_str()), LOAD_WRONG_PASSWORD);
    EXPECT_EQ(secret.load(path.c_str(), password, 13), LOAD_WRONG_PASSWORD);
    // The length decides how much of the password counts: the first 4 characters are "user", all
    // 13 are wrong.
    ASSERT_EQ(secret.load(path.c_str(), password, 4), LOAD_DONE);
    EXPECT_TRUE(secret.isEncrypted());
    const auto contentsOf = [&secret](bool decrypt) {
        auto* const pages = objectAs<PDFDictionary>(secret.getCatalog()->getParsedValueOf(&secret, "/Pages"));
        auto* const kids = objectAs<PDFObjectArray>(pages->getValueOf("/Kids"));
        auto* const page =
            objectAs<PDFDictionary>(objectAs<PDFIndirect>(kids->elements[0].get())->parse(&secret));
        // getValueOf() leaves the reference as it is. That way the next line can choose between
        // the decrypted and the stored content.
        auto* const contents = objectAs<PDFIndirect>(page->getValueOf("/Contents"));
        return objectAs<PDFStream>(secret.parseIndirectObj(contents, decrypt));
    };
    const PDFStream* const decrypted = contentsOf(true);
    const PDFStream* const stored = contentsOf(false);
    EXPECT_NE(decrypted, stored);
    // AES puts 16 bytes in front of the data and fills up the last block, so the stored content is
    // longer.
    EXPECT_GT(stored->getLength(), decrypted->getLength());
    // Reading the stored content in between must not replace the decrypted object.
    EXPECT_EQ(contentsOf(true), decrypted);
}

TEST(Loading, ContentsOutliveTheirSource) {
    PDFSmartPtr<PDFStream> stream;
    {
        Loaded loaded(PdfBuilder::withPages(1).build());
        stream = loaded.object(4);
        ASSERT_TRUE(stream);
        // At this point the content is still only in the file. It has to be fetched before the
        // block ends, because the document and the file go away there.
        EXPECT_TRUE(stream->isDeferred());
    }
    const auto bytes = stream->bytes();
    EXPECT_EQ(std::string(bytes.begin(), bytes.end()), "0.5 g 0 10 50 50 re f");
}

// Before a document is closed, it reads the contents that are still in use into memory. When this fails, the
// document is closed all the same, and bytes() throws for the lost contents.
TEST(Loading, ContentsThatAreLostWithTheirSource) {
    for (const bool lacksMemory : {false, true}) {
        PDFSmartPtr<PDFStream> stream;
        {
            Loaded loaded(PdfBuilder::withPages(1).build());
            stream = loaded.object(4);
            if (!lacksMemory) {
                // The source is now empty, so the content can't be read when the document is
                // closed.
                loaded.file.str({});
            }
            // This must be the last statement of the block, so that the next allocation, the one
            // that fails, is made by the destructors. An exception that left a destructor would
            // end the program.
            allocationsUntilFailure = lacksMemory ? 0 : -1;
        }
        // The counter is back at -1 only after the planned failure has happened. So this shows
        // that closing really ran out of memory and that the allocations from here on work again.
        EXPECT_EQ(allocationsUntilFailure, -1);
        EXPECT_THROW(stream->bytes(), Failure) << lacksMemory;
    }
}

// Viewers show the whole content of a stream, even when its /Length is wrong. So the whole content must be
// read.
TEST(Loading, ContentsWithAWrongLength) {
    const std::string content = "0 0 m % the end, or an endless one";
    const std::string picture = "a picture\nendstream endobj or what looks so to a reader";
    // Most rows use the text with "end", "endless" and "%" in it, none of which may end the
    // content. The picture has a whole "endstream endobj" inside.
    struct Case {
        std::string stated;
        std::string ending;
        std::string expected = "0 0 m % the end, or an endless one";
        std::string written = "0 0 m % the end, or an endless one";
    };
    const std::string exact = std::to_string(content.size());
    const auto pictureLength = static_cast<int>(picture.size());
    const Case cases[] = {{exact, "\nendstream"},
                          {exact, "endstream"},
                          {exact, " \r\n"},  // "endobj" follows, without an "endstream"
                          {"5", "\r\nendstream"},
                          {"0", "\nendstream"},
                          {"-1", "\rendstream"},
                          {"null", "\n\nendstream", content + "\n"},
                          {std::to_string(content.size() + 5), "\nendstream"},
                          {"999999", ""},
                          {std::to_string(pictureLength), "\nendstream", picture, picture},
                          {std::to_string(pictureLength - 2), "\r\nendstream", picture, picture},
                          {std::to_string(pictureLength + 3), "\r\nendstream", picture, picture}};
    // A length that is right or off by a few bytes leads to the real end of the picture, although
    // an "endstream" stands earlier. With a useless length such as 0, -1 or null, the word is
    // searched for. Just one line end in front of it belongs to the word: after "\n\nendstream"
    // the content keeps one "\n".
    for (const Case& row : cases) {
        SCOPED_TRACE(row.stated + row.ending);
        PdfBuilder builder = PdfBuilder::withPages(1);
        // The object is written by hand, because the stated length has to differ from the real
        // one. The builder adds "endobj" behind it.
        builder.objects[4] = "<</Length " + row.stated + ">>stream\n" + row.written + row.ending;
        Loaded loaded(builder.build());
        const PDFSmartPtr<PDFStream> stream(loaded.object(4));
        ASSERT_TRUE(stream);
        EXPECT_EQ(std::string(stream->bytes().begin(), stream->bytes().end()), row.expected);
    }
}

TEST(Loading, FailingSource) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    // The 40000 bytes make sure that the content crosses the position 20000, from which the reads
    // fail later.
    builder.objects[10] = streamObject("", std::string(40000, 'x'));
    builder.objects[11] = "(eleven)";
    FailingFile buffer(builder.build());
    std::istream file(&buffer);
    PDFDocument document;
    ASSERT_EQ(document.load(file), LOAD_DONE);
    PDFIndirect content(10, 0, nullptr);
    PDFIndirect text(11, 0, nullptr);
    const PDFSmartPtr<PDFStream> stream(document.parseIndirectObj(&content));
    // The stream object was already read, but its content wasn't. From here on bytes() must throw
    // instead of returning the part that can still be read, and an unreadable object must not pass
    // for a missing one.
    buffer.failsFrom = 20000;
    EXPECT_THROW(stream->bytes(), std::exception);
    EXPECT_THROW(document.parseIndirectObj(&text), std::exception);

    FailingFile broken(builder.build());
    // Here the disk fails from the start. The cross references stand at the end of the file,
    // behind the 40000 bytes, so load() can't reach them.
    broken.failsFrom = 20000;
    std::istream second(&broken);
    EXPECT_THROW(static_cast<void>(document.load(second)), B_PlexaErr);
}
