// Whole pages as a viewer shows them.

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "contents/drawnForm.h"
#include "contents/image.h"
#include "contents/pageContents.h"
#include "pdfbase/document/savedDocument.h"
#include "pdfbase/fonts/font.h"
#include "pdfbase/page/page.h"
#include "support/pdfBuilder.h"
#include "support/pictureFiles.h"

using namespace PDF_Base;

namespace {

// What the viewer shows of a page. It must not complain.
std::string shown(const std::string& file, int page) {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), file);
    const std::string number = std::to_string(page);
    // At 72 dots per inch one point of the page becomes one dot, so tests can turn page
    // coordinates straight into places in the picture. The same number for the first and the last
    // page keeps the output to a single picture.
    const ToolResult result =
        runTool({"pdftoppm", "-r", "72", "-f", number, "-l", number, folder.file("in.pdf")});
    EXPECT_EQ(result.errors, "");
    return result.output;
}

// Draws into one cell after the other, row by row from the top left. Each cell is 50 points wide and high.
class Cells {
public:
    explicit Cells(PDFContentByte& writer) : writer_(writer) {}

    template <class Draw>
    void next(Draw draw) {
        // The state is saved and restored around each drawing, so colors, line styles, clip paths
        // and the shift of the origin end with the cell. A drawing must leave its own saves and
        // restores balanced.
        writer_.saveState();
        // The first row starts at y = 350, the lower edge of the top 50 points of a page 400 high,
        // and rows go down from there. Cell 10, counted from 0, gets x = 10 + 2 * 50 = 110 and y =
        // 350 - 1 * 50 = 300.
        writer_.concatCTM(1, 0, 0, 1, static_cast<float>(10 + number_ % 8 * 50),
                          static_cast<float>(350 - number_ / 8 * 50));
        draw(writer_);
        writer_.restoreState();
        ++number_;
    }

private:
    PDFContentByte& writer_;
    int number_ = 0;
};

// Lays out the path and paints nothing. The third side stays open, so closePathStroke draws one
// side more than stroke.
void triangle(PDFContentByte& writer) {
    writer.moveTo(5, 5);
    writer.lineTo(35, 5);
    writer.lineTo(20, 35);
}

// Fills 33 cells: 8 painting operators, 3 line styles, 6 single drawings, 6 borders, 2 uneven
// boxes, 3 placed forms and 5 texts. The count is written into the test below, so a cell added or
// removed here needs a change there.
void drawEverything(PDFContentByte& writer, Font& font, PDFTemplate& form) {
    Cells cells(writer);
    using Operator = void (PDFContentByte::*)();
    for (const Operator paint : std::initializer_list<Operator>{
             &PDFContentByte::stroke, &PDFContentByte::closePathStroke, &PDFContentByte::fill,
             &PDFContentByte::eoFill, &PDFContentByte::fillStroke, &PDFContentByte::closePathFillStroke,
             &PDFContentByte::eoFillStroke, &PDFContentByte::closePathEoFillStroke}) {
        cells.next([&](auto& w) {
            w.setLineWidth(3);
            w.setColorStroke(Color::BLUE);
            w.setCMYKColorFillF(0, 0.3F, 1, 0);
            triangle(w);
            (w.*paint)();
        });
    }
    // The open path has two ends for the cap and one corner for the join. At that corner, (35, 5),
    // the miter is about 1.9 line widths long, below the limit of 5, so join 0 keeps its sharp
    // point.
    for (int style = 0; style < 3; ++style) {
        cells.next([&](auto& w) {
            w.setLineWidth(8);
            w.setLineCap(style);
            w.setLineJoin(style);
            w.setMiterLimit(5);
            w.setFlatness(1);
            triangle(w);
            w.stroke();
        });
    }
    cells.next([](auto& w) {
        // A dash pattern applies when a path is painted, so each line is stroked by itself. In one
        // common path the lines would share the last pattern.
        const auto line = [&w](float y) {
            w.moveTo(0, y);
            w.lineTo(40, y);
            w.stroke();
        };
        w.setLineDash(5, 0);
        line(5);
        w.setLineDash(8, 2, 0);
        line(15);
        w.setLineDash({8, 2, 2, 2}, 1);
        line(25);
        w.setLineDash(0);
        line(35);
    });
    cells.next([](auto& w) {
        w.moveTo(0, 0);
        w.curveTo(0, 40, 40, 0, 40, 40);
        w.curveTo(20, 40, 20, 20);
        w.curveFromTo(20, 0, 0, 0);
        w.closePath();
        w.stroke();
    });
    cells.next([](auto& w) {
        w.circle(20, 20, 18);
        w.circle(20, 20, 9);
        // By the even-odd rule the inside of the smaller circle falls outside the clip, which
        // leaves a ring. The clip takes effect with the next painting operator, so newPath has to
        // follow and end the path without drawing it.
        w.eoClip();
        w.newPath();
        w.setColorFill(Color::GREEN);
        w.rectangle(0, 0, 40, 40);
        w.fill();
    });
    cells.next([](auto& w) {
        w.ellipse(0, 10, 40, 30);
        w.clip();
        w.newPath();
        w.setGrayFill(0.7F);
        w.rectangle(0, 0, 20, 40);
        w.fill();
    });
    cells.next([](auto& w) {
        w.arc(0, 40, 40, 0, 0, 90);
        w.stroke();
        w.setGrayStroke(0.5F);
        w.arc(5, 35, 35, 5, 0, -200);
        w.stroke();
        w.resetCMYKColorStroke();
        w.roundRectangle(10, 10, 20, 20, 5);
        w.stroke();
    });
    cells.next([](auto& w) { w.drawTextField(0, 0, 45, 20); });
    for (const int border : {15, 1, 2, 4, 8, 6}) {
        cells.next([&](auto& w) {
            Rectangle box(2, 2, 40, 40, 0);
            box.border = border;
            box.borderWidth = 3;
            box.borderColor = Color::RED;
            box.backgroundColor = Color::YELLOW;
            w.rectangle(box);
        });
    }
    for (const bool sameColors : {true, false}) {
        cells.next([&](auto& w) {
            Rectangle box(2, 2, 40, 40, 0);
            box.useVariableBorders = true;
            box.borderWidthTop = 6;
            box.borderWidthLeft = 6;
            box.borderWidthBottom = 10;
            box.borderWidthRight = 10;
            if (!sameColors) {
                box.borderColorTop = box.borderColorLeft = Color::LIGHT_GRAY;
                box.borderColorRight = Color::RED;
            }
            w.rectangle(box);
        });
    }
    cells.next([&](auto& w) { w.addTemplate(&form, 0, 0); });
    // The corners run from right to left, which mirrors the form. Its box is 20 by 10, so x is
    // scaled by (0 - 40) / 20 = -2 and y by 20 / 10 = 2.
    cells.next([&](auto& w) { w.addTemplate(&form, 40, 0, 0, 20); });
    cells.next([&](auto& w) { w.addTemplate(&form, 0.7F, 0.7F, -0.7F, 0.7F, 20, 0); });
    const auto text = [&](auto prepare) {
        cells.next([&](auto& w) {
            w.setFont(&font);
            w.beginText();
            prepare(w);
            w.endText();
        });
    };
    text([](auto& w) {
        w.beginTextState();
        // The baselines follow from these calls: 30 for the first word, 30 - 12 = 18 after
        // newlineText, and 18 - 14 = 4 after moveTextWithLeading, which also makes 14 the new
        // leading.
        w.setLeading(12);
        w.moveText(0, 30);
        w.showText(u"plain");
        w.newlineText();
        w.setCharacterSpacing(2);
        w.showText(u"wide");
        w.moveTextWithLeading(0, -14);
        w.setCharacterSpacing(0);
        w.setHorizontalScaling(150);
        w.showText(u"scaled");
        w.endTextState();
        w.setHorizontalScaling(100);
    });
    text([](auto& w) {
        w.setTextMatrix(0, 25);
        w.setWordSpacing(8);
        w.showText(u"a b c");
        w.setWordSpacing(0);
        // The baseline stays at 25 and the rise moves the letter down to 10. Mode 1 draws its
        // outline instead of filling it.
        w.setTextRise(-15);
        w.setTextRenderingMode(1);
        w.showText(u"d");
        w.setTextRise(0);
    });
    for (int alignment = 0; alignment < 3; ++alignment) {
        text([&](auto& w) {
            w.setTextRenderingMode(0);
            w.showTextAligned(alignment, u"here", 20, 5, 0);
            w.showTextAligned(alignment, u"here", 20, 20, 45);
        });
    }
}

TEST(Drawing, everyOperatorIsUnderstood) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 420 400]>>";
    OpenDocument file(pdf.build());
    Font& font = *file.document.createFont(u"Helvetica", 400, false, false, false);
    DrawnForm form(&file.document);
    form.setBoundingBox(Rectangle(20, 10));
    form.setRGBColorFillF(0, 0.5F, 0.5F);
    form.moveTo(0, 0);
    form.lineTo(20, 0);
    form.lineTo(20, 10);
    form.fill();
    PDFContents contents(&file.document, 1, Rectangle(420, 400));
    drawEverything(contents, font, form);
    // Has to come before saving, since this call attaches the drawn stream to the page. It throws
    // if saves and restores do not balance.
    contents.outputContents();
    const std::string bytes = saved(file.document, false);
    expectClean(bytes);
    const std::string picture = shown(bytes, 1);
    // Each of the 33 cells shows something.
    const std::size_t start = picture.size() - 420 * 400 * 3;
    // The dots are the last 420 * 400 * 3 bytes, counted from the end to skip the header. Rows run
    // from the top, just as the cells are numbered: cell 9 covers x from 60 to 109 and y from 50
    // to 99.
    for (std::size_t cell = 0; cell < 33; ++cell) {
        bool isEmpty = true;
        for (std::size_t dot = 0; dot < 50 * 50; ++dot) {
            const std::size_t x = 10 + cell % 8 * 50 + dot % 50;
            const std::size_t y = cell / 8 * 50 + dot / 50;
            isEmpty = isEmpty && picture.compare(start + (y * 420 + x) * 3, 3, "\xFF\xFF\xFF") == 0;
        }
        EXPECT_FALSE(isEmpty) << cell;
    }
}

TEST(Drawing, letsThePageShowThroughHalfTransparentColors) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 5 1]>>";
    OpenDocument file(pdf.build());
    DrawnForm form(&file.document);
    form.setBoundingBox(Rectangle(1, 1));
    form.setGrayFill(0);
    form.rectangle(0, 0, 1, 1);
    form.fill();
    PDFContents contents(&file.document, 1, Rectangle(5, 1));
    contents.rectangle(0, 0, 1, 1);
    contents.fill();
    // An alpha of 51 means 51 / 255 = 0.2. Over black, yellow gives 0.2 * 255 = 0x33 in red and
    // green; over white, blue keeps 0.8 * 255 = 0xCC. The form must still come out fully black,
    // and the page's color must be unchanged after it. The last square shows that an opaque color
    // ends the transparency.
    contents.setColorFill(Color(255, 255, 0, 51));
    contents.rectangle(0, 0, 2, 1);
    contents.fill();
    contents.addTemplate(&form, 2, 0);
    contents.rectangle(3, 0, 1, 1);
    contents.fill();
    contents.setColorFill(Color(255, 255, 0));
    contents.rectangle(4, 0, 1, 1);
    contents.fill();
    contents.outputContents();
    const std::string bytes = saved(file.document, false);
    expectClean(bytes);
    const std::string black(3, '\0');
    EXPECT_TRUE(shown(bytes, 1).ends_with("\x33\x33" + std::string(1, '\0') + "\xFF\xFF\xCC" + black +
                                          "\xFF\xFF\xCC\xFF\xFF" + std::string(1, '\0')));
}

// The page inherits its resources, so it has no entry of its own that an update could change.
TEST(Drawing, reachesPagesThatInheritTheirResources) {
    // The parent holds the dictionary directly, through a reference, or with a reference one level
    // deeper. The name of the form has to be found in each case.
    for (const char* const resources :
         {"/Resources<<>>", "/Resources 20 0 R", "/Resources<</XObject 20 0 R>>"}) {
        PdfBuilder pdf = PdfBuilder::withPages(1);
        pdf.objects[2] =
            std::string("<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 50 50]") + resources + ">>";
        pdf.objects[3] = "<</Type/Page/Parent 2 0 R>>";
        pdf.objects[20] = "<<>>";
        OpenDocument file(pdf.build());
        DrawnForm form(&file.document);
        form.setBoundingBox(Rectangle(50, 50));
        form.rectangle(0, 0, 50, 50);
        form.fill();
        PDFContents contents(&file.document, 1, Rectangle(50, 50));
        contents.addTemplate(&form, 0, 0);
        contents.outputContents();
        // An update appends changed objects, so the object that took the new entry has to be among
        // them, or the viewer would not find the form.
        const std::string bytes = saved(file.document, true);
        expectClean(bytes);
        EXPECT_TRUE(shown(bytes, 1).ends_with(std::string(50 * 50 * 3, '\0'))) << resources;
    }
}

// Two writers work on each page at the same time, and all pages share their resources. Each writer shows a
// picture of its own.
TEST(Drawing, standsUprightOnTurnedPages) {
    PdfBuilder pdf = PdfBuilder::withPages(4);
    // The pages are objects 3, 5, 7 and 9. The media box is swapped for quarter turns, so a viewer
    // that applies /Rotate shows each page 200 wide and 100 high.
    for (const int page : {0, 1, 2, 3}) {
        pdf.objects[3 + 2 * page] = "<</Type/Page/Parent 2 0 R/Resources 20 0 R/Rotate " +
                                    std::to_string(page * 90) + "/MediaBox" +
                                    (page % 2 == 0 ? "[0 0 200 100]" : "[0 0 100 200]") + ">>";
    }
    pdf.objects[20] = "<<>>";
    OpenDocument file(pdf.build());
    Font& font = *file.document.createFont(u"Helvetica", 400, false, false, false);
    font.setSize(20);
    std::istringstream colors(runPipeline({{"pnmtopng"}}, pnmPicture(3)));
    std::istringstream bits(runPipeline({{"pnmtopng"}}, pnmPicture(1, 1)));
    PDFImage left(&file.document, colors);
    PDFImage right(&file.document, bits);
    for (const int page : {1, 2, 3, 4}) {
        const Rectangle box(0, 0, 200, 100, (page - 1) * 90);
        // Both writers exist before either draws, and the resources are shared, so names given by
        // one must not hide the picture of the other.
        PDFContents first(&file.document, page, box);
        PDFContents second(&file.document, page, box);
        for (PDFContents* const contents : {&first, &second}) {
            const float x = contents == &first ? 10 : 110;
            contents->addTemplate(contents == &first ? &left : &right, x + 40, 50, x + 77, 73);
            contents->circle(x + 20, 70, 15);
            contents->moveTo(x, 50);
            contents->lineTo(x + 60, 90);
            contents->stroke();
            contents->setFont(&font);
            contents->beginText();
            contents->setTextMatrix(x, 10);
            contents->showText(u"Right");
            contents->endText();
            contents->outputContents();
        }
    }
    const std::string bytes = saved(file.document, false);
    expectClean(bytes);
    const std::string expected = shown(bytes, 1);
    // Makes sure that there are dark marks to compare; four blank pages would otherwise agree.
    EXPECT_GT(std::count(expected.begin(), expected.end(), '\0'), 1000);
    for (const int page : {2, 3, 4}) {
        const std::string picture = shown(bytes, page);
        ASSERT_EQ(picture.size(), expected.size());
        std::size_t different = 0;
        for (std::size_t at = 0; at < picture.size(); ++at) {
            // Turned text and lines may be smoothed a little differently, so some strong
            // differences are allowed: fewer than 1 in 200 bytes, about 300 of 60000. The casts
            // keep 0xFF from becoming -1 where char is signed, which would put it next to 0.
            different += std::abs(static_cast<unsigned char>(picture[at]) -
                                  static_cast<unsigned char>(expected[at])) > 100
                             ? 1
                             : 0;
        }
        EXPECT_LT(different, picture.size() / 200) << page;
    }
}

}  // namespace
