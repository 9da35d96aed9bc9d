/*
 * Checks that pages keep their labels when they are deleted, moved, swapped or copied between
 * documents. withLabels() builds a file with a given label tree, a test edits and saves it, and
 * labelsOf() has a Python script print the labels of the saved files, so the library doesn't judge
 * its own output. Two further tests cover labels that the caller sets and a label tree that could
 * make the saved file huge.
 */
#include <functional>

#include "mergedFile.h"
#include "pdfbase/object/entries.h"

using namespace PDF_Base;

namespace {

std::string withLabels(int pageCount, const std::string& tree) {
    PdfBuilder pdf = PdfBuilder::withPages(pageCount);
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/PageLabels " + tree + ">>";
    return pdf.build();
}

// Returns a line for each file: the labels of its pages, with "-" for an empty one.
std::string labelsOf(const std::vector<std::string>& files) {
    // The folder must last until the tool has run. The command already has two entries, so the
    // files are called 2.pdf, 3.pdf and so on, in the order of the list.
    const TemporaryFolder folder;
    std::vector<std::string> command = {"python3", LIST_LABELS};
    for (const std::string& file : files) {
        expectClean(file);
        command.push_back(folder.file(std::to_string(command.size()) + ".pdf"));
        writeFile(command.back(), file);
    }
    const ToolResult list = runTool(command);
    // Error text is part of the result, so a script that fails also fails the comparison.
    return list.output + list.errors;
}

}  // namespace

TEST(PageLabels, StayWithTheirPages) {
    // The five pages show i, ii, 5, 6 and A-7. The expected labels below follow from this row:
    // without page 2, for example, it reads i 5 6 A-7.
    const std::string own = withLabels(5,
                                       "<</Kids[<</Limits[0 2]/Nums[0<</S/r>>2<</S/D/St 5>>]>>"
                                       "<</Limits[4 4]/Nums[4<</P(A-)/S/D/St 7>>]>>]>>");
    // Numbering starts at letter 24, so the three pages show X, Y and Z.
    const std::string letters = withLabels(3, "<</Nums[0<</S/A/St 24>>]>>");
    const std::string plain = PdfBuilder::withPages(3).build();
    struct Documents {
        PDFDocument& edited;
        PDFDocument& letters;
        PDFDocument& plain;
        void take(PDFDocument& from, int page) const { EXPECT_TRUE(edited.addPage(from.getPage(page))); }
    };
    const struct {
        std::string file;  // an empty one stands for a new document
        const char* labels;
        std::function<void(const Documents& documents)> edit;
    } cases[] = {
        {own, "i 5 6 A-7", [](const auto& all) { EXPECT_TRUE(all.edited.deletePage(2)); }},
        {own, "ii 5 6 A-7 i", [](const auto& all) { EXPECT_TRUE(all.edited.movePage(1, 5)); }},
        {own, "6 ii 5 i A-7", [](const auto& all) { EXPECT_TRUE(all.edited.swapPage(1, 4)); }},
        {own, "i ii - 5 6 A-7",
         [](const auto& all) { EXPECT_TRUE(all.edited.insertBlankPage(3, 50, 50, 0)); }},
        {own, "i ii 5 6 A-7 A-7 Y 3 Y",
         [](const auto& all) {
             // A page can come from the edited document itself, and the label A-7 then appears
             // twice. The page from the file without labels brings its number, 3.
             all.take(all.edited, 5);
             all.take(all.letters, 2);
             all.take(all.plain, 3);
             all.take(all.letters, 2);
         }},
        {plain, "1 3 Z",
         [](const auto& all) {
             // Only one of the two documents has labels. The other pages then get their old
             // numbers as labels, so page 3 still shows 3 in second place.
             EXPECT_TRUE(all.edited.deletePage(2));
             all.take(all.letters, 3);
         }},
        {plain, "- 1 2 3 Z",
         [](const auto& all) {
             EXPECT_TRUE(all.edited.insertBlankPage(1, 50, 50, 0));
             all.take(all.letters, 3);
         }},
        {plain, "",
         [](const auto& all) {
             // Neither document has labels, so none are made up and the expected line is empty.
             EXPECT_TRUE(all.edited.deletePage(2));
             all.take(all.plain, 3);
         }},
        {{},
         "1 X 3",
         [](const auto& all) {
             EXPECT_TRUE(all.edited.addPage(new PDFPage(&all.edited)));
             all.take(all.letters, 1);
             all.take(all.plain, 3);
         }},
    };
    std::vector<std::string> files;
    std::string expected;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.labels);
        std::istringstream source(c.file);
        PDFDocument edited;
        if (!c.file.empty()) {
            EXPECT_EQ(edited.load(source), LOAD_DONE);
        }
        LoadedFile others[] = {LoadedFile(letters), LoadedFile(plain)};
        c.edit({edited, others[0].document, others[1].document});
        // The second save must give the same labels as the first, so each case adds two files and
        // two expected lines.
        for (int times = 0; times < 2; ++times) {
            files.push_back(saved(edited, false));
            expected += std::string(c.labels) + "\n";
        }
    }
    EXPECT_EQ(labelsOf(files), expected);
}

// A program may have deleted a page and written labels for the other pages itself.
TEST(PageLabels, OfACallerStay) {
    LoadedFile file(withLabels(3, "<</Nums[0<</S/r>>]>>"));
    ASSERT_TRUE(file.document.deletePage(1));
    const auto labels = makeObject<PDFDictionary>();
    // The second argument is the length of the text.
    labels->setContent("<</Nums[0<</S/D/St 8>>]>>", 25);
    file.document.getCatalog()->put("/PageLabels", labels.get());
    // Without the caller's labels, the pages left would show ii and iii.
    EXPECT_EQ(labelsOf({saved(file.document, false), saved(file.document, true)}), "8 9\n8 9\n");
}

// In a small file, thousands of rows can share one long prefix, and the tree can lead back to itself.
TEST(PageLabels, OfAHostileFileStaySmall) {
    constexpr int count = 3000;
    PdfBuilder pdf = PdfBuilder::withPages(count);
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/PageLabels 10001 0 R>>";
    std::string rows;
    for (int i = 0; i < count; ++i) {
        rows += std::to_string(i) + " 10002 0 R ";
    }
    // Each of the 3,000 rows leads to the prefix of 1,000,000 letters. Written out for each page,
    // the prefix would take about 3 GB.
    pdf.objects[10001] = "<</Kids[" + repeated("10001 0 R ", count) + "]/Nums[" + rows + "]>>";
    pdf.objects[10002] = "<</P 10003 0 R>>";
    pdf.objects[10003] = "(" + repeated("A", 1'000'000) + ")";
    LoadedFile file(pdf.build());
    ASSERT_TRUE(file.document.deletePage(1));
    EXPECT_LT(saved(file.document, false).size(), 3'000'000U);
}
