// Many programs write one list of pictures for all pages. When a page is deleted or left out, the file must
// lose the pictures that only this page showed, and no others.

#include <gtest/gtest.h>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/document/savedDocument.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/page/page.h"
#include "support/pdfBuilder.h"

using namespace PDF_Base;

TEST(SharedPictures, GoWithTheirPages) {
    const std::string list = "<</A 60 0 R/B 61 0 R/C 62 0 R/D 63 0 R/E 64 0 R/F 65 0 R>>";
    const std::string font = "<</Type/Font/Subtype/Type3/Resources<<>>/CharProcs<</a 72 0 R>>>>";
    struct Case {
        std::string nodeEntries;
        std::string pageEntries;
        const char* contents;  // of the first page
        bool isReadable = true;
        std::string formEntries = {};  // of the form "/A", which the first page draws
        const char* formContents = "/D Do";
    };
    const Case cases[] = {
        {"", "/Resources 50 0 R", "/A Do /C Do"},
        {"", "/Resources<</XObject 51 0 R>>", "/A Do /C Do"},
        {"", "/Resources<</XObject" + list + ">>", "/A Do/C Do"},
        {"/Resources<</XObject" + list + ">>", "", "/A Do /C Do"},
        {"", "/Resources 50 0 R", "/A Do /#43 Do"},  // "#43" is an escaped "C"
        {"", "/Resources 50 0 R", "/A Do /C Do", true, "/Resources<</ProcSet[/PDF]>>"},
        {"", "/Resources 50 0 R", "/A Do /C Do", true, "/Resources<</XObject<</X 62 0 R>>>>"},
        {"", "/Resources 50 0 R", "/A Do /C Do", true, "/Resources<<>>", "/#44 Do"},
        {"", "/Resources 50 0 R", "/A Do /C Do", false, "/Resources<<>>/Filter/Unknown"},
        {"", "/Resources 50 0 R", "/A Do /C Do", true, "/Resources<</Font<</F" + font + ">>>>", "/F 9 Tf"},
    };
    const auto form = [](const std::string& entries, const std::string& contents) {
        return streamObject("/Type/XObject/Subtype/Form/BBox[0 0 9 9]" + entries, contents);
    };
    for (const Case& row : cases) {
        SCOPED_TRACE(row.nodeEntries + row.pageEntries + row.contents + row.formEntries);
        PdfBuilder pdf = PdfBuilder::withPages(3);
        pdf.objects[2] = "<</Type/Pages/Count 3/Kids[3 0 R 5 0 R 7 0 R]" + row.nodeEntries + ">>";
        for (const int page : {3, 5, 7}) {
            pdf.objects[page] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents " +
                                std::to_string(page + 1) + " 0 R" + row.pageEntries +
                                (page == 3 ? "/Annots[70 0 R]>>" : ">>");
        }
        pdf.objects[4] = streamObject("", row.contents);
        pdf.objects[6] = streamObject("", "/B Do /C Do /D Do /E Do");
        pdf.objects[8] = streamObject("", "");
        // The document's form often has the same list as the pages.
        pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[]/DR 50 0 R>>>>";
        pdf.objects[50] = "<</XObject 51 0 R>>";
        pdf.objects[51] = list;
        pdf.objects[60] = form(row.formEntries, std::string(row.formContents) + " %first");
        pdf.objects[61] = form("/Resources<</XObject<</A 66 0 R>>>>", "/A Do %second");
        pdf.objects[62] = form("/Resources<<>>", "%both");
        pdf.objects[63] = form("/Resources<<>>", "%in-first");
        pdf.objects[64] = form("/Resources<<>>", "%in-note");
        pdf.objects[65] = form("/Resources<<>>", "%nowhere");
        pdf.objects[66] = form("/Resources<<>>", "%in-second");
        pdf.objects[70] = "<</Type/Annot/Subtype/Stamp/Rect[0 0 9 9]/AP<</N 71 0 R>>>>";
        pdf.objects[71] = form("/Resources<</XObject<</P 64 0 R>>>>", "/P Do");
        pdf.objects[72] = streamObject("", "/D Do");  // the letter "a" of `font`
        OpenDocument deleting(pdf.build());
        ASSERT_TRUE(deleting.document.deletePage(2));
        OpenDocument source(pdf.build());
        PDFDocument merged;
        for (const int page : {1, 3}) {
            ASSERT_TRUE(merged.addPage(source.document.getPage(page)));
        }
        for (PDFDocument* const document : {&deleting.document, &merged}) {
            const std::string file = saved(*document, false);
            expectClean(file);
            for (const char* const kept : {"%first", "%both", "%in-first", "%in-note", "%nowhere"}) {
                EXPECT_NE(file.find(kept), std::string::npos) << kept;
            }
            for (const char* const gone : {"%second", "%in-second"}) {
                EXPECT_EQ(file.find(gone) == std::string::npos, row.isReadable) << gone;
            }
        }
    }
}

// Somebody draws on pages that were added from another document. Each page then gets a list of its own, and
// thousands of long lists would fill the disk. The page draws "/P0", which draws "/P1" of the page's list,
// and "/P2" is drawn by a stamp. Programs draw the pictures of a letterhead by their names, so short lists
// stay whole. So do lists beside long contents: reading these for each page could take minutes.
TEST(SharedPictures, AreOnlyThoseThatAnAddedPageNeeds) {
    const struct {
        int count;
        std::size_t contents;
        int needed;
    } cases[] = {{200, 9, 200}, {201, 9, 3}, {201, 99'999, 201}};
    for (const auto& [count, contents, needed] : cases) {
        for (const bool isDirect : {false, true}) {
            SCOPED_TRACE(std::to_string(needed) + (isDirect ? " direct" : ""));
            PdfBuilder pdf = PdfBuilder::withPages(2);
            std::string list;
            for (int i = 0; i < count; ++i) {
                list += "/P" + std::to_string(i) + " " + std::to_string(100 + i) + " 0 R";
                pdf.objects[100 + i] = streamObject("/Subtype/Form/BBox[0 0 9 9]", i == 0 ? "/P1 Do" : "");
            }
            pdf.objects[50] = "<</XObject" + (isDirect ? "<<" + list + ">>" : " 51 0 R") + ">>";
            pdf.objects[51] = "<<" + list + ">>";
            pdf.objects[60] = "<</Subtype/Stamp/Rect[0 0 9 9]/AP<</N 61 0 R>>>>";
            pdf.objects[61] = streamObject("/Subtype/Form/BBox[0 0 9 9]", "/P2 Do");
            pdf.objects[3].insert(2, "/Resources 50 0 R/Annots[60 0 R]");
            pdf.objects[4] = streamObject("", "/P0 Do" + std::string(contents, ' '));
            OpenDocument source(pdf.build());
            PDFDocument numbered;
            ASSERT_TRUE(numbered.addPage(source.document.getPage(1)));
            auto* const own = entry<PDFDictionary>(numbered.getPage(1)->getResource(), "/XObject");
            EXPECT_EQ(own->size(), needed);
            EXPECT_TRUE(own->getValueOf("/P0") && own->getValueOf("/P1") && own->getValueOf("/P2"));
        }
    }
}

// In a small file, thousands of pages can have very long contents. Reading them all would take hours, so the
// search for pictures that nobody needs ends early, and all pictures stay.
TEST(SharedPictures, StayWhenContentsTakeTooLong) {
    constexpr int count = 60;
    for (const bool isShort : {false, true}) {
        SCOPED_TRACE(isShort);
        PdfBuilder pdf = PdfBuilder::withPages(count);
        std::vector<std::uint8_t> text = {'/', 'A', ' ', 'D', 'o'};
        text.resize(isShort ? 100 : 8 << 20, ' ');
        const auto contents = packWithFlate(text);
        ASSERT_TRUE(contents);
        for (int page = 0; page < count; ++page) {
            pdf.objects[3 + 2 * page] =
                "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Resources 500 0 R/Contents " +
                std::string(page == 0 ? "502" : "501") + " 0 R>>";
        }
        pdf.objects[500] = "<</XObject<</A 503 0 R/B 504 0 R>>>>";
        pdf.objects[501] =
            streamObject("/Filter/FlateDecode", std::string(contents->begin(), contents->end()));
        pdf.objects[502] = streamObject("", "/B Do");
        pdf.objects[503] = streamObject("/Type/XObject/Subtype/Form/BBox[0 0 9 9]", "%kept");
        pdf.objects[504] = streamObject("/Type/XObject/Subtype/Form/BBox[0 0 9 9]", "%deleted");
        OpenDocument source(pdf.build());
        ASSERT_TRUE(source.document.deletePage(1));
        const std::string file = saved(source.document, false);
        EXPECT_NE(file.find("%kept"), std::string::npos);
        EXPECT_EQ(file.find("%deleted") == std::string::npos, isShort);
    }
}
