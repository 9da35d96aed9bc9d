// Tests how objects are read: first each kind of object, then whole files. qpdf has to read the same objects
// in these files.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sstream>

#include "objectJson.h"
#include "pdfbase/object/stream.h"
#include "support/germanLocale.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"
#include "support/texts.h"

using namespace PDF_Base;
using namespace std::string_literals;

namespace {

// Puts an object into a file, as the text `written`. Returns the object that is read from this file, as JSON.
std::string readAs(const std::string& written) {
    // Object 10 holds the tested text exactly as given, even if it is malformed. Object 11 is the
    // target for the case `11 0 R`, which has to yield the string behind the reference.
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.objects[10] = written;
    builder.objects[11] = "(eleven)";
    std::istringstream file(builder.build());
    PDFDocument document;
    // A malformed object must not keep the file from loading; only the object itself may suffer.
    EXPECT_EQ(document.load(file), LOAD_DONE);
    PDFIndirect reference(10, 0, nullptr);
    return objectJson(document.parseIndirectObj(&reference));
}

}  // namespace

// Besides valid syntax, the cases fix what is kept of damaged objects. A stray `>>` ends the inner
// array, so `<</A[1>>2]/B ] /C 3>>` keeps [1] for /A and still finds /C. `endobj` ends everything
// that is open: `<</A 1 endobj /B 2>>` keeps /A only. Unknown words such as `s2` or `x` are
// dropped.
TEST(Objects, ReadAsWritten) {
    const std::string manyAs(9000, 'a');
    // Some strings, traced: in `(\n\400\18)`, \n gives 0a, octal 400 is 256 and keeps only its low
    // byte 00, and \1 gives 01 because 8 is no octal digit and follows as 38. In `<41 4>` the
    // missing last digit counts as 0, which gives 41 40, or "A@". In `<4g1>` the g is skipped.
    const struct {
        std::string written, expected;
    } cases[] = {
        {"[1 0 R]", R"(["1 0 R"])"},
        {"[1 0]", "[1,0]"},
        {"[1 % one\r0 %\nR 5]", R"(["1 0 R",5])"},
        {"[12 -.5 +3 4. 3000000001 0.123456789]", "[12,-0.5,3,4,3000000001,0.123456789]"},
        {"[9999999999 0 R 5]", "[5]"},
        {"[+1 0 R +5]", R"(["1 0 R",5])"},
        {"[792-1 3e2 --5.0 7endobj", "[792-1,3e2,--5.0,7]"},  // programs read such numbers in different ways
        {"[true false null]", "[true,false,null]"},
        {"11 0 R", R"("u:eleven")"},
        {"(a (b (c)) d)", R"("u:a (b (c)) d")"},
        {"(a\\)b\\101\\q\\\r\nc)", R"("u:a)bAqc")"},
        {"(\\n\\400\\18)", R"("b:0a000138")"},
        {"<41 4>", R"("u:A@")"},
        {"<4g1>", R"("u:A")"},
        {"<FFFE4100>", R"("b:fffe4100")"},
        {"(" + manyAs + ")", "\"u:" + manyAs + "\""},
        {"/" + manyAs, "\"/" + manyAs + "\""},
        // The same name can be written in several ways, such as /AB and /A#42. When a dictionary has the same
        // key twice, only the last value counts, as in other programs.
        {"[/A#20B /#41b#2dc /A#23 /A#8B]", R"(["/A#20B","/Ab-c","/A#23","/A#8B"])"},
        {"[/#41#4 /##4142]", R"(["/#41#4","/##4142"])"},
        {"<</AB 1/A#42 2>>", R"({"/AB":2})"},
        {"[/A/B(c)<</D<64>>>]", R"(["/A","/B","u:c",{"/D":"u:d"}])"},
        {"<</A 1 % a comment\r/B%another\n 2 % /C 3\n>>", R"({"/A":1,"/B":2})"},
        {"<</A 1/A 2>>", R"({"/A":2})"},
        {"<</A<</B>>/C 1>>", R"({"/A":{},"/C":1})"},
        {"<</A[1 s2 3]/B x/C 4 (d)5 /E 6>>", R"({"/A":[1,3],"/C":4,"/E":6})"},
        {"<</A[1>>2]/B ] /C 3>>", R"({"/A":[1],"/C":3})"},
        {"<</A 1 > /A 2 /B > /C 3>>", R"({"/A":2,"/C":3})"},
        {"<</A 1 endobj /B 2>>", R"({"/A":1})"},
        {"<</Length 3>>\nstream abc\nendstream", R"({"/Length":3})"},
        {repeated("[", 500) + repeated("]", 500), repeated("[", 500) + repeated("]", 500)},
        {repeated("[", 501), "null"},
        {repeated("<</A ", 100000), "null"},
    };
    // The last cases are about nesting: 500 open arrays are still read, 501 give null, and so do
    // 100,000 open dictionaries, which must not exhaust the stack either.
    for (const auto& c : cases) {
        // The message shows only the first 100 characters, since the longest case has 500,000.
        EXPECT_EQ(readAs(c.written), c.expected) << c.written.substr(0, 100);
    }
}

TEST(Objects, NumbersInAGermanProcess) {
    const GermanLocale locale;
    // Both reading and printing run under this locale. The fraction has to survive, and no
    // separators may appear in 1234567.
    EXPECT_EQ(readAs("[1.5 -1234567 1.234567891]"), "[1.5,-1234567,1.234567891]");
}

TEST(Objects, ReferencesThatBiteTheirTail) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    // Object 10 refers to itself, and 11 and 12 refer to each other, so following them never
    // reaches a value. The result has to be null instead of an endless loop.
    builder.objects[10] = "10 0 R";
    builder.objects[11] = "12 0 R";
    builder.objects[12] = "11 0 R";
    // To read this stream one needs its length, which is the stream itself. The length of object
    // 14 is 2^31, one more than a signed 32-bit integer can hold.
    builder.objects[13] = "<</Length 13 0 R>>\nstream\nabc\nendstream";
    builder.objects[14] = "<</Length 2147483648>>\nstream\nabc\nendstream";
    // Objects 20 to 118 form a chain of 99 references that ends at the string in 119. Such a long
    // chain is no circle and has to be followed to its end.
    for (int i = 20; i < 119; ++i) {
        builder.objects[i] = std::to_string(i + 1) + " 0 R";
    }
    builder.objects[119] = "(end)";
    const std::string bytes = builder.build();
    std::istringstream file(bytes);
    PDFDocument document;
    ASSERT_EQ(document.load(file), LOAD_DONE);
    const auto object = [&document](unsigned number) {
        PDFIndirect reference(number, 0, nullptr);
        return document.parseIndirectObj(&reference);
    };
    EXPECT_EQ(object(10), nullptr);
    EXPECT_EQ(object(11), nullptr);
    ASSERT_NE(objectAs<PDFStream>(object(13)), nullptr);
    // Neither length is usable, yet exactly the three bytes of "abc" are found, without the line
    // break before `endstream`.
    EXPECT_EQ(objectAs<PDFStream>(object(13))->bytes().size(), 3U);
    ASSERT_NE(objectAs<PDFStream>(object(14)), nullptr);
    EXPECT_EQ(objectAs<PDFStream>(object(14))->bytes().size(), 3U);
    EXPECT_EQ(objectJson(object(20)), "\"u:end\"");
}

// Encrypted strings have to be equal, too: qpdf prints them decrypted.
TEST(Objects, EqualThoseOfQpdf) {
    const TemporaryFolder folder;
    const std::string source = folder.file("source.pdf");
    const std::string variant = folder.file("variant.pdf");
    // The options with which qpdf rewrites each source file. The empty list stands for the file as
    // it was built. With 4 forms, each with and without an update, the 6 lists make 48 files to
    // compare.
    const std::vector<std::vector<std::string>> variants = {
        {},
        {"--object-streams=generate"},
        {"--linearize", "--object-streams=disable"},
        {"--linearize", "--object-streams=generate"},
        {"--allow-weak-crypto", "--encrypt", "", "owner", "40", "--"},
        {"--allow-weak-crypto", "--object-streams=generate", "--encrypt", "", "owner", "128", "--use-aes=y",
         "--"},
    };
    for (const auto form :
         {PdfBuilder::TABLE, PdfBuilder::XREF_STREAM, PdfBuilder::OBJECT_STREAMS, PdfBuilder::HYBRID}) {
        for (const bool updated : {false, true}) {
            PdfBuilder builder = PdfBuilder::withPages(3);
            builder.preamble = updated ? std::string(199, 'x') + "\n" : "";
            // /More makes objects 20 to 22 reachable from the catalog. qpdf leaves out unreachable
            // objects when it rewrites a file, and then they would not be compared.
            builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/More[20 0 R 21 0 R 22 0 R]>>";
            builder.objects[20] = "[(text)<00FF41>(\\(\\200)<</A/B/C[null true -1 0.25]>>]";
            builder.objects[21] = streamObject("/Name(of a stream)", "\1\2\3"s + std::string(300, 'z'));
            builder.objects[22] = "(old)";
            std::string bytes = builder.build(form);
            if (updated) {
                PdfBuilder revision;
                // The update replaces object 22 and adds object 30, which /Info makes reachable. A
                // reader that ignores the newer cross-reference data would still find "(old)".
                revision.objects[22] = "(new)";
                revision.objects[30] = "(added)";
                revision.trailer = "/Root 1 0 R/Info 30 0 R";
                bytes = revision.update(bytes, form);
            }
            writeFile(source, bytes);
            for (const auto& options : variants) {
                SCOPED_TRACE(testing::PrintToString(form) + testing::PrintToString(options));
                // --static-id gives the files a fixed /ID, so that each run compares the same
                // bytes.
                std::vector<std::string> command = {"qpdf", "--static-id"};
                command.insert(command.end(), options.begin(), options.end());
                command.insert(command.end(), {source, variant});
                if (options.empty()) {
                    writeFile(variant, bytes);
                } else {
                    ASSERT_EQ(runTool(command).exitCode, 0);
                }
                const ToolResult expected =
                    runTool({"qpdf", "--json=2", "--json-key=qpdf", "--json-stream-data=inline",
                             "--decode-level=none", variant});
                // qpdf exits with 3 when it only has warnings, so 0 also means that it found
                // nothing to complain about in the file.
                ASSERT_EQ(expected.exitCode, 0) << expected.errors;
                PDFDocument document;
                ASSERT_EQ(document.load(variant.c_str()), LOAD_DONE);
                EXPECT_EQ(objectsJson(document, expected.output), objectsIn(expected.output));
                // Makes sure that qpdf itself sees the right revision. The comparison above would
                // also hold if both programs read the outdated one.
                EXPECT_THAT(expected.output, testing::HasSubstr(updated ? "u:new" : "u:old"));
            }
        }
    }
}
