/*
 * Puts a picture on a one-page PDF and reads back, as plain 8-bit points, what a viewer shows of
 * it. A PicturePage loads a small PDF whose page has the size of the picture, save() draws the
 * picture on that page, and shownBy() renders the saved bytes with pdftoppm. The rendered page
 * goes through pointsOf(), and so can the picture's own file, so that differenceOf() compares like
 * with like.
 */
#include "shownPicture.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <sstream>

#include "contents/pageContents.h"
#include "contents/rectangle.h"
#include "pdfbase/page/page.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace PDF_Base;

Points pointsOf(const std::string& pnm) {
    // Converts every picture to a binary PPM file with 8 bits for each of red, green and blue.
    const std::string ppm = runPipeline({{"ppmtoppm"}, {"pamdepth", "255"}}, pnm);
    Points points;
    int largest = 0;
    std::string kind;
    std::istringstream stream(ppm);
    stream >> kind >> points.columns >> points.rows >> largest;
    // One white space character ends the header. Just that one may be skipped, because the first
    // point can have a byte that looks like white space.
    stream.get();
    EXPECT_EQ(kind, "P6");
    EXPECT_EQ(largest, 255);
    const auto start = ppm.begin() + stream.tellg();
    points.values.assign(start, ppm.end());
    return points;
}

int differenceOf(const Points& first, const Points& second) {
    if (first.columns != second.columns || first.values.size() != second.values.size()) {
        // Two 8-bit values differ by 255 at most, so 256 can't be mistaken for a real difference.
        return 256;
    }
    int largest = 0;
    for (std::size_t i = 0; i < first.values.size(); ++i) {
        // The bytes become ints before the subtraction, so 3 - 5 is -2 and not 254.
        largest = std::max(largest, std::abs(first.values[i] - second.values[i]));
    }
    return largest;
}

namespace {

qmgs::GS_Graphic graphicOf(const std::string& picture) {
    std::istringstream stream(picture);
    return {stream, 72};
}

}  // namespace

PicturePage::PicturePage(const std::string& picture, const char* version)
    : PicturePage(graphicOf(picture), version) {}

PicturePage::PicturePage(qmgs::GS_Graphic graphic, const char* version) {
    EXPECT_EQ(graphic.failure(), "");
    image = std::make_unique<PDFImage>(&document, std::move(graphic));
    const std::string size =
        std::to_string(image->getOriginWidth()) + " " + std::to_string(image->getOriginHeight());
    PdfBuilder builder;
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R>>";
    builder.objects[2] = "<</Type/Pages/Count 1/Kids[3 0 R]>>";
    builder.objects[3] = "<</Type/Page/Parent 2 0 R/Resources<<>>/MediaBox[0 0 " + size + "]>>";
    source_.str(builder.build());
    EXPECT_EQ(document.load(source_), LOAD_DONE);
    document.setVersion(version);
}

std::string PicturePage::save(const std::string& before) {
    PDFContents contents(&document, 1, Rectangle(image->getOriginWidth(), image->getOriginHeight()));
    contents.setLiteral(before + "\n");
    contents.addTemplate(image.get(), 0, 0);
    contents.outputContents();
    std::ostringstream output;
    document.save(output, false);
    return output.str();
}

Points shownBy(const std::string& pdf) {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), pdf);
    constexpr int scale = 8;  // at the real size, pdftoppm could mix points
    const ToolResult result = runTool({"pdftoppm", "-r", std::to_string(72 * scale), folder.file("in.pdf")});
    EXPECT_EQ(result.exitCode, 0);
    EXPECT_EQ(result.errors, "");
    const Points large = pointsOf(result.output);
    Points points{large.columns / scale, large.rows / scale, {}};
    for (int row = 0; row < points.rows; ++row) {
        for (int column = 0; column < points.columns; ++column) {
            // Takes a dot from the middle of each 8 x 8 block, away from its edges. For row 1 and
            // column 2 of a page 10 points wide, large.columns is 80 and the dot is (8 + 4) * 80 +
            // 16 + 4 = 980, whose three bytes start at 2940.
            const int middle = (row * scale + scale / 2) * large.columns + column * scale + scale / 2;
            const auto at = large.values.begin() + 3 * middle;
            points.values.insert(points.values.end(), at, at + 3);
        }
    }
    return points;
}
