/*
 * Resizes and turns single pages and checks that everything measured in the coordinates of the
 * page follows: contents, boxes, annotations, patterns, and destinations anywhere in the document.
 * The tests build a file with chosen object numbers, call setPageSize() or setPDFRotation() on a
 * PDFPage, save the document, and look at the result by opening it again, through qpdf, or as
 * pictures. Horizontal and vertical factors usually differ, so mixing them up gives wrong numbers.
 * What other pages share with the resized page must keep its values, and a refused call must
 * change nothing.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <complex>

#include "pdfbase/annotations/annotation.h"
#include "pdfbase/document/document.h"
#include "pdfbase/document/savedDocument.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/outlines/outlineEditor.h"
#include "pdfbase/outlines/outlineItem.h"
#include "pdfbase/page/page.h"
#include "support/germanLocale.h"
#include "support/pdfBuilder.h"
#include "support/shownPages.h"

using namespace PDF_Base;
using testing::ElementsAre;

namespace {

// Page 1 is the object 3 and has the size 200 x 100, page 2 is the object 5. The objects from 20 on are links
// on page 2.
PdfBuilder withLinks(const std::vector<std::string>& links) {
    // The point 100, 60 on page 1 is named in every way that the tests need: in the open action
    // 15, in /Dests both directly and through object 14, and in the name tree both directly and
    // through the objects 13 and 11. The bookmark 12 uses the name (there).
    PdfBuilder pdf = PdfBuilder::withPages(2);
    pdf.objects[3] =
        "<</Type/Page/Parent 2 0 R/Contents 4 0 R/TrimBox[1 1 9 9]/CropBox[0 0 200 100]/Annots"
        "[<</Subtype/Text/F 30/Rect[10 20 30 40]>><</Subtype/Widget/F 30/Rect[1 2 3 4]>>]>>";
    std::string annotations;
    int number = 20;
    for (const std::string& link : links) {
        pdf.objects[number] = "<</Subtype/Link/Rect[0 0 1 1]" + link + ">>";
        // The number goes up here, after both uses, so the link at index i is the object 20 + i.
        // The tests count on this.
        annotations += std::to_string(number++) + " 0 R ";
    }
    pdf.objects[5] = "<</Type/Page/Parent 2 0 R/Contents 6 0 R/Annots[" + annotations + "]>>";
    pdf.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/OpenAction 15 0 R/Outlines 10 0 R/Dests<</old 14 0 R/older[3 0 R/XYZ "
        "100 60 0]>>"
        "/Names<</Dests<</Names[(from outside)[3 0 R/XYZ 100 60 0](inside)[3 0 R/XYZ 100 60 0]"
        "(single)13 0 R(there)11 0 R]>>>>>>";
    pdf.objects[10] = "<</Count 1/First 12 0 R/Last 12 0 R>>";
    pdf.objects[11] = "<</D[3 0 R/XYZ 100 60 0]>>";
    pdf.objects[12] = "<</Title(A)/Parent 10 0 R/Dest(there)>>";
    pdf.objects[13] = pdf.objects[14] = "[3 0 R/XYZ 100 60 0]";
    pdf.objects[15] = "<</S/GoTo/D[3 0 R/XYZ 100 60 0]>>";
    return pdf;
}

// Returns the numbers in an array. A null in the array becomes -1, and other elements are left out.
std::vector<float> elementsOf(PDFObject* object) {
    // For example, [3 0 R/XYZ null 70 null] gives -1, 70, -1: the reference and the name are
    // skipped, but the nulls keep their places.
    std::vector<float> numbers;
    if (const auto* const array = objectAs<PDFObjectArray>(object)) {
        for (const auto& element : array->elements) {
            if (const auto* const number = numberIn(element.get())) {
                numbers.push_back(number->getReal());
            } else if (element->isA(OBJ_NULL)) {
                numbers.push_back(-1);
            }
        }
    }
    return numbers;
}

// Draws page 1 within its crop box. Two pages of different size give the same pixels when the
// resolution makes up for the factor.
std::string picture(const std::string& bytes, const char* resolution) {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), bytes);
    return runTool({"pdftoppm", "-cropbox", "-r", resolution, "-l", "1", folder.file("in.pdf")}).output;
}

}  // namespace

TEST(PageResizing, Destinations) {
    // The page shrinks from 200 x 100 to 100 x 25, so x is multiplied by 0.5 and y by 0.25. /XYZ
    // 100 70 2 becomes 50, 17.5, and the zoom 2 stays. /FitH has a y, 40 to 10, and /FitV an x, 40
    // to 20. /FitR has both in turn. Nulls stay null. Destinations on page 2, of an unknown kind,
    // or without a kind keep their numbers.
    const struct {
        std::string destination;  // the destination of a link on page 2
        std::vector<float> scaled;
    } cases[] = {
        {"[3 0 R/XYZ 100 70 2]", {50, 17.5, 2}},
        {"[3 0 R/XYZ null 70 null]", {-1, 17.5, -1}},
        {"[3 0 R/Fit]", {}},
        {"[3 0 R/FitH 40]", {10}},
        {"[3 0 R/FitV 40]", {20}},
        {"[3 0 R/FitR 10 20 30 40]", {5, 5, 15, 10}},
        {"[3 0 R/FitBH 40]", {10}},
        {"[3 0 R/FitBV 40]", {20}},
        {"[5 0 R/XYZ 100 70 2]", {100, 70, 2}},
        {"[3 0 R/Other 8]", {8}},
        {"[3 0 R 8 8]", {8, 8}},
        {"[3 0 R/XYZ]", {}},
    };
    std::vector<std::string> links;
    for (const auto& c : cases) {
        // Links at even indexes have the destination in /Dest, those at odd ones in an action.
        links.push_back(links.size() % 2 ? "/A<</S/GoTo/D" + c.destination + ">>" : "/Dest" + c.destination);
    }
    links.insert(links.end(), {"/Dest(there)", "/Dest(there)", "/A<</S/GoTo/D(there)>>"});
    // Each of these destinations has only one link.
    links.insert(links.end(), {"/A<</S/GoTo/D(inside)>>", "/A<</S/GoTo/D(single)>>", "/A<</S/GoTo/D/old>>"});
    const std::string source = withLinks(links).build();
    OpenDocument open(source);
    ASSERT_TRUE(open.document.getPage(1)->setPageSize(100, 25));
    const std::string update = saved(open.document, true);
    expectClean(update);

    OpenDocument again(update);
    unsigned number = 20;
    for (const auto& c : cases) {
        PDFDictionary* link = again.dictionary(number++);
        // With an action, the destination is one level deeper, under /D.
        link = link->getValueOf("/A") ? objectAs<PDFDictionary>(link->getValueOf("/A")) : link;
        PDFObject* const array = link->getValueOf(link->getValueOf("/D") ? "/D" : "/Dest");
        EXPECT_EQ(elementsOf(array), c.scaled) << c.destination;
    }
    // Three links and a bookmark share this destination.
    EXPECT_THAT(elementsOf(again.dictionary(11)->getValueOf("/D")), ElementsAre(50, 15, 0));
    for (const char* const holder : {"1", "13", "14", "15"}) {
        const std::string shown = qpdf(update, {"--show-object=" + std::string(holder), "IN"});
        // Object 1 holds three copies of the destination, and a single scaled one would satisfy
        // this line. The next check finds a copy that was left out.
        EXPECT_THAT(shown, testing::HasSubstr("[ 3 0 R /XYZ 50 15 0 ]"));
        EXPECT_THAT(shown, testing::Not(testing::HasSubstr("/XYZ 100 60")));  // no link has all these names
    }
}

// Viewers draw a field or a comment that has no picture from these entries, and a field whenever somebody
// changes its value.
TEST(PageResizing, Annotations) {
    const std::string field = "/Subtype/Widget";
    const std::string comment = "/Subtype/FreeText";
    // The page shrinks from 200 x 100 to 100 x 20, so x is multiplied by 0.5 and y by 0.2. Corners
    // keep their order, even if the first is not the lower left one. Line widths, dashes and font
    // sizes have one factor, 0.2: a width of 5 becomes 1. The font size 0 stays 0. A font may
    // itself be called /Tf, so the size is the number before the operator. A field without /DA
    // gets a scaled copy from its parent, 20 to 4, or from the form, 15 to 3. A comment gets none.
    const struct {
        std::string entries;
        const char* scaled;  // a part of what qpdf shows of the annotation
    } cases[] = {
        {comment + "/Rect[40 30 10 20]", "/Rect [ 20 6 5 4 ]"},
        {comment + "/RD[4 5 4 5]", "/RD [ 2 1 2 1 ]"},
        {comment + "/Border[0 0 5[10 5]]", "/Border [ 0 0 1 [ 2 1 ] ]"},
        {comment + "/BS 14 0 R", "/BS << /D [ 1 ] /W 2 >>"},
        {comment + "/DA(/F 10 Tf)", "/DA (/F 2 Tf)"},
        {comment, "<< /Rect [ 0 0 0.5 0.2 ] /Subtype /FreeText >>"},
        {field + "/DA(0 g /Tf  7.5 Tf 1 Tr)", "/DA (0 g /Tf  1.5 Tf 1 Tr)"},
        {field + "/DA(/F 0 Tf 0 g)", "/DA (/F 0 Tf 0 g)"},
        {field + "/Parent 15 0 R", "/DA (/F 4 Tf)"},
        {field, "/DA (1 g /F 3 Tf)"},
    };
    PdfBuilder pdf = PdfBuilder::withPages(2);
    std::string annotations;
    int number = 20;
    for (const auto& c : cases) {
        // Cases without a rectangle get the unit square, which becomes 0.5 x 0.2.
        const std::string place = c.entries.find("/Rect") == std::string::npos ? "/Rect[0 0 1 1]" : "";
        pdf.objects[number] = "<<" + c.entries + place + ">>";
        annotations += std::to_string(number++) + " 0 R ";
    }
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</DA(1 g /F 15 Tf)/Fields[15 0 R 16 0 R]>>>>";
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Annots[" + annotations + "]>>";
    // The field 16 on page 2 has the border 14 in common with a comment on page 1, and 17 is a
    // sister of the object 28 below the field 15.
    pdf.objects[5] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Annots[16 0 R 17 0 R]>>";
    pdf.objects[14] = "<</W 10/D[5]>>";
    // 28 is the ninth case, 20 + 8, which names 15 as its parent. When cases are added before it,
    // this number must change too.
    pdf.objects[15] = "<</FT/Tx/T(a)/DA(/F 20 Tf)/Kids[17 0 R 28 0 R]>>";
    pdf.objects[16] = "<</Subtype/Widget/FT/Tx/T(b)/Rect[0 0 1 1]/BS 14 0 R>>";
    pdf.objects[17] = "<</Subtype/Widget/Parent 15 0 R/Rect[0 0 1 1]>>";
    const std::string source = pdf.build();
    OpenDocument open(source);
    ASSERT_TRUE(open.document.getPage(1)->setPageSize(100, 20));
    const std::string update = saved(open.document, true);
    number = 20;
    for (const auto& c : cases) {
        EXPECT_THAT(qpdf(update, {"--show-object=" + std::to_string(number++), "IN"}),
                    testing::HasSubstr(c.scaled));
    }
    // The other page shares the form, a field and a border with this one.
    for (const int shared : objectsBehind(update, source.size())) {
        // Allowed are page 1 and the objects from 20 on, which are its annotations and new
        // objects. The form in object 1, the border 14 and the fields 15 to 17 must not be in the
        // update, because page 2 would change with them.
        EXPECT_TRUE(shared == 3 || shared >= 20) << shared;
    }
}

TEST(PageResizing, BoxesAndContents) {
    // This locale writes a decimal comma, which would spoil the operands in the contents. The
    // matrix below must have points all the same.
    const GermanLocale locale;
    const std::string source = withLinks({}).build();
    OpenDocument open(source);
    PDFPage* const page = open.document.getPage(1);
    ASSERT_TRUE(page->setPageSize(100, 50));
    const auto* const contents = objectAs<PDFObjectArray>(page->getContents());
    // The old contents stay as they are, and a stream with the scaling matrix is put in front of
    // them.
    ASSERT_TRUE(contents && contents->elements.size() == 2);
    const auto* const matrix = objectAs<PDFStream>(followed(contents->elements[0].get()));
    EXPECT_EQ(std::string(matrix->bytes().begin(), matrix->bytes().end()), "0.500000 0 0 0.500000 0 0 cm\n");
    // The page had a crop box of its own but no media box. After the call it has both, in the new
    // size.
    for (const auto box : {PDFPage::MEDIA_BOX, PDFPage::CROP_BOX}) {
        PDFRect rectangle(0, 0, 0, 0);
        EXPECT_TRUE(page->getBox(box, rectangle));
        EXPECT_THAT(rectangle.elements, ElementsAre(0, 0, 100, 50));
    }
    // The trim box is dropped and not scaled.
    EXPECT_EQ(page->getObject("/TrimBox", false), nullptr);
    const auto annotation = [page](std::size_t index) {
        return objectAs<PDFDictionary>(objectAs<PDFObjectArray>(page->getAnnots())->elements[index].get());
    };
    EXPECT_THAT(elementsOf(annotation(0)->getValueOf("/Rect")), ElementsAre(5, 10, 15, 20));
    // The flags 30 are 2 + 4 + 8 + 16. The result 22 lacks the 8, which is NoZoom.
    EXPECT_EQ(numberIn(annotation(0)->getValueOf("/F"))->getInt(), 22);
    EXPECT_THAT(elementsOf(annotation(1)->getValueOf("/Rect")), ElementsAre(0.5, 1, 1.5, 2));
    // 200 x 100 at 72 dots per inch and 100 x 50 at 144 both give 200 x 100 pixels.
    EXPECT_EQ(picture(saved(open.document, false), "144"), picture(source, "72"));
}

TEST(PageResizing, RefusesAndLeavesAllAsItWas) {
    // In turn: no width, a negative height, a box without width, which gives no factor, a box with
    // three numbers, contents that do not exist, and contents that are the page dictionary and not
    // a stream.
    const struct {
        const char* entries;
        float width, height;
    } cases[] = {
        {"/Contents 4 0 R", 0, 50},
        {"/Contents 4 0 R", 50, -1},
        {"/Contents 4 0 R/MediaBox[10 0 10 50]", 50, 50},
        {"/Contents 4 0 R/MediaBox[0 0 10]", 50, 50},
        {"/Contents 99 0 R", 50, 50},
        {"/Contents 3 0 R", 50, 50},
    };
    for (const auto& c : cases) {
        // The link and the annotation would have to change in a successful call. They show whether
        // a refusal comes before the first change or halfway through.
        PdfBuilder pdf = withLinks({"/Dest[3 0 R/XYZ 100 70 2]"});
        pdf.objects[3] = std::string("<</Type/Page/Parent 2 0 R") + c.entries +
                         "/Annots[<</Subtype/Text/F 30/Rect[10 20 30 40]>>]>>";
        const std::string source = pdf.build();
        OpenDocument open(source);
        EXPECT_FALSE(open.document.getPage(1)->setPageSize(c.width, c.height)) << c.entries;
        // The update contains only one object, the dictionary /Info.
        EXPECT_EQ(objectsBehind(saved(open.document, true), source.size()).size(), 1U) << c.entries;
    }
}

TEST(PageResizing, Rotation) {
    // A relative turn adds to the inherited value, and the sum is not reduced: 270 + 90 gives 360
    // and not 0. An absolute value replaces it, also when it is negative. The result is written
    // into the page itself and not into the node.
    const struct {
        const char* node;
        int value;
        bool relative;
        int expected;
    } cases[] = {{"/Rotate 270", 90, true, 360}, {"/Rotate 270", -90, false, -90}, {"", 90, true, 90}};
    for (const auto& c : cases) {
        PdfBuilder pdf = withLinks({});
        pdf.objects[2].insert(2, c.node);
        OpenDocument open(pdf.build());
        PDFPage* const page = open.document.getPage(1);
        page->setPDFRotation(c.value, c.relative);
        EXPECT_EQ(numberIn(page->getObject("/Rotate", false))->getInt(), c.expected);
    }
}

// Annotations stay at their places in the contents when the page turns. Stamps and attached files turn with
// the page. The pictures of notes are always upright after the turn.
TEST(PageResizing, AnnotationsTurnWithTheirWords) {
    using Point = std::complex<double>;  // counted from the middle of the page: to the right, and down
    struct Halves {
        Point red, blue;
        Point middle() const { return (red + blue) / 2.0; }
    };
    // Returns the mean position of all pixels of one color. The pixels run from 0 to 99, so their
    // middle is 49.5.
    const auto middleOf = [](const std::string& picture, const char* color) {
        Point sum;
        int count = 0;
        for (int y = 0; y < 100; ++y) {
            for (int x = 0; x < 100; ++x) {
                if (colorAt(picture, x, y) == color) {
                    sum += Point(x - 49.5, y - 49.5);
                    ++count;
                }
            }
        }
        // A half of the annotation covers about 10 x 10 pixels. This check does not end the
        // function, so the next line must cope with a count of 0.
        EXPECT_GT(count, 50);
        return sum / static_cast<double>(std::max(count, 1));
    };
    const auto halvesOf = [&](const std::string& picture) {
        return Halves{middleOf(picture, "ff0000"), middleOf(picture, "0000ff")};
    };
    const auto clockwise = [](Point point, int degrees) {
        for (; degrees > 0; degrees -= 90) {
            // Multiplying by i turns (x, y) into (-y, x). Since y counts down, right becomes down,
            // which is a quarter turn clockwise.
            point *= Point(0, 1);
        }
        return point;
    };
    // The flags 20 are 4 + 16, Print and NoRotate. Stamps and attached files have to turn with the
    // page in spite of the second flag.
    const struct {
        const char* annotation;  // its picture has a red left and a blue right half, 20 wide and 10 high
        bool isNote;
    } cases[] = {
        {"/Subtype/Stamp/F 20", false},
        {"/Subtype/FileAttachment/FS(a)/F 20", false},
        {"/Subtype/Text/F 4", true},
    };
    for (const auto& c : cases) {
        for (const int before : {0, 90, 180, 270}) {
            for (const int turn : {90, 180, 270}) {
                SCOPED_TRACE(c.annotation + std::to_string(before) + " " + std::to_string(turn));
                PdfBuilder pdf = PdfBuilder::withPages(1);
                // The middle of the rectangle is 5 below the middle of the page, so a turn around
                // a wrong point moves the annotation visibly.
                pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Rotate " +
                                 std::to_string(before) + "/Annots[<<" + c.annotation +
                                 "/Rect[40 40 60 50]/AP<</N 10 0 R>>>>]>>";
                // The box does not begin at 0, and the matrix shifts it by 3 more. The annotation
                // gets to its right place only if both are taken into account.
                pdf.objects[10] = streamObject("/Subtype/Form/BBox[5 5 25 15]/Matrix[1 0 0 1 3 3]",
                                               "1 0 0 rg 5 5 10 10 re f 0 0 1 rg 15 5 10 10 re f");
                OpenDocument open(pdf.build());
                const Halves seen = halvesOf(picture(saved(open.document, false), "72"));
                open.document.getPage(1)->setPDFRotation(turn, true);
                const Halves turned = halvesOf(picture(saved(open.document, false), "72"));
                EXPECT_LT(std::abs(turned.middle() - clockwise(seen.middle(), turn)), 1);
                // The red half of an upright note has its middle 5 to the left of the middle of
                // the whole. Otherwise the red half has turned with the page.
                EXPECT_LT(std::abs(turned.red -
                                   (c.isNote ? turned.middle() - Point(5, 0) : clockwise(seen.red, turn))),
                          1);
            }
        }
    }
}

TEST(PageResizing, ScalesPatternsOfThisPageOnly) {
    PdfBuilder pdf = PdfBuilder::withPages(2);
    // Both pages use the same resources, object 10, and thereby the same pattern.
    for (const int number : {3, 5}) {
        pdf.objects[number] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Resources 10 0 R/Contents " +
                              std::to_string(number + 1) + " 0 R>>";
        pdf.objects[number + 1] =
            streamObject("", "1 0 0 rg 0 0 9 9 re f /Pattern cs /P scn 20 10 100 50 re f");
    }
    pdf.objects[10] = "<</Pattern<</P 11 0 R>>>>";
    // The matrix of a pattern counts from the page and not from the matrix in the contents.
    // Scaling the contents alone would leave the tiles in their old size.
    pdf.objects[11] = streamObject(
        "/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 20 20]/XStep 20/YStep 20/Resources<<>>"
        "/Matrix[1 0 0 1 5 5]",
        "0 0 1 rg 0 0 10 20 re f");
    const std::string source = pdf.build();
    OpenDocument open(source);
    ASSERT_TRUE(open.document.getPage(1)->setPageSize(400, 200));
    open.document.getPage(1)->savePageContentState();
    const std::string file = saved(open.document, false);
    // The page has doubled, so half the resolution gives the same pixels.
    EXPECT_EQ(picture(file, "36"), picture(source, "72"));
    OpenDocument again(file);
    // Page 2 still needs the old matrix, and page 1 needs one with all its numbers doubled, so the
    // file must contain two patterns.
    EXPECT_THAT(file, testing::HasSubstr("/Matrix [ 1 0 0 1 5 5 ]"));
    EXPECT_THAT(file, testing::HasSubstr("/Matrix [ 2 0 0 2 10 10 ]"));
}
