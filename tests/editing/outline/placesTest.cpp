// Callers place annotations on the page as a viewer shows it, turned and cropped. These tests check that the
// annotations appear there, whatever the page's rotation and boxes are.

#include <gmock/gmock.h>

#include <cmath>
#include <optional>

#include "openEditor.h"
#include "pdfbase/page/pageGeometry.h"
#include "support/germanLocale.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

namespace PDFOLAnnotsEdit {
namespace {

using PdfCommon::RectangleAnnot;

// The boxes cover a page without a crop box, one cropped to its full size, one cropped to 320 by
// 230 points, and two whose origin isn't at zero. The places used below fit into the smallest of
// them, even when it is turned.
const std::vector<std::string> boxes = {"/MediaBox[0 0 400 300]",
                                        "/MediaBox[0 0 400 300]/CropBox[0 0 400 300]",
                                        "/MediaBox[0 0 400 300]/CropBox[40 30 360 260]",
                                        "/MediaBox[10 20 410 320]", "/MediaBox[-50 -50 350 250]"};
// -90 has the same effect as 270, and 450 the same as 90. Unturned pages must come first, as a
// check of flags below relies on it.
const std::vector<std::string> rotations = {"0", "90", "180", "270", "-90", "450"};

std::string everyKindOfPage() {
    PdfBuilder pdf = PdfBuilder::withPages(static_cast<int>(boxes.size() * rotations.size()));
    int object = 3;
    // The rotation changes fastest. Page 9, for example, has index 8 and gets box 8 / 6 = 1 and
    // rotation 8 % 6 = 2, which is "180". The tests compute both in this way from the page number.
    for (const std::string& box : boxes) {
        for (const std::string& rotation : rotations) {
            pdf.objects[object] = "<</Type/Page/Parent 2 0 R" + box + "/Rotate " + rotation + ">>";
            // The builder numbers its pages 3, 5, 7 and so on. The number after each page is that
            // of its contents.
            object += 2;
        }
    }
    return pdf.build();
}

// The numbers are left, top, right and bottom in points, counted from the lower left corner of the
// page as it is shown. This note is 40 wide and 36 high.
constexpr RectangleAnnot notePlace = {20, 200, 60, 164};
constexpr RectangleAnnot stampPlace = {80, 200, 179.5F, 174};
constexpr RectangleAnnot filePlace = {20, 120, 50, 90};
constexpr RectangleAnnot linkPlace = {80, 120, 150, 100};

// Puts a note, a stamp, an attached file and a link on the page. The order matters, because
// showsEverythingInItsPlace() reads them back by their index.
void annotate(CPdfOLAnnotsEdit& editor, int page) {
    const auto create = [&](const RectangleAnnot& place) -> CAnnotsOperation& {
        CAnnotsOperation& operation = editor.createNewAnnot(PdfCommon::ANNOT_TEXT, page);
        EXPECT_TRUE(operation.setBaseData(placedAt(place)));
        return operation;
    };
    EXPECT_TRUE(create(notePlace).setTextData({"Comment"}));
    EXPECT_TRUE(create(stampPlace).setStampData({"Final"}));
    AnnotFAttach file;
    file.icon = "Graph";
    file.fileName = "a.txt";
    EXPECT_TRUE(create(filePlace).setFAttachData(file));
    PdfCommon::LinkTarget target;
    target.action.kind = PdfCommon::ACTION_URI;
    target.action.uri = "http://example.com/";
    EXPECT_TRUE(create(linkPlace).setLinkData({target, PdfCommon::HIGHLIGHT_NONE}));
}

// Returns the smallest rectangle around everything that is drawn at `place` or close to it. `picture` shows
// the page as a viewer does.
std::optional<RectangleAnnot> inkNear(const std::string& picture, const RectangleAnnot& place) {
    std::istringstream source(picture);
    std::string format;
    int width = 0;
    int height = 0;
    int maximum = 0;
    source >> format >> width >> height >> maximum;
    // Exactly one character separates the header from the pixels. Skipping more white space could
    // swallow pixel bytes that happen to look like it.
    source.get();
    const std::string pixels(std::istreambuf_iterator<char>(source), {});
    constexpr int scale = 2;  // 144 pixels an inch
    // Ink up to 8 points outside the place is included, so that a picture that is too large or
    // shifted is noticed. The places are at least 20 points apart, so a neighbour isn't taken in.
    constexpr int margin = 8;
    std::optional<RectangleAnnot> ink;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const float left = static_cast<float>(x) / scale;
            // Rows run down from the top of the picture, but places are measured up from the
            // bottom. On a page of 300 points, which is 600 rows high, row 200 gives (600 - 200) /
            // 2 = 200.
            const float top = static_cast<float>(height - y) / scale;
            const std::string_view pixel(&pixels[static_cast<std::size_t>(y * width + x) * 3], 3);
            if (left < place.left - margin || left > place.right + margin || top > place.top + margin ||
                top < place.bottom - margin || pixel == "\xFF\xFF\xFF") {
                continue;
            }
            // The first pixel with ink starts the rectangle. Starting from zeros instead would
            // stretch it to the corner of the page.
            ink = ink.value_or(RectangleAnnot{left, top, left, top});
            // A pixel covers half a point, which is added at its right and lower edge. Ink in the
            // columns 40 to 119 thus reaches from 20 to 59.5 + 0.5 = 60.
            ink = {std::min(ink->left, left), std::max(ink->top, top), std::max(ink->right, left + 0.5F),
                   std::min(ink->bottom, top - 0.5F)};
        }
    }
    return ink;
}

// One point of tolerance is two pixels at this resolution, which allows for rounding and smooth
// edges.
bool isNear(const RectangleAnnot& one, const RectangleAnnot& other) {
    return std::abs(one.left - other.left) <= 1 && std::abs(one.top - other.top) <= 1 &&
           std::abs(one.right - other.right) <= 1 && std::abs(one.bottom - other.bottom) <= 1;
}

// Lists the rectangles as the file stores them, while getBaseData() gives them as the viewer shows
// them. Equal texts before and after an edit mean that the stored numbers stayed the same to six
// decimals.
std::string rectanglesOf(CPdfOLAnnotsEdit& editor, int page) {
    std::string text;
    // The search ends with an operation that has no annotation. findNextAnnot() takes no page, so
    // the editor keeps the position, and a second search must not begin inside such a loop.
    for (auto* operation = &editor.findFirstAnnot(page); operation->getAnnot();
         operation = &editor.findNextAnnot()) {
        float box[4] = {};
        operation->getAnnot()->getRect(box[0], box[1], box[2], box[3]);
        for (const float number : box) {
            text += std::to_string(number) + " ";
        }
    }
    return text;
}

void showsEverythingInItsPlace() {
    OpenEditor open(everyKindOfPage());
    const int pages = open.editor.PdfGetPDFPageNum();
    for (int page = 1; page <= pages; ++page) {
        annotate(open.editor, page);
    }
    const TemporaryFolder folder;
    const std::string output = open.write();
    writeFile(folder.file("out.pdf"), output);
    // The option -cropbox makes the picture as large as the visible part of the page. Without it,
    // the pixels of cropped pages would not match the places.
    ASSERT_EQ(
        runTool({"pdftoppm", "-cropbox", "-r", "144", folder.file("out.pdf"), folder.file("p")}).exitCode, 0);

    OpenEditor again(output);
    for (int page = 1; page <= pages; ++page) {
        SCOPED_TRACE(boxes[static_cast<std::size_t>(page - 1) / rotations.size()] + " turned by " +
                     rotations[static_cast<std::size_t>(page - 1) % rotations.size()]);
        // pdftoppm pads the number to the width of the last page number. With 30 pages, page 1 is
        // in "p-01.ppm"; 100 pages or more would need another digit.
        const std::string number = (page < 10 ? "0" : "") + std::to_string(page);
        const std::string picture = readFile(folder.file("p-" + number + ".ppm"));
        // The link isn't looked for in the picture. Its rectangle is compared further down, and
        // the test OfLinks checks where it works.
        for (const RectangleAnnot& place : {notePlace, stampPlace, filePlace}) {
            const auto ink = inkNear(picture, place);
            EXPECT_TRUE(ink && isNear(*ink, place))
                << ink.value_or(RectangleAnnot()).left << " " << ink.value_or(RectangleAnnot()).top << " "
                << ink.value_or(RectangleAnnot()).right << " " << ink.value_or(RectangleAnnot()).bottom;
        }

        // What is read is what was written, and writing it back changes nothing.
        const std::string before = rectanglesOf(again.editor, page);
        std::vector<RectangleAnnot> places;
        for (auto* operation = &again.editor.findFirstAnnot(page); operation->getAnnot();
             operation = &again.editor.findNextAnnot()) {
            AnnotBaseData base;
            EXPECT_TRUE(operation->getBaseData(base));
            places.push_back(base.rect);
            // Only a note on a turned page has the flag "NoRotate", which is 16. The other annotations do
            // without this flag, because not all viewers obey it.
            const bool isTurnedNote = page % static_cast<int>(rotations.size()) != 1 && places.size() == 1;
            // 4 is the flag "Print" of PDF. There are 6 rotations, so the pages 1, 7, 13, 19 and
            // 25 are the unturned ones, and `places` has one entry while the note is read.
            EXPECT_EQ(base.flags, isTurnedNote ? 4U + 16 : 4U);
            LinkAnnot link;
            EXPECT_TRUE(operation->setBaseData(base));
            // Annotations other than links pass here without a look at link data.
            EXPECT_TRUE(operation->getAnnotsType() != PdfCommon::ANNOT_LINK ||
                        (operation->getLinkData(link) && operation->setLinkData(link)));
        }
        // This must stop the test before the fixed indexes below are used on a shorter list.
        ASSERT_EQ(places.size(), 4U);
        EXPECT_TRUE(isNear(places[0], notePlace) && isNear(places[1], stampPlace) &&
                    isNear(places[2], filePlace) && isNear(places[3], linkPlace));
        EXPECT_EQ(rectanglesOf(again.editor, page), before);
    }
}

}  // namespace

TEST(Places, OfPictures) {
    showsEverythingInItsPlace();
}

TEST(Places, OfPicturesInAGermanLocale) {
    const GermanLocale german;
    showsEverythingInItsPlace();
}

// Each page shows the word "linked" at the place that gets the link, and another word elsewhere. pdftohtml
// must find the link on "linked".
TEST(Places, OfLinks) {
    // This first document supplies the number of pages and their geometry. The links go into a
    // second one, built below with text on its pages.
    OpenEditor open(everyKindOfPage());
    const int pages = open.editor.PdfGetPDFPageNum();
    PdfBuilder pdf = PdfBuilder::withPages(pages);
    for (int page = 1; page <= pages; ++page) {
        const auto& box = boxes[static_cast<std::size_t>(page - 1) / rotations.size()];
        const auto& rotation = rotations[static_cast<std::size_t>(page - 1) % rotations.size()];
        std::string matrix;
        // The matrix goes before "cm" in the contents, so that the text can be placed in the
        // coordinates of the page as shown, the same that annotate() uses.
        const PDF_Base::PageGeometry geometry(open.editor.getDocument()->getPage(page));
        for (const double number : geometry.toPageMatrix()) {
            matrix += std::to_string(number) + " ";
        }
        pdf.objects[1 + 2 * page] =
            "<</Type/Page/Parent 2 0 R" + box + "/Rotate " + rotation + "/Contents " +
            std::to_string(2 + 2 * page) +
            " 0 R/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>";
        // "linked" starts at (85, 104), inside the link's place from (80, 100) to (150, 120). The
        // second Td counts from there, so "other" stands at y 164, above the link.
        pdf.objects[2 + 2 * page] =
            streamObject("", matrix + "cm BT /F 12 Tf 85 104 Td (linked) Tj 0 60 Td (other) Tj ET");
    }
    OpenEditor linked(pdf.build());
    for (int page = 1; page <= pages; ++page) {
        annotate(linked.editor, page);
    }
    const TemporaryFolder folder;
    writeFile(folder.file("out.pdf"), linked.write());
    const ToolResult text = runTool({"pdftohtml", "-xml", "-stdout", "-i", folder.file("out.pdf")});
    std::size_t links = 0;
    for (std::size_t at = 0;
         (at = text.output.find("<a href=\"http://example.com/\">", at)) != std::string::npos; ++at) {
        // The searched tag is 30 characters long, and the linked text follows directly.
        EXPECT_EQ(text.output.substr(at + 30, 6), "linked");
        ++links;
    }
    // One link a page also shows that "other" was not linked.
    EXPECT_EQ(links, static_cast<std::size_t>(pages)) << text.output;
}

}  // namespace PDFOLAnnotsEdit
