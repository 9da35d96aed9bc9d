#include <gtest/gtest.h>

#include "pdfbase/document/savedDocument.h"
#include "pdfbase/object/entries.h"
#include "support/pdfBuilder.h"
#include "support/texts.h"

using namespace PDF_Base;

// In a small file, thousands of form fields can share one list of thousands of kids, and so can the elements
// of the structure. The new file must not have a shortened list for each of them, because it would fill
// gigabytes.
TEST(DeletedPages, ListsThatLoseKidsStayShared) {
    constexpr int count = 3000, fields = 100, widgets = fields + count, elements = widgets + count;
    const auto references = [](int first) {
        std::string result;
        for (int i = 0; i < count; ++i) {
            result += std::to_string(first + i) + " 0 R ";
        }
        return result;
    };
    PdfBuilder pdf = PdfBuilder::withPages(2);
    pdf.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[" + references(fields) + "]>>/StructTreeRoot 20 0 R>>";
    pdf.objects[5].insert(2, "/StructParents 0/Annots[" + references(widgets) + "]");
    pdf.objects[10] = "[" + references(widgets) + repeated("11 0 R ", count) + "]";
    pdf.objects[11] = "<</FT/Tx/T(kept)>>";
    pdf.objects[20] = "<</Type/StructTreeRoot/K 21 0 R/ParentTree<</Nums[0 21 0 R]>>>>";
    pdf.objects[21] = "[" + references(elements) + "]";
    pdf.objects[22] = "[0 1 " + repeated("23 0 R ", count) + "]";
    pdf.objects[23] = "<</S/Span/P 20 0 R>>";
    for (int i = 0; i < count; ++i) {
        const std::string page = i == 0 ? "3" : "5";
        pdf.objects[fields + i] = "<</T(a)/Kids 10 0 R>>";
        pdf.objects[widgets + i] =
            "<</Subtype/Widget/Rect[0 0 9 9]/Parent " + std::to_string(fields + i) + " 0 R>>";
        pdf.objects[elements + i] = "<</S/P/P 20 0 R/Pg " + page + " 0 R/K 22 0 R>>";
    }
    const std::string before = pdf.build();
    OpenDocument source(before);
    ASSERT_TRUE(source.document.deletePage(2));
    const std::string file = saved(source.document, false);
    expectClean(file);
    EXPECT_LT(file.size(), before.size());
    OpenDocument result(file);
    const auto kidsOf = [&](int number, const char* key) {
        const auto* const kids = entry<PDFObjectArray>(result.dictionary(number), key, &result.document);
        return kids ? static_cast<int>(kids->elements.size()) : 0;
    };
    for (const int i : {0, 1, count - 1}) {
        EXPECT_EQ(kidsOf(fields + i, "/Kids"), count);
        // The first element describes the first page. It shares the list, but loses nothing.
        EXPECT_EQ(kidsOf(elements + i, "/K"), i == 0 ? count + 2 : count);
    }
}
