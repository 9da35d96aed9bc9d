/*
 * Checks text from the operators that are written up to the dots that a viewer shows. The first
 * tests compare the content stream itself, by way of a PlainWriter or a TextForm. Later ones build
 * a whole page with page(), then read its text with pdftotext through readBack() or its dots with
 * pdftoppm through dotsOf(). The comparisons of dots rest on a fixed scale: 144 dots per inch are
 * two dots per point, so a distance on the page doubles in the picture.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <stdexcept>

#include "contents/drawnForm.h"
#include "contents/pageContents.h"
#include "contents/shownText.h"
#include "pdfbase/document/savedDocument.h"
#include "pdfbase/fonts/font.h"
#include "plainWriter.h"
#include "support/pdfBuilder.h"

using namespace PDF_Base;

namespace {

const std::string noFont = "Font and size must be set before writing any text";

// A form to write into. Its font is already set.
struct TextForm {
    // The document stands first, because the form and the font are made from it and members are
    // built in the order of their declaration.
    PDFDocument document;
    DrawnForm form{&document};
    Font* font;

    explicit TextForm(const char16_t* family = u"Helvetica", float size = 10)
        : font(document.createFont(family, 400, false, false, false)) {
        font->setSize(size);
        form.setFont(font);
    }
    std::string shown(const icu::UnicodeString& text) {
        // Empties the buffer, so that the result holds the operators of this text alone.
        form.reset();
        form.setFont(font);
        form.showText(text);
        return form.getInternalBuffer().toString();
    }
};

TEST(Text, writesItsOperators) {
    const WriterCase cases[] = {
        {[](auto& w) { w.beginText(), w.beginTextState(), w.endTextState(), w.endText(); },
         " BT\n /Tx BMC\n EMC\n ET\n"},
        {[](auto& w) { w.setCharacterSpacing(1), w.setWordSpacing(2); }, " 1  Tc\n 2  Tw\n"},
        {[](auto& w) { w.setHorizontalScaling(50), w.setLeading(12); }, " 50  Tz\n 12  TL\n"},
        {[](auto& w) { w.setTextRenderingMode(9), w.setTextRise(-1.5F); }, " 9  Tr\n -1.5  Ts\n"},
        {[](auto& w) { w.setTextMatrix(1, 2, 3, 4, 5, 6), w.setTextMatrix(7, 8); },
         " 1  2  3  4  5  6  Tm\n 1  0  0  1  7  8  Tm\n"},
        {[](auto& w) { w.moveText(1, 2), w.moveTextWithLeading(3, -4), w.newlineText(); },
         " 1  2  Td\n 3  -4  TD\n T*\n"},
    };
    for (const WriterCase& line : cases) {
        PlainWriter writer;
        line.draw(writer);
        EXPECT_EQ(writer.text(), line.written);
    }
    // Follows the start of the line: (10, 20) moves by (1, 2) to (11, 22), then by (3, -4) to (14,
    // 18). The second move also sets the leading to 4, so the new line goes down to 14.
    // beginText() starts at zero again.
    PlainWriter writer;
    writer.setTextMatrix(10, 20);
    writer.moveText(1, 2);
    writer.moveTextWithLeading(3, -4);
    writer.newlineText();
    EXPECT_EQ(writer.getXTLM(), 14);
    EXPECT_EQ(writer.getYTLM(), 14);
    EXPECT_EQ(writer.getLeading(), 4);
    writer.beginText();
    EXPECT_EQ(writer.getXTLM(), 0);
}

TEST(Text, needsAFontOfItsDocument) {
    TextForm text;
    PlainWriter writer;
    EXPECT_EQ(failureOf([&] { writer.showText(u"a"); }), noFont);
    EXPECT_EQ(failureOf([&] { writer.showTextAligned(0, u"a", 1, 1, 0); }), noFont);
    EXPECT_EQ(failureOf([&] { writer.getEffectiveStringWidth(u"a"); }), noFont);
    EXPECT_EQ(failureOf([&] { writer.setFontAndSize(nullptr, 1); }), noFont);
    writer.setFont(text.font);
    EXPECT_EQ(failureOf([&] { writer.showText(u"a"); }), "The content has no resources");
    // The text is refused before anything is written, so a failure leaves no half operator in the
    // content.
    EXPECT_EQ(writer.size(), 0U);
    TextForm other;
    other.form.setFont(text.font);
    EXPECT_EQ(failureOf([&] { other.form.showText(u"a"); }), "The font belongs to another document");
}

TEST(Text, writesStringsAsTheFontNeedsThem) {
    TextForm text;
    // Brackets and backslashes get a backslash in front. The third and fourth texts start with the
    // bytes of a UTF-16 byte order mark, which must stay as they are in shown text. The expected
    // string of the fourth is written in two pieces, because "\xFE" followed by "a" would be read
    // as one longer hexadecimal number.
    const struct {
        icu::UnicodeString text;
        std::string written;
    } cases[] = {
        {u"Hi", "(Hi)"},
        {u"a(b)\\", "(a\\(b\\)\\\\)"},
        {u"þÿ", "(\xFE\xFF)"},
        {u"ÿþa",
         "(\xFF\xFE"
         "a)"},
        {u"", "()"},
    };
    for (const auto& [shown, written] : cases) {
        EXPECT_EQ(text.shown(shown), " /F0  10  Tf\n" + written + " Tj\n");
    }

    TextForm japanese(u"IPAMincho");
    // Each sign takes four hexadecimal digits, so 100 signs give 400 digits. They are broken into
    // lines of 39, 40 and 21 signs, which are 156, 160 and 84 digits, and no sign is cut in two.
    const std::string codes = japanese.shown(icu::UnicodeString(100, u'契', 100));
    std::vector<std::size_t> lines;
    for (std::size_t start = codes.find('<') + 1, end = 0; end < codes.find('>'); start = end + 1) {
        // The last line has no line break in front of the ">". find() then returns the largest
        // number there is, or a later line break, and min() picks the ">".
        end = std::min(codes.find('\n', start), codes.find('>'));
        lines.push_back(end - start);
    }
    EXPECT_EQ(lines, (std::vector<std::size_t>{156, 160, 84}));
    EXPECT_NE(japanese.shown(u"").find("<> Tj"), std::string::npos);
}

TEST(Text, showsInOtherFontsWhatItsOwnLacks) {
    // The texts mix letters that the chosen font may lack with some that it has. The tab comes
    // back as a blank, and the invisible U+200B doesn't come back at all. pdftotext ends each page
    // with a form feed.
    const struct {
        const char16_t* family;
        int weight;
        bool embed;
        icu::UnicodeString text;
        std::string shown;
        bool isBehindAnother = false;  // setFontAndSize() sets another font after setFont()
    } cases[] = {
        {u"Helvetica", 400, false, u"Łódź\tDvořák\u200B 契約 α", "Łódź Dvořák 契約 α\n\n\f"},
        {u"Helvetica", 400, false, u"Łódź Dvořák", "Łódź Dvořák\n\n\f", true},
        {u"Liberation Sans", 400, false, u"Łódź Dvořák", "Łódź Dvořák\n\n\f"},
        {u"Liberation Sans", 700, false, u"Łódź Dvořák", "Łódź Dvořák\n\n\f"},
        {u"Nimbus Roman", 400, true, u"Łódź Dvořák", "Łódź Dvořák\n\n\f"},  // this font has CFF outlines
    };
    for (const auto& one : cases) {
        OpenDocument file(PdfBuilder::withPages(1).build());
        Font* const font = file.document.createFont(one.family, one.weight, false, false, one.embed);
        ASSERT_TRUE(font);
        font->setSize(20);
        PDFContents contents(&file.document, 1, Rectangle(0, 0, 600, 100, 0));
        contents.beginText();
        contents.setFont(font);
        if (one.isBehindAnother) {
            Font* const another = file.document.createFont(u"Courier", 400, false, false, false);
            contents.setFontAndSize(another->getFontDetail(), 20);
        }
        contents.showTextAligned(0, one.text, 10, 50, 0);
        // Showing a text may switch to other fonts on the way. Afterwards the caller's font must
        // be in place again.
        EXPECT_EQ(contents.getFont(), font);
        contents.endText();
        contents.outputContents();
        const TemporaryFolder folder;
        writeFile(folder.file("a.pdf"), saved(file.document, false));
        EXPECT_EQ(runTool({"pdftotext", folder.file("a.pdf"), "-"}).output, one.shown);

        DrawnForm ruler(&file.document);
        ruler.setFont(font);
        // The width of the whole must be the sum of its parts, also where the font changes within
        // the text. The cut after four characters falls between "Łódź" and the rest.
        EXPECT_NEAR(ruler.getEffectiveStringWidth(one.text),
                    ruler.getEffectiveStringWidth(one.text.tempSubString(0, 4)) +
                        ruler.getEffectiveStringWidth(one.text.tempSubString(4)),
                    0.01);
        // If letters from another font counted as nothing, both widths would be the same.
        EXPECT_GT(ruler.getEffectiveStringWidth(u"Łódź"), ruler.getEffectiveStringWidth(u"ód") + 10);
    }
}

TEST(Text, measuresAndAligns) {
    TextForm text;
    // In Helvetica, "a" and "b" are 556 thousandths of the font size wide, and a blank is 278 wide.
    EXPECT_FLOAT_EQ(text.form.getEffectiveStringWidth(u"a b "), 16.68F);
    text.form.setWordSpacing(2);
    // The spacing of 2 is added once, although the text has two blanks: the one at the end doesn't
    // count.
    EXPECT_FLOAT_EQ(text.form.getEffectiveStringWidth(u"a b "), 18.68F);
    text.form.setCharacterSpacing(1);
    text.form.setHorizontalScaling(50);
    // Four characters have three gaps of 1 between them, so the width is 16.68 + 2 + 3 = 21.68,
    // and half of that is 10.84.
    EXPECT_FLOAT_EQ(text.form.getEffectiveStringWidth(u"a b "), 10.84F);

    const auto aligned = [&text](int alignment, float rotation) {
        // Also takes back the spacing and scaling from above. Otherwise "aa" would not be 11.12
        // wide, as the positions below expect.
        text.form.reset();
        text.form.setFont(text.font);
        text.form.showTextAligned(alignment, u"aa", 100, 50, rotation);
        return text.form.getInternalBuffer().toString();
    };
    const std::string shown = " /F0  10  Tf\n(aa) Tj\n";
    EXPECT_EQ(aligned(0, 0), " 1  0  0  1  100  50  Tm\n" + shown);
    // The middle of the text is at 100, so it starts at 100 - 11.12 / 2 = 94.44. With alignment 2
    // it ends at 100 and starts at 88.88.
    EXPECT_EQ(aligned(1, 0), " 1  0  0  1  94.44  50  Tm\n" + shown);
    EXPECT_EQ(aligned(2, 0), " 1  0  0  1  88.88  50  Tm\n" + shown);
    // The line now runs upwards, so the width is taken from the height: 50 - 11.12 = 38.88. The
    // cosine isn't exactly zero, which explains 0.00005 and the small step from 100 to 99.99948.
    // After a turned text, the matrix is set back.
    EXPECT_EQ(aligned(2, 90),
              " 0.00005  1  -1  0.00005  99.99948  38.88  Tm\n" + shown + " 1  0  0  1  0  0  Tm\n");
}

TEST(Text, imitatesItalicAndBold) {
    TextForm text;
    BaseFont& font = *text.font->getFontDetail()->getBaseFont();
    font.setSimulateItalic(true);
    font.setSimulateBold(true);
    DrawnForm& form = text.form;
    form.setColorFill(Color::RED);
    // The gray and the width of 3 are gone after restoreState(). The bold text must therefore go
    // back to "0 G" and "1 w" and not to these values.
    form.saveState();
    form.setGrayStroke(0.5F);
    form.setLineWidth(3);
    form.restoreState();
    form.beginText();
    form.setLeading(12);
    form.moveText(100, 700);
    const std::size_t start = form.size();
    form.showText(u"aa");
    form.newlineText();
    font.setSimulateItalic(false);
    font.setSimulateBold(false);
    form.showText(u"a");
    form.newlineText();
    // Italic is a slanted matrix, and bold fills the letters and also draws their outline in the
    // fill colour. Both end right after the text, where an upright matrix starts at 100 + 11.12.
    // That moves the start of the line, so the next line has to go back by 11.12 with Td. The
    // plain text after it moves nothing, and T* is enough.
    EXPECT_EQ(form.getInternalBuffer().toString().substr(start),
              " 1  0  0.213  1  100  700  Tm\n 0.1  w\n 2  Tr\n 1  0  0  RG\n"
              " /F0  10  Tf\n(aa) Tj\n"
              " 1  0  0  1  111.12  700  Tm\n 0  Tr\n 0  G\n 1  w\n"
              " -11.12  -12  Td\n"
              " /F0  10  Tf\n(a) Tj\n"
              " T*\n");
}

struct Dots {
    int width = 0;
    std::vector<bool> black;
    std::vector<int> columns;  // the number of black dots in each column
    long ink = 0;              // the darkness of all dots together, also of gray ones
};

// The page as it looks with 144 dots per inch, which means two dots per point.
Dots dotsOf(const std::string& file) {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), file);
    const ToolResult shown = runTool({"pdftoppm", "-gray", "-r", "144", folder.file("in.pdf")});
    EXPECT_EQ(shown.errors, "");
    std::istringstream picture(shown.output);
    std::string magic;
    int height = 0;
    int depth = 0;
    Dots dots;
    picture >> magic >> dots.width >> height >> depth;
    // Skips the single white space after the header. The next byte is already the first dot.
    picture.get();
    dots.columns.resize(static_cast<std::size_t>(dots.width));
    for (int index = 0; index < dots.width * height; ++index) {
        const int gray = picture.get();
        // A dot counts as black from the middle on, while `ink` takes its exact darkness. A dot of
        // gray 200 adds 55 to `ink` and isn't black.
        dots.black.push_back(gray < 128);
        dots.ink += 255 - gray;
        dots.columns[static_cast<std::size_t>(index % dots.width)] += dots.black.back() ? 1 : 0;
    }
    return dots;
}

// A page of 300 x 100 on which `draw` writes.
std::string page(const std::function<void(PDFContents&, Font&)>& draw,
                 const char16_t* family = u"Helvetica") {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 100]>>";
    OpenDocument file(pdf.build());
    Font& font = *file.document.createFont(family, 400, false, false, true);
    font.setSize(20);
    PDFContents contents(&file.document, 1, Rectangle(300, 100));
    contents.setFont(&font);
    contents.beginText();
    contents.setTextMatrix(20, 70);
    draw(contents, font);
    contents.endText();
    contents.outputContents();
    const std::string bytes = saved(file.document, false);
    // Each page that a test draws is checked here before its text or its dots are looked at.
    expectClean(bytes);
    return bytes;
}

std::string readBack(const std::string& file) {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), file);
    return runTool({"pdftotext", folder.file("in.pdf"), "-"}).output;
}

TEST(Text, comesBackFromThePage) {
    EXPECT_EQ(readBack(page([](auto& contents, auto&) { contents.showText(u"(a\\b) þÿ"); })),
              "(a\\b) þÿ\n\n\f");
    EXPECT_EQ(readBack(page([](auto& contents, auto&) { contents.showText(u"契約書 (1)"); }, u"IPAMincho")),
              "契約書 (1)\n\n\f");
}

using Ink = std::vector<std::vector<bool>>;

// The rows of a picture, from its first dot with ink to its last one.
Ink inkOf(const Dots& dots) {
    const auto hasInk = [](int count) { return count > 0; };
    const auto left = std::find_if(dots.columns.begin(), dots.columns.end(), hasInk) - dots.columns.begin();
    // This is one past the last column with ink, as the end of a range should be. If column 9 of
    // 12 is the last one, the search from behind stops there and the difference is 10.
    const auto right = dots.columns.rend() - std::find_if(dots.columns.rbegin(), dots.columns.rend(), hasInk);
    Ink rows;
    for (auto row = dots.black.begin(); row != dots.black.end(); row += dots.width) {
        // Rows without black dots are left out, also those in the middle. The height of a gap
        // between signs and their marks is therefore not compared.
        if (std::find(row, row + dots.width, true) != row + dots.width) {
            rows.emplace_back(row + left, row + right);
        }
    }
    return rows;
}

// The share of dots that have no neighbour in the other picture.
double strayShare(const Ink& ink, const Ink& other) {
    int all = 0, stray = 0;
    for (std::size_t y = 0; y < ink.size(); ++y) {
        for (std::size_t x = 0; x < ink[y].size(); ++x) {
            bool hasNeighbour = false;
            // Looks at up to 3 x 3 dots around the same place. The index is unsigned, so y - 1
            // would wrap around in row 0, and min() makes it y - 0 there.
            for (std::size_t row = y - std::min<std::size_t>(y, 1); row <= y + 1 && row < other.size();
                 ++row) {
                for (std::size_t column = x - std::min<std::size_t>(x, 1);
                     column <= x + 1 && column < other[row].size(); ++column) {
                    hasNeighbour = hasNeighbour || other[row][column];
                }
            }
            all += ink[y][x] ? 1 : 0;
            stray += ink[y][x] && !hasNeighbour ? 1 : 0;
        }
    }
    // A picture without ink gives 0 / 0, which is not a number. It isn't less than any limit, so
    // the checks that use this fail for a blank page.
    return static_cast<double>(stray) / all;
}

// The font joins these letters, or puts them above or in front of others. HarfBuzz's own program is the
// judge.
TEST(Text, standsAsItsScriptWants) {
    const std::string fonts = "/usr/share/fonts/truetype/";
    const struct {
        const char16_t* family;
        std::string file, text;
    } cases[] = {
        {u"Lohit Devanagari", fonts + "lohit-devanagari/Lohit-Devanagari.ttf", "अमित त्रिपाठी"},
        {u"Lohit Devanagari", fonts + "lohit-devanagari/Lohit-Devanagari.ttf",
         "क्\u200Dष"},  // only half joined
        {u"DejaVu Sans", fonts + "dejavu/DejaVuSans.ttf", "مُحَمَّد عَلِيّ"},
        {u"DejaVu Sans", fonts + "dejavu/DejaVuSans.ttf", "شێرکۆ"},  // Unicode has no joined forms for some
        {u"DejaVu Sans", fonts + "dejavu/DejaVuSans.ttf", "שָׁלוֹם"},
    };
    const TemporaryFolder folder;
    const std::string judge = folder.file("judge.pdf");
    for (const auto& [family, file, text] : cases) {
        SCOPED_TRACE(text);
        // Brings the text into the form and order in which the page shows it. With
        // UBIDI_DEFAULT_LTR, the first letter with a direction decides about the line, and a line
        // without such a letter runs from left to right.
        const icu::UnicodeString name = icu::UnicodeString::fromUTF8(text);
        const icu::UnicodeString line = inOrderOfPage(
            shownText({name.getBuffer(), static_cast<std::size_t>(name.length())}), UBIDI_DEFAULT_LTR);
        const auto written = [&](const char16_t* other) {
            return page(
                [&](PDFContents& contents, Font&) {
                    contents.showTextAligned(1, line, 150, 50, 0);
                    contents.showTextAligned(1, other, 150, 20, 0);
                },
                family);
        };
        const std::string read = readBack(written(u"is a name in a letter"));
        EXPECT_NE(read.find(text), std::string::npos) << read;
        // The second line stays empty here, because HarfBuzz draws the name alone.
        const Dots dots = dotsOf(written(u""));
        runTool({"hb-view", "--font-file=" + file, "--font-size=20", "--output-format=pdf",
                 "--output-file=" + judge, text});
        const Ink ink = inkOf(dots), wanted = inkOf(dotsOf(readFile(judge)));
        // The two directions find different faults: the first finds ink that shouldn't be there,
        // the second finds ink that is missing.
        EXPECT_LT(strayShare(ink, wanted), 0.02);
        EXPECT_LT(strayShare(wanted, ink), 0.02);
        long moment = 0, black = 0;
        for (std::size_t x = 0; x < dots.columns.size(); ++x) {
            moment += dots.columns[x] * static_cast<long>(x);
            black += dots.columns[x];
        }
        // This is the mean column of the black dots. The text is centred at 150 points, which is
        // column 300, and it may be off by 8 dots, or 4 points.
        EXPECT_NEAR(static_cast<double>(moment) / static_cast<double>(black), 300, 8);
    }
}

// Viewers turn the signs of a vertical line in a font of their own. An embedded font has such signs, too.
TEST(Text, standsUprightInVerticalLines) {
    const auto show = [](bool isVertical, bool isEmbedded) {
        return page([&](PDFContents& contents, Font&) {
            Font* const font =
                contents.getDocument()->createFont(u"IPAMincho", 400, false, isVertical, isEmbedded);
            // The seven signs then take 70 points downwards from 90 and stay on the page, which is
            // 100 high. At the size of 20 that page() sets, they would not fit.
            font->setSize(10);
            contents.setFont(font);
            contents.setTextMatrix(20, 90);
            contents.showText(u"「ー」、ょ（）");
        });
    };
    const Dots own = dotsOf(show(true, true));
    // Two blank pages would be equal, too, so the page must show something before the comparison
    // means anything.
    EXPECT_GT(own.ink, 0);
    EXPECT_EQ(own.black, dotsOf(show(true, false)).black);
    // The upright forms must still be read as the ordinary signs.
    EXPECT_EQ(readBack(show(true, true)), readBack(show(false, true)));
}

TEST(Text, looksBoldAndLeansAtItsPlace) {
    const auto show = [](bool italic, bool bold) {
        return dotsOf(page([&](PDFContents& contents, Font& font) {
            BaseFont& base = *font.getFontDetail()->getBaseFont();
            contents.setLeading(30);
            for (int line = 0; line < 3; ++line) {
                base.setSimulateItalic(italic);
                base.setSimulateBold(bold);
                contents.showText(u"HHHH");
                // The lines share one BaseFont, and it is asked for these settings when the text
                // is shown. They are switched off here so that "HH" is plain.
                base.setSimulateItalic(false);
                base.setSimulateBold(false);
                contents.showText(u"HH");
                contents.newlineText();
            }
        }));
    };
    const Dots plain = show(false, false);
    // Bold must add at least 5 percent of ink.
    EXPECT_GT(show(false, true).ink, plain.ink * 105 / 100);
    // The last two letters of each line are upright. They stand at the same place, whether the letters before
    // them are slanted or not.
    const Dots leaning = show(true, false);
    // A letter "H" is 14.44 wide at size 20. Five letters from 20 on end at 92.2, and with one
    // more point and two dots per point this gives column 186. The slanted fourth letter leans
    // over by about 3 points and doesn't reach that far.
    const auto last = static_cast<std::ptrdiff_t>(2 * (20 + 5 * 14.44 + 1));
    EXPECT_TRUE(
        std::equal(plain.columns.begin() + last, plain.columns.end(), leaning.columns.begin() + last));
    // Slanting moves each row of dots to the right by 0.213 of its height above the base line. A letter "H"
    // is 28 dots high, so the row `top`, 25 dots above `foot`, still goes through it.
    const auto firstBlack = [](const Dots& dots, int row) {
        const auto begin = dots.black.begin() + row * dots.width;
        // Gives the width of the picture when the row has no black dot.
        return std::find(begin, begin + dots.width, true) - begin;
    };
    for (const int baseline : {30, 60, 90}) {
        // The text starts at height 70 of 100 and goes down by 30 each time, so the base lines are
        // 30, 60 and 90 below the top. For the first one, `foot` is row 58, just above the base
        // line, and `top` is row 33. There the slant should move the letter by 25 * 0.213, about 5
        // dots.
        const int foot = baseline * 2 - 2;
        const int top = foot - 25;
        EXPECT_NEAR(static_cast<double>(firstBlack(leaning, foot) - firstBlack(plain, foot)), 0, 1);
        EXPECT_NEAR(static_cast<double>(firstBlack(leaning, top) - firstBlack(plain, top)), 25 * 0.213, 1);
    }
}

}  // namespace
