// Files that make a careless program run for ever or use up its stack. The linearizer is soon done with each
// of them, and writes a good file or reports an error.

#include <cstdio>
#include <ctime>
#include <functional>

#include "linearizer/optimized.h"
#include "support/pdfBuilder.h"
#include "support/texts.h"

namespace {

// The beads 10 to 200009 form a closed ring over /N and /V. Code that follows references by
// recursion would go 200,000 calls deep here, and code that keeps no record of visited objects
// would go round for ever.
PdfBuilder longArticle() {
    constexpr int beads = 200'000;
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/Threads[9 0 R]>>";
    builder.objects[9] = "<</F 10 0 R>>";
    for (int bead = 0; bead < beads; ++bead) {
        // Adding `beads` before the subtraction keeps the remainder from becoming negative: bead 0
        // gets (0 + 200000 - 1) % 200000 = 199999, so its /V is 200009.
        builder.objects[10 + bead] = "<</T 9 0 R/P 3 0 R/N " + std::to_string(10 + (bead + 1) % beads) +
                                     " 0 R/V " + std::to_string(10 + (bead + beads - 1) % beads) + " 0 R>>";
    }
    return builder;
}

// Node 2 lists itself, and node 9 lists both nodes and is its own parent. So a walk down /Kids and
// a walk up /Parent both meet a circle.
PdfBuilder circularTree() {
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.objects[2] = "<</Type/Pages/Count 3/Kids[2 0 R 3 0 R 9 0 R]/MediaBox[0 0 9 9]/Resources<<>>>>";
    builder.objects[9] = "<</Type/Pages/Parent 9 0 R/Count 1/Kids[2 0 R 9 0 R]>>";
    return builder;
}

// Every page reaches all objects.
PdfBuilder denseFile(int pages, int objects) {
    PdfBuilder builder;
    const int first = 10 + pages;
    std::string kids;
    for (int page = 0; page < pages; ++page) {
        kids += std::to_string(10 + page) + " 0 R ";
        builder.objects[10 + page] =
            "<</Type/Page/Parent 2 0 R/Resources<</Font 5 0 R>>/X " + std::to_string(first) + " 0 R>>";
    }
    for (int object = 0; object < objects; ++object) {
        // Pages name only the head of this chain, and each array names the next one. With 10,000
        // pages and 100,000 objects, a separate walk for each page would take 1,000,000,000 steps.
        // The last array names a number that has no object.
        builder.objects[first + object] = "[" + std::to_string(first + object + 1) + " 0 R]";
    }
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R>>";
    builder.objects[2] =
        "<</Type/Pages/Count " + std::to_string(pages) + "/Kids[" + kids + "]/MediaBox[0 0 9 9]>>";
    builder.objects[5] = "<<>>";
    return builder;
}

PdfBuilder largeRotation() {
    PdfBuilder builder = denseFile(3000, 1);
    // The array stands once in the root, but a copy for each of the 3000 pages would make 300
    // million numbers.
    builder.objects[2].insert(2, "/Rotate[" + repeated("0 ", 100'000) + "]");
    return builder;
}

PdfBuilder freeObjects() {
    PdfBuilder builder = PdfBuilder::withPages(2);
    // The numbers 90 to 95 get no object here, and PDF reserves number 0 for the list of free
    // objects.
    builder.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/Outlines 90 0 R/Names 0 0 R/AcroForm 91 0 R/OpenAction[92 0 R]>>";
    builder.objects[3] = "<</Type/Page/Parent 2 0 R/Contents 93 0 R/Annots[94 0 R null]/Thumb 95 0 R>>";
    return builder;
}

}  // namespace

TEST(HostileFiles, EndQuickly) {
    const struct {
        const char* what;
        std::function<PdfBuilder()> make;
    } cases[] = {{"a long article", longArticle},
                 {"a page tree in a circle", circularTree},
                 {"10,000 pages that reach 100,000 objects", [] { return denseFile(10'000, 100'000); }},
                 {"3,000 pages that inherit 100,000 numbers", largeRotation},
                 {"references to free objects", freeObjects}};
    for (const auto& [what, make] : cases) {
        const std::string source = make().build();
        for (const bool packs : {false, true}) {
            SCOPED_TRACE(what);
            const std::clock_t start = std::clock();
            const std::string file = optimized(source, {.packsObjects = packs});
            std::printf("%s: %.1f s of processor time\n", what,
                        static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
            std::istringstream in(file);
            PDF_Base::PDFDocument document;
            EXPECT_EQ(document.load(in), PDF_Base::LOAD_DONE);
            EXPECT_TRUE(document.isLinearized());
            EXPECT_GE(document.getPageNum(), 1);
        }
    }
}

// Many objects consist only of a reference to the same long array. The linearizer reads this array again for
// each of them. So it accepts 10 such objects, but refuses a file with 20,000.
TEST(HostileFiles, NameOneArrayVeryOften) {
    for (const auto& [times, isWritten] : {std::pair(10, true), {20'000, false}}) {
        PdfBuilder builder = PdfBuilder::withPages(1);
        // Written out, the array takes 30,000 * 6 = 180,000 bytes. One copy stays below 1,000,000
        // bytes and ten copies pass it, so the size shows that the array was copied. 20,000 copies
        // would take 3.6 GB.
        builder.objects[9] = "[" + repeated("4 0 R ", 30'000) + "]";
        std::string all;
        for (int number = 10; number < 10 + times; ++number) {
            builder.objects[number] = "9 0 R";
            all += std::to_string(number) + " 0 R ";
        }
        builder.objects[3].insert(2, "/X[" + all + "]");
        if (isWritten) {
            EXPECT_GT(optimized(builder.build()).size(), 1'000'000);
        } else {
            EXPECT_THROW(optimized(builder.build()), std::runtime_error);
        }
    }
}

TEST(HostileFiles, OnePageDoesNotBecomeGigabytes) {
    for (const auto& [times, isWritten] : {std::pair(10, true), {5000, false}}) {
        PdfBuilder builder = PdfBuilder::withPages(1);
        // The same page stands in /Kids `times` times. Ten copies of its text of 100,000
        // characters make 1,000,000 bytes, and the rest of the file lifts the size above this
        // limit. 5000 copies would make 500 million bytes.
        builder.objects[2] = "<</Type/Pages/Count 1/Kids[" + repeated("3 0 R ", times) + "]>>";
        builder.objects[3] = "<</Type/Page/MediaBox[0 0 9 9]/X(" + std::string(100'000, 'x') + ")>>";
        if (isWritten) {
            EXPECT_GT(optimized(builder.build()).size(), 1'000'000);
        } else {
            EXPECT_THROW(optimized(builder.build()), std::runtime_error);
        }
    }
}
