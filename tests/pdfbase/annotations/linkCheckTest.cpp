/*
 * Deletes a page and saves the document as an update, then checks which annotations the remaining
 * first page still lists. Links are removed when their destination can be shown to lead nowhere; a
 * link that can't be judged, like one with an unknown name, stays. The table is turned into
 * numbered objects, and these numbers are compared after the update has been loaded again.
 */
#include <gmock/gmock.h>

#include "pdfbase/annotations/annotation.h"
#include "pdfbase/document/document.h"
#include "pdfbase/document/savedDocument.h"
#include "pdfbase/page/page.h"
#include "support/pdfBuilder.h"

using namespace PDF_Base;

// The pages of the document are the objects 3, 5 and 7. The test deletes the third page.
TEST(LinkCheck, RemovesLinksToNowhere) {
    // With two pages left, the page number 2 stays and 3 goes. A number like 1.0 or a missing page
    // removes the link, but an empty array doesn't. /GoToR leads into another file, so the
    // reference 7 0 R says nothing about this one.
    const struct {
        const char* annotation;
        bool stays;
    } cases[] = {
        {"/Subtype/Link/Dest[5 0 R/Fit]", true},
        {"/Subtype/Link/Dest[5 1 R/Fit]", true},
        {"/Subtype/Link/Dest[7 0 R/Fit]", false},
        {"/Subtype/Link/A<</S/GoTo/D[7 0 R/Fit]>>", false},
        {"/Subtype/Link/A<</S/GoTo/D[3 0 R/Fit]>>", true},
        {"/Subtype/Link/A<</S/GoToR/D[7 0 R/Fit]>>", true},
        {"/Subtype/Link/A<</S/URI/URI(http://example.com)>>", true},
        {"/Subtype/Link/Dest(alive)", true},
        {"/Subtype/Link/Dest(dead)", false},
        {"/Subtype/Link/A<</S/GoTo/D(dead)>>", false},
        {"/Subtype/Link/Dest(unknown)", true},
        {"/Subtype/Link/Dest/old", false},
        {"/Subtype/Link/Dest[]", true},
        {"/Subtype/Link", true},
        {"/Subtype/Link/Dest[2/XYZ 0 0 0]", true},
        {"/Subtype/Link/Dest[3/XYZ 0 0 0]", false},
        {"/Subtype/Link/Dest[1.0/Fit]", false},
        {"/Subtype/Link/Dest[/Fit]", false},
        {"/Subtype/Text/Dest[7 0 R/Fit]", true},
    };
    PdfBuilder pdf = PdfBuilder::withPages(3);
    pdf.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/Dests<</old[7 0 R/Fit]>>"
        "/Names<</Dests<</Names[(alive)[3 0 R/Fit](dead)<</D[7 0 R/Fit]>>]>>>>>>";
    std::string annotations;
    std::vector<unsigned> expected;
    unsigned number = 20;
    for (const auto& c : cases) {
        // Each annotation gets its own object number from 20 on. The 19 rows become the objects 20
        // to 38, which identify them after saving.
        pdf.objects[static_cast<int>(number)] = std::string("<<") + c.annotation + "/Rect[0 0 9 9]>>";
        annotations += std::to_string(number) + " 0 R ";
        if (c.stays) {
            expected.push_back(number);
        }
        ++number;
    }
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Annots[" + annotations + "]>>";
    const std::string source = pdf.build();

    OpenDocument open(source);
    // The page has to be deleted and the check switched on before saving, because the links are
    // expected to be gone from the saved file.
    ASSERT_TRUE(open.document.deletePage(3));
    open.document.setCheckAnnotation(true);
    // An update leaves the source in place and appends to it, so whatever lies behind
    // source.size() was written by this call.
    const std::string update = saved(open.document, true);
    expectClean(update);
    OpenDocument again(update);
    std::vector<unsigned> left;
    for (const auto& element : objectAs<PDFObjectArray>(again.document.getPage(1)->getAnnots())->elements) {
        left.push_back(objectAs<PDFIndirect>(element.get())->getNumber());
    }
    EXPECT_EQ(left, expected);
    // An update doesn't write links that still lead somewhere.
    for (const int changed : objectsBehind(update, source.size())) {
        EXPECT_EQ(std::count(expected.begin(), expected.end(), changed), 0) << changed;
    }
}
