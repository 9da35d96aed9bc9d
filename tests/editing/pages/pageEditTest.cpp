// The tests of QmToolkit cover most edits of pages. This file has cases that they leave out. For example,
// QmToolkit can't add pages of another document between two edits.

#include <gtest/gtest.h>

#include <limits>
#include <sstream>

#include "contents/rectangle.h"
#include "editing/pages/pageEdit.h"
#include "pdfbase/document/document.h"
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
