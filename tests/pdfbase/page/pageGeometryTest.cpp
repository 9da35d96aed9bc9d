/*
 * Checks the conversion between places on a page and the places where a reader sees them, given
 * the page's boxes and rotation. Each case loads a one-page document, makes a PageGeometry from
 * its page and converts in both directions, so that the two conversions must undo each other.
 */
#include "pdfbase/page/pageGeometry.h"

#include <gmock/gmock.h>

#include <sstream>

#include "pdfbase/document/document.h"
#include "support/pdfBuilder.h"

using namespace PDF_Base;
using testing::ElementsAre;

namespace {

PageGeometry geometryOf(const std::string& pageEntries) {
    PdfBuilder builder;
    // Replaces all objects of the builder, so the page has no /MediaBox unless `pageEntries`
    // brings one.
    builder.objects = {{1, "<</Type/Catalog/Pages 2 0 R>>"},
                       {2, "<</Type/Pages/Count 1/Kids[3 0 R]>>"},
                       {3, "<</Type/Page/Parent 2 0 R" + pageEntries + ">>"}};
    std::istringstream source(builder.build());
    PDFDocument document;
    EXPECT_EQ(document.load(source), LOAD_DONE);
    // The document is destroyed on return, so the geometry has to work without the page from then
    // on.
    return PageGeometry(document.getPage(1));
}

}  // namespace

TEST(PageGeometry, PlacesThatTheReaderSeesAreFoundOnThePage) {
    const std::string media = "/MediaBox[0 0 612 792]";
    const std::string cropped = "/MediaBox[10 20 620 800]/CropBox[0 50 600 780]";  // visible: [10 50 600 780]
    // With /Rotate 90 on a box 612 wide, (100, 500) becomes (612 - 500, 100) = (112, 100). Angles
    // count modulo 360, fractions are dropped, and 45 has no effect.
    const struct {
        std::string page;
        PointAnnot expected;  // the place on the page that the reader sees at (100, 500)
    } cases[] = {
        {"", {100, 500}},
        {media, {100, 500}},
        {media + "/Rotate 45", {100, 500}},
        {media + "/Rotate 90", {112, 100}},
        {media + "/Rotate 90.7", {112, 100}},
        {media + "/Rotate 450", {112, 100}},
        {media + "/Rotate 180", {512, 292}},
        {media + "/Rotate 270", {500, 692}},
        {media + "/Rotate -90", {500, 692}},
        {cropped, {110, 550}},
        {cropped + "/Rotate 90", {100, 150}},
        {cropped + "/Rotate 180", {500, 280}},
        {cropped + "/Rotate 270", {510, 680}},
        {"/MediaBox[562 742 -50 -50]/Rotate 90", {62, 50}},      // the corners are in the wrong order
        {media + "/CropBox[5 5 5 900]/Rotate 90", {112, 100}},   // the crop box is empty
        {media + "/CropBox[700 0 900 9]/Rotate 90", {112, 100}}  // the crop box is beside the media box
    };
    for (const auto& c : cases) {
        const PageGeometry geometry = geometryOf(c.page);
        EXPECT_EQ(geometry.toPage(PointAnnot{100, 500}), c.expected) << c.page;
        EXPECT_EQ(geometry.toReader(c.expected), (PointAnnot{100, 500})) << c.page;
    }
    // Without a page, points stay as they are.
    EXPECT_EQ(PageGeometry(nullptr).toPage(PointAnnot{100, 500}), (PointAnnot{100, 500}));
}

TEST(PageGeometry, Rectangles) {
    const PageGeometry geometry = geometryOf("/MediaBox[0 0 612 792]/Rotate 90");
    // A quarter turn swaps the sides of the 612 by 792 page.
    EXPECT_EQ(geometry.width(), 792);
    EXPECT_EQ(geometry.height(), 612);
    const RectangleAnnot seen = {100, 500, 140, 480};

    // Both corners are turned and then put in order again, so 40 by 20 becomes 20 by 40.
    const RectangleAnnot turning = {112, 140, 132, 100};
    EXPECT_EQ(geometry.toPage(seen, PageGeometry::TURNING), turning);
    EXPECT_EQ(geometry.toReader(turning, PageGeometry::TURNING), seen);

    // Only the left top corner is converted, to (112, 100). The rectangle keeps its width of 40
    // and height of 20.
    const RectangleAnnot upright = {112, 100, 152, 80};
    EXPECT_EQ(geometry.toPage(seen, PageGeometry::UPRIGHT), upright);
    EXPECT_EQ(geometry.toReader(upright, PageGeometry::UPRIGHT), seen);

    // In PDF order, these six numbers mean x' = 612 - y and y' = x, the same mapping as for
    // points.
    EXPECT_THAT(geometry.toPageMatrix(), ElementsAre(0, 1, -1, 0, 612, 0));
    EXPECT_THAT(geometry.toReaderMatrix(), ElementsAre(0, -1, 1, 0, 0, 612));
}
