/*
 * Moves, swaps, inserts and deletes pages in small built documents and compares what the saved
 * file shows with an expected list of names. A test changes the text of single objects in a
 * PdfBuilder, builds the bytes, opens them, edits through PDFDocument or EditedPages, and reads
 * the result of saved() back with shownBy(). Pages are told apart by the letter in their contents,
 * so a lost, doubled or misplaced page appears as a difference between two lists. Pages inherit
 * entries from the nodes of the page tree, which is why several cases damage the tree or carry a
 * page to another node.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <random>
#include <tuple>

#include "pdfbase/document/document.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/document/savedDocument.h"
#include "pdfbase/fields/acroform.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/outlines/outlineEditor.h"
#include "pdfbase/page/editedPages.h"
#include "pdfbase/page/page.h"
#include "support/pdfBuilder.h"
#include "support/processorTime.h"
#include "support/shownPages.h"

using namespace PDF_Base;
using testing::ElementsAre;

namespace {

using Names = std::vector<std::string>;

// A document whose page tree has three levels. The nodes of the tree have resources, boxes and rotations.
// Each of the pages A to L shows its name. A to D are below the node 4, and E to H are below the node 5. Both
// nodes are below the node 3. I to L are directly below the root.
PdfBuilder threeLevels() {
    PdfBuilder pdf;
    const std::string font = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>";
    pdf.objects = {
        {1, "<</Type/Catalog/Pages 2 0 R>>"},
        {2,
         "<</Type/Pages/Count 12/Kids[3 0 R 18 0 R 20 0 R 22 0 R 24 0 R]/MediaBox[0 0 200 100]"
         "/Resources<</Font<</F " +
             font + ">>>>>>"},
        {3, "<</Type/Pages/Parent 2 0 R/Count 8/Kids[4 0 R 5 0 R]/Rotate 90/CropBox[5 5 150 90]>>"},
        {4, "<</Type/Pages/Parent 3 0 R/Count 4/Kids[30 0 R 32 0 R 34 0 R 36 0 R]>>"},
        {5,
         "<</Type/Pages/Parent 3 0 R/Count 4/Kids[38 0 R 40 0 R 42 0 R 44 0 R]/Rotate 180"
         "/MediaBox[0 0 300 100]/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>>>"},
    };
    const int numbers[] = {30, 32, 34, 36, 38, 40, 42, 44, 18, 20, 22, 24};
    for (int i = 0; i < 12; ++i) {
        const int number = numbers[i];
        // For example, i = 5 is the page F: object 40, below node 5, with its contents in object
        // 41.
        const int parent = i < 4 ? 4 : i < 8 ? 5 : 2;
        pdf.objects[number] = "<</Type/Page/Parent " + std::to_string(parent) + " 0 R/Contents " +
                              std::to_string(number + 1) + " 0 R>>";
        pdf.objects[number + 1] = streamObject(
            "", "BT /F 20 Tf 20 20 Td (" + std::string(1, static_cast<char>('A' + i)) + ") Tj ET");
    }
    return pdf;
}

// The element i is the name of page i + 1 in the unedited document.
const Names letters = {"A", "B", "C", "D", "E", "F", "G", "H", "I", "J", "K", "L"};

}  // namespace

TEST(PageListEditing, FollowsAPlainList) {
    // Odd seeds build a file with a table, even ones a file with object streams, so both forms get
    // two sequences of edits. The seeds are fixed, so a failure can be repeated.
    for (const unsigned seed : {1U, 2U, 3U, 4U}) {
        OpenDocument open(threeLevels().build(seed % 2 ? PdfBuilder::TABLE : PdfBuilder::OBJECT_STREAMS));
        PDFDocument& document = open.document;
        Names list = letters;
        EditedPages pages{document, list};
        std::minstd_rand random(seed);
        // Returns a number from 0 to count - 1. A count of 0 would be a division by zero, so the
        // list must not run empty.
        const auto any = [&random](std::size_t count) { return static_cast<int>(random() % count); };
        for (int step = 0; step < 200; ++step) {
            const int a = any(list.size());
            const int b = any(list.size());
            // With fewer than three pages left, the kind of edit is 0 and not a random one. The
            // places a and b count from 0 and may be equal, and the edit must succeed even then.
            ASSERT_TRUE(pages.edit(any(list.size() < 3 ? 1 : 4), a, b));
            // The edit changes the document and the list side by side. Stopping at the first
            // difference shows the step that caused it, before later steps build on it.
            ASSERT_EQ(document.getPageNum(), static_cast<int>(list.size()));
            // A field finds the number of the page that it names.
            const int number = any(list.size()) + 1;
            PDFAcroform field(&document);
            field.setPageIndirect(objectAs<PDFIndirect>(document.getPage(number)->getPageIndObj()));
            ASSERT_EQ(field.getPageNo(), number);
        }
        // The same edited document is saved twice, first as a whole and then as an update. The
        // first save must therefore leave the document in a state from which the second one still
        // gives the same pages.
        for (const bool incremental : {false, true}) {
            const std::string bytes = saved(document, incremental);
            expectClean(bytes);
            EXPECT_EQ(shownBy(bytes), list) << seed << incremental;
            EXPECT_EQ(OpenDocument(bytes).document.getPageNum(), static_cast<int>(list.size()));
        }
    }
}

// The page A also stands in the node of E, F and G, but its /Parent can name only one of the two nodes.
TEST(PageListEditing, KnowsThePlacesOfAPageApart) {
    PdfBuilder pdf = threeLevels();
    std::string& node = pdf.objects[5];
    // H, the object 44, loses its place to A. Object 30 is now in the /Kids of both node 4 and
    // node 5, while its /Parent still names node 4.
    node.replace(node.find("44 0 R"), 6, "30 0 R");
    // Position 2 is just behind the opening brackets of the dictionary. With a box and a font of
    // its own, A no longer takes these two from its node; node 5 would give it 300 x 100 and
    // Courier.
    pdf.objects[30].insert(2,
                           "/MediaBox[0 0 200 100]/Resources<</Font<</F<</Type/Font/Subtype/Type1"
                           "/BaseFont/Helvetica>>>>>>");
    const std::string file = pdf.build();
    std::istringstream source(file);
    const OpenedDocument opened(source, DocumentKey(), OpenedFor::REWRITING);
    Names list = {"A", "B", "C", "D", "E", "F", "G", "A", "I", "J", "K", "L"};
    EditedPages pages{opened.document(), list};
    // The places count from 0: 7 is the second A, 10 is K, and 0 is the first A. Each of the first
    // two edits thus touches another place of the doubled page. The edits build on each other, and
    // the document is saved after each one.
    const std::tuple<EditedPages::Edit, int, int> edits[] = {{EditedPages::SWAP, 7, 10},
                                                             {EditedPages::MOVE, 0, 5},
                                                             {EditedPages::INSERT_BLANK, 10, 0},
                                                             {EditedPages::DELETE, 11, 0}};
    for (const auto& [edit, first, second] : edits) {
        ASSERT_TRUE(pages.edit(edit, first, second));
        EXPECT_EQ(shownBy(saved(opened.document(), false)), list);
    }

    // Opened without OpenedFor::REWRITING, the same file keeps the doubled page. Page 8 is the
    // second A, whose /Parent names node 4 although it stands in node 5, and the deletion is
    // refused.
    OpenDocument unmended(file);
    EXPECT_FALSE(unmended.document.deletePage(8));
}

// The page A stands in the tree three times. The edit is the first thing that a program does with the
// document.
TEST(PageListEditing, EditedPagesChangeAlone) {
    PdfBuilder pdf = PdfBuilder::withPages(3);
    // All three places in /Kids name the object 3, so the document has three pages but a single
    // page dictionary.
    pdf.objects[2] = "<</Type/Pages/Count 3/MediaBox[0 0 99 99]/Resources<<>>/Kids[3 0 R 3 0 R 3 0 R]>>";
    const std::string file = pdf.build();
    // Each edit gets a freshly opened document in the loop below. An edit that relied on an
    // earlier getPage() or getPageNum() would fail here.
    bool (*const edits[])(PDFDocument&) = {
        [](PDFDocument& document) { return document.movePage(2, 1); },
        [](PDFDocument& document) { return document.swapPage(2, 1); },
        [](PDFDocument& document) { return document.insertBlankPage(2, 9, 9, 0); },
        [](PDFDocument& document) { return document.deletePage(2); },
    };
    for (const auto& edit : edits) {
        SCOPED_TRACE(&edit - edits);
        std::istringstream source(file);
        const OpenedDocument opened(source, DocumentKey(), OpenedFor::REWRITING);
        ASSERT_TRUE(edit(opened.document()));
        // The mark goes into the dictionary of page 1 after the edit. If another place still
        // shared this dictionary, the mark would also be found on that page of the saved file.
        opened.document().getPage(1)->getPageDic()->setValue("/Mark", 1);
        OpenDocument result(saved(opened.document(), false));
        for (int number = 1; number <= result.document.getPageNum(); ++number) {
            EXPECT_EQ(result.document.getPage(number)->getObject("/Mark", true) != nullptr, number == 1);
        }
    }
}

TEST(PageListEditing, MovedPagesLookTheSame) {
    const std::string source = threeLevels().build();
    // Opens the source afresh, applies one edit, and compares each page of the result with the
    // picture that the same page had in the source. The order is checked first, because the
    // pictures are matched by name.
    const auto check = [&source](auto edit, const Names& expected) {
        OpenDocument open(source);
        ASSERT_TRUE(edit(open.document));
        const std::string bytes = saved(open.document, true);
        ASSERT_EQ(shownBy(bytes), expected);
        for (std::size_t i = 0; i < expected.size(); ++i) {
            // The index of the name in `letters` tells where the page stood before. When L moves
            // to position 5, i is 4 and `before` is 11, so page 5 of the result is compared with
            // page 12 of the source.
            const auto before = std::find(letters.begin(), letters.end(), expected[i]) - letters.begin();
            EXPECT_EQ(picture(bytes, static_cast<int>(i) + 1), picture(source, static_cast<int>(before) + 1))
                << expected[i];
        }
    };
    // A leaves the nodes that turn and crop it and goes behind L, which hangs directly on the
    // root. It must take the rotation and the crop box along.
    check([](PDFDocument& document) { return document.movePage(1, 12); },
          {"B", "C", "D", "E", "F", "G", "H", "I", "J", "K", "L", "A"});
    // The other direction: L has no rotation and no crop box, and must not pick them up between D
    // and E, where the nodes above have both.
    check([](PDFDocument& document) { return document.movePage(12, 5); },
          {"A", "B", "C", "D", "L", "E", "F", "G", "H", "I", "J", "K"});
    // B and G change places between the nodes 4 and 5, which differ in rotation, box and font.
    check([](PDFDocument& document) { return document.swapPage(2, 7); },
          {"A", "G", "C", "D", "E", "F", "B", "H", "I", "J", "K", "L"});
}

TEST(PageListEditing, Positions) {
    // Returns how many pages the saved file shows after an edit that must succeed.
    const auto edited = [](auto edit) {
        OpenDocument open(threeLevels().build());
        EXPECT_TRUE(edit(open.document));
        return shownBy(saved(open.document, false)).size();
    };
    // When no page has this position, the new page becomes the last one.
    for (const int position : {0, -5, 13, 99}) {
        OpenDocument open(threeLevels().build());
        ASSERT_TRUE(open.document.insertBlankPage(position, 30, 40, 90));
        // A blank page has no text, so its name is empty.
        EXPECT_EQ(shownBy(saved(open.document, false)).back(), "");
        float width = 0;
        float height = 0;
        open.document.getPageSize(width, height, 13);
        // The page was made 30 wide and 40 high with a rotation of 90 degrees. getPageSize() gives
        // the size of the turned page, so the two numbers change places.
        EXPECT_EQ(std::pair(width, height), std::pair(40.F, 30.F));
        const auto* const reference = objectAs<PDFIndirect>(open.document.getPage(13)->getPageIndObj());
        // The expected answer for an inserted page is no, although getPage(13) returns it.
        EXPECT_FALSE(open.document.isThisPageInDoc(&open.document, *reference));
    }
    // Swapping a page with itself and moving it to its own place count as success, and no page
    // gets lost or doubled.
    EXPECT_EQ(edited([](PDFDocument& document) { return document.swapPage(2, 2); }), 12U);
    EXPECT_EQ(edited([](PDFDocument& document) { return document.movePage(4, 4); }), 12U);
}

// The nodes of a hostile file may lie in each other, a hundred thousand deep. These edits would take half a
// minute if each compared every node with all nodes below it.
TEST(PageListEditing, EditsInVeryDeepTreesEndSoon) {
    // The nodes 100 to 100,000 form a chain in which each has the next one as its only kid. The
    // last one holds both pages.
    constexpr int first = 100, last = 100'000;
    PdfBuilder pdf = PdfBuilder::withPages(2);
    pdf.objects[2] = "<</Type/Pages/Count 2/Kids[100 0 R]>>";
    for (int node = first; node <= last; ++node) {
        pdf.objects[node] = "<</Type/Pages/Count 2/Parent " + std::to_string(node == first ? 2 : node - 1) +
                            " 0 R/Kids[" +
                            (node == last ? "3 0 R 5 0 R" : std::to_string(node + 1) + " 0 R") + "]>>";
    }
    for (const int page : {3, 5}) {
        pdf.objects[page] = "<</Type/Page/Parent " + std::to_string(last) + " 0 R>>";
    }
    OpenDocument open(pdf.build());
    // The first page is fetched before the clock starts, so opening the file is not part of the
    // measured time.
    ASSERT_TRUE(open.document.getPage(1));
    const ProcessorTime time;
    for (int i = 0; i < 20; ++i) {
        EXPECT_TRUE(open.document.swapPage(1, 2));
    }
    EXPECT_TRUE(open.document.deletePage(1));
    EXPECT_LT(time.seconds(), 10);
    // The deletion must lower /Count in the whole chain up to the root, where it falls from 2 to
    // 1.
    EXPECT_EQ(integerOf(open.dictionary(2), "/Count", &open.document), 1);
}

TEST(PageListEditing, RefusesAndLeavesAllAsItWas) {
    // Builds the three levels with one piece of text cut out of one object. The text must be there
    // exactly as written: otherwise find() returns npos, and erase() throws.
    const auto without = [](int number, const std::string& text) {
        PdfBuilder pdf = threeLevels();
        std::string& object = pdf.objects[number];
        object.erase(object.find(text), text.size());
        return pdf.build();
    };
    // The damages are a node without /Count, the page A without /Parent, and a node without /Kids.
    const std::string files[] = {without(3, "/Count 8"), without(30, "/Parent 4 0 R"),
                                 without(4, "/Kids[30 0 R 32 0 R 34 0 R 36 0 R]")};
    for (const std::string& file : files) {
        OpenDocument open(file);
        const int count = open.document.getPageNum();
        open.document.getPage(1);
        // The number is read again once a page has been fetched. In the last file the root still
        // claims 12 pages, but only 8 can be reached, and the move needs a target that exists.
        const int listed = open.document.getPageNum();
        // In the last file, the node 4 has lost its pages. Page 1 is then a sound page of the node 5.
        const bool isPossible = &file == &files[2];
        EXPECT_EQ(open.document.movePage(1, listed), isPossible);
        if (!isPossible) {
            EXPECT_FALSE(open.document.deletePage(1));
            EXPECT_FALSE(open.document.swapPage(listed, 1));
            EXPECT_FALSE(open.document.insertBlankPage(1, 10, 10, 0));
            EXPECT_EQ(open.document.getPageNum(), count);
            // Refused edits must not leave changed objects behind. The update may hold one object
            // at most.
            EXPECT_THAT(objectsBehind(saved(open.document, true), file.size()).size(), testing::Le(1U));
        }
    }
    // In a sound document the page numbers run from 1 to 12, and both numbers beside this range
    // are refused, also as the target of a move.
    OpenDocument open(threeLevels().build());
    EXPECT_FALSE(open.document.deletePage(0));
    EXPECT_FALSE(open.document.deletePage(13));
    EXPECT_FALSE(open.document.movePage(1, 13));
    EXPECT_FALSE(open.document.swapPage(0, 1));
    // A document into which nothing was loaded has no page tree, so it takes no new page either.
    PDFDocument empty;
    EXPECT_FALSE(empty.deletePage(1));
    EXPECT_FALSE(empty.insertBlankPage(1, 10, 10, 0));
}

// A damaged file may name any object as a part of the deleted page, or of an article on it.
TEST(PageListEditing, OnlyTheDeletedPageLeaves) {
    const Names kept = {"A", "B", "C", "D", "E", "F", "G", "H", "I", "J", "L"};
    for (const int object : {1, 2, 4, 32, 70}) {  // the catalog, the page tree, one of its nodes, B, /Info
        const std::string named = std::to_string(object) + " 0 R";
        // The objects 22 and 62 are K and a bead on it, 60 is the list of articles, and 61 is an
        // article. In turn, the named object poses as an annotation of K, as its contents, as an
        // article, and as the first bead of an article.
        const std::pair<int, std::string> cases[] = {
            {22, "<</Type/Page/Parent 2 0 R/Annots[" + named + "]>>"},
            {22, "<</Type/Page/Parent 2 0 R/Contents " + named + ">>"},
            {60, "[" + named + "]"},
            {61, "<</F " + named + ">>"},
        };
        for (const auto& [number, text] : cases) {
            SCOPED_TRACE(text);
            PdfBuilder pdf = threeLevels();
            pdf.trailer += "/Info 70 0 R";
            pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/Threads 60 0 R>>";
            pdf.objects[60] = "[61 0 R]";
            // The bead names itself as the next and the previous one, which makes a ring of one.
            pdf.objects[62] = "<</N 62 0 R/V 62 0 R/P 22 0 R/R[0 0 9 9]>>";
            pdf.objects[70] = "<</Title(T)>>";
            // This must come after the sound objects, because for the number 60 it replaces one of
            // them.
            pdf.objects[number] = text;
            // The named object also gets the entries of an article and of a bead on K. It then
            // looks like something that belongs to the deleted page, and the edit must still keep
            // it.
            pdf.objects[object].insert(2, "/F 62 0 R/N 62 0 R/V 62 0 R/P 22 0 R/R[0 0 9 9]");
            OpenDocument open(pdf.build());
            ASSERT_TRUE(open.document.deletePage(11));  // K
            const std::string bytes = saved(open.document, false);
            EXPECT_EQ(shownBy(bytes), kept);
            // The title shows that /Info, the object 70, is still in the file.
            EXPECT_NE(bytes.find("/Title (T)"), std::string::npos);
        }
    }
}

TEST(PageListEditing, DeletedPagesLeaveTheFile) {
    for (const auto form : {PdfBuilder::TABLE, PdfBuilder::OBJECT_STREAMS}) {
        PdfBuilder pdf = threeLevels();
        // In the place of K the contents of A are shown again. A link on B leads to A.
        pdf.objects[22] = "<</Type/Page/Parent 2 0 R/Contents[31 0 R]>>";
        pdf.objects[32] = "<</Type/Page/Parent 4 0 R/Contents 33 0 R/Annots[50 0 R]>>";
        pdf.objects[50] = "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/Dest[30 0 R/Fit]>>";
        OpenDocument open(pdf.build(form));
        PDFIndirect first(30, 0, &open.document);
        open.document.getPage(1);
        EXPECT_TRUE(open.document.isThisPageInDoc(&open.document, first));
        ASSERT_TRUE(open.document.deletePage(1));
        EXPECT_FALSE(open.document.isThisPageInDoc(&open.document, first));
        // A is gone already, so B is page 1 and C is page 2.
        ASSERT_TRUE(open.document.deletePage(2));  // C
        const std::string bytes = saved(open.document, false);
        expectClean(bytes);
        EXPECT_EQ(shownBy(bytes), (Names{"B", "D", "E", "F", "G", "H", "I", "J", "A", "L"}));
        EXPECT_EQ(bytes.find("(C) Tj"), std::string::npos);
        OpenDocument again(bytes);
        EXPECT_EQ(again.dictionary(30), nullptr);
        const auto* const link = objectAs<PDFObjectArray>(again.dictionary(50)->getValueOf("/Dest"));
        // The link on B stays, but its target is null and no longer a reference to the deleted
        // object 30.
        EXPECT_TRUE(link->elements[0]->isA(OBJ_NULL));
        EXPECT_EQ(shownBy(saved(open.document, true)), shownBy(bytes));
    }

    // The only page of a document can be deleted, and so can a page that the tree names twice.
    OpenDocument single(PdfBuilder::withPages(1).build());
    EXPECT_TRUE(single.document.deletePage(1));
    OpenDocument none(saved(single.document, false));
    EXPECT_EQ(none.document.getPageNum(), 0);
    // The root keeps its /Kids as an empty array.
    EXPECT_TRUE(objectAs<PDFObjectArray>(none.dictionary(2)->getValueOf("/Kids"))->elements.empty());
    PdfBuilder twice = threeLevels();
    // A takes the place of C, so the tree begins with A, B, A, D. Deleting page 3 must remove this
    // one place and keep the object 30, which page 1 still needs.
    twice.objects[4] = "<</Type/Pages/Parent 3 0 R/Count 4/Kids[30 0 R 32 0 R 30 0 R 36 0 R]>>";
    OpenDocument open(twice.build());
    EXPECT_TRUE(open.document.deletePage(3));
    const std::string bytes = saved(open.document, false);
    const Names shown = shownBy(bytes);
    EXPECT_THAT(Names(shown.begin(), shown.begin() + 3), ElementsAre("A", "B", "D"));
    PDFIndirect first(30, 0, &open.document);
    EXPECT_TRUE(open.document.isThisPageInDoc(&open.document, first));
}

// A bookmark that was deleted is also an element of the structure, which describes this and another page.
TEST(PageListEditing, DeletedBookmarksMayBelongToTheStructure) {
    PdfBuilder pdf = PdfBuilder::withPages(2);
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/Outlines 20 0 R/StructTreeRoot 21 0 R>>";
    pdf.objects[3].insert(2, "/StructParents 0");
    pdf.objects[20] = "<</Type/Outlines/First 22 0 R/Last 22 0 R/Count 1>>";
    // /ParentTree leads from the number 0, the /StructParents of page 1, to the object 22.
    pdf.objects[21] = "<</Type/StructTreeRoot/K 22 0 R/ParentTree<</Nums[0[22 0 R]]>>>>";
    // As a bookmark the object uses /Title and /Parent, and as an element of the structure /S, /P,
    // /Pg and /K. Its first kid is on page 1, the object 3, and its second one names page 2, the
    // object 5.
    pdf.objects[22] = "<</Title(T)/Parent 20 0 R/S/P/P 21 0 R/Pg 3 0 R/K[0<</Type/MCR/Pg 5 0 R/MCID 0>>]>>";
    OpenDocument open(pdf.build());
    // The bookmark goes first, so deletePage() meets an element of the structure that was already
    // deleted as a bookmark.
    ASSERT_EQ(open.document.getOutlineEdit()->PdfDeleteOutline(0), 0);
    ASSERT_TRUE(open.document.deletePage(1));
    const std::string bytes = saved(open.document, false);
    EXPECT_EQ(OpenDocument(bytes).document.getPageNum(), 1);
    EXPECT_EQ(bytes.find("(T)"), std::string::npos);
}
