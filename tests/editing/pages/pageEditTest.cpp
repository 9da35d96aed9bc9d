// The tests of QmToolkit cover most edits of pages. This file has cases that they leave out. For example,
// QmToolkit can't add pages of another document between two edits.

#include <gtest/gtest.h>

#include <functional>
#include <limits>
#include <sstream>

#include "contents/pageContents.h"
#include "contents/pageForm.h"
#include "contents/rectangle.h"
#include "editing/pages/pageEdit.h"
#include "pdfbase/document/document.h"
#include "pdfbase/page/page.h"
#include "support/pdfBuilder.h"
#include "support/shownPages.h"

using namespace PDF_Base;

// The contents of the added pages end with another scale, which must not apply to what is drawn later. An
// added page often has the same address in memory as the page that was deleted before. The editor must not
// take one page for the other.
TEST(PageEdit, DrawsAlikeOnPagesThatReplaceDeletedOnes) {
    PdfBuilder scaled = PdfBuilder::withPages(1);
    scaled.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R>>";
    scaled.objects[4] = streamObject("", "0.1 0 0 0.1 0 0 cm");
    std::istringstream file(PdfBuilder::withPages(1).build()), otherFile(scaled.build());
    PDFDocument document, other;
    ASSERT_EQ(document.load(file), LOAD_DONE);
    ASSERT_EQ(other.load(otherFile), LOAD_DONE);
    ASSERT_TRUE(document.addPage(other.getPage(1)));
    PDFPageEdit::CPDFPageEdit editor(document);
    for (const bool isLast : {false, true}) {
        ASSERT_TRUE(document.addPage(other.getPage(1)));
        ASSERT_TRUE(editor.FillRect(3, Rectangle(20, 20, 180, 180, 0), Color::RED, Color::RED));
        ASSERT_TRUE(isLast || editor.deletePage(3));
    }
    std::ostringstream result;
    document.save(result, false);
    EXPECT_EQ(colorAt(picture(result.str(), 3), 100, 100), "ff0000");
}

TEST(PageEdit, WritesNoFontForAStringThatIsRefused) {
    constexpr float infinite = std::numeric_limits<float>::infinity();
    std::istringstream file(PdfBuilder::withPages(1).build());
    PDFDocument document;
    ASSERT_EQ(document.load(file), LOAD_DONE);
    PDFPageEdit::CPDFPageEdit editor(document);
    const Rectangle box(20, 20, 180, 180, 0);
    PDFPageEdit::CFontInfo font;
    EXPECT_FALSE(editor.WriteString(2, box, font, 0, u"a"));
    EXPECT_FALSE(editor.WriteString(1, Rectangle(infinite, 20, infinite, 180, 0), font, 0, u"a"));
    font.size = infinite;
    EXPECT_FALSE(editor.WriteString(1, box, font, 0, u"a"));
    std::ostringstream result;
    document.save(result, false);
    EXPECT_EQ(result.str().find("/Font"), std::string::npos);
}

// A letterhead is added to several letters. What one letter does with its page leaves the letterhead and the
// other letters as they are. The page inherits its font, and refers to its resources and annotations.
TEST(PageEdit, ChangesAnAddedPageInItsDocumentOnly) {
    PdfBuilder pdf = PdfBuilder::withPages(2);
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[30 0 R]/DA(/F 10 Tf)>>>>";
    pdf.objects[3] =
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Resources 10 0 R/Contents 4 0 R/Annots 12 0 R>>";
    pdf.objects[4] = streamObject("", "BT /F 20 Tf 20 40 Td (Letterhead) Tj ET");
    pdf.objects[10] = "<</Font 11 0 R>>";
    pdf.objects[11] = "<</F 20 0 R>>";
    pdf.objects[12] = "[13 0 R 14 0 R 15 0 R 30 0 R]";
    pdf.objects[13] = "<</Type/Annot/Subtype/Text/Rect[20 20 40 40]/Contents(a note)/P 3 0 R/Popup 14 0 R>>";
    pdf.objects[14] = "<</Type/Annot/Subtype/Popup/Rect[50 20 90 40]/Parent 13 0 R/P 3 0 R>>";
    pdf.objects[15] = "<</Type/Annot/Subtype/Link/Rect[20 120 40 140]/P 3 0 R/Dest[3 0 R/XYZ 20 100 0]>>";
    pdf.objects[20] = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>";
    pdf.objects[30] = "<</Type/Annot/Subtype/Widget/FT/Tx/T(Customer)/V(Jones)/Rect[120 20 180 40]/P 3 0 R>>";
    std::istringstream file(pdf.build());
    PDFDocument letterhead;
    ASSERT_EQ(letterhead.load(file), LOAD_DONE);
    const auto saved = [](PDFDocument& document) {
        std::ostringstream result;
        document.save(result, false);
        return result.str();
    };
    const auto withoutDates = [&](PDFDocument& document) {
        const std::string result = saved(document);
        return result.substr(0, result.find("/ModDate"));
    };
    const std::string before = withoutDates(letterhead);
    PDFDocument other;
    ASSERT_TRUE(other.addPage(letterhead.getPage(1)));
    ASSERT_TRUE(other.getPage(1));
    const std::string untouched = withoutDates(other);

    PDFPageEdit::CFontInfo font;
    font.size = 12;
    const struct {
        const char* name;
        std::function<void(PDFDocument&, PDFPageEdit::CPDFPageEdit&)> change;
        std::vector<std::string> present;  // in the saved letter
        std::vector<std::string> absent;
    } cases[] = {
        {"write",
         [&](auto&, auto& editor) {
             EXPECT_TRUE(editor.WriteString(1, Rectangle(20, 100, 180, 120, 0), font, 0, u"Ms Green"));
         },
         {"(a note)", "/XYZ 20 100 0 ]", "/Rect [20 20 40 40 ]", "/Rect [120 20 180 40 ]"},
         {}},
        {"resize",
         [](auto&, auto& editor) { EXPECT_TRUE(editor.setPageSize(1, 100, 100)); },
         {"/Rect [10 10 20 20 ]", "/Rect [10 60 20 70 ]", "/Rect [60 10 90 20 ]", "/XYZ 10 50 0 ]"},
         {"/Rect [20 20 40 40 ]", "/Rect [120 20 180 40 ]"}},
        {"turn",
         [](auto&, auto& editor) { EXPECT_TRUE(editor.setPageRotation(1, 90, false)); },
         {"/Rotate 90", "(a note)"},
         {"/Rotate 0"}},
        {"erase",
         [](auto& letter, auto&) {
             EXPECT_TRUE(letter.getPage(1)->initAnnotation());
             EXPECT_TRUE(letter.getPage(1)->eraseAnnotation());
         },
         {"(Customer)"},
         {"(a note)", "/Popup", "/Link"}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        std::string first;
        for (int letters = 0; letters < 2; ++letters) {
            PDFDocument letter;
            ASSERT_TRUE(letter.addPage(letterhead.getPage(1)));
            PDFPageEdit::CPDFPageEdit editor(letter);
            c.change(letter, editor);
            const std::string result = saved(letter);

            for (const std::string& text : c.present) {
                EXPECT_NE(result.find(text), std::string::npos) << text;
            }
            for (const std::string& text : c.absent) {
                EXPECT_EQ(result.find(text), std::string::npos) << text;
            }
            EXPECT_NE(result.find("/Fields ["), std::string::npos);
            EXPECT_EQ(shownBy(result)[0].find("Letterhead") != std::string::npos, true);
            EXPECT_EQ(withoutDates(letterhead), before);
            EXPECT_EQ(withoutDates(other), untouched);
            if (letters == 0) {
                first = picture(result, 1);
            } else {
                EXPECT_TRUE(picture(result, 1) == first);
            }
        }
    }
}

// Each letter has a name in an embedded font. All letters are then put into one document, the first of them
// also as a picture on a page. The second document doesn't hold the letterhead itself, and the third one
// doesn't hold the letters.
TEST(PageEdit, CollectsAddedPagesWithWhatWasDrawnOnThem) {
    std::istringstream file(PdfBuilder::withPages(1).build());
    PDFDocument letterhead, letters[2], all, picture, last;
    ASSERT_EQ(letterhead.load(file), LOAD_DONE);
    PDFPageEdit::CFontInfo font;
    font.name = u"Liberation Serif";
    font.size = 12;
    font.embed = true;
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(letters[i].addPage(letterhead.getPage(1)));
        PDFPageEdit::CPDFPageEdit editor(letters[i]);
        const Rectangle box(10, 10, 190, 60, 0);
        ASSERT_TRUE(editor.WriteString(1, box, font, 0, i == 0 ? u"Brown" : u"Green"));
        ASSERT_TRUE(all.addPage(letters[i].getPage(1)));
    }
    ASSERT_TRUE(picture.addPage(new PDFPage(&picture)));
    PDFPageXObject form(&picture, letters[0].getPage(1));
    PDFContents canvas(&picture, 1, Rectangle(200, 100));
    canvas.addTemplate(&form, 0, 0, 200, 100);
    canvas.outputContents();
    ASSERT_TRUE(last.addPage(picture.getPage(1)));
    for (PDFDocument* const document : {&last, &all}) {
        std::ostringstream result;
        document->save(result, false);
        EXPECT_EQ(shownBy(result.str()), document == &all ? (std::vector<std::string>{"Brown", "Green"})
                                                          : std::vector<std::string>{"Brown"});
    }
}
