// Looking at a document changes nothing: the next update doesn't write what was only read. It only writes the
// document information, which gets a new date.

#include <gtest/gtest.h>

#include "pdfbase/annotations/annotation.h"
#include "pdfbase/document/savedDocument.h"
#include "pdfbase/page/page.h"
#include "support/pdfBuilder.h"

using namespace PDF_Base;

namespace {

// Most results are thrown away, because only side effects on the document matter here. A failed
// ASSERT_NE leaves just this function, and the test itself goes on.
void lookAtEverything(PDFDocument& document) {
    for (int i = 1; i <= document.getPageNum(); ++i) {
        PDFPage& page = *document.getPage(i);
        float width = 0;
        float height = 0;
        EXPECT_TRUE(document.getPageSize(width, height, i));
        // The pages have no /MediaBox of their own. The width of 300 is inherited from object 2,
        // and looking it up must not copy the box into the page.
        EXPECT_EQ(width, 300);
        page.getPageInfo();
        page.isGood();
        page.getPagesIndex();
        auto* const annotations = objectAs<PDFObjectArray>(page.getAnnots());
        ASSERT_NE(annotations, nullptr);
        for (const auto& element : annotations->elements) {
            // The annotation wraps the dictionary inside the page's own array, so a write by
            // getDestArr() would change the page. The name (there) leads through /Names to [11 0
            // R/Fit].
            const PDFAnnotation annotation(PDFSmartPtr<PDFDictionary>(element.get()), &document);
            PDFSmartPtr<PDFObjectArray> destination;
            annotation.getDestArr(destination);
            EXPECT_NE(destination, nullptr);
        }
    }
    B_ViewPreference preference;
    B_URIEntry uri;
    InfoDic information;
    unsigned number = 0;
    document.getViewPreference(preference);
    document.getURIEntry(uri);
    document.getinfoDic(information);
    document.getPageNo(number);
    document.getVersion();
    document.hasMDPSig();
}

}  // namespace

TEST(Document, IsNotChangedByLookingAtIt) {
    PdfBuilder builder = PdfBuilder::withPages(0);
    // The catalog has an entry for the getters to find. Objects 30 and 31 refer to each other, and
    // 31 is its own next and previous bead, so following them goes round in circles.
    builder.objects = {
        {1,
         "<</Type/Catalog/Pages 2 0 R/OpenAction[11 0 R/Fit]/URI<</Base(a%20b)>>/ViewerPreferences 20 0 R"
         "/Names<</Dests<</Names[(there)[11 0 R/Fit]]>>>>/Threads[30 0 R]>>"},
        {2,
         "<</Type/Pages/Count 3/Kids[10 0 R 11 0 R 12 0 R]/MediaBox[0 0 300 400]/Resources<<>>/Rotate 0>>"},
        {20, "<</HideToolbar true>>"},
        {30, "<</F 31 0 R>>"},
        {31, "<</T 30 0 R/N 31 0 R/V 31 0 R/P 11 0 R/R[0 0 9 9]>>"},
        {40, "<</Title(A title)>>"},
    };
    for (const int page : {10, 11, 12}) {
        builder.objects[page] = "<</Type/Page/Parent 2 0 R/Annots[<</Subtype/Link/Dest(there)>>]>>";
    }
    builder.trailer = "/Root 1 0 R/Info 40 0 R";
    for (const auto form : {PdfBuilder::TABLE, PdfBuilder::XREF_STREAM, PdfBuilder::OBJECT_STREAMS}) {
        const std::string file = builder.build(form);
        OpenDocument open(file);
        ASSERT_EQ(open.result, LOAD_DONE);
        lookAtEverything(open.document);
        const std::string updated = saved(open.document, true);
        // An update keeps the old file as its beginning, so whatever was written anew lies behind
        // file.size().
        ASSERT_EQ(updated.substr(0, file.size()), file);
        // Without a cross-reference table, the last new object is the cross-reference stream. It isn't
        // counted here.
        std::vector<int> added = objectsBehind(updated, file.size());
        // With a cross-reference stream numbered 41, for example, {40, 41} becomes {40}. Object 40
        // is the /Info dictionary.
        added.resize(added.size() - (form == PdfBuilder::TABLE ? 0 : 1));
        EXPECT_EQ(added, std::vector{40});
    }
}
