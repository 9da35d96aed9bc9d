/*
 * Puts marks on small generated pages and judges the saved result from outside, by the colours of
 * single pixels, by searching the bytes, and with qpdf or the encryption reader. Each test goes
 * through stamp(), which opens the document and the mark, lets a callback set options, and then
 * writes the output. The pages come from pages(), where turned and unturned pages look alike to a
 * reader, so one list of pixel positions serves for both. Unless a test brings another mark, it
 * uses a flag of 20 by 10 points with green at the upper left and blue at the lower right.
 */
#include "editing/stamp/waterMark.h"  // other programs include the header by this path

#include <gmock/gmock.h>

#include <functional>
#include <sstream>

#include "editing/guard/encryptFile.h"
#include "support/pdfBuilder.h"
#include "support/pictureFiles.h"
#include "support/protectedPdf.h"
#include "support/qpdfCheck.h"
#include "support/shownPages.h"

using namespace PDFWaterMark;

namespace {

// stamp() passes this type by default, also for the JPEG, TIFF, GIF and BMP marks below. Those
// tests therefore expect the format to be found from the bytes.
constexpr auto png = static_cast<ImageType>(0x1010);

// Pages that are shown 200 wide and 100 high. Each has a small black bar directly below its centre.
PdfBuilder pages(int count) {
    PdfBuilder pdf = PdfBuilder::withPages(count);
    for (int page = 0; page < count; ++page) {
        // The index starts at 0, so pages 2, 4 and so on are turned. On these, the bar starts as
        // 2.5 by 10 at (25, 45). Scaled by 2 and moved by (10, 20), it covers x 60 to 65 and y 110
        // to 130. Less the crop box's corner and turned, that is columns 90 to 110 and rows 50 to
        // 55, the same as on an unturned page.
        const bool isTurned = page % 2 == 1;
        pdf.objects[3 + 2 * page] = "<</Type/Page/Parent 2 0 R/Contents " + std::to_string(4 + 2 * page) +
                                    " 0 R" +
                                    (isTurned ? "/MediaBox[0 0 500 500]/CropBox[10 20 110 220]/Rotate 90>>"
                                              : "/MediaBox[0 0 200 100]>>");
        // The contents of a turned page change the coordinate system, and don't restore it.
        pdf.objects[4 + 2 * page] =
            streamObject("", isTurned ? "0 g 2 0 0 2 10 20 cm 25 45 2.5 10 re f" : "0 g 90 45 20 5 re f");
    }
    return pdf;
}

std::string flagFile() {
    // The conversion runs once, and later calls reuse its result.
    static const std::string file = runPipeline({{"pnmtopng"}}, flagPicture());
    return file;
}

// When a request is refused, `isDone` is false and `bytes` must be empty, which some tests check.
// `failure` then holds the reason.
struct Stamped {
    bool isDone = false;
    std::string bytes;
    std::string failure;
};

// Runs one complete job. `prepare` is called after the files are opened and before the mark is
// added, and not at all when InitPDF refuses the document, the password or the mark.
Stamped stamp(const std::string& document, const std::function<void(CWaterMark&)>& prepare,
              const std::string& mark = flagFile(), ImageType type = png, const std::string& password = {}) {
    std::istringstream input(document), source(mark);
    PdfCommon::PassWordTD key;
    key.assign(password);
    CWaterMark stamp;
    Stamped result;
    if (stamp.InitPDF(input, key, source, {}, type)) {
        prepare(stamp);
        std::ostringstream output, again;
        result.isDone = stamp.AddWaterMark(output, 1, true);
        // The bytes are taken even after a failure, so that a test can see whether a refused job
        // has written anything.
        result.bytes = output.str();
        if (result.isDone) {
            // The same object writes a second time. It must start again from the unmarked
            // document, or the output would grow by another mark.
            EXPECT_TRUE(stamp.AddWaterMark(again, 1, true));
            // The second output doesn't have the mark twice.
            EXPECT_NEAR(double(again.str().size()), double(result.bytes.size()), 20);
        }
    }
    result.failure = stamp.failure();
    return result;
}

// These are written as colorAt() returns them, with two hexadecimal digits each for red, green and
// blue.
constexpr const char *red = "ff0000", *green = "00ff00", *blue = "0000ff", *white = "ffffff",
                     *black = "000000";

}  // namespace

TEST(WaterMark, LiesWhereItIsWanted) {
    // Points are pixels counted from the upper left corner of the shown page, which is 200 by 100.
    struct Point {
        int x, y;
        const char* color;
    };
    // Most points lie two or more pixels inside or outside an expected edge, to avoid smoothed
    // pixels. The centred flag covers columns 90 to 110 and rows 45 to 55. A scale of 300 per cent
    // makes it 60 by 30, so it then covers columns 70 to 130 and rows 35 to 65.
    const struct {
        const char* what;
        std::function<void(CWaterMark&)> prepare;
        std::vector<Point> points;
    } cases[] = {
        {"centred, in the picture's own size",
         [](CWaterMark&) {},
         {{92, 47, green}, {108, 53, blue}, {95, 53, red}, {88, 47, white}, {95, 57, white}}},
        {"three times as large",
         [](CWaterMark& it) { it.SetScale(300); },
         {{72, 37, green}, {128, 63, blue}, {68, 50, white}, {100, 67, white}}},
        {"between margins",
         [](CWaterMark& it) {
             it.SetBlock(FITTED);
             // The order is left, right, top, bottom. This leaves columns 100 to 180 and rows 5 to
             // 85. The flag keeps its shape, so it becomes 80 by 40 and is centred in rows 25 to
             // 65.
             it.SetMargin({100, 20, 5, 15});
         },
         {{102, 27, green}, {178, 62, blue}, {98, 40, white}, {140, 22, white}, {182, 40, white}}},
        {"stretched",
         [](CWaterMark& it) {
             it.SetBlock(STRETCHED);
             // Here the shape isn't kept: the flag fills the left half of the page from top to
             // bottom.
             it.SetMargin({0, 100, 0, 0});
         },
         {{2, 2, green}, {98, 98, blue}, {50, 2, red}, {102, 2, white}}},
        {"in tiles",
         [](CWaterMark& it) {
             it.SetBgTiling(true);
             // Tiles are laid from the lower left corner inside the margins. The first one covers
             // columns 20 to 60 and rows 60 to 100, and the flag in it is 40 by 20, in rows 70 to
             // 90. That is why (30, 65) is still white.
             it.setPatternSize(40, 40);
             it.SetMargin({20, 0, 0, 0});
         },
         {{22, 72, green},
          {62, 72, green},
          {58, 88, blue},
          {62, 32, green},
          {18, 72, white},
          {30, 65, white}}},
        {"in tiles of the picture's own size",
         [](CWaterMark& it) { it.SetBgTiling(true); },
         {{2, 92, green}, {22, 92, green}, {2, 2, green}, {18, 98, blue}}},
        {"faint", [](CWaterMark& it) { it.SetTransp(0.5F); }, {{100, 47, "ff7f7f"}, {95, 53, "800000"}}},
        {"below the contents",
         [](CWaterMark& it) { it.SetOrder(BELOW_CONTENTS); },
         {{92, 47, green}, {95, 53, black}}},
    };
    const std::string document = pages(2).build();
    for (const auto& [what, prepare, points] : cases) {
        SCOPED_TRACE(what);
        const Stamped result = stamp(document, prepare);
        ASSERT_TRUE(result.isDone) << result.failure;
        expectClean(result.bytes);
        // Page 2 tests both the rotation and contents that leave their coordinate system changed.
        // A mark drawn in that changed system would miss the points. The black bar helps with two
        // cases: half opaque red over it gives 800000 and not ff7f7f, and a mark below the
        // contents is hidden by it.
        for (const int page : {1, 2}) {
            const std::string shown = picture(result.bytes, page);
            for (const auto& [x, y, color] : points) {
                EXPECT_EQ(colorAt(shown, x, y), color) << what << ", page " << page << ": " << x << " " << y;
            }
        }
    }
}

// A camera that is held sideways stores a turned picture, and notes how to turn it back.
TEST(WaterMark, StandsAsTheCameraWasHeld) {
    // The entry at orientation - 1 says how the upright flag is stored. Orientation 6, for
    // example, asks the reader to turn the picture clockwise, so it is stored turned
    // counterclockwise.
    const char* const stored[] = {
        "-null", "-lr", "-r180", "-tb", "-xy", "-ccw", "-xform=transpose,leftright,topbottom", "-cw"};
    const std::string document = pages(1).build();
    for (int orientation = 1; orientation <= 8; ++orientation) {
        const std::vector<std::string> flip = {"pamflip", stored[orientation - 1]};
        const std::string note(1, static_cast<char>(orientation));
        // The lengths are given because the text contains zero bytes, at which a plain string
        // would end. The parts have 20 + 9 + 1 + 6 = 36 bytes, and the length field 0x22 = 34
        // counts them without the first two. If a part changes, this field must change as well.
        // The literal is split before "Exif" because E would otherwise be read as another
        // hexadecimal digit.
        const std::string segment = std::string(
                                        "\xFF\xE1\0\x22"
                                        "Exif\0\0MM\0\x2A\0\0\0\x08\0\1",
                                        20) +
                                    std::string("\x01\x12\0\x03\0\0\0\x01\0", 9) + note +
                                    std::string(6, '\0');
        std::string jpeg = runPipeline({flip, {"cjpeg", "-rgb", "-quality", "100"}}, flagPicture());
        // A JPEG file starts with a marker of two bytes, and the segment has to come after it.
        jpeg.insert(2, segment);
        // tiffset changes a file in place, so the shell first stores its input in one. Tag 274 is
        // the orientation in TIFF.
        const std::string tiff = runPipeline(
            {flip,
             {"pamtotiff", "-truecolor", "-output=@out"},
             {"sh", "-c", "cat > \"$0\"; tiffset -s 274 \"$1\" \"$0\"", "@out", std::to_string(orientation)}},
            flagPicture());
        for (const std::string& mark : {jpeg, tiff}) {
            const Stamped result = stamp(
                document, [](CWaterMark&) {}, mark);
            ASSERT_TRUE(result.isDone) << result.failure;
            const std::string shown = picture(result.bytes, 1);
            // JPEG doesn't keep colours exactly, so just the leading digits of some channels are
            // compared. Green at (92, 47) gives "0f", blue at (108, 53) gives "0f", and the last
            // two digits come from red at (108, 47) and the white paper at (88, 47). The substr()
            // makes the first operand a string; adding two characters would add their numbers.
            const std::string colors = colorAt(shown, 92, 47).substr(0, 1) + colorAt(shown, 92, 47)[2] +
                                       colorAt(shown, 108, 53)[0] + colorAt(shown, 108, 53)[4] +
                                       colorAt(shown, 108, 47)[0] + colorAt(shown, 88, 47)[2];
            EXPECT_EQ(colors, "0f0fff") << orientation << (mark == jpeg ? " JPEG" : " TIFF");
        }
    }
}

TEST(WaterMark, FitsIntoARectangleOfThePage) {
    const Stamped result = stamp(pages(2).build(), [](CWaterMark& it) {
        // In this mode the four numbers aren't margins but two x and two y values, measured from
        // the lower left. The corners may come in either order.
        it.SetBlock(IN_RECTANGLE);
        it.SetMargin({60, 20, 80, 40});  // the corners (60, 80) and (20, 40)
    });
    ASSERT_TRUE(result.isDone);
    // The rectangle is 40 points wide and high. The mark in its middle is 40 wide and 20 high.
    const std::string first = picture(result.bytes, 1);
    // Rows count from the top, so y 40 to 80 becomes rows 20 to 60, and the mark takes the middle
    // rows 30 to 50.
    EXPECT_EQ(colorAt(first, 22, 32), green);
    EXPECT_EQ(colorAt(first, 58, 48), blue);
    EXPECT_EQ(colorAt(first, 40, 28), white);
    // The second page is turned. Its reader sees the rectangle at x 20 to 60 and y 10 to 50.
    const std::string second = picture(result.bytes, 2);
    // The rectangle is given in the page's own coordinates, before turning and cropping. Its mark
    // therefore lies in the columns 20 to 60 and the rows 20 to 40.
    EXPECT_EQ(colorAt(second, 22, 22), green);
    EXPECT_EQ(colorAt(second, 58, 38), blue);

    const Stamped outside = stamp(pages(1).build(), [](CWaterMark& it) {
        it.SetBlock(IN_RECTANGLE);
        // The rectangle starts at x 210, but the page ends at 200. The whole job is refused rather
        // than leaving the page unmarked without notice.
        it.SetMargin({210, 250, 10, 50});
    });
    EXPECT_FALSE(outside.isDone);
    EXPECT_EQ(outside.failure, "The place of the mark is outside the page");
}

TEST(WaterMark, MarksTheChosenPages) {
    const std::string document = pages(5).build();
    const struct {
        PageType type;
        const char* list;
        int notOnFirst, notOnLast;
        // In a list, "0" stands for all pages. A range may run past the end, so "4-9" marks 4 and
        // 5, but a request that leaves no page is refused: "6" in a document of 5 pages, or the
        // first page when the first page is excluded. Exclusions apply after the selection, so odd
        // pages without the last are 1 and 3.
        const char* marked;  // the marked pages; empty when the request is refused
    } cases[] = {{ALL_PAGES, "", 0, 0, "12345"},
                 {ALL_PAGES, "", 1, 1, "234"},
                 {FIRST_PAGE, "", 0, 0, "1"},
                 {LAST_PAGE, "", 0, 0, "5"},
                 {ODD_PAGES, "", 0, 1, "13"},
                 {EVEN_PAGES, "", 0, 0, "24"},
                 {LISTED_PAGES, "3", 0, 0, "3"},
                 {LISTED_PAGES, " 1, 3 - 5 ", 0, 0, "1345"},
                 {LISTED_PAGES, "0", 1, 0, "2345"},
                 {LISTED_PAGES, "4-9", 0, 0, "45"},
                 {LISTED_PAGES, "6", 0, 0, ""},
                 {LISTED_PAGES, "", 0, 0, ""},
                 {LISTED_PAGES, "1,", 0, 0, ""},
                 {LISTED_PAGES, "3-1", 0, 0, ""},
                 {LISTED_PAGES, "1;2", 0, 0, ""},
                 {LISTED_PAGES, "-2", 0, 0, ""},
                 {LISTED_PAGES, "99999999999", 0, 0, ""},
                 {FIRST_PAGE, "", 1, 0, ""}};
    for (const auto& [type, list, notOnFirst, notOnLast, marked] : cases) {
        DestPageInfoTD wanted{type, notOnFirst, notOnLast, {}};
        // copy() adds no zero at the end. The braces above have cleared the array, and its last
        // byte is left alone, so the text stays terminated.
        std::string(list).copy(wanted.pages, sizeof wanted.pages - 1);
        const Stamped result = stamp(document, [&](CWaterMark& it) { it.SetDestPage(wanted); });
        std::string found;
        // After a refusal the loop doesn't run, and `found` stays empty like `marked`.
        for (int page = 1; result.isDone && page <= 5; ++page) {
            found += colorAt(picture(result.bytes, page), 92, 47) == green ? std::to_string(page) : "";
        }
        EXPECT_EQ(found, marked) << type << " " << list;
        EXPECT_EQ(result.bytes.empty(), *marked == '\0') << type << " " << list;
    }
}

TEST(WaterMark, IsStoredOnceAndLeavesTheRest) {
    PdfBuilder pdf = pages(1000);
    // The catalog gets settings and data of another program, which must still be there after the
    // mark is added.
    pdf.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/PageMode/UseThumbs/ViewerPreferences<</HideToolbar true>>"
        "/OpenAction[3 0 R/FitH null]/PieceInfo<</Other<</Private<</Key(kept)>>>>>>>>";
    const std::string document = pdf.build();
    const Stamped result = stamp(document, [](CWaterMark& it) {
        // These two objects ask for no change. The hidden toolbar, the thumbnails and the opening
        // position of the source must survive them, as the checks below confirm.
        PdfCommon::ViewPreference none;
        none.nonFullScreenPageMode = -1;
        PdfCommon::DisplayPos nowhere;
        it.SetViewPrefer(none);
        it.SetDisplayPos(&nowhere);
        it.setCatalogAppData("QuillMark", "Stamp", "text (1)");
        it.setXObjectAppData("QuillMark", "Stamp", "in the mark");
    });
    ASSERT_TRUE(result.isDone) << result.failure;
    expectClean(result.bytes);
    // This allows 500 bytes a page for using the mark. A copy of the mark's data on each page
    // would soon exceed it.
    EXPECT_LT(result.bytes.size() - document.size(), 500U * 1000);

    std::size_t pictures = 0;
    // The pages share one picture object, so the search must find a single one among 1000 pages.
    for (std::size_t at = 0; (at = result.bytes.find("/Subtype /Image", at)) != std::string::npos; ++at) {
        ++pictures;
    }
    EXPECT_EQ(pictures, 1U);
    std::istringstream saved(result.bytes);
    const PLEXO_ENCRYPT::CPDFEncryptFile file(saved, nullptr, 0);
    PdfCommon::ViewPreference preference;
    PdfCommon::PDFPageMode mode{};
    PdfCommon::DisplayPos position;
    std::string text;
    EXPECT_TRUE(file.GetViewPrefer(preference) && preference.hideToolbar);
    EXPECT_TRUE(file.GetPageMode(mode) && mode == PdfCommon::MODE_USE_THUMBS);
    EXPECT_TRUE(file.GetDisplayPos(position) && position.fitH);
    EXPECT_TRUE(file.GetCatalogAppData("Other", "Key", text) && text == "kept");
    EXPECT_TRUE(file.GetCatalogAppData("QuillMark", "Stamp", text) && text == "text (1)");
    // The text leads to the object that holds it. Going back to the nearest " obj" gives its
    // start, so the expression is matched within this object and not against data in the catalog.
    const std::size_t end = result.bytes.find("in the mark");
    ASSERT_NE(end, std::string::npos);
    const std::size_t start = result.bytes.rfind(" obj", end);
    EXPECT_THAT(result.bytes.substr(start, end - start),
                testing::ContainsRegex("/LastModified \\(D:[^)]+\\)/PieceInfo"));
}

TEST(WaterMark, KeepsTheProtection) {
    for (const std::vector<std::string>& options :
         {std::vector<std::string>{"128"}, std::vector<std::string>{"128", "--use-aes=y"}}) {
        const std::string document = protectPdf(pages(1).build(), "user", "owner", options);
        const auto keepPasswords = [](CWaterMark& it) {
            PdfCommon::EncryptOptionTD request;
            request.permissions = -4;
            request.sourcePasswords = PdfCommon::KEEP_BOTH_PASSWORDS;
            it.SetDestEncryptOption(request);
        };
        // The protection must be the same whether nothing is asked for or the passwords are kept
        // by request.
        for (const std::function<void(CWaterMark&)>& prepare :
             {std::function<void(CWaterMark&)>([](CWaterMark&) {}), {keepPasswords}}) {
            const Stamped result = stamp(document, prepare, flagFile(), png, "owner");
            ASSERT_TRUE(result.isDone) << result.failure;
            // The empty password is compared too, so a result that opens without a password would
            // be noticed if the source doesn't.
            for (const char* const password : {"user", "owner", ""}) {
                EXPECT_EQ(protectionOf(result.bytes, password), protectionOf(document, password));
            }
            expectClean(result.bytes, "user");
        }
        // The owner's password can't be kept when only the user's password is given.
        const Stamped refused = stamp(document, keepPasswords, flagFile(), png, "user");
        EXPECT_FALSE(refused.isDone);
        EXPECT_EQ(refused.bytes, "");
        // With a password that fits neither role, the job fails although no change of the
        // protection is requested.
        EXPECT_FALSE(stamp(
                         document, [](CWaterMark&) {}, flagFile(), png, "wrong")
                         .isDone);
    }
}

TEST(WaterMark, CanBeForTheScreenOrForPrintOnly) {
    PdfBuilder pdf = pages(1);
    // The document already has a layer of its own, which is switched off. The mark's layer must be
    // added without losing it, as the search for its name at the end shows.
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[9 0 R]/D<</OFF[9 0 R]>>>>>>";
    pdf.objects[9] = "<</Type/OCG/Name(Other)>>";
    constexpr struct { bool isViewed, isPrinted; } cases[] = {{true, false}, {false, true}, {false, false}};
    for (const auto& [isViewed, isPrinted] : cases) {
        const Stamped result = stamp(pdf.build(), [&](CWaterMark& it) {
            it.SetView(isViewed);
            it.SetPrint(isPrinted);
        });
        // Even a mark for neither screen nor paper is added; it just stays hidden.
        ASSERT_TRUE(result.isDone);
        // The program that draws the page doesn't distinguish between screen and paper. It shows the mark
        // when either is wanted.
        EXPECT_EQ(colorAt(picture(result.bytes, 1), 92, 47), isViewed || isPrinted ? green : white);
        const TemporaryFolder folder;
        writeFile(folder.file("in.pdf"), result.bytes);
        const std::string json = runTool({"qpdf", "--json", folder.file("in.pdf")}).output;
        EXPECT_THAT(json,
                    testing::HasSubstr(isPrinted ? R"("/PrintState": "/ON")" : R"("/PrintState": "/OFF")"));
        EXPECT_THAT(json,
                    testing::HasSubstr(isViewed ? R"("/ViewState": "/ON")" : R"("/ViewState": "/OFF")"));
        EXPECT_THAT(json, testing::HasSubstr("u:Other"));
    }
}

// When a mark has only two colours and one of them is white, the page shows through the white. The order of
// the colours in the file doesn't matter.
TEST(WaterMark, OfTwoColoursPaintsOnlyItsInk) {
    // This is a plain PBM picture of 20 by 10, in which 1 means black. Its left half is ink, so
    // centred on the page the ink covers columns 90 to 100.
    const std::string halves = "P1 20 10 " + [] {
        std::string rows;
        for (int y = 0; y < 10; ++y) {
            rows += "11111111110000000000";  // black on the left
        }
        return rows;
    }();
    // pgmtoppm gives black the first colour and white the second.
    const auto inColor = [&](const char* ink, const char* paper) {
        return runPipeline({{"pnmtopng"}, {"pngtopnm"}, {"pgmtoppm", std::string(ink) + "-" + paper}},
                           halves);
    };
    const struct {
        const char* what;
        std::string file;
        const char* ink;
    } cases[] = {
        {"black-and-white PNG", runPipeline({{"pnmtopng"}}, halves), "ff1a00"},
        {"blue GIF", runPipeline({{"ppmtogif"}}, inColor("blue", "white")), blue},
        {"blue PNG", runPipeline({{"pnmtopng"}}, inColor("blue", "white")), blue},
        {"blue BMP", runPipeline({{"ppmtobmp", "-bpp=1"}}, inColor("blue", "white")), blue},
    };
    for (const auto& [what, file, ink] : cases) {
        // The chosen colour is set for each file, but it replaces black ink only. The blue marks
        // must stay blue.
        const Stamped result = stamp(
            pages(1).build(), [](CWaterMark& it) { it.SetStencilMaskColor(0xFF, 0x1A, 0); }, file);
        ASSERT_TRUE(result.isDone) << what << result.failure;
        const std::string shown = picture(result.bytes, 1);
        EXPECT_EQ(colorAt(shown, 95, 47), ink) << what;
        // Row 53 crosses the page's black bar. The ink covers the bar, while the white half of the
        // mark, at column 105, lets it show.
        EXPECT_EQ(colorAt(shown, 95, 53), ink) << what;
        EXPECT_EQ(colorAt(shown, 105, 53), black) << what;
    }
}

TEST(WaterMark, CanBeAPdfPage) {
    PdfBuilder source = PdfBuilder::withPages(1);
    source.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 10 20]/Rotate 90/Contents 4 0 R>>";
    // The mark's page is 10 by 20 and turned, so it appears as 20 by 10. Its green square at the
    // lower left comes to the upper left when turned, which is the area around (92, 47).
    source.objects[4] = streamObject("", "1 0 0 rg 0 0 10 20 re f 0 1 0 rg 0 0 5 5 re f");
    for (const float opacity : {1.0F, 0.5F}) {
        const Stamped result = stamp(
            pages(1).build(), [&](CWaterMark& it) { it.SetTransp(opacity); }, source.build(), PDF_FILE);
        ASSERT_TRUE(result.isDone) << result.failure;
        const std::string shown = picture(result.bytes, 1);
        EXPECT_EQ(colorAt(shown, 108, 47), opacity == 1 ? red : "ff7f7f");
        // Overlapping parts of the mark don't shine through each other.
        EXPECT_EQ(colorAt(shown, 92, 47), opacity == 1 ? green : "7fff7f");
    }
    // A mark of the wrong kind and an unreadable document must be reported as failures, and not
    // end the program or give an unmarked copy.
    EXPECT_FALSE(stamp(
                     pages(1).build(), [](CWaterMark&) {}, "no PDF", PDF_FILE)
                     .isDone);
    EXPECT_FALSE(stamp(
                     pages(1).build(), [](CWaterMark&) {}, "no picture")
                     .isDone);
    EXPECT_FALSE(stamp("no document", [](CWaterMark&) {}).isDone);
}
