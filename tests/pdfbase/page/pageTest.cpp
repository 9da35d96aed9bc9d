/*
 * Asks a single PDFPage for its size, boxes, resources and annotations, with entries that stand in
 * the page, in the node above it, or behind a reference. OnePage builds and loads such a document
 * from two pieces of text, and its isModified() lets the tests tell reading from changing. Some
 * calls copy an inherited entry into the page without marking it as modified, and the tests pin
 * down which ones do. The last tests use pages that come from no file.
 */
#include "pdfbase/page/page.h"

#include <gmock/gmock.h>

#include <sstream>

#include "pdfbase/document/document.h"
#include "support/pdfBuilder.h"

using namespace PDF_Base;
using testing::ElementsAre;

namespace {

// A document with one page. The page has `entries`, and the node above it in the page tree has `nodeEntries`.
struct OnePage {
    explicit OnePage(const std::string& entries, const std::string& nodeEntries = "") {
        PdfBuilder builder;
        // The node names itself as its /Parent, so a search for an entry that is nowhere must not
        // climb forever. The objects 4 to 6 are targets for references in the entries.
        builder.objects = {{1, "<</Type/Catalog/Pages 2 0 R>>"},
                           {2, "<</Type/Pages/Count 1/Kids[3 0 R]/Parent 2 0 R" + nodeEntries + ">>"},
                           {3, "<</Type/Page/Parent 2 0 R" + entries + ">>"},
                           {4, "[0 0 50 60]"},
                           {5, "<</ProcSet[/PDF]>>"},
                           {6, "60"}};
        source.str(builder.build());
        EXPECT_EQ(document.load(source), LOAD_DONE);
        page = document.getPage(1);
    }
    // Looks at the page and the node above it. A change in an object of its own, such as the
    // resources 5, does not count here.
    bool isModified() { return page->getPageDic()->isModified() || page->getOwnerParent()->isModified(); }

    // Members are destroyed in reverse order, so the stream outlives the document that was loaded
    // from it.
    std::istringstream source;
    PDFDocument document;
    PDFPage* page = nullptr;
};

}  // namespace

TEST(Page, Size) {
    // The crop box comes before the media box and is cut down to it: -10 to 40 and -10 to 70
    // within 50 x 60 leave 40 x 60. A rotation by 90 or -90 exchanges the sides, and the rotation
    // of the page replaces that of the node. A null counts as missing, so the node is asked, and a
    // crop box with three numbers is ignored. A bad media box in the page gives 0 x 0, even if the
    // node has a good one.
    const struct {
        const char* page;
        const char* node;
        float width, height;
    } cases[] = {
        {"", "", 0, 0},
        {"/MediaBox[0 0 612.5 792]", "", 612.5, 792},
        {"/MediaBox[10 20 612 792]/CropBox[20 30 120 330]", "", 100, 300},
        {"", "/MediaBox[0 0 612 792]/Rotate 90", 792, 612},
        {"/Rotate 180", "/MediaBox[0 0 612 792]/Rotate 90", 612, 792},
        {"/Rotate -90", "/MediaBox 4 0 R", 60, 50},
        {"/MediaBox null/CropBox[1 2 3]", "/MediaBox[0 0 50 6 0 R]", 50, 60},
        {"/MediaBox[0 0 7 8 9]", "", 0, 0},
        {"/MediaBox[0 0/A 4]", "/MediaBox[0 0 1 1]", 0, 0},
        {"/MediaBox[50 60 0 0]", "", 50, 60},
        {"/MediaBox[0 0 50 60]/CropBox[-10 -10 40 70]", "", 40, 60},
    };
    for (const auto& c : cases) {
        OnePage document(c.page, c.node);
        // The -1 shows that the call writes a 0 where there is no size.
        float width = -1;
        float height = -1;
        EXPECT_TRUE(document.document.getPageSize(width, height, 1)) << c.page << c.node;
        EXPECT_EQ(width, c.width) << c.page << c.node;
        EXPECT_EQ(height, c.height) << c.page << c.node;
        // Setting the size that the page already has succeeds without a change. A page without a
        // size refuses.
        EXPECT_EQ(document.page->setPageSize(width, height), width > 0) << c.page << c.node;
        EXPECT_FALSE(document.isModified()) << c.page << c.node;
    }
}

TEST(Page, Boxes) {
    OnePage document("/TrimBox[1 2/A 4]", "/MediaBox[9 8 7 6]/BleedBox[0 0 1 1]");
    PDFRect box(0, 0, 0, 0);
    EXPECT_TRUE(document.page->getBox(PDFPage::MEDIA_BOX, box));
    // The corners come as they are written, without being sorted.
    EXPECT_THAT(box.elements, ElementsAre(9, 8, 7, 6));
    EXPECT_EQ(document.page->getObject("/MediaBox", false), nullptr);
    // getBox() has left the page as it was, but readBox() copies the inherited box into the page.
    EXPECT_NE(document.page->readBox(PDFPage::MEDIA_BOX), nullptr);
    EXPECT_NE(document.page->getObject("/MediaBox", false), nullptr);
    EXPECT_FALSE(document.page->getBox(PDFPage::TRIM_BOX, box));
    // Reading stops at the element that is not a number. The 1 and 2 are already written, and the
    // 7 and 6 are left over from the media box, so `box` is of no use after a failure.
    EXPECT_THAT(box.elements, ElementsAre(1, 2, 7, 6));
    // The node has a bleed box, but this kind of box is not inherited.
    EXPECT_EQ(document.page->readBox(PDFPage::BLEED_BOX), nullptr);

    document.page->putObject("/ArtBox", makeObject<PDFIntArray>().get());
    EXPECT_FALSE(document.page->getBox(PDFPage::ART_BOX, box));
    // readBox() returns the array of the page itself, so the next getBox() sees the new elements.
    // While it was empty, getBox() failed.
    objectAs<PDFArray<long>>(document.page->readBox(PDFPage::ART_BOX))->elements = {0, 0, 300, 400};
    EXPECT_TRUE(document.page->getBox(PDFPage::ART_BOX, box));
    EXPECT_THAT(box.elements, ElementsAre(0, 0, 300, 400));

    RectTD rectangle;
    EXPECT_TRUE(document.page->getPageRect(rectangle));
    // The left side is the first number and the top the fourth, again without sorting.
    EXPECT_EQ(rectangle.left, 9);
    EXPECT_EQ(rectangle.top, 6);
    EXPECT_FALSE(OnePage("").page->getPageRect(rectangle));
}

TEST(Page, InheritsResources) {
    // Resources behind a reference are an object of their own, which pages may share. When they are changed,
    // this object counts as modified, but the page doesn't.
    OnePage shared("/Resources null", "/Resources 5 0 R");
    PDFDictionary* resources = shared.page->getResource();
    PDFIndirect reference(5, 0, &shared.document);
    EXPECT_EQ(resources, reference.parse(&shared.document));
    EXPECT_FALSE(shared.isModified());
    resources->setValue("/A", 1);
    EXPECT_TRUE(resources->isModified());
    EXPECT_FALSE(shared.isModified());

    OnePage direct("", "/Resources<</ProcSet[/PDF]>>");
    resources = direct.page->getResource();
    // Resources written directly in the node are copied into the page. The copy alone does not
    // count as a change; a new value in it does, and it then marks the page that contains it.
    EXPECT_EQ(direct.page->getObject("/Resources", false), resources);
    EXPECT_FALSE(direct.isModified());
    resources->setValue("/A", 1);
    EXPECT_TRUE(direct.page->getPageDic()->isModified());

    // The page has got a copy of the node's resources. When the originals are changed, the node counts as
    // modified, and the copy stays as it is.
    auto* const above = objectAs<PDFDictionary>(direct.page->getOwnerParent()->getValueOf("/Resources"));
    EXPECT_FALSE(direct.page->getOwnerParent()->isModified());
    above->setValue("/B", 1);
    EXPECT_TRUE(direct.page->getOwnerParent()->isModified());
    EXPECT_EQ(resources->getValueOf("/B"), nullptr);

    EXPECT_EQ(OnePage("").page->getResource(), nullptr);
}

TEST(Page, RepairsItsBoxes) {
    // A good page has resources and both boxes. repairPage() makes a missing box from the other
    // one and succeeds if there is at least one. It does not create resources, so the last page is
    // still not good after a successful repair.
    const struct {
        const char* page;
        bool isGood, canBeRepaired, isGoodThen;
    } cases[] = {
        {"/Resources<<>>/MediaBox[0 0 5 6]/CropBox[0 0 5 6]", true, true, true},
        {"/Resources<<>>/MediaBox[0 0 5 6]", false, true, true},
        {"/Resources<<>>/CropBox[0 0 5 6]", false, true, true},
        {"/Resources<<>>", false, false, false},
        {"/MediaBox[0 0 5 6]/CropBox[0 0 5 6]", false, true, false},
    };
    for (const auto& c : cases) {
        OnePage document(c.page);
        EXPECT_EQ(document.page->isGood(), c.isGood) << c.page;
        EXPECT_EQ(document.page->repairPage(), c.canBeRepaired) << c.page;
        EXPECT_EQ(document.page->isGood(), c.isGood) << c.page;  // isGood() keeps its first answer
        // A new PDFPage for the same object has no stored answer and sees the repaired entries.
        EXPECT_EQ(PDFPage(&document.document, document.page->getPageIndObj(), 1, 1).isGood(), c.isGoodThen)
            << c.page;
    }
}

TEST(Page, Annotations) {
    OnePage document("/Annots 4 0 R");
    // The second value is false for annotations from the file and when there are none. It becomes
    // true after addAnnots().
    EXPECT_EQ(document.page->getMacroAnnots(), std::pair(document.page->getAnnots(), false));
    EXPECT_TRUE(document.page->getAnnots()->isA(OBJ_ARRAY));
    document.page->removeAnnots();
    EXPECT_EQ(document.page->getMacroAnnots(), std::pair(static_cast<PDFObject*>(nullptr), false));
    document.page->addAnnots(new PDFObjectArray);
    EXPECT_EQ(document.page->getMacroAnnots(), std::pair(document.page->getAnnots(), true));
    EXPECT_TRUE(document.isModified());
}

TEST(Page, BlankOne) {
    PDFDocument document;
    PDFPage page(&document);
    // The document is empty, so the new page gets the first object number.
    EXPECT_EQ(objectAs<PDFIndirect>(page.getPageIndObj())->getNumber(), 1U);
    EXPECT_EQ(page.getPageDic()->size(), 3);
    float width = 0;
    float height = 0;
    page.getPageSize(width, height);
    EXPECT_EQ(width, 595.22F);
    EXPECT_EQ(height, 842);
    EXPECT_EQ(page.getPagesIndex(), 0);
}

// A page without a dictionary answers every question with nothing.
TEST(Page, WithoutDictionary) {
    PDFDocument document;
    // No object has the number 9 in this empty document, so the reference leads to nothing.
    PDFPage page(&document, new PDFIndirect(9, 0, &document), 1, 1);
    EXPECT_EQ(page.getPageDic(), nullptr);
    EXPECT_EQ(page.getObject("/Type", true), nullptr);
    // There is no dictionary to take the value. The call only has to return.
    page.putObject("/Type", new PDFNull);
    EXPECT_EQ(page.readBox(PDFPage::MEDIA_BOX), nullptr);
    EXPECT_EQ(page.getResource(), nullptr);
    EXPECT_EQ(page.getRotation(), nullptr);
    EXPECT_EQ(page.getOwnerParent(), nullptr);
    EXPECT_EQ(page.getPagesIndex(), 0);
    EXPECT_EQ(page.getAnnots(), nullptr);
    EXPECT_FALSE(page.isGood());
    EXPECT_FALSE(page.repairPage());
}
