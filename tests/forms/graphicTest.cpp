/*
 * Checks how a picture or a PDF page appears in a signature field. Fields are placed on pages with
 * different rotations and crop boxes, the file is saved and drawn, and the pictures of the pages
 * are compared with each other. Further tests load damaged pictures, which must leave the document
 * as it was, and a picture with an alpha channel, which must raise the version in the header. The
 * tests build their PDF files in memory. Pictures go through a temporary folder, because
 * setImage() takes a path.
 */
#include <gtest/gtest.h>

#include <functional>

#include "openForm.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/page/pageGeometry.h"
#include "support/pdfBuilder.h"
#include "support/pictureFiles.h"
#include "support/qpdfCheck.h"
#include "support/runTool.h"
#include "support/shownPages.h"

using namespace PDF_Acroform;
using namespace PDF_Base;

namespace {

// Page n, counted from 0, is object 3 + 2n, so three entries replace the objects 3, 5 and 7. The
// whole dictionary is replaced. An entry must therefore bring its own /MediaBox, and /Contents if
// the page shall show something.
PdfBuilder pages(const std::vector<std::string>& entries) {
    PdfBuilder pdf = PdfBuilder::withPages(static_cast<int>(entries.size()));
    for (std::size_t page = 0; page < entries.size(); ++page) {
        pdf.objects[3 + 2 * static_cast<int>(page)] = "<</Type/Page/Parent 2 0 R" + entries[page] + ">>";
    }
    return pdf;
}

// Each of these pages is shown 300 points wide and 200 high. For example, the crop box [20 30 220
// 330] is 200 x 300, and the rotation by 90 degrees makes it 300 x 200. A new entry must keep this
// size, because the test compares the pictures byte by byte.
const std::vector<std::string> turnedPages = {"/MediaBox[0 0 300 200]",
                                              "/MediaBox[0 0 200 300]/Rotate 90",
                                              "/MediaBox[0 0 300 200]/Rotate 180",
                                              "/MediaBox[0 0 200 300]/Rotate -90",
                                              "/MediaBox[-50 -50 600 600]/CropBox[20 30 320 230]",
                                              "/MediaBox[-50 -50 600 600]/CropBox[20 30 220 330]/Rotate 90",
                                              "/MediaBox[0 0 600 600]/CropBox[20 30 320 230]/Rotate 180",
                                              "/MediaBox[0 0 600 600]/CropBox[20 30 220 330]/Rotate 270"};

// The picture of flagPicture() as a PDF page. The page is turned and cropped.
std::string flagPage() {
    // The crop box is 10 wide and 20 high, and turned by 90 degrees it becomes 20 x 10. The turn
    // moves the green square from the lower left to the upper left, and the blue one from the
    // upper right to the lower right. The green around the crop box would show up if the box were
    // ignored.
    PdfBuilder pdf = pages({"/MediaBox[0 0 100 100]/CropBox[40 50 50 70]/Rotate 90/Contents 4 0 R"});
    pdf.objects[4] = streamObject("",
                                  "0 1 0 rg 0 0 100 100 re f 1 0 0 rg 40 50 10 20 re f "
                                  "0 1 0 rg 40 50 5 5 re f 0 0 1 rg 45 65 5 5 re f");
    return pdf.build();
}

}  // namespace

TEST(Graphic, StandsUprightAndWholeOnEveryPage) {
    const TemporaryFolder folder;
    writeFile(folder.file("flag.png"), runPipeline({{"pnmtopng"}}, flagPicture()));
    std::istringstream source(flagPage());
    PDFDocument shown;
    ASSERT_EQ(shown.load(source), LOAD_DONE);

    for (const PL_SignatureCfgGraphic kind : {GRAPHIC_IMAGE, GRAPHIC_PDF_PAGE}) {
        const OpenForm form(pages(turnedPages).build());
        // The names are "fx", "fxx" and so on, so that each field of the document has its own.
        for (int page = 1; page <= static_cast<int>(turnedPages.size()); ++page) {
            CSigField& field =
                form.newField((u"f" + std::u16string(static_cast<std::size_t>(page), u'x')).c_str(), page);
            const PageGeometry geometry(form->getDoc()->getPage(page));
            // The rectangle is given as a reader sees the upright page. toPage() converts it to
            // the coordinates of the turned and cropped page, which setRectangle() takes in the
            // order left, right, bottom, top.
            const RectangleAnnot place = geometry.toPage({100, 120, 180, 60}, PageGeometry::TURNING);
            field.setRectangle({place.left, place.right, place.bottom, place.top}, true);
            beginSignature(field);
            field.setImage(folder.file("flag.png").c_str());
            field.setImportPdf(shown.getPage(1));
            field.setSigCfgTextGraphic(0, kind);
            // The appearance is built twice, so the checks below also cover building it again over
            // an existing one.
            field.buildAppearance();
            field.buildAppearance();
        }
        const std::string saved = form.save(false);
        expectClean(saved);
        const std::string first = picture(saved, 1);
        // The field is 80 points wide and 60 high. Within its margin, the flag is 72.8 wide and 36.4 high.
        EXPECT_EQ(colorAt(first, 106, 94), "00ff00");
        EXPECT_EQ(colorAt(first, 174, 126), "0000ff");
        EXPECT_EQ(colorAt(first, 174, 94), "ff0000");
        EXPECT_EQ(colorAt(first, 140, 88), "ffffff");
        EXPECT_EQ(colorAt(first, 101, 110), "ffffff");
        for (int page = 2; page <= static_cast<int>(turnedPages.size()); ++page) {
            const std::string other = picture(saved, page);
            ASSERT_EQ(other.size(), first.size()) << page;
            int differences = 0;
            for (std::size_t i = 0; i < first.size(); ++i) {
                // Without the casts, a signed char would turn ff and 00 into -1 and 0, which
                // differ by 1 instead of 255. The sum counts bytes, so a pixel that changes from
                // red to green counts twice.
                differences += std::abs(static_cast<unsigned char>(first[i]) -
                                        static_cast<unsigned char>(other[i])) > 100;
            }
            EXPECT_LT(differences, 300) << "kind " << kind << ", page " << page;  // the edges differ a little
        }
    }
}

TEST(Graphic, IsRefusedWhenItCannotBeRead) {
    const TemporaryFolder folder;
    const std::string png = runPipeline({{"pnmtopng"}}, flagPicture());
    std::string huge = png;
    // In a PNG file, the width and the height are big-endian numbers of four bytes each, starting
    // at byte 16. The length 8 is passed because the text contains zero bytes.
    huge.replace(16, 8, std::string("\0\0\xEA\x60\0\0\xEA\x60", 8));  // the size is now 60,000 x 60,000
    const OpenForm form(pages({"/MediaBox[0 0 300 200]"}).build());
    CSigField& field = form.newField(u"field");
    const std::string before = form.save(false);
    for (const std::string& bytes :
         {std::string(), std::string("no picture"), png.substr(0, png.size() / 2), huge}) {
        writeFile(folder.file("bad.png"), bytes);
        EXPECT_THROW(field.setImage(folder.file("bad.png").c_str()), PDF_Base::Failure) << bytes.size();
    }
    EXPECT_THROW(field.setImage(folder.file("missing.png").c_str()), PDF_Base::Failure);
    // A refused picture must not leave any object behind in the document, which would make the
    // file longer.
    EXPECT_EQ(form.save(false).size(), before.size());
}

// An alpha channel needs a soft mask, which exists only since PDF 1.4. So the document gets this version.
TEST(Graphic, WithAlphaRaisesTheVersion) {
    const TemporaryFolder folder;
    writeFile(folder.file("points.ppm"), flagPicture());
    // The 200 bytes are one sample for each of the 20 x 10 points. The value 80 (hexadecimal) of
    // 255 is about half transparent, so the alpha channel can't be dropped as fully opaque.
    writeFile(folder.file("alpha.pgm"), "P5 20 10 255\n" + std::string(200, '\x80'));
    writeFile(folder.file("flag.png"),
              runPipeline({{"pnmtopng", "-alpha=" + folder.file("alpha.pgm")}}, flagPicture()));
    PdfBuilder old = pages({"/MediaBox[0 0 300 200]"});
    old.header = "%PDF-1.3";
    const OpenForm form(old.build());
    CSigField& field = form.newField(u"field");
    beginSignature(field);
    field.setImage(folder.file("flag.png").c_str());
    field.setSigCfgTextGraphic(0, GRAPHIC_IMAGE);
    field.buildAppearance();
    const std::string saved = form.save(false);
    EXPECT_TRUE(saved.starts_with("%PDF-1.4"));
    EXPECT_NE(saved.find("/SMask"), std::string::npos);
}
