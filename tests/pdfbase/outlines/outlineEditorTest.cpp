/*
 * Checks the editing of a document's bookmarks from two sides: by what the editor itself lists
 * afterwards, and by what a separate program reads from the saved file. A test builds a file or an
 * empty document, changes it through the editor with records, and compares the tree with an
 * expected text. An index names a bookmark and stays with it when others move or go; 0 stands for
 * the top level. Edits change the document in memory, so cases that need a fresh start load the
 * file again.
 */
#include "pdfbase/outlines/outlineEditor.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "outlineFile.h"

using namespace PDF_Base;
using namespace PdfCommon;

namespace {

// The editor numbers these from 1 in the order of this list, so A is 1, A1 is 2, A2 is 3, B is 4
// and C is 5. The objects 3, 5 and 7 are the pages 1, 2 and 3 of the expected texts. A2 and C lead
// nowhere.
const std::vector<Bookmark> sample = {{0, "(A)", "/Dest[3 0 R/Fit]"},
                                      {1, "(A1)", "/Dest[5 0 R/Fit]"},
                                      {1, "(A2)", ""},
                                      {0, "(B)", "/Dest[7 0 R/Fit]"},
                                      {0, "(C)", ""}};

// An index of 0 asks the editor for a free one, which it writes back into the record. A parent of
// 0 puts the bookmark at the top level.
OutlineTD newRecord(const std::u16string& title, unsigned parent = 0, unsigned index = 0) {
    OutlineTD record;
    record.common.title = title;
    record.parentIndex = parent;
    record.index = index;
    return record;
}

// Returns the bookmarks with their indices, such as "1 A(2 A1 3 A2) 4 B". Here A1 and A2 stand below the
// bookmark A.
std::string listed(PDFOutlineEdit& editor, unsigned parent = 0) {
    std::string text;
    OutlineTD record;
    // The search goes on from what the record holds, so the call for the children needs a record
    // of its own. With a shared one, this loop would go on from a child.
    for (auto state = editor.PDFOutlineFindFirst(parent, record); state == TRACK_FOUND;
         state = editor.PDFOutlineFindNext(record)) {
        EXPECT_EQ(record.parentIndex, parent);
        const std::u16string title = record.common.title;
        text += std::to_string(record.index) + " " + std::string(title.begin(), title.end());
        if (record.hasChildren) {
            text += "(" + listed(editor, record.index) + ")";
        }
        text += " ";
    }
    return text.substr(0, text.size() - (text.empty() ? 0 : 1));
}

}  // namespace

TEST(OutlineEditor, EditsAreSeenAtOnceAndByOtherReaders) {
    using Edit = int (*)(PDFOutlineEdit&);
    // The last argument of a move or copy is the place among the new siblings, from 0; a place
    // beyond the end, such as 9, means the last. A bookmark can't go below itself or its own
    // child, which gives 101. A copy gets new indices, here 6 to 8. In the written text, the
    // number in brackets tells how many lines appear when the bookmark is opened, negative while
    // it is closed: C (-1) holds A, but A's two children don't count, as A is closed too.
    const struct {
        Edit edit;
        int result;
        std::string seen;
        std::string written;
    } cases[] = {
        {[](PDFOutlineEdit& e) { return e.PdfDeleteOutline(1); }, 0, "4 B 5 C", "B: page 3 /Fit\nC: \n"},
        {[](PDFOutlineEdit& e) { return e.PdfMoveOutline(1, 2, 0); }, 101, "1 A(2 A1 3 A2) 4 B 5 C", ""},
        {[](PDFOutlineEdit& e) { return e.PdfMoveOutline(1, 1, 0); }, 101, "1 A(2 A1 3 A2) 4 B 5 C", ""},
        {[](PDFOutlineEdit& e) { return e.PdfMoveOutline(4, 1, 0); }, 0, "1 A(4 B 2 A1 3 A2) 5 C",
         "A (-3): page 1 /Fit\n  B: page 3 /Fit\n  A1: page 2 /Fit\n  A2: \nC: \n"},
        {[](PDFOutlineEdit& e) { return e.PdfMoveOutline(4, 1, 1); }, 0, "1 A(2 A1 4 B 3 A2) 5 C",
         "A (-3): page 1 /Fit\n  A1: page 2 /Fit\n  B: page 3 /Fit\n  A2: \nC: \n"},
        {[](PDFOutlineEdit& e) { return e.PdfMoveOutline(2, 1, 9); }, 0, "1 A(3 A2 2 A1) 4 B 5 C",
         "A (-2): page 1 /Fit\n  A2: \n  A1: page 2 /Fit\nB: page 3 /Fit\nC: \n"},
        {[](PDFOutlineEdit& e) { return e.PdfMoveOutline(1, 5, 3); }, 0, "4 B 5 C(1 A(2 A1 3 A2))",
         "B: page 3 /Fit\nC (-1): \n  A (-2): page 1 /Fit\n    A1: page 2 /Fit\n    A2: \n"},
        {[](PDFOutlineEdit& e) { return e.PdfCopyOutline(1, 2, 0); }, 0,
         "1 A(2 A1(6 A(7 A1 8 A2)) 3 A2) 4 B 5 C",
         "A (-2): page 1 /Fit\n  A1 (-1): page 2 /Fit\n    A (-2): page 1 /Fit\n      A1: page 2 /Fit\n"
         "      A2: \n  A2: \nB: page 3 /Fit\nC: \n"},
        {[](PDFOutlineEdit& e) {
             OutlineTD record = newRecord(u"N", 1);
             record.destination = {DEST_XYZ, {{0, true}, {50}, {0, true}}, 2};
             return e.PdfAddOutline(record);
         },
         0, "1 A(2 A1 3 A2 6 N) 4 B 5 C",
         "A (-3): page 1 /Fit\n  A1: page 2 /Fit\n  A2: \n  N: page 2 /XYZ None 50 None\n"
         "B: page 3 /Fit\nC: \n"},
        {[](PDFOutlineEdit& e) {
             OutlineTD first = newRecord(u"N");
             OutlineTD second = newRecord(u"M", 0, 50);
             return e.PdfInsertOutline(first, 1) + e.PdfAppendOutLine(second, 4);
         },
         0, "6 N 1 A(2 A1 3 A2) 4 B 50 M 5 C",
         "N: \nA (-2): page 1 /Fit\n  A1: page 2 /Fit\n  A2: \nB: page 3 /Fit\nM: \nC: \n"},
        {[](PDFOutlineEdit& e) { return e.PdfDeleteOutline(0); }, 0, "", "no /Outlines\n"},
    };
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        LoadedFile file(withBookmarks(sample).build(PdfBuilder::OBJECT_STREAMS));
        PDFOutlineEdit& editor = *file.document.getOutlineEdit();
        EXPECT_EQ(cases[i].edit(editor), cases[i].result) << i;
        EXPECT_EQ(listed(editor), cases[i].seen) << i;
        if (cases[i].result == OUTLINE_DONE) {
            // Even cases save the update first, odd ones the whole file. Both saves must show the
            // same tree, so neither kind may disturb a save that follows it.
            const bool updateFirst = i % 2 == 0;
            EXPECT_EQ(outlineOf(saved(file.document, updateFirst)), cases[i].written) << i;
            EXPECT_EQ(outlineOf(saved(file.document, !updateFirst)), cases[i].written) << i;
        }
    }
}

TEST(OutlineEditor, GivesIndices) {
    PDFDocument document;
    PDFOutlineEdit& editor = *document.getOutlineEdit();
    EXPECT_EQ(editor.getOutlineMaxIndex(), 1U);
    for (const unsigned expected : {1U, 2U, 3U}) {
        OutlineTD record = newRecord(u"x");
        EXPECT_EQ(editor.PdfAddOutline(record), OUTLINE_DONE);
        EXPECT_EQ(record.index, expected);
    }
    // Indices of deleted bookmarks can be given again: with 3 and 2 gone, the next bookmark gets
    // 2, not 4.
    EXPECT_EQ(editor.PdfDeleteOutline(3), OUTLINE_DONE);
    EXPECT_EQ(editor.PdfDeleteOutline(2), OUTLINE_DONE);
    OutlineTD record = newRecord(u"x");
    EXPECT_EQ(editor.PdfAddOutline(record), OUTLINE_DONE);
    EXPECT_EQ(record.index, 2U);

    // Now 1 and 2 exist. A record may ask for an index, but 2 is taken. There is no parent 7, and
    // no bookmark 0 to insert before. The index 9 is free and accepted although it leaves a gap,
    // while 3 was deleted above and can't be modified.
    record = newRecord(u"x", 0, 2);
    EXPECT_EQ(editor.PdfAddOutline(record), OUTLINE_INDEX_IN_USE);
    record = newRecord(u"x", 7);
    EXPECT_EQ(editor.PdfAddOutline(record), OUTLINE_NOT_FOUND);
    EXPECT_EQ(editor.PdfInsertOutline(record, 0), OUTLINE_NOT_FOUND);
    record = newRecord(u"x", 0, 9);
    EXPECT_EQ(editor.PdfAddOutline(record), OUTLINE_DONE);
    EXPECT_EQ(editor.PdfModifyOutline(newRecord(u"y", 0, 9)), OUTLINE_DONE);
    EXPECT_EQ(editor.PdfModifyOutline(newRecord(u"z", 0, 3)), OUTLINE_NOT_FOUND);
    EXPECT_EQ(editor.PdfMoveOutline(1, 9, 0), OUTLINE_DONE);
    EXPECT_EQ(listed(editor), "2 x 9 y(1 x)");
    EXPECT_EQ(editor.PdfDeleteOutline(9), OUTLINE_DONE);
    EXPECT_EQ(PDFOutlineEdit().PdfDeleteOutline(0), OUTLINE_NOT_FOUND);
}

TEST(OutlineEditor, EnumerationSurvivesEditsOnItsWay) {
    LoadedFile file(withBookmarks(sample).build());
    PDFOutlineEdit& editor = *file.document.getOutlineEdit();
    OutlineTD record;
    ASSERT_EQ(editor.PDFOutlineFindFirst(0, record), TRACK_FOUND);
    // The record still stands on bookmark 1 when that goes with its children, and the search must
    // continue with its next sibling, 4. Later it stands on the last one, 5, and must still find a
    // bookmark that is added then.
    editor.PdfDeleteOutline(1);
    ASSERT_EQ(editor.PDFOutlineFindNext(record), TRACK_FOUND);
    EXPECT_EQ(record.index, 4U);
    ASSERT_EQ(editor.PDFOutlineFindNext(record), TRACK_FOUND);
    OutlineTD added = newRecord(u"N");
    editor.PdfAddOutline(added);
    ASSERT_EQ(editor.PDFOutlineFindNext(record), TRACK_FOUND);
    EXPECT_EQ(record.common.title, u"N");
    EXPECT_EQ(editor.PDFOutlineFindNext(record), TRACK_NONE);
    EXPECT_EQ(editor.PDFOutlineFindNext(record), TRACK_NONE);
}

TEST(OutlineEditor, CountsWhatIsShown) {
    for (const bool open : {false, true}) {
        PDFDocument document;
        PDFOutlineEdit& editor = *document.getOutlineEdit();
        // These parents give the tree 1(2(3) 4(5)). The first bookmark is closed in the first
        // round, so one line shows; in the second round all five do. Its own count in the file is
        // 4 both times, with a minus sign while it is closed.
        for (const unsigned parent : {0U, 1U, 2U, 1U, 4U}) {
            OutlineTD record = newRecord(u"x", parent);
            record.common.open = parent != 0 || open;
            editor.PdfAddOutline(record);
        }
        EXPECT_EQ(editor.getOutlinesCount(), open ? 5 : 1);
        EXPECT_EQ(outlineOf(saved(document, false)),
                  std::string("x (") + (open ? "" : "-") + "4): \n  x (1): \n    x: \n  x (1): \n    x: \n");
    }
}

// Other programs may understand bookmarks that we don't. So these bookmarks stay as they are when somebody
// lists all bookmarks or adds one.
TEST(OutlineEditor, LeavesUneditedBookmarksAlone) {
    const std::string source = withBookmarks({{0, "(A)", "/A<</S/Named/N/NextPage>>"},
                                              {0, "(B)", "/A<</S/JavaScript/JS(x)>>"},
                                              {0, "(C)", "/A<</S/GoTo/D[99 0 R/Fit]>>"},
                                              {0, "(D)", "/Dest[4 0 R/Fit]"},
                                              {0, "(E)", "/A<</D[3 0 R/Fit]>>"}})
                                   .build();
    const std::string expected = outlineOf(source);
    LoadedFile file(source);
    listed(*file.document.getOutlineEdit());
    const std::string update = saved(file.document, true);
    // An update is appended to the bytes of the source, so the rest is what was written anew. A
    // title in it would mean that listing had marked a bookmark as changed.
    EXPECT_THAT(update.substr(source.size()), testing::Not(testing::HasSubstr("/Title")));
    EXPECT_EQ(outlineOf(saved(file.document, false)), expected);

    OutlineTD record = newRecord(u"N");
    file.document.getOutlineEdit()->PdfAddOutline(record);
    EXPECT_EQ(outlineOf(saved(file.document, true)), expected + "N: \n");
    EXPECT_EQ(outlineOf(saved(file.document, false)), expected + "N: \n");
}

TEST(OutlineEditor, DropsWhatIsNotInUse) {
    PdfBuilder builder = withBookmarks(
        {{0, "(A)", "/Dest[9 0 R/Fit]"}, {1, "(A1)", ""}, {1, "(A2)", "/Dest[9 0 R/Fit]"}, {0, "(B)", ""}});
    builder.objects[9] = "<</Type/Page/Parent 2 0 R>>";  // this page isn't in the document's list of pages
    // The position in this list is the type set below. Type 0 keeps A and A2 but without their
    // destinations. Type 1 drops them, and A1 moves up to the place of A; A1, B and N have no
    // destination to lose and stay. Type 2 writes no bookmarks.
    const std::string expected[] = {"A (-2): \n  A1: \n  A2: \nB: \nN: \n", "A1: \nB: \nN: \n",
                                    "no /Outlines\n"};
    for (int type = 0; type <= 2; ++type) {
        LoadedFile file(builder.build());
        OutlineTD record = newRecord(u"N");
        file.document.getOutlineEdit()->PdfAddOutline(record);
        file.document.setWriteOutlineType(type);
        EXPECT_EQ(outlineOf(saved(file.document, false)), expected[type]);
    }
}

// A save doesn't write erased bookmarks, neither those of the source nor those that were added.
TEST(OutlineEditor, ErasedBookmarksAreNotWritten) {
    LoadedFile file(withBookmarks(sample).build());
    PDFOutlineEdit& editor = *file.document.getOutlineEdit();
    OutlineTD record = newRecord(u"N", 1);
    editor.PdfAddOutline(record);
    editor.PdfDeleteOutline(1);
    const std::string output = saved(file.document, false);
    // The output is searched as text because a listing of the tree wouldn't show objects that are
    // left without a link to them. Finding (C) proves that titles are readable in the output at
    // all.
    EXPECT_THAT(output, testing::Not(testing::ContainsRegex("\\((A|A1|A2)\\)")));
    EXPECT_THAT(output, testing::HasSubstr("(C)"));
}

// In a damaged file, a link between bookmarks may lead to a page. The page is no bookmark, and stays as it
// is.
TEST(OutlineEditor, PagesStayWhenBookmarksGo) {
    // Each case replaces one object of a file with the single bookmark A. In the first two, the
    // way to A is replaced by one to object 5, which is page 2, so N ends up alone. In the next
    // two, A stays and the link that starts from it is ignored.
    const struct {
        int object;
        std::string damaged;
        std::string written;  // after a bookmark was added
    } cases[] = {
        {1, "<</Type/Catalog/Pages 2 0 R/Outlines 5 0 R>>", "N: \n"},
        {100, "<</Type/Outlines/First 5 0 R/Last 101 0 R/Count 1>>", "N: \n"},
        {101, "<</Title(A)/Parent 100 0 R/Next 5 0 R>>", "A: \nN: \n"},
        {101, "<</Title(A)/Parent 100 0 R/First 5 0 R/Last 5 0 R/Count -1>>", "A: \nN: \n"},
        {101, "<</Parent 100 0 R>>", "None: \nN: \n"},  // a bookmark may lack its title
    };
    for (const auto& [object, damaged, written] : cases) {
        SCOPED_TRACE(damaged);
        PdfBuilder builder = withBookmarks({{0, "(A)", ""}});
        builder.objects[object] = damaged;
        LoadedFile file(builder.build());
        const auto expectPage = [](const std::string& output) {
            EXPECT_THAT(output,
                        testing::HasSubstr("5 0 obj\n<</Contents 6 0 R /Parent 2 0 R /Type /Page >>"));
        };
        OutlineTD record = newRecord(u"N");
        file.document.getOutlineEdit()->PdfAddOutline(record);
        const std::string added = saved(file.document, false);
        expectPage(added);
        EXPECT_EQ(outlineOf(added), written);
        file.document.getOutlineEdit()->PdfDeleteOutline(0);
        expectPage(saved(file.document, false));
    }
    // A page with a title counts as a bookmark, but stays a page.
    PdfBuilder builder = withBookmarks({{0, "(A)", ""}});
    builder.objects[100] = "<</Type/Outlines/First 5 0 R/Last 5 0 R/Count 1>>";
    builder.objects[5].insert(2, "/Title(P)");
    LoadedFile file(builder.build());
    EXPECT_EQ(file.document.getOutlineEdit()->PdfDeleteOutline(0), 0);
    EXPECT_THAT(saved(file.document, false),
                testing::HasSubstr("5 0 obj\n<</Contents 6 0 R /Parent 2 0 R /Title (P)/Type /Page >>"));
}

TEST(OutlineEditor, BookmarksHeldDirectlyBecomeObjects) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    // The root and both bookmarks lie inside the catalog and have no object numbers. A new child
    // and its parent refer to each other, so they need numbers before they can be written.
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/Outlines<</First<</Title(A)/Next<</Title(B)>>>>>>>>";
    LoadedFile file(builder.build());
    OutlineTD record = newRecord(u"N", 1);
    file.document.getOutlineEdit()->PdfAddOutline(record);
    EXPECT_EQ(outlineOf(saved(file.document, true)), "A (-1): \n  N: \nB: \n");
}

TEST(OutlineEditor, CirclesAndLongChainsEnd) {
    PdfBuilder circles = withBookmarks(sample);
    // A1 gets its parent as first child and itself as next bookmark; C gets the root as first
    // child and the earlier B as next. Such links end the walk. A2 was reachable through A1 alone
    // and is lost, so B becomes 3 and C becomes 4.
    circles.objects[102] = "<</Title(A1)/First 101 0 R/Next 102 0 R>>";
    circles.objects[105] = "<</Title(C)/First 100 0 R/Next 104 0 R>>";
    LoadedFile circling(circles.build());
    EXPECT_EQ(listed(*circling.document.getOutlineEdit()), "1 A(2 A1) 3 B 4 C");

    for (const bool deep : {false, true}) {
        std::vector<Bookmark> many;
        for (int i = 0; i < 100000; ++i) {
            many.push_back({deep ? i : 0, "(x)", ""});
        }
        LoadedFile file(withBookmarks(many).build());
        PDFOutlineEdit& editor = *file.document.getOutlineEdit();
        EXPECT_EQ(editor.getOutlineMaxIndex(), 100001U);
        OutlineTD record = newRecord(u"N", 100000);
        EXPECT_EQ(editor.PdfAddOutline(record), OUTLINE_DONE);
        const std::string output = saved(file.document, false);
        // The bookmarks of the file take the objects 101 to 100100, so the added one is 100101. It
        // is the one child of the last bookmark, which is closed and so counts -1.
        EXPECT_NE(output.find("<</Count -1 /First 100101 0 R"), std::string::npos) << deep;
        EXPECT_EQ(editor.PdfDeleteOutline(1), OUTLINE_DONE);
    }
}
