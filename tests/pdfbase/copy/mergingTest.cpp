/*
 * Checks what comes out when pages of PDF documents are added to another document and the result
 * is saved. The sources are built as PDF text with object numbers that the tests know: page n is
 * object 2n + 1. A typical test loads them, adds their pages, saves the target into a string, and
 * then reads the words with tools, counts pieces of the bytes, or loads the result and walks
 * through its objects. Sources stay loaded until the target is saved, because saving still sets
 * object numbers in their pages. Many tests save repeatedly, since saving must not change what the
 * next one gives.
 */
#include <gmock/gmock.h>

#include <functional>
#include <random>

#include "mergedFile.h"
#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/copy/stoppedForms.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/editedPages.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "support/pageTree.h"
#include "support/processorTime.h"
#include "support/protectedPdf.h"
#include "support/shownPages.h"

using namespace PDF_Base;

namespace {

// Three pages with a bookmark, a form field, a link, and an article thread with one part ("bead") on each
// page. The bookmark and the link lead to the destination "there", which is page 3.
PdfBuilder richFile(const std::string& name, const std::string& fieldName = "(Name)") {
    // The pages are objects 3, 5 and 7, and their contents are 4, 6 and 8. The additions start at
    // 60, clear of these and of the font 50. Several tests change or search for them by number, so
    // the numbers must stay.
    PdfBuilder pdf = textPages(name, 3);
    // Object 7 is page 3. The bookmark and the link give the name "there" instead of the page, so
    // their target can be found only through this list in the catalog of the source.
    pdf.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/Outlines 60 0 R/Threads[70 0 R]/AcroForm<</Fields[80 0 R]/DA(/F 9 Tf)>>"
        "/Names<</Dests<</Names[(there)[7 0 R/Fit]]>>>>>>";
    pdf.objects[60] = "<</Type/Outlines/First 61 0 R/Last 61 0 R/Count 1>>";
    pdf.objects[61] = "<</Title(" + name + ")/Parent 60 0 R/Dest(there)>>";
    pdf.objects[70] = "<</F 71 0 R/I<</Title(" + name + ")>>>>";
    // The beads form a ring: /N leads from 71 to 72, 73 and back to 71, and /V runs the other way.
    // Each has a different /R, by which the tests find a bead in a saved file, where its number
    // may be another one.
    pdf.objects[71] = "<</T 70 0 R/N 72 0 R/V 73 0 R/P 3 0 R/R[0 0 1 1]>>";
    pdf.objects[72] = "<</N 73 0 R/V 71 0 R/P 5 0 R/R[0 0 2 2]>>";
    pdf.objects[73] = "<</N 71 0 R/V 72 0 R/P 7 0 R/R[0 0 3 3]>>";
    // The field and its widget are a single object, so 80 stands both in /Fields of the form and
    // in /Annots of page 1.
    pdf.objects[80] = "<</Type/Annot/Subtype/Widget/FT/Tx/T" + fieldName + "/P 3 0 R/Rect[0 0 9 9]>>";
    pdf.objects[81] = "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/Dest(there)/Contents(link " + name + ")>>";
    const char* const entries[] = {"/B[71 0 R]/Annots[80 0 R 81 0 R]", "/B[72 0 R]", "/B[73 0 R]"};
    for (int i = 0; i < 3; ++i) {
        std::string& page = pdf.objects[3 + 2 * i];
        // The entries go in just before the closing ">>", so the text of a page has to end with
        // these two characters.
        page.insert(page.size() - 2, entries[i]);
    }
    return pdf;
}

}  // namespace

// Adds two sources to an empty document and to one that has pages, a bookmark, a thread and a form
// of its own. The first two saves must give the same, and the third must show just the one page
// that was added in between.
TEST(Merging, GivesTheSameAsOftenAsSaved) {
    LoadedFile a(richFile("A").build());
    // The second source has its objects in object streams, so merging is also tried with objects
    // that don't stand in the file as plain text.
    LoadedFile b(richFile("B").build(PdfBuilder::OBJECT_STREAMS));
    const std::string before = saved(a.document, false);
    for (const bool intoLoaded : {false, true}) {
        LoadedFile loaded(richFile("T").build());
        PDFDocument made;
        PDFDocument& target = intoLoaded ? loaded.document : made;
        addPages(target, a.document);
        addPages(target, b.document);
        const std::string own = intoLoaded ? "T1 T2 T3 " : "";
        const int files = intoLoaded ? 3 : 2;
        std::string file;
        for (int times = 1; times <= 3; ++times) {
            file = saved(target, false);
            EXPECT_EQ(wordsOf(file), own + "A1 A2 A3 B1 B2 B3 " + (times == 3 ? "A1 " : ""));
            // Bookmarks must follow their pages. Behind the three pages of T, page 3 of A becomes
            // page 3 + 3 = 6 and that of B becomes 9. The extra copy of A1 at the end brings no
            // second bookmark.
            EXPECT_EQ(outlineOf(file), std::string(intoLoaded ? "T: page 3 /Fit\n" : "") +
                                           (intoLoaded ? "A: page 6 /Fit\nB: page 9 /Fit\n"
                                                       : "A: page 3 /Fit\nB: page 6 /Fit\n"));
            // The pages of a file share one font object, so it is expected once per file. The page
            // that is added again before the third save must use the font that is already there.
            EXPECT_EQ(countOf(file, "/Helvetica"), files);
            // Before the third save, page A1 is added once more. This copy has a field of its own.
            const int fieldCount = files + (times == 3 ? 1 : 0);
            EXPECT_EQ(countOf(file, "/FT /Tx"), fieldCount);
            LoadedFile result(file);
            PDFDictionary& catalog = *result.document.getCatalog();
            const auto* const threads =
                objectAs<PDFObjectArray>(catalog.getParsedValueOf(&result.document, "/Threads"));
            ASSERT_NE(threads, nullptr);
            // Unlike the fields, the threads don't grow with the third save: the copy of page A1
            // gets no thread of its own.
            EXPECT_EQ(threads->elements.size(), static_cast<std::size_t>(files));
            auto* const form =
                objectAs<PDFDictionary>(catalog.getParsedValueOf(&result.document, "/AcroForm"));
            ASSERT_NE(form, nullptr);
            EXPECT_NE(form->getValueOf("/DA"), nullptr);
            const auto* const fields =
                objectAs<PDFObjectArray>(form->getParsedValueOf(&result.document, "/Fields"));
            EXPECT_EQ(fields->elements.size(), static_cast<std::size_t>(fieldCount));
            if (times == 2) {
                // This comes after the second save, so the third one has to deal with a new page
                // in a document that has already been written twice.
                EXPECT_TRUE(target.addPage(a.document.getPage(1)));
            }
        }
    }
    // The first source hasn't changed, although one of its pages was added more than once.
    const std::string after = saved(a.document, false);
    // The comparison ends at the first /ModDate, because the date of the change can differ between
    // two saves. What stands before it must be the same byte for byte.
    EXPECT_EQ(after.substr(0, after.find("/ModDate")), before.substr(0, before.find("/ModDate")));
    EXPECT_EQ(wordsOf(after), "A1 A2 A3 ");
}

// The document gets 120 merged pages, and a blank page between them. No node of its page tree may have many
// kids.
TEST(Merging, ManyPagesHangOnBranches) {
    // Six times 20 pages and the blank one make the 121 pages that the tree must have below. Page
    // 50 lies in the third run, pages 41 to 60, so the blank page separates no "A19" from its
    // "A20".
    LoadedFile source(textPages("A", 20).build());
    PDFDocument target;
    for (int i = 0; i < 6; ++i) {
        addPages(target, source.document);
    }
    EXPECT_TRUE(target.insertBlankPage(50, 100, 100, 0));
    // The second save starts from a document whose page tree has already been written once, and it
    // must not lose or double any branch.
    for (int times = 0; times < 2; ++times) {
        const std::string file = saved(target, false);
        EXPECT_EQ(countOf(wordsOf(file), "A19 A20 "), 6);
        LoadedFile result(file);
        expectBranches(result.document, 121);
    }
}

// Adds pages 1 and 2 of a source whose objects lead to page 3 in several ways: by a bookmark, a
// link, a bead and the structure tree. Nothing that page 3 shows or describes may get into the
// result.
TEST(Merging, LeavesOutWhatBelongsToOtherPages) {
    PdfBuilder pdf = richFile("A");
    std::string& page = pdf.objects[3];
    // The list of annotations on page 1 becomes [80 0 R 82 0 R 81 0 R].
    page.insert(page.find("81 0 R]"), "82 0 R ");
    // /D leads to page 2, which is merged, so this link must stay. /SD leads into the structure
    // tree: from 84 to its parent 83, from there to 85, and so to page 3. Copying whatever can be
    // reached from here would bring the description of the picture along.
    pdf.objects[82] = "<</Subtype/Link/Rect[0 0 9 9]/A<</S/GoTo/D[5 0 R/Fit]/SD[84 0 R/Fit]>>>>";
    pdf.objects[83] = "<</S/Document/K[84 0 R 85 0 R]>>";  // what each page shows, for blind people
    pdf.objects[84] = "<</S/H/P 83 0 R/Pg 5 0 R>>";
    pdf.objects[85] = "<</S/Figure/P 83 0 R/Pg 7 0 R/Alt(a picture on page 3)>>";
    LoadedFile a(pdf.build());
    for (const bool check : {false, true}) {
        PDFDocument target;
        // With the check, the link to the missing page 3 is left out. Without it, the link stays,
        // but its destination has null in the place of the page.
        target.setCheckAnnotation(check);
        EXPECT_TRUE(target.addPage(a.document.getPage(1)));
        EXPECT_TRUE(target.addPage(a.document.getPage(2)));
        const std::string file = saved(target, false);
        EXPECT_EQ(wordsOf(file), "A1 A2 ");
        EXPECT_EQ(countOf(file, "(A3)"), 0);
        EXPECT_EQ(countOf(file, "on page 3"), 0);
        EXPECT_EQ(countOf(file, "/S /GoTo"), 1);
        // The bookmark of A is still there with its title, but it has no page to lead to.
        EXPECT_EQ(outlineOf(file), "A: \n");
        // The article thread keeps the beads on these two pages, and each bead leads to the other one.
        EXPECT_EQ(countOf(file, "/R [0 0 3 3 ]"), 0);
        const std::string first = objectWith(file, "/R [0 0 1 1 ]");
        // This cuts out the number behind "/N ", up to the first " 0 R" of the object. It works
        // only while /N is the first entry of the written bead that holds a reference.
        const std::string next =
            first.substr(first.find("/N ") + 3, first.find(" 0 R") - first.find("/N ") - 3);
        // In a ring of two, the next bead is also the previous one, so /V must have the same
        // number as /N.
        EXPECT_NE(first.find("/V " + next + " 0 R"), std::string::npos) << first;
        const std::string link = objectWith(file, "(link A)");
        EXPECT_EQ(link.empty(), check);
        EXPECT_EQ(link.find("/Dest [null /Fit ]") != std::string::npos, !check) << link;
    }
    PDFDocument used;
    used.setWriteOutlineType(1);
    EXPECT_TRUE(used.addPage(a.document.getPage(1)));
    // Only the article thread still has the title "A". The bookmark with this title leads to page 3, which
    // wasn't added, so it is left out.
    EXPECT_EQ(countOf(saved(used, false), "/Title (A)"), 1);
}

// Fields on several pages may have the same parent. When only one of these pages is merged, the parent must
// not bring what somebody has written into the fields of the other pages.
TEST(Merging, LeavesOutFieldsOfOtherPages) {
    // The kids stand in the field itself or in an array of their own, object 96. The space before
    // 96 separates the number from the key /Kids.
    for (const std::string kids : {"[93 0 R 94 0 R]", " 96 0 R"}) {
        PdfBuilder pdf = textPages("A", 3);
        pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[90 0 R]>>>>";
        pdf.objects[3].insert(2, "/Annots[93 0 R]");
        pdf.objects[5].insert(2, "/Annots[94 0 R 95 0 R]");
        pdf.objects[90] = "<</T(Top)/Kids[91 0 R 92 0 R 97 0 R]>>";
        // The name and the value differ in their first letter. The search for "(both)" below
        // therefore counts the value and not the name.
        pdf.objects[91] = "<</T(Both)/FT/Tx/V(both)/Parent 90 0 R/Kids" + kids + ">>";
        pdf.objects[92] = "<</T(Node)/Parent 90 0 R/Kids[95 0 R]>>";
        pdf.objects[93] = "<</Subtype/Widget/Parent 91 0 R/Rect[0 0 9 9]/TU(first page)>>";
        pdf.objects[94] = "<</Subtype/Widget/Parent 91 0 R/Rect[0 0 9 9]/TU(second page)>>";
        pdf.objects[95] = "<</Subtype/Widget/Parent 92 0 R/Rect[0 0 9 9]/FT/Tx/T(a)/V(second value)>>";
        pdf.objects[96] = "[93 0 R 94 0 R]";
        // This field has no widget on any page, so no page can be said to own it. It is expected
        // wherever another field below the same parent 90 comes along.
        pdf.objects[97] = "<</FT/Tx/T(Hidden)/Parent 90 0 R/V(hidden)>>";
        LoadedFile source(pdf.build());
        // Merges the given pages in the given order into a new document, and returns those of the
        // five texts that the saved file has. The texts come in the order of the list below,
        // whatever the order of the pages.
        const auto textsWith = [&](std::initializer_list<int> pages) {
            PDFDocument target;
            for (const int page : pages) {
                EXPECT_TRUE(target.addPage(source.document.getPage(page)));
            }
            const std::string file = saved(target, false);
            std::string found;
            for (const char* const text : {"both", "first page", "second page", "second value", "hidden"}) {
                found += countOf(file, "(" + std::string(text) + ")") > 0 ? std::string(text) + ", " : "";
            }
            return found;
        };
        EXPECT_EQ(textsWith({1}), "both, first page, hidden, ");
        // Page 3 has no fields. Adding it first must not change what page 1 brings.
        EXPECT_EQ(textsWith({3, 1}), "both, first page, hidden, ");
        EXPECT_EQ(textsWith({2}), "both, second page, second value, hidden, ");
        // Without a field on the merged page, nothing of the form may come along, not even the
        // hidden field.
        EXPECT_EQ(textsWith({3}), "");
        EXPECT_EQ(textsWith({1, 2, 3}), "both, first page, second page, second value, hidden, ");
    }
}

// Pages of the document itself are deleted, created and added again here, with no second document.
// The pages are then T1, T3, a blank one and a copy of T1, and the objects of the file keep their
// numbers.
TEST(Merging, KeepsThePlacesOfTheOwnPages) {
    LoadedFile target(richFile("T").build());
    EXPECT_TRUE(target.document.deletePage(2));
    EXPECT_TRUE(target.document.addPage(new PDFPage(&target.document)));
    EXPECT_TRUE(target.document.addPage(target.document.getPage(1)));
    // An incremental save, a full one and another incremental one follow each other, so each way
    // of saving also has to work after the other.
    for (const bool incremental : {true, false, true}) {
        const std::string file = saved(target.document, incremental);
        EXPECT_EQ(wordsOf(file), "T1 T3 T1 ");
        LoadedFile result(file);
        EXPECT_EQ(result.document.getPageNum(), 4);
        // An incremental file still has the old objects in front, so the last bead with this
        // rectangle is the one that counts. The cut begins 200 characters earlier, so that the "
        // obj" that objectWith() looks for is still in front of the bead.
        const auto& threads = objectWith(file.substr(file.rfind("/R [ 0 0 1 1 ]") - 200), "/R [ 0 0 1 1 ]");
        // Bead 72 went with page 2. Bead 71 now has 73 both as the next and as the previous one,
        // while the page 3, the thread 70 and the bead 73 have the numbers they had in the source.
        EXPECT_NE(threads.find("/N 73 0 R /P 3 0 R /R [ 0 0 1 1 ] /T 70 0 R /V 73 0 R"), std::string::npos)
            << threads;
    }
}

// Own pages and pages of another document are added in turn. The copies of T1 and A1 must come at
// the end, in the order of the calls, and not next to the pages they were made from.
TEST(Merging, PagesKeepTheirOrder) {
    LoadedFile target(textPages("T", 2).build());
    LoadedFile a(textPages("A", 2).build());
    addPages(target.document, a.document);
    EXPECT_TRUE(target.document.addPage(target.document.getPage(1)));
    EXPECT_TRUE(target.document.addPage(a.document.getPage(1)));
    for (int times = 0; times < 2; ++times) {
        EXPECT_EQ(wordsOf(saved(target.document, false)), "T1 T2 A1 A2 T1 A1 ");
    }
}

TEST(Merging, CountsThePages) {
    PdfBuilder wrong = textPages("T", 2);
    // The count is the largest value of a 32-bit int, so adding even one page to it would
    // overflow. The saved file has to count the pages that are really there: 2 + 1 = 3.
    wrong.objects[2] = replaced(wrong.objects[2], "/Count 2", "/Count 2147483647");
    LoadedFile target(wrong.build());
    LoadedFile a(textPages("A", 1).build());
    PDFPage& added = *a.document.getPage(1);
    // Before it is added, the page has the number from its own file. Adding the page clears this
    // number, and saving the target sets the one under which the page was written, which is looked
    // up in the file below.
    EXPECT_EQ(added.getNewObjNo()->getReference(), IndirectObj(3, 0));
    addPages(target.document, a.document);
    EXPECT_EQ(added.getNewObjNo(), nullptr);
    const std::string file = saved(target.document, false);
    EXPECT_NE(file.find("/Count 3 "), std::string::npos);
    EXPECT_NE(file.find('\n' + std::to_string(added.getNewObjNo()->getNumber()) + " 0 obj"),
              std::string::npos);
}

// The same random edits are made in a document and in a list of what its pages show. Both must have the same
// order afterwards. The pages are the document's own, new blank ones, and those of another document.
TEST(Merging, EditedPageListsKeepTheirOrder) {
    LoadedFile a(textPages("A", 3).build());
    const std::string before = saved(a.document, false);
    // Pages 1 and 2 are moved below a node of their own, 90, while pages 3 and 4 stay below the
    // root. Edits then have to work across two levels of the tree. The replaced piece "3 0 R 5 0
    // R" is 11 characters long.
    PdfBuilder nodes = textPages("T", 4);
    nodes.objects[2].replace(nodes.objects[2].find("3 0 R 5 0 R"), 11, "90 0 R");
    nodes.objects[90] = "<</Type/Pages/Parent 2 0 R/Count 2/Kids[3 0 R 5 0 R]>>";
    for (const int page : {3, 5}) {
        std::string& text = nodes.objects[page];
        // The two pages must name the new node as their parent, or the tree would contradict
        // itself.
        text.replace(text.find("/Parent 2 "), 10, "/Parent 90 ");
    }
    const std::string file = nodes.build();
    for (const unsigned seed : {1U, 2U, 3U, 4U}) {
        LoadedFile loaded(file);
        PDFDocument made;
        // Seeds 1 and 3 edit the loaded file with its four pages. Seeds 2 and 4 begin with an
        // empty document, so there all pages are blank or come from the other document.
        PDFDocument& target = seed % 2 ? loaded.document : made;
        std::vector<std::string> list;
        if (seed % 2) {
            list = {"T1", "T2", "T3", "T4"};
        }
        EditedPages pages{target, list};
        // The standard fixes the numbers that this generator gives for a seed, so a failure can be
        // repeated with the seed and the step that the message shows.
        std::minstd_rand random(seed);
        for (int step = 0; step < 120; ++step) {
            const int count = static_cast<int>(list.size());
            // An empty list has no place to choose, and a remainder by zero is undefined, so both
            // places are then 0.
            const int x = count ? static_cast<int>(random() % list.size()) : 0;
            const int y = count ? static_cast<int>(random() % list.size()) : 0;
            // With fewer than three pages, a page is always added. Otherwise 0 and 1 add a page,
            // and 2 to 6 become the edits 0 to 4 of edit(), which must bring the document and the
            // list to the same order.
            const auto kind = count < 3 ? random() % 2 : random() % 7;
            if (kind == 0) {
                const int number = static_cast<int>(random() % 3) + 1;
                ASSERT_TRUE(target.addPage(a.document.getPage(number)));
                list.push_back("A" + std::to_string(number));
            } else if (kind == 1) {
                ASSERT_TRUE(target.addPage(new PDFPage(&target)));
                list.emplace_back();
            } else {
                ASSERT_TRUE(pages.edit(static_cast<int>(kind) - 2, x, y));
            }
            // This holds after steps 59 and 119. The file is therefore checked once in the middle,
            // after which 60 more edits are made in a document that was already saved, and once at
            // the end.
            if (step % 60 == 59) {
                const std::string bytes = saved(target, false);
                wordsOf(bytes);  // fails when qpdf finds a fault in the file
                // A blank page is an empty text in the list, so blank pages are compared by their
                // places, too.
                EXPECT_EQ(shownBy(bytes), list) << seed << " " << step;
            }
        }
    }
    const std::string after = saved(a.document, false);
    EXPECT_EQ(after.substr(0, after.find("/ModDate")), before.substr(0, before.find("/ModDate")));
}

// An object may consist of a reference to a node of the page tree. The number of this object then leads to
// the node, too.
TEST(Merging, NodesWithSeveralNumbersHaveTheirPagesOnce) {
    // The lists of kids reach node 90 by its own number, by 91, or by 92, which leads to 91 first.
    // Where several of them stand in one list, the pages T1 and T2 must still come once, at the
    // first place.
    LoadedFile a(textPages("A", 1).build());
    for (const char* const kids : {"90 0 R 7 0 R", "91 0 R 7 0 R", "90 0 R 7 0 R 91 0 R",
                                   "92 0 R 7 0 R 91 0 R", "90 0 R 7 0 R 92 0 R 91 0 R"}) {
        SCOPED_TRACE(kids);
        PdfBuilder pdf = textPages("T", 3);
        // The replaced references to the three pages are 17 characters long. Page 3, object 7,
        // stays directly below the root, and the other two are reached through node 90.
        pdf.objects[2].replace(pdf.objects[2].find("3 0 R 5 0 R 7 0 R"), 17, kids);
        pdf.objects[90] = "<</Type/Pages/Parent 2 0 R/Count 2/Kids[3 0 R 5 0 R]>>";
        pdf.objects[91] = "90 0 R";
        pdf.objects[92] = "91 0 R";
        for (const int page : {3, 5}) {
            std::string& text = pdf.objects[page];
            text.replace(text.find("/Parent 2 "), 10, "/Parent 90 ");
        }
        LoadedFile target(pdf.build());
        EXPECT_EQ(wordsOf(saved(target.document, false)), "T1 T2 T3 ");
        EXPECT_TRUE(target.document.addPage(a.document.getPage(1)));
        // A1 comes from the end to place 2, between T1 and T2. Both of these hang on node 90, so
        // the move has to change the very node that has several numbers.
        EXPECT_TRUE(target.document.movePage(4, 2));
        EXPECT_EQ(wordsOf(saved(target.document, false)), "T1 A1 T2 T3 ");
    }
}

// The target has no file and no pages of its own. The pages are A1 A2 A3, then A1, blank, A2, A3,
// and after the deletion A1, blank, A2.
TEST(Merging, EditsWhereOnlyOtherDocumentsHavePages) {
    LoadedFile a(richFile("A").build());
    PDFDocument target;
    addPages(target, a.document);
    EXPECT_TRUE(target.insertBlankPage(2, 30, 40, 0));
    EXPECT_TRUE(target.deletePage(4));
    // The number 7 belongs to page 3 of the source, which has just been deleted from the target,
    // so it must no longer be found there.
    PDFIndirect third(7, 0, nullptr);
    EXPECT_FALSE(target.isThisPageInDoc(&a.document, third));
    // Three pages are left, so 4 is beyond the end for each of these calls. They must return false
    // and leave the pages as they are, which the saved file shows below.
    EXPECT_FALSE(target.movePage(1, 4));
    EXPECT_FALSE(target.deletePage(4));
    EXPECT_FALSE(target.swapPage(4, 1));
    // A page that is also added to another document is still a page of this one.
    PDFDocument other;
    EXPECT_TRUE(other.addPage(target.getPage(2)));
    const std::string file = saved(target, false);
    EXPECT_EQ(shownBy(file), (std::vector<std::string>{"A1", "", "A2"}));
    EXPECT_EQ(countOf(file, "(A3)"), 0);
    EXPECT_EQ(outlineOf(file), "A: \n");
    // The bookmark lost its page with the deletion. When page 3 is added again, as page 4, the
    // bookmark must lead to it again, although the document was saved in between.
    EXPECT_TRUE(target.addPage(a.document.getPage(3)));
    EXPECT_EQ(outlineOf(saved(target, false)), "A: page 4 /Fit\n");
}

// A page takes its rotation, crop box and fonts from the nodes above it. In another document it
// has other nodes above it, so it needs the old values and must not pick up new ones.
TEST(Merging, InheritedValuesComeAlong) {
    PdfBuilder turned = textPages("A", 1);
    // The crop box is 150 - 10 = 140 wide and 90 - 10 = 80 high. Turned by 90 degrees, the page is
    // 80 wide and 140 high.
    turned.objects[2].insert(2, "/Rotate 90/CropBox[10 10 150 90]");
    LoadedFile a(turned.build());
    LoadedFile b(textPages("B", 1).build());
    // Each document is merged into the other one, whose page tree has values of its own.
    for (auto* const sources : {&a, &b}) {
        LoadedFile target(sources == &a ? textPages("B", 1).build() : turned.build());
        EXPECT_TRUE(target.document.addPage(sources->document.getPage(1)));
        LoadedFile result(saved(target.document, false));
        float width = 0;
        float height = 0;
        EXPECT_TRUE(result.document.getPageSize(width, height, 2));
        // The page of B has no values for rotation and crop box. Below the root of the turned file
        // it must still be 200 by 100, without the rotation and the crop box of that root.
        EXPECT_EQ(width, sources == &a ? 80 : 200);
        EXPECT_EQ(height, sources == &a ? 140 : 100);
        const std::string before = picture(sources->source.str(), 1);
        EXPECT_EQ(picture(saved(target.document, false), 2), before);
    }
}

TEST(Merging, LargeInheritedValuesComeOnce) {
    const std::string large = "/X(" + std::string(100'000, 'x') + ")";
    PdfBuilder pdf = textPages("A", 3);
    // The long text becomes an entry of the resources that all three pages inherit from the root.
    pdf.objects[2].insert(pdf.objects[2].find("/Font"), large);
    LoadedFile source(pdf.build());
    PDFDocument target;
    addPages(target, source.document);
    const std::string file = saved(target, false);
    // Two copies of the text would already exceed this limit, so the three pages have to share
    // one.
    EXPECT_LT(file.size(), 2 * large.size());
    EXPECT_EQ(wordsOf(file), "A1 A2 A3 ");
    // An incremental save keeps the bytes of the source, which have the text once. Staying below
    // two copies shows that the merging didn't make the source write the inherited values again.
    EXPECT_LT(saved(source.document, true).size(), 2 * large.size());
}

// A file may refer to the same large note, and to the same attached file, hundreds of times. Merging must not
// make a copy for each reference.
TEST(Merging, LargeObjectsWithManyNumbersComeOnce) {
    const std::string large(100'000, 'x');
    PdfBuilder pdf = textPages("A", 1);
    std::string notes;
    std::string names;
    for (int i = 0; i < 200; ++i) {
        const std::string number = std::to_string(200 + i);
        // The numbers 200 to 399 all lead to the note 100, and 400 to 599 to the attached file
        // 101. Comparing numbers alone would make them look like 200 different notes and 200
        // different files.
        pdf.objects[200 + i] = "100 0 R";
        pdf.objects[400 + i] = "101 0 R";
        notes += number + " 0 R ";
        names += "(" + number + ")" + std::to_string(400 + i) + " 0 R";
    }
    pdf.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/Names<</EmbeddedFiles<</Names[(0)101 0 R" + names + "]>>>>>>";
    pdf.objects[3].insert(2, "/Annots[" + notes + "]");
    pdf.objects[100] = "<</Subtype/Text/Rect[0 0 9 9]/Contents(" + large + ")>>";
    pdf.objects[101] = "<</Type/Filespec/F(a)/Desc(" + large + ")>>";
    LoadedFile source(pdf.build());
    LoadedFile same(pdf.build());
    PDFDocument target;
    // The first source is added twice. The third is loaded separately from the same bytes, so its
    // objects are equal to those of the first but not the same ones.
    for (LoadedFile* const file : {&source, &source, &same}) {
        addPages(target, file->document);
    }
    const std::string file = saved(target, false);
    // A copy for each reference would take about 20 million bytes for the notes of one page alone.
    // The limit is about 600,000.
    EXPECT_LT(file.size(), 6 * large.size());
    // The search text has no closing parenthesis, so it would also count a second copy that got a
    // longer name. The equal files of both sources must become a single one.
    EXPECT_EQ(countOf(file, "/F (a"), 1);
}

// Merged pages show a picture in the place of a signature. Thousands of pages may share a list of annotations
// that names the same signature thousands of times. Merging would take half a minute if it made a new picture
// each time, or a new list for each page.
TEST(Merging, SignaturesThatArePicturesComeOnce) {
    constexpr int times = 30'000, pages = 2000;
    std::string looks, annotations;
    for (int i = 0; i < times; ++i) {
        // The signature has 30,000 named looks, which are all the same object 5012. Together with
        // the 30,000 places in the list of annotations, this makes any work that is repeated for
        // each place expensive.
        looks += "/L" + std::to_string(i) + " 5012 0 R";
        annotations += "5010 0 R ";
    }
    PdfBuilder pdf = textPages("A", pages);
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5010 0 R]>>>>";
    for (int page = 0; page < pages; ++page) {
        // The 2000 pages take the numbers up to 4002, so those from 5010 on are free. All pages
        // refer to the list 5013, and going through it anew for each page would mean 60 million
        // entries.
        pdf.objects[3 + 2 * page] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots 5013 0 R>>";
    }
    pdf.objects[5013] = "[" + annotations + "]";
    pdf.objects[5010] =
        "<</Subtype/Widget/FT/Sig/T(s)/Rect[0 0 9 9]/V 5011 0 R/AS/L1/AP<</N<<" + looks + ">>>>>>";
    pdf.objects[5011] = "<</Type/Sig/Contents<00>/ByteRange[0 1 2 3]>>";
    pdf.objects[5012] = streamObject("/Type/XObject/Subtype/Form/BBox[0 0 9 9]", "");
    LoadedFile source(pdf.build());
    PDFDocument target;
    const ProcessorTime time;
    addPages(target, source.document);
    EXPECT_TRUE(target.addPage(source.document.getPage(1)));
    // There is one picture for all pages, and another for page 1, which was added again.
    EXPECT_EQ(countOf(saved(target, false), "/Subtype /Stamp"), 2);
    EXPECT_LT(time.seconds(), 10);
}

TEST(Merging, FieldsGetNamesOfTheirOwn) {
    // These are the two characters U+6C0F and U+540D in UTF-16 with a byte order mark. Appending a
    // number to such a name has to be done with its text, as plain bytes would spoil it.
    const std::string japanese = "<FEFF6C0F540D>";
    LoadedFile first(richFile("A", japanese).build());
    LoadedFile second(richFile("B", japanese).build());
    LoadedFile third(richFile("C", japanese).build());
    PDFDocument target;
    for (LoadedFile* const source : {&first, &second, &third}) {
        addPages(target, source->document);
    }
    // The second save must give the same names, without another number behind those that have one
    // already.
    for (int times = 0; times < 2; ++times) {
        LoadedFile result(saved(target, false));
        std::vector<std::u16string> names;
        // With three pages from each source, these are the first pages, whose first annotation is
        // the field.
        for (const int page : {1, 4, 7}) {
            const auto* const annotations =
                objectAs<PDFObjectArray>(result.document.getPage(page)->getAnnots());
            auto* const field = objectAs<PDFDictionary>(followed(annotations->elements[0].get()));
            names.push_back(objectAs<PDFString>(field->getValueOf("/T"))->text());
        }
        EXPECT_EQ(names, (std::vector<std::u16string>{u"\u6C0F\u540D", u"\u6C0F\u540D+0000000001",
                                                      u"\u6C0F\u540D+0000000002"}));
    }
}

// Forms that calculate find their fields and functions by names. So a form may calculate in a merged document
// only where these names still mean the same. Otherwise an invoice would take its total from another one.
TEST(Merging, FormsCalculateWhereTheirNamesStay) {
    // Builds a file with one field on each of its two pages. The calculation order /CO has the
    // first field only, and a script is listed under its name unless the text of the script is
    // empty.
    const auto form = [](const std::string& field, const std::string& scriptName, const std::string& script) {
        PdfBuilder pdf = textPages("A", 2);
        pdf.objects[1] =
            "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[90 0 R 91 0 R]/CO[90 0 R]>>" +
            (script.empty() ? "" : "/Names<</JavaScript<</Names[(" + scriptName + ")92 0 R]>>>>") + ">>";
        pdf.objects[3].insert(2, "/Annots[90 0 R]");
        pdf.objects[5].insert(2, "/Annots[91 0 R]");
        pdf.objects[90] = "<</Subtype/Widget/FT/Tx/Rect[0 0 9 9]/T" + field + ">>";
        pdf.objects[91] = "<</Subtype/Widget/FT/Tx/Rect[0 0 9 9]/T(second " + field.substr(1) + ">>";
        pdf.objects[92] = "<</S/JavaScript/JS 93 0 R>>";
        pdf.objects[93] = streamObject("", script);
        return pdf.build();
    };
    const std::string total = "var rate = 0.19; function add() { sum = 1; }";
    const std::string invoice = form("(Total)", "calc", total);
    PdfBuilder hidden = textPages("A", 2);  // the total needs a rate that no page shows
    hidden.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[90 0 R 91 0 R]/CO[90 0 R]>>>>";
    hidden.objects[3].insert(2, "/Annots[90 0 R]");
    hidden.objects[90] = "<</Subtype/Widget/FT/Tx/Rect[0 0 9 9]/T(Net)>>";
    hidden.objects[91] = "<</FT/Tx/T(Rate)/V(0.19)>>";
    // A row has two files, the names of the fields that must still calculate, and the names of the
    // scripts that must remain. When both forms can't work together, the first one wins. Defining
    // "add" or assigning to "rate" anywhere outside a function clashes with the first script, but
    // reading "rate" or having a local variable "add" doesn't. The name in UTF-16 is "Total"
    // again, so it clashes, too.
    const struct {
        std::string first, second, calculated, scripts;
        // With one page from each file, the second field is missing in both forms, and neither of
        // them may calculate.
        int pages = 2;
        bool isInserted = false;  // into the first document, instead of a new one
    } cases[] = {
        {invoice, form("(Net)", "other", "function subtract() { sum = 2; }"), "Total Net ", "calc other "},
        {invoice, form("(Net)", "calc", total), "Total Net ", "calc "},
        {invoice, form("(Net)", "", ""), "Total Net ", "calc "},
        {invoice, invoice, "Total ", "calc "},
        {invoice, form("<FEFF0054006F00740061006C>", "other", "x()"), "Total ", "calc "},
        {invoice, form("(Net)", "calc", "function subtract() {}"), "Total ", "calc "},
        {invoice, form("(Net)", "other", "function add() {}"), "Total ", "calc "},
        {invoice, form("(Net)", "other", "// if (old) {\nfunction add() {}"), "Total ", "calc "},
        {invoice, form("(Net)", "other", "function f() { var add = 1; }"), "Total Net ", "calc other "},
        {invoice, form("(Net)", "other", "rate = 0.07"), "Total ", "calc "},
        {invoice, form("(Net)", "other", "if (rate == 0) {}"), "Total Net ", "calc other "},
        {invoice, form("(Net)", "other", "x()"), "", "", 1},
        {invoice, hidden.build(), "Total ", "calc "},
        {invoice, form("(Net)", "other", "x()"), "Total Net ", "calc other ", 2, true},
        {invoice, form("(Total)", "other", "x()"), "Total ", "calc ", 2, true},
        {invoice, form("(Net)", "other", "function add() {}"), "Total ", "calc ", 2, true},
    };
    for (const auto& [first, second, calculated, scripts, pages, isInserted] : cases) {
        LoadedFile sources[] = {LoadedFile(first), LoadedFile(second)};
        PDFDocument joined;
        PDFDocument& target = isInserted ? sources[0].document : joined;
        for (LoadedFile& source : sources) {
            // When the first file is the target itself, its pages are already there and must not
            // be added to themselves.
            for (int page = 1; page <= pages && &source.document != &target; ++page) {
                EXPECT_TRUE(target.addPage(source.document.getPage(page)));
            }
        }
        for (int time = 0; time < 2; ++time) {
            LoadedFile result(saved(target, false));
            PDFDictionary* const catalog = result.document.getCatalog();
            auto* const order = entry<PDFObjectArray>(entry<PDFDictionary>(catalog, "/AcroForm"), "/CO");
            std::string found;
            // When no form may calculate, there may be no order at all, so a null pointer counts
            // as an empty list.
            for (std::size_t i = 0; order && i < order->elements.size(); ++i) {
                auto* const field = followed<PDFDictionary>(order->elements[i].get());
                found += std::string(entry<PDFString>(field, "/T")->bytes()) + ' ';
            }
            EXPECT_EQ(found, calculated);
            auto* const tree = entry<PDFDictionary>(entry<PDFDictionary>(catalog, "/Names"), "/JavaScript");
            auto* const names = entry<PDFObjectArray>(tree, "/Names");
            found.clear();
            // The array holds a name and its script in turn, so every second element is a name.
            for (std::size_t i = 0; names && i < names->elements.size(); i += 2) {
                found += std::string(objectAs<PDFString>(names->elements[i].get())->bytes()) + ' ';
                // The script text is a stream of its own, object 93 in the source, and has to come
                // along with the entry that refers to it.
                EXPECT_TRUE(entry<PDFStream>(followed<PDFDictionary>(names->elements[i + 1].get()), "/JS"));
            }
            EXPECT_EQ(found, scripts);
            // Each form calculates one field, and each name found ends with a space. The spaces
            // therefore count the forms that still calculate, and the rest of the two must be
            // reported as stopped.
            EXPECT_EQ(stoppedForms(target).size(), 2 - std::ranges::count(calculated, ' '));
        }
    }
}

// A small file can have thousands of fields that share their kids, or that all want the same name. Merging
// such a file must not take minutes.
TEST(Merging, LargeFormsTakeLittleTime) {
    // The fields 10 to 20008 are on no page. The last one, 20009, is the only field that page 1
    // shows.
    constexpr int count = 20'000, first = 10, last = first + count - 1;
    const auto reference = [](int field) { return std::to_string(field) + " 0 R "; };
    // Makes a name with the number that merging appends to a name already in use, filled up to ten
    // digits: 7 gives "a+0000000007".
    const auto numbered = [](int number) {
        const std::string digits = std::to_string(number);
        return "/T(a+" + std::string(10 - digits.size(), '0') + digits + ")";
    };
    std::string others;
    for (int field = first; field < last; ++field) {
        others += reference(field);
    }
    // Visiting the kids of every field would take about 400 million steps for the shared kids. The
    // fields below each other are a chain of 19,999 levels, which is also hard on recursion. The
    // field that is listed again and again has itself among its kids, so a walk has to notice
    // circles.
    const struct {
        const char* name;
        std::string fields;
        std::function<std::string(int)> entries;  // of all fields but the last
    } cases[] = {
        {"shared kids", others, [](int) { return "/T(a)/Kids 8 0 R"; }},
        {"one below the other", others,
         [&](int field) { return "/T(a)/Kids[" + (field < last - 1 ? reference(field + 1) : "") + "]"; }},
        {"one field again and again", repeated(reference(first), count),
         [&](int field) { return "/T(a)" + (field == first ? "/Kids[" + others + "]" : ""); }},
        // The second half of the fields want the name "a", and the first half have the numbers that are
        // tried.
        {"taken names", others,
         [&](int field) { return field < count / 2 ? numbered(count / 2 + field) : "/T(a)"; }},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        PdfBuilder pdf = PdfBuilder::withPages(1);
        for (int field = first; field < last; ++field) {
            pdf.objects[field] = "<</FT/Tx" + row.entries(field) + ">>";
        }
        pdf.objects[1] =
            "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[" + row.fields + reference(last) + "]>>>>";
        pdf.objects[3].insert(2, "/Annots[" + reference(last) + "]");
        pdf.objects[8] = "[" + others + "]";
        pdf.objects[last] = "<</FT/Tx/T(shown)>>";
        LoadedFile source(pdf.build());
        PDFDocument target;
        const ProcessorTime time;
        addPages(target, source.document);
        const std::string file = saved(target, false);
        EXPECT_LT(time.seconds(), 5);
        EXPECT_EQ(countOf(file, "/T (shown)"), 1);
        // No other field has a widget on the page, so none may come along. The open parenthesis
        // without a closing one also finds names with a number, such as "(a+".
        EXPECT_EQ(countOf(file, "/T (a"), 0);
    }
}

// A form can state the font and the alignment for all its fields. The merged form also has fields of other
// documents, so merging writes these values into the fields themselves.
TEST(Merging, FieldsKeepTheirLook) {
    PdfBuilder centred = richFile("A");
    std::string& catalog = centred.objects[1];
    // The text that is replaced has 12 characters. The alignment /Q 1 means centred. The target T
    // has no alignment and another font size, so a field that relied on the form would look
    // different after merging.
    catalog.replace(catalog.find("/DA(/F 9 Tf)"), 12, "/DA(/F 7 Tf)/Q 1");
    LoadedFile a(centred.build());
    for (const bool intoLoaded : {false, true}) {
        LoadedFile loaded(richFile("T").build());
        PDFDocument made;
        PDFDocument& target = intoLoaded ? loaded.document : made;
        addPages(target, a.document);
        const std::string file = saved(target, false);
        // Only the form of A has /Q 1, so this finds the field into which the values were written.
        const std::string field = objectWith(file, "/Q 1");
        EXPECT_NE(field.find("/FT /Tx"), std::string::npos) << field;
        EXPECT_NE(field.find("/DA (/F 7 Tf)"), std::string::npos) << field;
    }
}

// Many fields may share one huge object. The merged form must not get a copy of it for each field.
TEST(Merging, FieldsThatShareMuchStaySmall) {
    // The shared object is the name of the fields, the font of the form, or an alignment that is a
    // huge array instead of a number. Each row needs a value that merging would otherwise write
    // into the fields: a new name, or a default of the form.
    const std::string text = '(' + std::string(1'000'000, 'a') + ')';
    const struct {
        const char *form, *field;
        std::string shared;
    } cases[] = {{"", "/T 90 0 R", text},
                 {"/DA 90 0 R", "/T(a)", text},
                 {"/Q 90 0 R", "/T(a)", '[' + repeated("0 ", 500'000) + ']'}};
    for (const auto& [form, field, shared] : cases) {
        PdfBuilder pdf = textPages("A", 1);
        std::string fields;
        for (int number = 100; number < 150; ++number) {
            pdf.objects[number] = "<</Subtype/Widget/FT/Tx/Rect[0 60 90 90]" + std::string(field) + ">>";
            fields += std::to_string(number) + " 0 R ";
        }
        pdf.objects[1] =
            "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[" + fields + "]" + std::string(form) + ">>>>";
        pdf.objects[3].insert(2, "/Annots[" + fields + "]");
        pdf.objects[90] = shared;
        LoadedFile source(pdf.build());
        PDFDocument target;
        addPages(target, source.document);
        const std::string file = saved(target, false);
        EXPECT_EQ(countOf(file, "/FT /Tx"), 50);
        // Fifty copies would take 50 million bytes, and the limit is 5 million. The count above
        // makes sure that the file isn't small merely because fields are missing.
        EXPECT_LT(file.size(), 5 * shared.size()) << form << field;
    }
}

// Two forms may use the same name for different fonts. The font of one form may lack letters that the texts
// of the other form need.
TEST(Merging, FieldsKeepTheirFonts) {
    // Makes a form with one field whose text uses the font name /F. The resources of the form get
    // `fonts`, and those of the widget get `own`, or the same fonts when `own` is empty.
    const auto formWith = [](const std::string& text, const std::string& fonts, std::string own = {}) {
        own = own.empty() ? fonts : own;
        PdfBuilder pdf = textPages("A", 1);
        // /NeedAppearances asks viewers to draw the field from its value and its font, so a wrong
        // font shows up in the picture.
        pdf.objects[1] =
            "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[80 0 R]/NeedAppearances true/DR<</Font<<" + fonts +
            ">>>>>>>>";
        pdf.objects[3].insert(2, "/Annots[81 0 R]");
        pdf.objects[80] = "<</FT/Tx/T(Name)/V(" + text + ")/Kids[81 0 R]>>";
        pdf.objects[81] =
            "<</Subtype/Widget/Parent 80 0 R/Rect[0 60 90 90]/DA(0 g /F 20 Tf)/DR<</Font<<" + own + ">>>>>>";
        pdf.objects[90] = "<</Type/Font/Subtype/Type1/BaseFont/Courier>>";
        pdf.objects[91] = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>";
        pdf.objects[92] = "<</Type/Font/Subtype/Type1/BaseFont/Times-Italic>>";
        return pdf.build();
    };
    // /F is Courier in the first and fourth form and Helvetica-Bold in the second. The third has
    // no /F at all, and in the fifth the widget means another font by it than the form does.
    const std::string sources[] = {formWith("one", "/F 90 0 R"), formWith("two", "/F 91 0 R/G 90 0 R"),
                                   formWith("three", "/G 90 0 R"), formWith("four", "/F 90 0 R"),
                                   formWith("five", "/F 91 0 R", "/F 92 0 R")};
    PDFDocument target;
    // The vector moves just the pointers when it grows, so the documents stay where they are while
    // the target has pages from them.
    std::vector<std::unique_ptr<LoadedFile>> files;
    for (const std::string& source : sources) {
        files.push_back(std::make_unique<LoadedFile>(source));
        addPages(target, files.back()->document);
    }
    const std::string merged = saved(target, false);
    int page = 0;
    for (const std::string& source : sources) {
        // A picture of each merged page is compared with that of its source, so it doesn't matter
        // which names the fonts get.
        EXPECT_EQ(picture(merged, ++page), picture(source, 1)) << page;
    }
    // The first and the fourth form have the same standard font with the name /F, so both keep this name.
    EXPECT_EQ(countOf(merged, "(0 g /F 20 Tf)"), 2);
}

// The catalog tells which layers are visible.
TEST(Merging, HiddenLayersStayHidden) {
    struct Case {
        const char* defaults;
        const char* seen;
    };
    // Page 1 is on layer 90 and page 2 on layer 91. The first row switches 91 off, so A1 is left.
    // The second hides all layers but 91, the third hides all of them, and the last has no
    // settings, so both are visible.
    constexpr Case cases[] = {{"/OFF[91 0 R]/Order[(All)[90 0 R 91 0 R 92 0 R]]", "A1 "},
                              {"/BaseState/OFF/ON[91 0 R]", "A2 "},
                              {"/BaseState/OFF/OFF[90 0 R]", ""},
                              {"", "A1 A2 "}};
    for (const Case& row : cases) {
        SCOPED_TRACE(row.defaults);
        PdfBuilder pdf = textPages("A", 2);
        for (const int page : {0, 1}) {
            const std::string number = std::to_string(page + 1);
            const std::string layer = std::to_string(90 + page) + " 0 R";
            pdf.objects[3 + 2 * page].insert(
                2, "/Resources<</Font<</F 50 0 R>>/Properties<</L " + layer + ">>>>");
            // The text stands between the marks that put it on the layer /L, so pdftotext leaves
            // it out when this layer is hidden.
            pdf.objects[4 + 2 * page] =
                streamObject("", "/OC /L BDC BT /F 20 Tf 20 40 Td (A" + number + ") Tj ET EMC");
            pdf.objects[90 + page] = "<</Type/OCG/Name(" + number + ")>>";
        }
        pdf.objects[92] = "<</Type/OCG/Name(elsewhere)>>";
        pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[90 0 R 91 0 R 92 0 R]/D<<" +
                         std::string(row.defaults) + ">>>>>>";
        LoadedFile a(pdf.build());
        LoadedFile same(pdf.build());
        for (const bool intoLoaded : {false, true}) {
            LoadedFile loaded(pdf.build());
            PDFDocument made;
            PDFDocument& target = intoLoaded ? loaded.document : made;
            addPages(target, a.document);
            addPages(target, same.document);
            std::string expected;
            // The visible words are expected once for each of the two added files, and once more
            // when the target has the same pages itself. For the first row this is "A1 A1 " or "A1
            // A1 A1 ".
            for (int i = intoLoaded ? 0 : 1; i < 3; ++i) {
                expected += row.seen;
            }
            for (int times = 0; times < 2; ++times) {
                const std::string file = saved(target, false);
                EXPECT_EQ(wordsOf(file), expected);
                // No page uses layer 92. Merging leaves it behind, but a target that has such a
                // layer of its own keeps it.
                EXPECT_EQ(countOf(file, "(elsewhere)"), intoLoaded ? 1 : 0);
            }
        }
    }
}

// Viewers can show or hide layers on their own, for example when the document is printed. Each row of the
// list /AS names the layers for one such occasion. Several rows may refer to the same array of layers.
TEST(Merging, RowsThatShareTheirLayers) {
    PdfBuilder pdf = textPages("A", 1);
    pdf.objects[3].insert(2, "/Resources<</Font<</F 50 0 R>>/Properties<</L 90 0 R>>>>");
    pdf.objects[90] = "<</Type/OCG/Name(Draft)/Usage<</Print<</PrintState/OFF>>>>>>";
    // The array contains the layer and itself, so following its elements without a check would
    // never end.
    pdf.objects[91] = "[90 0 R 91 0 R]";
    pdf.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[90 0 R]/D<</Order 91 0 R/AS["
        "<</Event/View/Category[/View]/OCGs 91 0 R>><</Event/Print/Category[/Print]/OCGs 91 0 R>>]"
        "/Locked[100 0 R]>>>>>>";
    // Each of these arrays names the next one twice.
    for (int number = 100; number < 125; ++number) {
        const std::string next = std::to_string(number + 1) + " 0 R ";
        // Written out, 25 arrays that each name the next one twice would give 2 to the power of
        // 25, more than 33 million, references to the array 125.
        pdf.objects[number] = "[" + next + next + "]";
    }
    pdf.objects[125] = "[90 0 R]";
    LoadedFile source(pdf.build());
    PDFDocument target;
    addPages(target, source.document);
    const std::string file = saved(target, false);
    EXPECT_LT(file.size(), 5'000'000U);
    LoadedFile merged(file);
    PDFDocument* const document = &merged.document;
    auto* const properties = entry<PDFDictionary>(document->getCatalog(), "/OCProperties", document);
    const auto* const rows =
        entry<PDFObjectArray>(entry<PDFDictionary>(properties, "/D", document), "/AS", document);
    ASSERT_TRUE(rows && rows->elements.size() == 2);
    for (const auto& row : rows->elements) {
        const auto* const layers =
            entry<PDFObjectArray>(followed<PDFDictionary>(row.get(), document), "/OCGs", document);
        // Both rows must keep the layer, and the reference of the array to itself must be gone. If
        // an array that was met in one row were skipped in the next, the second row would be
        // empty.
        EXPECT_TRUE(layers && layers->elements.size() == 1);
    }
}

// Output intents say what device colours mean on all pages, so they are only kept when all sources agree.
TEST(Merging, OutputIntentsThatAllSourcesShare) {
    const auto fileWith = [](const std::string& profile, const std::string& filter) {
        PdfBuilder pdf = textPages("A", 1);
        pdf.objects[1] =
            "<</Type/Catalog/Pages 2 0 R/OutputIntents[<</S/GTS_PDFA1"
            "/OutputConditionIdentifier(X)/DestOutputProfile 90 0 R>>]>>";
        pdf.objects[90] = streamObject("/N 4" + filter, profile);
        return pdf.build();
    };
    LoadedFile a(fileWith("profile", ""));
    // These digits are the word "profile" in hexadecimal. The bytes in the file differ from those
    // of the first source, but the unpacked data are the same, so the two intents count as equal.
    LoadedFile same(fileWith("70726F66696C65>", "/Filter/ASCIIHexDecode"));
    LoadedFile other(fileWith("another", ""));
    LoadedFile without(textPages("B", 1).build());
    for (LoadedFile* const second : {&same, &other, &without}) {
        PDFDocument target;
        addPages(target, a.document);
        addPages(target, second->document);
        const std::string file = saved(target, false);
        // A source without any intent doesn't agree either, so merging it removes the intent of
        // the other one.
        EXPECT_EQ(countOf(file, "/GTS_PDFA1"), second == &same ? 1 : 0);
        EXPECT_EQ(countOf(file, "profile"), second == &same ? 1 : 0);
    }
}

// A small file may name one profile many times, and the profile may unpack to much more than it has in the
// file. Such intents would fill the memory, so they are left out.
TEST(Merging, OutputIntentsDontFillTheMemory) {
    PdfBuilder pdf = textPages("A", 1);
    std::string intents;
    for (int i = 0; i < 10; ++i) {
        intents += "<</S/GTS_PDFA1/DestOutputProfile 90 0 R>>";
    }
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/OutputIntents[" + intents + "]>>";
    // Twenty million equal bytes pack into very little. Ten intents with this profile would unpack
    // to 200 million bytes if each were handled on its own.
    const auto packed = packWithFlate(std::vector<std::uint8_t>(20'000'000)).value();
    pdf.objects[90] = streamObject("/N 4/Filter/FlateDecode", std::string(packed.begin(), packed.end()));
    LoadedFile source(pdf.build());
    PDFDocument target;
    addPages(target, source.document);
    const std::string file = saved(target, false);
    EXPECT_EQ(wordsOf(file), "A1 ");
    EXPECT_EQ(countOf(file, "/GTS_PDFA1"), 0);
}

// Attached files belong to no page, so they come along with any page. No two of them get the same file name,
// or the same name in /EmbeddedFiles.
TEST(Merging, AttachedFilesComeAlong) {
    // Lists one file under "a" and the file "b.c.xml" under "x". The file name of the first and
    // the contents of both depend on the arguments, so the results show which source an entry came
    // from.
    const auto fileWith = [](const std::string& content, const std::string& other) {
        PdfBuilder pdf = textPages("A", 2);
        pdf.objects[1] =
            "<</Type/Catalog/Pages 2 0 R/AF[92 0 R 96 0 R]/Names<</EmbeddedFiles<</Kids[90 0 R 91 0 R]>>>>>>";
        pdf.objects[90] = "<</Limits[(a)(a)]/Names[(a)<</Type/Filespec/F(" + other + ")/EF<</F 94 0 R>>>>]>>";
        pdf.objects[91] = "<</Limits[(x)(x)]/Names[(x)92 0 R]>>";
        pdf.objects[92] =
            "<</Type/Filespec/F(b.c.xml)/UF<FEFF0062002E0063002E0078006D006C>/EF<</F 93 0 R>>"
            "/AFRelationship/Data>>";
        pdf.objects[93] = streamObject("/Type/EmbeddedFile", content);
        pdf.objects[94] = streamObject("/Type/EmbeddedFile", "of " + other);
        // The file "b.c.xml" is also attached to a note. The file "unlisted" isn't in /EmbeddedFiles.
        pdf.objects[3].insert(2, "/Annots[95 0 R]");
        pdf.objects[95] = "<</Subtype/FileAttachment/Rect[0 0 9 9]/P 3 0 R/FS 92 0 R>>";
        // This one uses the same contents as "b.c.xml". It can be reached only through /AF in the
        // catalog.
        pdf.objects[96] = "<</Type/Filespec/F(unlisted)/EF<</F 93 0 R>>>>";
        return pdf.build();
    };
    LoadedFile a(fileWith("one", "first"));
    LoadedFile b(fileWith("two", "second"));
    for (const bool intoLoaded : {false, true}) {
        LoadedFile loaded(intoLoaded ? fileWith("own", "third") : textPages("T", 1).build());
        PDFDocument made;
        PDFDocument& target = intoLoaded ? loaded.document : made;
        // Page 2 has no note, so these files come along although nothing on the page refers to
        // them. Both pages of the second source are added, but its files must come just once.
        EXPECT_TRUE(target.addPage(a.document.getPage(2)));
        EXPECT_TRUE(target.addPage(b.document.getPage(1)));
        EXPECT_TRUE(target.addPage(b.document.getPage(2)));
        for (int times = 0; times < 2; ++times) {
            const TemporaryFolder folder;
            const std::string file = saved(target, false);
            expectClean(file);
            writeFile(folder.file("a.pdf"), file);
            const auto contentOf = [&](const char* key) {
                return runTool({"qpdf", std::string("--show-attachment=") + key, folder.file("a.pdf")})
                    .output;
            };
            // The entry that came first keeps its name, and the target's own entries count as the
            // first. Later ones get " (2)" and " (3)". With two files in all, there is no "x (3)",
            // and the tool gives no contents for it.
            EXPECT_EQ(contentOf("a"), intoLoaded ? "of third" : "of first");
            EXPECT_EQ(contentOf("a (2)"), intoLoaded ? "of first" : "of second");
            EXPECT_EQ(contentOf("x"), intoLoaded ? "own" : "one");
            EXPECT_EQ(contentOf("x (2)"), intoLoaded ? "one" : "two");
            EXPECT_EQ(contentOf("x (3)"), intoLoaded ? "two" : "");
            const std::string names = runTool({"pdfdetach", "-list", folder.file("a.pdf")}).output;
            // In file names, the number goes before the last extension: the second "b.c.xml"
            // becomes "b.c (2).xml". The tool lists the files in the order of their keys, so those
            // under "a" come before those under "x".
            EXPECT_THAT(names, testing::HasSubstr(intoLoaded ? "1: third\n2: first\n3: second\n4: b.c.xml\n"
                                                               "5: b.c (2).xml\n6: b.c (3).xml\n"
                                                             : "1: first\n2: second\n3: b.c.xml\n"
                                                               "4: b.c (2).xml\n"));
            // The names, /AF and the note of a source all refer to the same file, which must stay
            // a single object in the result.
            EXPECT_EQ(countOf(file, "/AFRelationship"), intoLoaded ? 3 : 2);
            EXPECT_EQ(countOf(file, "(unlisted"), intoLoaded ? 3 : 2);
            LoadedFile result(file);
            const auto* const associated =
                entry<PDFObjectArray>(result.document.getCatalog(), "/AF", &result.document);
            ASSERT_NE(associated, nullptr);
            // Each document brings the two files of its own /AF, so two documents give 4 and three
            // give 6.
            EXPECT_EQ(associated->elements.size(), intoLoaded ? 6U : 4U);
        }
    }
}

// Each source is encrypted with another key and cipher than the target. Its texts and strings have
// to be decrypted with its own key and written the way the target needs them. Page words come from
// streams and bookmark titles from strings, so both kinds are checked.
TEST(Merging, ProtectedSourcesAndTargets) {
    const std::string plain = richFile("A").build();
    const std::string sources[] = {protectPdf(plain, "", "owner"),
                                   protectPdf(plain, "", "owner", {"128", "--use-aes=y"})};
    for (const int cipher : {ENCRYPT_NONE, ENCRYPT_RC4, ENCRYPT_AES}) {
        LoadedFile rc4(sources[0]);
        LoadedFile aes(sources[1]);
        LoadedFile target(cipher == ENCRYPT_NONE
                              ? textPages("T", 1).build()
                              : protectPdf(textPages("T", 1).build(), "", "owner",
                                           cipher == ENCRYPT_AES
                                               ? std::vector<std::string>{"128", "--use-aes=y"}
                                               : std::vector<std::string>{"128"}));
        addPages(target.document, rc4.document);
        addPages(target.document, aes.document);
        const std::string file = saved(target.document, false);
        EXPECT_EQ(wordsOf(file), "T1 A1 A2 A3 A1 A2 A3 ");
        EXPECT_EQ(outlineOf(file), "A: page 4 /Fit\nA: page 7 /Fit\n");
    }
}

// A small file can have one long field under thousands of numbers. Changing a copy for each number would fill
// gigabytes, so neither merging nor the deletion of a page does it.
TEST(Merging, FieldsWithThousandsOfNumbers) {
    // Thirty numbers are few enough to be merged properly. With 3000, each copy of the field would
    // have a list of 3001 kids, which makes about 9 million references, so saving has to throw a
    // Failure instead.
    for (const int count : {30, 3000}) {
        PdfBuilder pdf = textPages("A", 2);
        std::string fields, widgets;
        for (int i = 0; i < count; ++i) {
            const std::string field = std::to_string(100 + 2 * i) + " 0 R ";
            fields += field;
            widgets += std::to_string(101 + 2 * i) + " 0 R ";
            // Every even number is just a reference to the field 90, while the widgets, with the
            // odd numbers, each name a different one of these as their parent.
            pdf.objects[100 + 2 * i] = "90 0 R";
            pdf.objects[101 + 2 * i] = "<</Subtype/Widget/Rect[0 0 9 9]/Parent " + field + ">>";
        }
        pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</DA(/F 9 Tf)/Fields[" + fields + "]>>>>";
        pdf.objects[5].insert(2, "/Annots[" + widgets + "]");
        pdf.objects[90] = "<</FT/Tx/T(a)/Kids[" + widgets + "91 0 R]>>";
        pdf.objects[91] = "<</T(hidden)>>";
        LoadedFile source(pdf.build());
        PDFDocument merged;
        addPages(merged, source.document);
        LoadedFile deleting(pdf.build());
        // All widgets are on page 2, so deleting it has to remove them from the same field that
        // merging has to copy. A second loaded file is used, as this changes the document.
        EXPECT_TRUE(deleting.document.deletePage(2));
        for (PDFDocument* const document : {&merged, &deleting.document}) {
            if (count == 30) {
                EXPECT_EQ(countOf(saved(*document, false), "(hidden)"), 1);
            } else {
                EXPECT_THROW(saved(*document, false), Failure);
            }
        }
    }
}

TEST(Merging, CirclesAndDepth) {
    PdfBuilder pdf = textPages("A", 1);
    constexpr int depth = 100'000;
    // The page refers to itself, and the two notes refer to each other. Copying must notice what
    // it has already copied, or it would never end.
    pdf.objects[3].insert(2, "/P 3 0 R/Annots[100 0 R 101 0 R]");
    pdf.objects[100] = "<</Subtype/Text/Rect[0 0 9 9]/IRT 101 0 R/P 3 0 R>>";
    pdf.objects[101] = "<</Subtype/Text/Rect[0 0 9 9]/IRT 100 0 R/Deep 102 0 R>>";
    for (int i = 102; i < 102 + depth; ++i) {
        // This makes a chain of 100,000 objects, each reachable only through the one before.
        // Copying them with a nested call for each level could use up the stack.
        pdf.objects[i] = "<</Deep " + std::to_string(i + 1) + " 0 R>>";
    }
    pdf.objects[102 + depth] = "(the end)";
    LoadedFile source(pdf.build());
    PDFDocument target;
    addPages(target, source.document);
    const std::string file = saved(target, false);
    EXPECT_EQ(wordsOf(file), "A1 ");
    // The last object of the chain must arrive, which shows that the copying didn't stop at some
    // depth, and it must be there just once.
    EXPECT_EQ(countOf(file, "(the end)"), 1);
}
