/*
 * Checks how a page lists, adds and removes the annotations that can be edited. Each test builds a
 * small PDF around one /Annots entry, loads it and calls initAnnotation, which fills the page's
 * list. The tests then compare two views: listed() walks that list with the iterators, while
 * inArray() reads the raw /Annots array, where widgets and popups also appear. The tests for
 * inserting and erasing also save an update and load it again, so that the change must reach the
 * file and not just the objects in memory.
 */
#include <gmock/gmock.h>

#include "pdfbase/annotations/annotation.h"
#include "pdfbase/document/document.h"
#include "pdfbase/document/savedDocument.h"
#include "pdfbase/page/page.h"
#include "support/pdfBuilder.h"

using namespace PDF_Base;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// A document with one page. `annotations` is the /Annots entry of the page. Object 10 is a widget, 11 a link,
// and 12 a note with the popup 13. Object 14 is a damaged note, whose popup is the catalog.
struct Annotated {
    // Loads the file and fetches the page, but leaves initAnnotation to the tests, because some of
    // them check what happens before it.
    explicit Annotated(const std::string& annotations) : open(file(annotations)) {
        page = open.document.getPage(1);
    }
    static std::string file(const std::string& annotations) {
        PdfBuilder pdf = PdfBuilder::withPages(1);
        // The catalog has the subtype of a note, so a reference to it in /Annots or /Popup looks
        // like an annotation by /Subtype alone.
        pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/Subtype/Text>>";
        pdf.objects[3] = "<</Type/Page/Parent 2 0 R" + annotations + ">>";
        pdf.objects[10] = "<</Type/Annot/Subtype/Widget/Rect[0 0 9 9]>>";
        pdf.objects[11] = "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]>>";
        pdf.objects[12] = "<</Type/Annot/Subtype/Text/Rect[0 0 9 9]/Popup 13 0 R>>";
        pdf.objects[13] = "<</Type/Annot/Subtype/Popup/Rect[0 0 9 9]/Parent 12 0 R>>";
        pdf.objects[14] = "<</Subtype/Text/Popup 1 0 R>>";
        return pdf.build();
    }

    // The object numbers of the annotations that the page lists for editing; 0 for one that it holds
    // directly.
    std::vector<unsigned> listed() {
        std::vector<unsigned> numbers;
        for (FilterIterator it = page->beginAnnotations(); it != page->endAnnotation(); ++it) {
            numbers.push_back((*it)->getIndirect() ? (*it)->getIndirect()->getNumber() : 0);
        }
        return numbers;
    }
    std::vector<unsigned> inArray() {
        std::vector<unsigned> numbers;
        // When /Annots is missing or isn't an array, `array` is null and the result is empty.
        const auto* const array = objectAs<PDFObjectArray>(page->getAnnots());
        for (std::size_t i = 0; array && i < array->elements.size(); ++i) {
            const auto* const reference = objectAs<PDFIndirect>(array->elements[i].get());
            numbers.push_back(reference ? reference->getNumber() : 0);
        }
        return numbers;
    }

    OpenDocument open;
    PDFPage* page;
};

}  // namespace

TEST(PageAnnotations, ListsSomeKinds) {
    // Only 11, 12 and the direct stamp get listed. The widget 10, the popup 13, the missing object
    // 99, the second reference to 11 and the dictionary whose /Subtype is a number are left out.
    Annotated all("/Annots[10 0 R 11 0 R 13 0 R 12 0 R 99 0 R<</Subtype/Stamp>>11 0 R<</Subtype 3>>]");
    EXPECT_TRUE(all.page->initAnnotation());
    // A second call succeeds too and must not list anything twice.
    EXPECT_TRUE(all.page->initAnnotation());
    EXPECT_THAT(all.listed(), ElementsAre(11, 12, 0));

    const FilterIterator first = all.page->beginAnnotations();
    FilterIterator second = first;
    EXPECT_EQ(second++, first);
    // Equality depends on the current position: an iterator made from that position alone equals
    // `second`.
    EXPECT_EQ(second, FilterIterator(second.current(), second.current()));
    EXPECT_EQ(all.page->findNextAnnotation(first), second);
    const FilterIterator end = all.page->endAnnotation();
    // `second` moves from 12 to the stamp, the last one listed, so the next one is the end.
    EXPECT_EQ(all.page->findNextAnnotation(++second), end);
    EXPECT_EQ(all.page->findNextAnnotation(end), end);
    EXPECT_FALSE(all.page->eraseAnnotation(end));
    EXPECT_FALSE(all.page->eraseAnnotation(FilterIterator()));
}

TEST(PageAnnotations, Insert) {
    for (const char* annotations : {"", "/Annots null", "/Annots[10 0 R]"}) {
        Annotated file(annotations);
        // True only for the array with the widget, although the widget itself isn't listed: the
        // result tells that there is an array, not that something can be edited.
        EXPECT_EQ(file.page->initAnnotation(), file.inArray().size() == 1);
        auto* const note = new PDFAnnotation(&file.open.document);
        note->setType();
        note->setSubtype(PDFAnnotation::ANNOT_TEXT);
        note->setRect(0, 0, 9, 9);
        const auto [position, isDone] = file.page->insertAnnotation(*note);
        EXPECT_TRUE(isDone);
        EXPECT_EQ(*position, note);
        EXPECT_TRUE(file.page->initAnnotation());
        EXPECT_THAT(file.listed(), ElementsAre(note->getIndirect()->getNumber()));
        // The new annotation goes behind the existing elements, so the widget keeps its place.
        EXPECT_EQ(file.inArray().back(), note->getIndirect()->getNumber());

        // A saved update has the new annotation, too.
        const std::string update = saved(file.open.document, true);
        expectClean(update);
        OpenDocument again(update);
        EXPECT_TRUE(again.document.getPage(1)->initAnnotation());
        EXPECT_NE(again.document.getPage(1)->beginAnnotations(), again.document.getPage(1)->endAnnotation());
    }
}

TEST(PageAnnotations, Erase) {
    const struct {
        const char* annotations;
        // What stays in /Annots when the first annotation of listed() is erased.
        std::vector<unsigned> left;
        // What stays in /Annots when all annotations of listed() are erased.
        std::vector<unsigned> leftOfAll;
    } cases[] = {
        {"/Annots[10 0 R 12 0 R 13 0 R]", {10}, {10}},
        {"/Annots[12 0 R 13 0 R]", {}, {}},
        {"/Annots[12 0 R 11 0 R 13 0 R 12 0 R]", {11}, {}},
        {"/Annots[<</Subtype/Text>>10 0 R 11 0 R]", {10, 11}, {10}},
        {"/Annots[14 0 R 10 0 R]", {10}, {10}},
        {"/Annots[1 0 R 11 0 R]", {1}, {1}},
    };
    for (const auto& c : cases) {
        Annotated file(c.annotations);
        // Before initAnnotation nothing is listed, so there is nothing to erase, even if the array
        // has a note.
        EXPECT_FALSE(file.page->eraseAnnotation(file.page->beginAnnotations()));
        ASSERT_TRUE(file.page->initAnnotation());
        EXPECT_TRUE(file.page->eraseAnnotation(file.page->beginAnnotations())) << c.annotations;
        // Erasing a note also takes its popup and repeated references to it. From 12, 11, 13, 12
        // only 11 is left.
        EXPECT_EQ(file.inArray(), c.left) << c.annotations;
        // An array that would become empty is removed together with its key.
        EXPECT_EQ(file.page->getObject("/Annots", false) == nullptr, c.left.empty());
        // Without an argument, everything listed is erased. The result is true as long as /Annots
        // still exists, even when just the widget 10 is left and nothing can be erased.
        EXPECT_EQ(file.page->eraseAnnotation(), !c.left.empty()) << c.annotations;
        EXPECT_THAT(file.listed(), IsEmpty());
        EXPECT_EQ(file.inArray(), c.leftOfAll) << c.annotations;
        // Erasing the damaged note 14 must not empty the catalog, which its /Popup names.
        EXPECT_NE(file.open.document.getCatalog()->size(), 0);

        const std::string update = saved(file.open.document, true);
        expectClean(update);
        OpenDocument again(update);
        const auto* const array = objectAs<PDFObjectArray>(again.document.getPage(1)->getAnnots());
        EXPECT_EQ(array ? array->elements.size() : 0, c.leftOfAll.size());
    }
}
