/*
 * Puts signature fields on blank pages, saves the form and has pdftoppm and pdftotext show where
 * there is ink and which words can be read. prepare() sets up a typical field, and render() turns
 * the saved file into grey pictures that the tests search for dots. One test asks the field's own
 * flaws() instead of looking at a saved file. The settings of a field come first, then
 * buildAppearance(), and then form.save(), because the file must hold the finished appearance.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cstdio>
#include <sstream>
#include <stdexcept>
#include <vector>

#include "openForm.h"
#include "pdfbase/object/failure.h"
#include "support/germanLocale.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace PDF_Acroform;
using namespace PDF_Base;

namespace {

constexpr int pageWidth = 200, pageHeight = 200;
// The order is left, right, bottom, top, in points from the lower left corner of the page. The
// place is 140 points wide and high.
const PL_RectangleTD place(40, 180, 30, 170);

// Replaces the page dictionaries, which are objects 3, 5, 7 and so on. The new ones have no
// /Contents, so all ink in a picture comes from the fields. Their size must agree with `pageWidth`
// and `pageHeight`, on which render() relies.
PdfBuilder emptyPages(int count) {
    PdfBuilder pdf = PdfBuilder::withPages(count);
    for (int page = 0; page < count; ++page) {
        pdf.objects[3 + 2 * page] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]>>";
    }
    return pdf;
}

void prepare(CSigField& field, int rotation, float fontSize, int textBits, PL_SignatureCfgGraphic graphic) {
    PL_uFontTD font;
    font.size = fontSize;
    field.setRectangle(place, false);
    field.setRotate(rotation);
    field.setFont(font);
    beginSignature(field);
    // In a PDF string in brackets, a backslash that isn't escaped would take the closing bracket
    // behind it as text. The last two characters are Chinese, so a Latin font isn't enough.
    field.setReason(PDFString(u"Approval (\\) of the \u5951\u7d04"));
    field.setLocation(PDFString(u"Z\u00fcrich"));
    field.setSigCfgTextGraphic(textBits, graphic);
    field.buildAppearance();
}

// Returns a picture of each page in shades of grey. It has one byte for each dot, row by row from the top,
// and `scale` dots for a point.
std::vector<std::string> render(const std::string& path, int pages, int scale = 1) {
    const TemporaryFolder folder;
    const ToolResult result =
        runTool({"pdftoppm", "-gray", "-r", std::to_string(72 * scale), path, folder.file("page")});
    // Any message counts as a failure, even with exit code 0, because pdftoppm may complain about
    // a fault and still draw the page.
    if (result.exitCode != 0 || !result.errors.empty()) {
        throw std::runtime_error(result.errors);
    }
    std::vector<std::string> images;
    for (int page = 1; page <= pages; ++page) {
        char name[32];
        // pdftoppm gives all numbers as many digits as the last page has: "page-1.pgm" with 9
        // pages, "page-01.pgm" with 56. This works for up to 99 pages.
        std::snprintf(name, sizeof name, "page-%0*d.pgm", pages > 9 ? 2 : 1, page);
        const std::string image = readFile(folder.file(name));
        // The dots are the end of the file, so the header needn't be parsed. With scale 1 they are
        // the last 40,000 bytes, with scale 4 the last 640,000.
        images.push_back(
            image.substr(image.size() - static_cast<std::size_t>(pageWidth * pageHeight * scale * scale)));
    }
    return images;
}

}  // namespace

TEST(Appearance, TextStaysInsideInAllRotations) {
    const struct {
        int bits;
        const char* words;
    } texts[] = {{TEXT_NAME, "Test Signer"},
                 {TEXT_DATE, "2026-03-31"},
                 {TEXT_REASON, "Approval (\\) of the \u5951\u7d04"},
                 {TEXT_LOCATION, "Z\xC3\xBCrich"},
                 {TEXT_ISSUER, "Intermediate"},
                 {TEXT_LABELS | TEXT_LOCATION, "Location:"},
                 {TEXT_PEN | TEXT_LOCATION, "Z\xC3\xBCrich"}};
    // Four rotations, two font sizes and seven texts make 56 pages, with one field on each.
    const int pages = 4 * 2 * static_cast<int>(std::size(texts));
    // This locale writes decimal commas, which must not get into the numbers of the PDF file.
    const GermanLocale commas;
    const OpenForm form(emptyPages(pages).build());
    int page = 0;
    for (const int rotation : {0, 90, 180, 270}) {
        for (const float size : {0.0F, 9.0F}) {
            for (const auto& text : texts) {
                ++page;
                // The name grows by one "x" with each page, so no two fields share a name. Even
                // pages also show the signer's name as a graphic. As the number of texts is odd,
                // each text gets a page with the graphic and one without it in every rotation.
                prepare(form.newField((u"f" + std::u16string(static_cast<std::size_t>(page), u'x')).c_str(),
                                      page),
                        rotation, size, text.bits, page % 2 == 0 ? GRAPHIC_NAME : GRAPHIC_NONE);
            }
        }
    }
    const TemporaryFolder folder;
    const std::string path = folder.file("pages.pdf");
    writeFile(path, form.save(false));

    const std::vector<std::string> images = render(path, pages);
    std::istringstream shown(runTool({"pdftotext", path, "-"}).output);
    for (int index = 0; index < pages; ++index) {
        SCOPED_TRACE(index);
        int inside = 0, outside = 0;
        for (int y = 0; y < pageHeight; ++y) {
            for (int x = 0; x < pageWidth; ++x) {
                const bool isInk =
                    static_cast<unsigned char>(images[static_cast<std::size_t>(index)]
                                                     [static_cast<std::size_t>(y * pageWidth + x)]) < 250;
                // The picture counts rows from the top, but the field's place counts from the
                // bottom: row 0 is at height 199.
                const int up = pageHeight - 1 - y;
                const bool isInside = x >= 40 && x < 180 && up >= 30 && up < 170;
                (isInside ? inside : outside) += isInk;
            }
        }
        // A blank page must not pass, so some ink is required inside. A single dot outside is
        // already a failure.
        EXPECT_GT(inside, 20);
        EXPECT_EQ(outside, 0);
        std::string words;
        // pdftotext ends each page with a form feed, so this reads the words of one page. Line
        // breaks become spaces, because a text may be wrapped in the middle of the words looked
        // for.
        std::getline(shown, words, '\f');
        std::replace(words.begin(), words.end(), '\n', ' ');
        // The texts repeat every seven pages in the order of the loops above: index 8 belongs to
        // the second text, the date.
        EXPECT_THAT(words,
                    testing::HasSubstr(texts[static_cast<std::size_t>(index) % std::size(texts)].words));
    }
}

// A line may end behind a hyphen, but a name is easier to read when "Maximilian-Alexander" stays in one line.
TEST(Appearance, LongNamesStayLargeAndWhole) {
    TestCertificate request;
    request.subject = {{"CN", "Dr. Maximilian-Alexander von und zu Hohenstein-Wartenberg"}};
    request.curve = "P-256";
    const TestIdentity signer = issueCertificate(request);
    const OpenForm form(emptyPages(1).build());
    CSigField& field = form.newField(u"field");
    field.setRectangle({10, 180, 30, 110}, false);
    beginSignature(field, signer);
    field.setSigCfgTextGraphic(0, GRAPHIC_NAME);
    field.buildAppearance();
    const TemporaryFolder folder;
    writeFile(folder.file("page.pdf"), form.save(false));
    const std::string shown = runTool({"pdftotext", "-bbox", folder.file("page.pdf"), "-"}).output;
    // With -bbox, each word stands between tags of its own. The angle brackets make sure that the
    // whole part is one word, which it wouldn't be if the line broke at the hyphen.
    for (const char* const part : {">Maximilian-Alexander<", ">Hohenstein-Wartenberg<"}) {
        const std::size_t at = shown.find(part);
        ASSERT_NE(at, std::string::npos) << shown;
        double left = 0, top = 0, right = 0, bottom = 0;
        ASSERT_EQ(
            std::sscanf(shown.c_str() + shown.rfind("<word", at),
                        R"(<word xMin="%lf" yMin="%lf" xMax="%lf" yMax="%lf")", &left, &top, &right, &bottom),
            4);
        // The box is measured in points, so this sets a lower limit for the size of the letters.
        EXPECT_GT(bottom - top, 13);
    }
}

// The marks of some scripts reach far above or below the line. Ink at the edge of the text's place would mean
// that something is cut off.
TEST(Appearance, LargeNamesHaveAllTheirMarks) {
    const TemporaryFolder folder;
    for (const char* const name : {"Ẩn", "ปิ่น", "ญู", "कृ", "চৌধু", "សុី", "သူကြွ", "إيمي", "جِي"}) {
        SCOPED_TRACE(name);
        TestCertificate request;
        request.subject = {{"CN", name}};
        request.curve = "P-256";
        const OpenForm form(emptyPages(1).build());
        CSigField& field = form.newField(u"field");
        field.setRectangle({10, 190, 50, 150}, false);
        PL_uFontTD font;
        font.size = 200;  // the name becomes as large as fits
        field.setFont(font);
        beginSignature(field, issueCertificate(request));
        field.setSigCfgTextGraphic(0, GRAPHIC_NAME);
        field.buildAppearance();
        writeFile(folder.file("page.pdf"), form.save(false));
        constexpr int scale = 4, margin = 4;
        const std::string image = render(folder.file("page.pdf"), 1, scale)[0];
        const std::string empty(pageWidth * scale, '\xFF');
        // Looks at the rows 4 points inside the lower and upper edge of the field, which are 216
        // and 583 at four dots for a point. The field lies in the middle of the page's height, so
        // it doesn't matter that rows count from the top.
        for (const std::size_t row : {(50 + margin) * scale, (150 - margin) * scale - 1}) {
            EXPECT_TRUE(image.substr(row * empty.size(), empty.size()) == empty) << row;
        }
    }
}

TEST(Appearance, WideBordersLeavePlaceForTheText) {
    const OpenForm form(emptyPages(1).build());
    CSigField& field = form.newField(u"field");
    field.setRectangle(place, false);
    field.setBCcolor({COLOR_RGB, 1, 0, 0, 0});
    PL_BorderTD border;
    // Borders of 100 points on both sides would need 200 points, but the field has only 140. The
    // width must be limited, or no place is left for the name.
    border.width = 100;
    const TemporaryFolder folder;
    for (const PL_BorderSubtype style : {BORDER_SOLID, BORDER_BEVELED, BORDER_INSET}) {
        border.subtype = style;
        field.setBorder(border);
        beginSignature(field);
        field.setSigCfgTextGraphic(TEXT_NAME, GRAPHIC_NONE);
        field.buildAppearance();
        writeFile(folder.file("page.pdf"), form.save(false));
        EXPECT_THAT(runTool({"pdftotext", folder.file("page.pdf"), "-"}).output, testing::HasSubstr("Signer"))
            << style;
    }
}

TEST(Appearance, TextTooLargeForItsPlaceIsNotCut) {
    const OpenForm form(emptyPages(1).build());
    // Even with one line each, four texts of 40 points need about 160 points of height, more than
    // the 140 of the place. The test looks for the location, the last of the text options given
    // here.
    prepare(form.newField(u"field"), 0, 40, TEXT_NAME | TEXT_DATE | TEXT_REASON | TEXT_LOCATION,
            GRAPHIC_NAME);
    const TemporaryFolder folder;
    writeFile(folder.file("page.pdf"), form.save(false));
    EXPECT_THAT(runTool({"pdftotext", folder.file("page.pdf"), "-"}).output,
                testing::HasSubstr("Z\u00fcrich"));
}

TEST(Appearance, TellsWhatThePageDoesNotShow) {
    const struct {
        const char* what;
        PL_RectangleTD place;
        std::u16string reason;
        // All three flaws are checked in every case, so a flaw reported without reason fails the
        // test too. A field that exactly fills the page, from 0 to 200, isn't outside. One that
        // reaches 210 is.
        bool isTextCut, lacksCharacters, isOutsidePage;
    } cases[] = {{"all is well", place, u"\u5951\u7d04", false, false, false},
                 {"a small field", {40, 60, 30, 36}, u"A reason with many words", true, false, false},
                 {"a character that no font has", place, u"\U0010F123", false, true, false},
                 {"at the edge", {0, 200, 0, 200}, u"Reason", false, false, false},
                 {"partly above the page", {40, 180, 150, 210}, u"Reason", false, false, true},
                 {"far away", {1040, 1180, 30, 170}, u"Reason", false, false, true}};
    const OpenForm form(emptyPages(1).build());
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        CSigField& field = form.newField(u"field");
        field.setRectangle(test.place, false);
        beginSignature(field);
        field.setReason(PDFString(test.reason));
        field.setSigCfgTextGraphic(TEXT_REASON, GRAPHIC_NONE);
        field.buildAppearance();
        EXPECT_EQ(field.flaws().isTextCut, test.isTextCut);
        EXPECT_EQ(!field.flaws().missingCharacters.empty(), test.lacksCharacters);
        EXPECT_EQ(field.flaws().isOutsidePage, test.isOutsidePage);
    }
}

TEST(Appearance, NeverPretends) {
    const OpenForm form(emptyPages(1).build());
    CSigField& field = form.newField(u"field");
    field.setBGcolor({COLOR_RGB, 0, 0, 1, 0});
    field.setSigCfgTextGraphic(TEXT_NAME, GRAPHIC_NAME);
    field.buildAppearance();  // no signature yet: background only
    const TemporaryFolder folder;
    const std::string path = folder.file("page.pdf");
    writeFile(path, form.save(false));
    // A dot that isn't white proves that the background is drawn. The lone form feed below is the
    // end of the page, so the page has no words.
    EXPECT_NE(render(path, 1)[0].find_first_not_of('\xFF'), std::string::npos);
    EXPECT_EQ(runTool({"pdftotext", path, "-"}).output, "\f");

    beginSignature(field);
    // No image or PDF page was given to the field, so building must fail instead of leaving out
    // the graphic silently.
    for (const PL_SignatureCfgGraphic graphic : {GRAPHIC_IMAGE, GRAPHIC_PDF_PAGE}) {
        field.setSigCfgTextGraphic(TEXT_NAME, graphic);
        EXPECT_THROW(field.buildAppearance(), PDF_Base::Failure);
    }
    // In a rectangle without any area nothing may be drawn, not even the background that is still
    // set from above.
    field.setRectangle({}, false);
    field.setSigCfgTextGraphic(TEXT_NAME | TEXT_PEN, GRAPHIC_NAME);
    field.buildAppearance();
    writeFile(path, form.save(false));
    EXPECT_EQ(render(path, 1)[0].find_first_not_of('\xFF'), std::string::npos);
}
