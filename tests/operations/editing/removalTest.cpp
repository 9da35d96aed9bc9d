// After something was deleted, the new file has nothing left of it, and nothing else is missing. This is
// tested with plain and protected files, and also when the new file is arranged for the web.

#include <gmock/gmock.h>

#include "openToolkit.h"
#include "operations/editing/editItem.h"
#include "operations/settings/fileInfo.h"
#include "support/pdfBuilder.h"
#include "support/protectedPdf.h"
#include "support/qpdfCheck.h"

using namespace QMPlexaCP;
using testing::AllOf;
using testing::AnyOf;
using testing::HasSubstr;
using testing::Not;

namespace {

// Page 1 has notes, an attached file and widgets of fields. Page 2 has a picture, a note and other widgets of
// fields. The texts in the file say what they belong to, such as "second-page".
std::string source() {
    PdfBuilder pdf = PdfBuilder::withPages(2);
    pdf.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[40 0 R 41 0 R 43 0 R 45 0 R 48 0 R]/CO[40 0 "
        "R]/XFA[(datasets)63 0 R]>>/MarkInfo<</Marked "
        "true>>"
        "/StructTreeRoot 50 0 R/Names<</Dests<</Kids[60 0 R 61 0 R]>>>>/Dests<</second-page[5 0 R/Fit]"
        "/first-place[3 0 R/Fit]>>>>";
    pdf.objects[3] =
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 4 0 R/StructParents 0/Annots[10 0 R 11 0 R "
        "12 0 R "
        "13 0 R 14 0 R 15 0 R 16 0 R 42 0 R 47 0 R 49 0 R 17 0 R]>>";
    pdf.objects[4] = streamObject("", "%first-page");
    pdf.objects[5] =
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents[6 0 R]/StructParents "
        "1/Resources<</XObject<</X 30 0 R"
        ">>>>/Annots[31 0 R 40 0 R 44 0 R 46 0 R 48 0 R]>>";
    pdf.objects[6] = streamObject("", "/X Do %second-page");
    const auto note = [](const std::string& entries) {
        return "<</Type/Annot/Rect[0 0 9 9]/F 4" + entries + ">>";
    };
    pdf.objects[10] = note("/Subtype/Text/Contents(the-note)/P 3 0 R/Popup 11 0 R/AP<</N 20 0 R>>");
    pdf.objects[11] = note("/Subtype/Popup/Parent 10 0 R");
    pdf.objects[12] = note("/Subtype/Text/Contents(the-note: reply)/IRT 10 0 R");
    pdf.objects[13] = note("/Subtype/Text/Contents(the-note: reply to it)/IRT 12 0 R");
    pdf.objects[14] = note("/Subtype/Text/Contents(other-note)/AP<</N 21 0 R>>");
    pdf.objects[15] = note("/Subtype/Text/Contents(other-note: reply)/IRT 14 0 R");
    pdf.objects[16] = note("/Subtype/FileAttachment/Contents(the-file)/FS<</F(a)/EF<</F 22 0 R>>>>");
    pdf.objects[17] = note("/Subtype/Popup/Parent 31 0 R");  // the window of note 31, which is on page 2
    pdf.objects[20] = streamObject("/Subtype/Form/BBox[0 0 9 9]", "%the-note");
    pdf.objects[21] = streamObject("/Subtype/Form/BBox[0 0 9 9]", "%other-note");
    pdf.objects[22] = streamObject("/Type/EmbeddedFile", "the-file");
    pdf.objects[30] = streamObject("/Subtype/Form/BBox[0 0 9 9]", "%second-page");
    pdf.objects[31] = note("/Subtype/Highlight/Contents(second-page)");
    pdf.objects[40] = note("/Subtype/Widget/FT/Tx/T(a)/V(second-page)/StructParent 2");
    pdf.objects[41] = "<</FT/Tx/T(b)/V(shared-field)/Kids[42 0 R 44 0 R]>>";
    pdf.objects[42] = note("/Subtype/Widget/Parent 41 0 R/StructParent 3");
    pdf.objects[43] = "<</FT/Tx/T(c)/V(hidden-field)>>";  // nobody sees it
    pdf.objects[44] = note("/Subtype/Widget/Parent 41 0 R/MK<</CA(second-page)>>");
    pdf.objects[45] = "<</FT/Tx/T(d)/V(copied-field)/Kids[46 0 R]>>";
    pdf.objects[46] = note("/Subtype/Widget/Parent 45 0 R");
    pdf.objects[47] = pdf.objects[46];  // a copy of widget 46; the field's /Kids doesn't list the copy
    // A field that is also its own widget, and has another widget on page 1.
    pdf.objects[48] = note("/Subtype/Widget/FT/Tx/T(e)/V(own-widget)/Kids[49 0 R]");
    pdf.objects[49] = note("/Subtype/Widget/Parent 48 0 R");
    pdf.objects[50] =
        "<</Type/StructTreeRoot/K 51 0 R/ParentTree<</Nums[0[52 0 R]1[53 0 R 54 0 R]"
        "2 56 0 R 3 57 0 R]>>>>";
    pdf.objects[51] = "<</S/Document/P 50 0 R/K[52 0 R 55 0 R 54 0 R 56 0 R 57 0 R 58 0 R]>>";
    pdf.objects[52] = "<</S/Figure/P 51 0 R/Pg 3 0 R/K 0/Alt(first-figure)>>";
    pdf.objects[53] = "<</S/Figure/P 55 0 R/Pg 5 0 R/K 0/Alt(second-page)>>";
    pdf.objects[54] =
        "<</S/P/P 51 0 R/K[<</Type/MCR/Pg 3 0 R/MCID 1>><</Type/MCR/Pg 5 0 R/MCID "
        "1/Of(second-page)>>]/Alt(both-pages)>>";
    pdf.objects[55] = "<</S/Sect/P 51 0 R/T(second-page)/K[53 0 R]>>";
    pdf.objects[56] = "<</S/Form/P 51 0 R/Pg 5 0 R/K<</Type/OBJR/Obj 40 0 R>>/Alt(second-page)>>";
    pdf.objects[57] = "<</S/Form/P 51 0 R/K[<</Type/OBJR/Pg 3 0 R/Obj 42 0 R>>]/Alt(first-field)>>";
    // Pictures that no contents belong to; LibreOffice writes such elements.
    pdf.objects[58] = "<</S/P/P 51 0 R/K[59 0 R 62 0 R]>>";
    pdf.objects[59] = "<</S/Figure/P 58 0 R/Pg 3 0 R/Alt(first-picture)>>";
    pdf.objects[62] = "<</S/Figure/P 58 0 R/Pg 5 0 R/K[]/Alt(picture of second-page)>>";
    pdf.objects[60] = "<</Limits[(a)(first-name)]/Names[(a)[3 0 R/Fit](first-name)<</D[3 0 R/Fit]>>]>>";
    pdf.objects[61] = "<</Limits[(second-page)(z)]/Names[(second-page)<</D[5 0 R/Fit]>>(z)[3 0 R/Fit]]>>";
    pdf.objects[63] = streamObject("", "<form>values on first-page and second-page</form>");
    return pdf.build();
}

// Returns the file decrypted and with its streams unpacked, so that the result has all texts that somebody
// with the password can read.
std::string unpacked(const std::string& file, const std::string& password) {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), file);
    return runTool({"qpdf", "--password=" + password, "--decrypt", "--stream-data=uncompress",
                    "--object-streams=disable", "--preserve-unreferenced", folder.file("in.pdf"), "-"})
        .output;
}

std::string edited(const std::string& file, const QmEditItem& edits, const QmFileInfo& settings) {
    std::istringstream in(file);
    std::ostringstream out;
    QmToolkit().editPDF(in, "owner", out, edits, settings);
    return out.str();
}

std::string withoutNote(const std::string& file, const std::string& text, const QmFileInfo& settings) {
    OpenToolkit open(file, "owner");
    QmAnnotInfo info;
    for (bool isFound = open.toolkit.enumAnnot(1, info); isFound; isFound = open.toolkit.nextAnnot(info)) {
        if (info.getCommContents() == text) {
            EXPECT_TRUE(open.toolkit.deleteAnnot(1, info));
            return open.write(settings);
        }
    }
    return "no such note";
}

}  // namespace

TEST(Removal, LeavesNothing) {
    using Remove = std::string (*)(const std::string& file, const QmFileInfo& settings);
    const struct {
        std::vector<const char*> gone, kept;
        Remove remove;
    } cases[] = {
        {{"the-note"},
         {"first-page", "second-page", "other-note: reply", "the-file", "<form>"},
         [](const std::string& file, const QmFileInfo& settings) {
             return withoutNote(file, "the-note", settings);
         }},
        {{"the-file"},
         {"first-page", "second-page", "other-note: reply", "the-note: reply to it"},
         [](const std::string& file, const QmFileInfo& settings) {
             return withoutNote(file, "the-file", settings);
         }},
        {{"the-note", "the-file", "other-note"},
         {"first-page", "second-page"},
         [](const std::string& file, const QmFileInfo& settings) {
             QmEditItem edits;
             edits.deleteAllAnnots(1);
             return edited(file, edits, settings);
         }},
        {{"second-page"},
         {"first-page", "first-figure", "first-picture", "first-field", "first-name", "first-place",
          "both-pages", "shared-field", "hidden-field", "copied-field", "own-widget", "other-note: reply",
          "the-file"},
         [](const std::string& file, const QmFileInfo& settings) {
             QmEditItem edits;
             edits.deletePage(2);
             return edited(file, edits, settings);
         }},
        {{"first-page", "first-figure", "first-picture", "first-field", "first-name", "first-place",
          "the-note", "the-file", "other-note"},
         {"picture of second-page", "both-pages", "shared-field", "own-widget"},
         [](const std::string& file, const QmFileInfo& settings) {
             QmEditItem edits;
             edits.deletePage(1);
             return edited(file, edits, settings);
         }},
    };
    const std::string plain = source();
    for (const std::string& file : {plain, protectPdf(plain, "user", "owner")}) {
        for (const bool isOptimized : {false, true}) {
            QmFileInfo settings;
            settings.setDocInfo(false);
            settings.setEncryption(false);
            settings.setWebOptimize(isOptimized);
            for (const auto& c : cases) {
                SCOPED_TRACE(std::string(c.gone.front()) + (isOptimized ? ", web" : ""));
                const std::string result = c.remove(file, settings);
                expectClean(result, "owner");
                const std::string found = unpacked(result, "owner");
                for (const char* const word : c.gone) {
                    EXPECT_THAT(found, Not(HasSubstr(word)));
                }
                for (const char* const word : c.kept) {
                    EXPECT_THAT(found, HasSubstr(word));
                }
            }
        }
    }
}

// Deleting a note also deletes the replies to it. Somebody who has listed all annotations may then delete one
// after the other. This must succeed once for each of them, also for a reply that is already gone.
TEST(Removal, OfListedNotesMayNameTheirReplies) {
    OpenToolkit open(source(), "owner");
    std::vector<QmAnnotInfo> listed;
    QmAnnotInfo info;
    for (bool isFound = open.toolkit.enumAnnot(1, info); isFound; isFound = open.toolkit.nextAnnot(info)) {
        listed.push_back(info);
    }
    ASSERT_EQ(listed.size(), 6U);
    QmEditItem edits;
    for (const QmAnnotInfo& each : listed) {
        edits.deleteAnnot(1, each);
        EXPECT_FALSE(open.toolkit.deleteAnnot(2, each));
        EXPECT_TRUE(open.toolkit.deleteAnnot(1, each));
        EXPECT_FALSE(open.toolkit.deleteAnnot(1, each));
    }
    for (const std::string& result : {open.write(), edited(source(), edits, {})}) {
        EXPECT_THAT(unpacked(result, ""), Not(AnyOf(HasSubstr("-note"), HasSubstr("the-file"))));
    }
}

TEST(Removal, LeavesRepliesToANoteThatOnlyChangesItsKind) {
    OpenToolkit open(source(), "owner");
    QmAnnotInfo note;
    ASSERT_TRUE(open.toolkit.enumAnnot(1, note));
    for (const ANNOT_TYPE type : {ANNOT_TYPE_STAMP, ANNOT_TYPE_TEXT}) {
        note.setAnnotType(type);
        ASSERT_TRUE(open.toolkit.modifyAnnot(1, note));
        const std::string found = unpacked(open.write(), "");
        EXPECT_THAT(found, AllOf(HasSubstr("the-note: reply)"), HasSubstr("the-note: reply to it")));
    }
    EXPECT_TRUE(open.toolkit.deleteAnnot(1, note));
    EXPECT_THAT(unpacked(open.write(), ""),
                AllOf(HasSubstr("other-note: reply"), Not(HasSubstr("the-note"))));
}

// Programs that put documents together often copy links and notes along with second copies of pages, which
// stand outside the page tree. After a deletion, links lead to the pages that people see.
TEST(Removal, LeavesNoSecondCopiesOfPages) {
    PdfBuilder pdf = PdfBuilder::withPages(3);
    pdf.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/Names<</Dests<</Names[(name of second-page)[20 0 R/Fit]"
        "(third-name)[21 0 R/Fit]]>>/Templates<</Names[(t)24 0 R]>>>>>>";
    pdf.objects[3].insert(2, "/Annots[10 0 R 11 0 R 12 0 R 13 0 R]");
    pdf.objects[6] = streamObject("", "%second-page");
    pdf.objects[8] = streamObject("", "%third-page");
    pdf.objects[10] = "<</Subtype/Link/Rect[0 0 9 9]/P 22 0 R/Dest[20 0 R/Fit]>>";
    pdf.objects[11] = "<</Subtype/Link/Rect[0 0 9 9]/P 22 0 R/A<</S/GoTo/D[21 0 R/Fit]>>>>";
    pdf.objects[12] = "<</Subtype/Link/Rect[0 0 9 9]/P 22 0 R/Dest[23 0 R/Fit]>>";
    pdf.objects[13] = "<</Subtype/Text/Rect[0 0 9 9]/P 22 0 R/Contents(the-note)>>";
    const std::string page = "<</Type/Page/MediaBox[0 0 200 100]/Resources<<>>/Contents ";
    pdf.objects[14] = streamObject("", "%second-page");
    pdf.objects[15] = pdf.objects[13];
    pdf.objects[16] = streamObject("", "%page-of-a-stranger");
    pdf.objects[17] = streamObject("", "%the-template");
    pdf.objects[20] = page + "14 0 R>>";
    pdf.objects[21] = page + "8 0 R>>";
    pdf.objects[22] = page + "4 0 R/Annots[10 0 R 11 0 R 12 0 R 15 0 R]>>";
    pdf.objects[23] = page + "16 0 R>>";
    pdf.objects[24] = page + "17 0 R>>";
    const std::string file = pdf.build();

    const struct {
        void (*edit)(QmEditItem& edits);
        std::vector<const char*> gone, kept;
        std::vector<int> links;  // the pages to which the links on page 1 lead; 0 for none
    } cases[] = {
        {[](QmEditItem& edits) { edits.deletePage(2); },
         {"second-page", "page-of-a-stranger"},
         {"third-page", "third-name", "the-note", "the-template"},
         {0, 2, 0}},
        {[](QmEditItem& edits) { edits.deletePage(3); },
         {"third-page", "third-name", "page-of-a-stranger"},
         {"name of second-page", "the-note", "the-template"},
         {2, 0, 0}},
        {[](QmEditItem& edits) {
             edits.rotatePage(2, PAGE_ROTATE_QUARTER, VALUE_RELATIVE);
             edits.deleteAllAnnots(1);
         },
         {"the-note", "page-of-a-stranger"},
         {"third-page", "name of second-page", "the-template"},
         {}},
        {[](QmEditItem& edits) { edits.rotatePage(2, PAGE_ROTATE_QUARTER, VALUE_RELATIVE); },
         {},
         {"page-of-a-stranger", "the-template"},
         {0, 0, 0}},
    };
    for (const bool isOptimized : {false, true}) {
        QmFileInfo settings;
        settings.setDocInfo(false);
        settings.setWebOptimize(isOptimized);
        for (const auto& c : cases) {
            SCOPED_TRACE(std::to_string(&c - cases) + (isOptimized ? ", web" : ""));
            QmEditItem edits;
            c.edit(edits);
            const std::string result = edited(file, edits, settings);
            expectClean(result);
            const std::string found = unpacked(result, "");
            for (const char* const word : c.gone) {
                EXPECT_THAT(found, Not(HasSubstr(word)));
            }
            for (const char* const word : c.kept) {
                EXPECT_THAT(found, HasSubstr(word));
            }
            OpenToolkit open(result);
            std::vector<int> links;
            QmAnnotInfo info;
            for (bool isFound = open.toolkit.enumAnnot(1, info); isFound;
                 isFound = open.toolkit.nextAnnot(info)) {
                if (info.getAnnotType() == ANNOT_TYPE_LINK) {
                    links.push_back(info.getLinkPage());
                }
            }
            EXPECT_EQ(links, c.links);
        }
    }
}
