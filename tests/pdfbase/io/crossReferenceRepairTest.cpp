#include "pdfbase/io/crossReferenceRepair.h"

#include <gtest/gtest.h>

#include <sstream>

#include "pdfbase/document/document.h"
#include "pdfbase/page/page.h"
#include "support/countingFile.h"
#include "support/pdfBuilder.h"
#include "support/qpdfCheck.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"
#include "support/texts.h"

using namespace PDF_Base;

namespace {

int load(PDFDocument& document, std::istream& source) {
    document.acceptLaterVersions();
    document.setLoadOption(0);
    try {
        return document.load(source);
    } catch (B_PlexaErr) {
        return LOAD_NOT_READABLE;
    }
}

// The file with the missing cross references behind it. Empty when none are missing, or when they don't help.
std::string repaired(const std::string& file) {
    std::istringstream source(file);
    PDFDocument document;
    const int result = load(document, source);
    const std::string missing = damageOf(document, result, source).missingReferences;
    std::istringstream whole(file + missing);
    PDFDocument found;
    const int now = load(found, whole);
    const bool isReadable = now == LOAD_DONE ? found.getPage(1) != nullptr : now == LOAD_WRONG_PASSWORD;
    return !missing.empty() && isReadable ? whole.str() : std::string();
}

long widthOfPage(const std::string& file, int number) {
    std::istringstream source(file);
    PDFDocument document;
    document.acceptLaterVersions();
    float width = 0, height = 0;
    return document.load(source) == LOAD_DONE && document.getPageSize(width, height, number)
               ? static_cast<long>(width)
               : -1;
}

PdfBuilder twoPages() {
    PdfBuilder builder = PdfBuilder::withPages(2);
    builder.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Resources<<>>/Contents 4 0 R>>";
    // The contents look like an object, as an attached PDF file may.
    builder.objects[4] = streamObject("", "q Q\n3 0 obj\n<</Type/Page/MediaBox[0 0 9 9]>>\nendobj\n");
    return builder;
}

PdfBuilder secondRevision() {
    PdfBuilder revision;
    revision.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Resources<<>>/Contents 4 0 R>>";
    return revision;
}

}  // namespace

TEST(CrossReferenceRepair, FindsTheNewestObjects) {
    const TemporaryFolder folder;
    const std::string table = twoPages().build();
    PdfBuilder shiftedBuilder = twoPages();
    shiftedBuilder.preamble = "mail header\n";
    shiftedBuilder.header = "%PDF-2.0";
    const std::string shifted = shiftedBuilder.build();
    PdfBuilder swapped = twoPages();
    swapped.wrongOffsets[2] = 5;
    const std::string updated = secondRevision().update(table);
    const std::string compressed = twoPages().build(PdfBuilder::OBJECT_STREAMS);
    const std::string hybrid = twoPages().build(PdfBuilder::HYBRID);
    const std::string newer = secondRevision().update(compressed, PdfBuilder::OBJECT_STREAMS);
    PdfBuilder withFile = twoPages();
    withFile.objects[10] = streamObject("/Type/EmbeddedFile", updated);
    const std::string attached = withFile.build();
    withFile.objects[10] =
        replaced(withFile.objects[10], "/Length " + std::to_string(updated.size()), "/Length 11 0 R");
    withFile.objects[11] = std::to_string(updated.size());
    const std::string attachedWithLength = withFile.build();
    const auto start = [](const std::string& file) { return replaced(file, "startxref\n", "startxref\n7"); };
    const struct {
        const char* name;
        std::string file;
        long width;
    } cases[] = {
        {"wrong number behind startxref", start(table), 200},
        {"cut before the table", table.substr(0, table.rfind("xref\n0")), 200},
        {"no trailer dictionary", replaced(table, "trailer", "trailing"), 200},
        {"text in front of the header", start(shifted), 200},
        {"wrong offset of the page tree", swapped.build(), 200},
        {"two revisions", start(updated), 300},
        {"no number for the second revision", updated.substr(0, updated.rfind("startxref") + 9), 300},
        {"object streams", start(compressed), 200},
        {"hybrid", start(hybrid), 200},
        {"object streams of two revisions", start(newer), 300},
        {"attached PDF", start(attached), 200},
        {"attached PDF with its length behind it", start(attachedWithLength), 200},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const std::string result = repaired(c.file);
        ASSERT_TRUE(result.starts_with(c.file));
        EXPECT_EQ(widthOfPage(result, 1), c.width);
        EXPECT_NE(widthOfPage(result, 2), -1);
        expectClean(result);
    }
}

// The first "endstream" isn't always the end of a stream, and a stated length may be wrong.
TEST(CrossReferenceRepair, FindsTheEndsOfStreams) {
    const std::string table = twoPages().build();
    const std::size_t contents = table.find("q Q\n3 0 obj");
    const std::size_t nextEnd = table.find("\nendstream", table.find("\n6 0 obj"));
    PdfBuilder withFile = twoPages();
    withFile.objects[10] = streamObject("/Type/EmbeddedFile", secondRevision().update(table));
    const std::string attached = withFile.build();
    const struct {
        const char* name;
        std::string file;
    } cases[] = {
        {"length that leads to the end of the second page's contents",
         replaced(table, "/Length 52", "/Length " + std::to_string(nextEnd - contents))},
        {"cut inside an attached PDF", attached.substr(0, attached.rfind("\nendstream"))},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const std::string result = repaired(c.file.substr(0, c.file.rfind("startxref")));
        EXPECT_EQ(widthOfPage(result, 1), 200);
        EXPECT_NE(widthOfPage(result, 2), -1);
    }
}

// The words of a text may look like an object. A damaged text may have no end.
TEST(CrossReferenceRepair, FindsNoObjectsInTexts) {
    const std::string table = twoPages().build();
    for (const std::string text :
         {"(see 3 0 obj)", "(see (1\\) and) 3 0 obj)", "(100% is)/A(3 0 obj)", "(no end"}) {
        const std::string file =
            replaced(table, "\n5 0 obj", "\n10 0 obj\n<</T" + text + ">>\nendobj\n5 0 obj");
        const std::string result = repaired(file.substr(0, file.rfind("startxref")));
        EXPECT_EQ(widthOfPage(result, 1), 200) << text;
        EXPECT_NE(widthOfPage(result, 2), -1) << text;
    }
}

// Single objects that the cross references don't lead to would be lost when the document is written anew.
TEST(CrossReferenceRepair, FindsSingleObjects) {
    PdfBuilder builder = twoPages();
    builder.wrongOffsets[6] = 3;  // the contents of the second page
    builder.objects[8] = "(behind a deleted object)";
    for (const auto form : {PdfBuilder::TABLE, PdfBuilder::XREF_STREAM, PdfBuilder::HYBRID}) {
        // No reference leads to the newer first page at the end of the file, so nobody has seen it.
        const std::string file = builder.build(form);
        const std::string hidden =
            "\n3 0 obj\n<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>\nendobj\n7 0 obj\n(deleted)\nendobj\n";
        const std::string result = repaired(file + hidden + file.substr(file.rfind("startxref")));
        EXPECT_EQ(widthOfPage(result, 1), 200);
        expectClean(result);
        std::istringstream source(result);
        PDFDocument document;
        ASSERT_EQ(document.load(source), LOAD_DONE);
        PDFIndirect contents(6, 0, nullptr);
        EXPECT_NE(document.parseIndirectObj(&contents), nullptr);
        PDFIndirect deleted(7, 0, nullptr);
        EXPECT_EQ(document.parseIndirectObj(&deleted), nullptr);
    }
}

// Some scanners write "1 7" where "0 7" is right, so that each row has the number of the next object. Then
// another program adds a revision with sound cross references. The first object has no row any more, but
// isn't deleted.
TEST(CrossReferenceRepair, FindsObjectsOfMiscountedRows) {
    PdfBuilder scan = twoPages();
    scan.objects[7] = scan.objects[1];
    scan.objects[1] = streamObject("", "0 0 9 9 re f");
    scan.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Resources<<>>/Contents 1 0 R>>";
    scan.trailer = "/Root 7 0 R";
    std::string sound = scan.build();
    for (int number = 1; number <= 7; ++number) {  // one list for all rows
        sound = replaced(sound, "\n" + std::to_string(number) + " 1\n", "\n");
    }
    PdfBuilder added;
    added.trailer = scan.trailer;
    for (const int number : {2, 5, 6, 7}) {
        added.objects[number] = scan.objects[number];
    }
    PdfBuilder deleting = added;
    deleting.objects[3] = secondRevision().objects[3];
    const struct {
        const char* name;
        std::string file;
        bool isFound;
    } cases[] = {
        {"miscounted", added.update(replaced(sound, "xref\n0 1\n", "xref\n1 8\n")), true},
        // The first object is really deleted here.
        {"sound",
         replaced(deleting.update(replaced(sound, "xref\n0 1\n", "xref\n0 8\n")), "xref\n2 1\n",
                  "xref\n1 2\n0000000000 65535 f \n"),
         false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const std::string result = repaired(c.file);
        ASSERT_EQ(!result.empty(), c.isFound);
        std::istringstream source(c.isFound ? result : c.file);
        PDFDocument document;
        ASSERT_EQ(document.load(source), LOAD_DONE);
        EXPECT_EQ(document.getPageNum(), 2);
        PDFIndirect first(1, 0, nullptr);
        EXPECT_EQ(document.parseIndirectObj(&first) != nullptr, c.isFound);
    }
}

// The newest cross references have no field for the kind of a row, because none of their objects is in an
// object stream.
TEST(CrossReferenceRepair, FindsAnObjectOfAnObjectStream) {
    const std::string file = twoPages().build(PdfBuilder::OBJECT_STREAMS);
    const std::string previous = file.substr(file.rfind("startxref\n") + 10);
    const std::string rows = {0, 3, 0};  // a wrong offset for the second page
    const std::string result =
        repaired(file + "20 0 obj\n" +
                 streamObject("/Type/XRef/W[0 2 1]/Index[5 1]/Size 21/Root 1 0 R/Prev " +
                                  previous.substr(0, previous.find('\n')),
                              rows) +
                 "\nendobj\nstartxref\n" + std::to_string(file.size()) + "\n%%EOF\n");
    EXPECT_EQ(widthOfPage(result, 1), 200);
    EXPECT_NE(widthOfPage(result, 2), -1);
    expectClean(result);
}

// Many cross references may lead into the same long comment. To read this comment to its end for each of them
// could take hours.
TEST(CrossReferenceRepair, ReadsACommentForAWhile) {
    constexpr int length = 1'000'000;
    PdfBuilder builder = twoPages();
    builder.objects[10] = "null %" + std::string(length, '%') + "\n";
    for (int number = 11; number < 400; ++number) {
        builder.objects[number] = "null";
        builder.wrongOffsets[number] = -length / 2;
    }
    CountingFile file(builder.build());
    std::istream source(&file);
    PDFDocument document;
    const int result = load(document, source);
    EXPECT_FALSE(damageOf(document, result, source).missingReferences.empty());
    EXPECT_LT(file.count, 20 * length);
}

TEST(CrossReferenceRepair, LeavesOthersAlone) {
    const std::string good = twoPages().build();
    PdfBuilder locked = twoPages();
    locked.trailer = "/Root 1 0 R/Encrypt<</Filter/Standard/V 4>>";
    const struct {
        const char* name;
        std::string file;
    } cases[] = {
        {"good", good},
        {"empty", ""},
        {"undamaged, with an escape in the name /Root", replaced(good, "/Root", "/#52oot")},
        {"header too far from the start", std::string(20000, '\n') + good},
        {"header alone", "%PDF-1.4\n" + std::string(500, ' ')},
        {"no pages", replaced(replaced(good, "/Kids", "/Kidz"), "startxref", "startxxxx")},
        {"object streams under a password",
         replaced(locked.build(PdfBuilder::OBJECT_STREAMS), "startxref\n", "startxref\n7")},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(repaired(c.file), "") << c.name;
    }
}
