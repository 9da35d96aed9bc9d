// Text in embedded fonts as other programs see it: pdffonts, pdftotext, pdftoppm and qpdf. FreeType reads the
// fonts that the documents contain.

#include <ft2build.h>
#include <gtest/gtest.h>

#include FT_FREETYPE_H
#include FT_ADVANCES_H

#include <algorithm>
#include <map>
#include <vector>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/object/entries.h"
#include "support/germanLocale.h"
#include "support/runTool.h"
#include "support/shownPages.h"
#include "support/temporaryFolder.h"
#include "support/textPage.h"

using namespace PDF_Base;

namespace {

struct Case {
    const char16_t* family;
    const char* type;  // in the words of pdffonts
    const char* text;
    // What pdftotext is expected to give back, which differs from the text where the font has no
    // code for a character.
    const char* shown;
};

// The last font is a simple one with codes of one byte. Ł and ź drop out of its text, and the soft
// hyphen reads back as a hyphen. The 𠮷 needs two UTF-16 units, which tests that such a pair stays
// one character.
const std::vector<Case> cases = {
    {u"Liberation Serif", "CID TrueType", "Łódź iiiWWW € 100%", "Łódź iiiWWW € 100%"},
    {u"IPAMincho", "CID TrueType", "契約書 Contract", "契約書 Contract"},
    {u"Noto Serif CJK JP", "CID Type 0C", "𠮷野 é € 東京", "𠮷野 é € 東京"},
    {u"Nimbus Roman", "Type 1C", "Zürich – “€” Łódź\u00AD", "Zürich – “€” ód-"},
};

// Anything on the error output fails the test, even when the tool exits with 0, because the tools
// may only warn about a damaged font. The output is returned in any case.
std::string checked(const std::vector<std::string>& tool) {
    const ToolResult result = runTool(tool);
    EXPECT_EQ(result.exitCode, 0) << tool[0] << result.output;
    EXPECT_EQ(result.errors, "") << tool[0];
    return result.output;
}

// pdftotext chooses its own spacing and ends a page with a form feed, so only the other characters
// can be compared. Removing single bytes can't damage UTF-8, where these three never occur inside
// a longer character.
std::string withoutBlanks(std::string text) {
    text.erase(
        std::remove_if(text.begin(), text.end(), [](char c) { return c == ' ' || c == '\n' || c == '\f'; }),
        text.end());
    return text;
}

// For each code, the width that the font dictionary states.
std::map<int, int> statedWidths(PDFDictionary* font) {
    std::map<int, int> widths;
    // A simple font lists its widths in a row, and the first one belongs to the code in
    // /FirstChar.
    if (const auto simple = numbersOf(font, "/Widths")) {
        int code = static_cast<int>(*integerOf(font, "/FirstChar"));
        for (const float width : *simple) {
            widths[code++] = static_cast<int>(width);
        }
        return widths;
    }
    const auto& elements = entry<PDFObjectArray>(font, "/W")->elements;
    // /W mixes two forms: a first code with an array of widths, or a first code, a last code and
    // one width for all. For example, [10 [500 600] 20 22 1000] gives 500 for 10, 600 for 11, and
    // 1000 for 20, 21 and 22.
    for (std::size_t i = 0; i < elements.size();) {
        int code = static_cast<int>(numberIn(elements[i].get())->getInt());
        if (const auto each = numbersIn(elements[i + 1].get())) {
            for (const float width : *each) {
                widths[code++] = static_cast<int>(width);
            }
            i += 2;
        } else {
            while (code <= numberIn(elements[i + 1].get())->getInt()) {
                widths[code++] = static_cast<int>(numberIn(elements[i + 2].get())->getInt());
            }
            i += 3;
        }
    }
    return widths;
}

// Unpacks the font program that a font dictionary leads to and opens it with FreeType, so that its
// glyphs can be compared with what the dictionary states.
struct EmbeddedFace {
    explicit EmbeddedFace(PDFDictionary* font) {
        PDFDictionary* const descriptor = entry<PDFDictionary>(font, "/FontDescriptor");
        auto* const trueType = entry<PDFStream>(descriptor, "/FontFile2");
        // A TrueType program is under /FontFile2; the other kinds used here are under /FontFile3.
        auto* const stream = trueType ? trueType : entry<PDFStream>(descriptor, "/FontFile3");
        PDFFilter filter;
        filter.read(stream->getParam());
        EXPECT_EQ(filter.decode(stream->bytes(), program), 0);
        if (trueType) {
            // /Length1 states the size after decoding, not the size of the stream in the file.
            EXPECT_EQ(integerOf(stream->getParam(), "/Length1"), static_cast<std::int64_t>(program.size()));
        }
        EXPECT_EQ(FT_Init_FreeType(&library), 0);
        EXPECT_EQ(FT_New_Memory_Face(library, program.data(), static_cast<FT_Long>(program.size()), 0, &face),
                  0);
    }
    ~EmbeddedFace() {
        // The face belongs to the library, so it has to be released first.
        FT_Done_Face(face);
        FT_Done_FreeType(library);
    }

    int widthOf(unsigned glyph) const {
        FT_Fixed advance = 0;
        EXPECT_EQ(FT_Get_Advance(face, glyph, FT_LOAD_NO_SCALE, &advance), 0);
        // Without scaling, the advance is in units of the font, and PDF counts in thousandths of
        // the em. With 2048 units to the em, 1139 becomes 556, as the fraction is cut off.
        return static_cast<int>(advance * 1000 / face->units_per_EM);
    }

    // FreeType reads from this memory without copying it, so the bytes must stay in place as long
    // as the face is open.
    std::vector<std::uint8_t> program;
    FT_Library library = nullptr;
    FT_Face face = nullptr;
};

// Where the ink of a page ends, in points from the left edge.
double inkEnd(const std::string& file) {
    // At 288 dots per inch, a point of 1/72 inch is 4 pixels wide.
    constexpr double scale = 4;
    const ToolResult result = runTool({"pdftoppm", "-gray", "-r", "288", file});
    std::istringstream image(result.output);
    std::string format;
    std::size_t width = 0;
    std::size_t height = 0;
    int white = 0;
    image >> format >> width >> height >> white;
    // Exactly one blank separates the header of the image from its pixels. Leaving it there would
    // shift every row by one byte.
    image.get();
    std::string row(width, ' ');
    std::size_t end = 0;
    for (std::size_t y = 0; y < height && image.read(row.data(), static_cast<std::streamsize>(width)); ++y) {
        // White is 0xFF. In a row without ink the search gives npos, and adding 1 wraps that to 0,
        // so the row doesn't count.
        end = std::max(end, row.find_last_not_of('\xFF') + 1);
    }
    return static_cast<double>(end) / scale;
}

void showAllCases(TextPage& page) {
    for (const Case& line : cases) {
        Font* const font = page.document().createFont(line.family, 400, false, false, true);
        // A missing font ends only this function. The calling test goes on with the lines shown so
        // far.
        ASSERT_TRUE(font);
        page.show(*font, icu::UnicodeString::fromUTF8(line.text));
    }
}

}  // namespace

TEST(EmbeddedFont, OtherProgramsReadTheText) {
    // German numbers have a decimal comma, which PDF doesn't accept, so a number written by the
    // rules of the locale would spoil the page.
    const GermanLocale locale;
    const TemporaryFolder folder;
    const std::string file = folder.file("out.pdf");
    TextPage page;
    showAllCases(page);
    writeFile(file, page.save());

    std::string wanted;
    for (const Case& line : cases) {
        wanted += line.shown;
    }
    EXPECT_EQ(withoutBlanks(checked({"pdftotext", "-layout", file, "-"})), withoutBlanks(wanted));
    checked({"pdftoppm", "-r", "72", file, folder.file("page")});
    checked({"qpdf", "--check", file});

    // The output begins with two lines of headings. Then it has a line for each font: name, type, encoding,
    // embedded, subset.
    std::istringstream fonts(checked({"pdffonts", file}));
    std::string row;
    std::getline(fonts, row);
    std::getline(fonts, row);
    for (const Case& line : cases) {
        std::getline(fonts, row);
        EXPECT_NE(row.find(line.type), std::string::npos) << row;
        // These are the columns for embedded and subset, and both must say yes.
        EXPECT_NE(row.find(" yes yes "), std::string::npos) << row;
    }
}

TEST(EmbeddedFont, StatedWidthsAreThoseOfTheGlyphs) {
    TextPage page;
    showAllCases(page);
    // The saved bytes are loaded again, so the widths come from the file and not from the fonts
    // still in memory.
    TextPage saved(page.save());
    PDFDictionary* const fonts = entry<PDFDictionary>(saved.document().getPage(1)->getResource(), "/Font");
    ASSERT_TRUE(fonts);
    for (const auto& [name, value] : fonts->entries()) {
        auto* font = followed<PDFDictionary>(value.get());
        const auto* const descendants = entry<PDFObjectArray>(font, "/DescendantFonts");
        if (descendants) {
            font = followed<PDFDictionary>(descendants->elements.at(0).get());
        }
        const EmbeddedFace embedded(font);
        int compared = 0;
        for (const auto& [code, width] : statedWidths(font)) {
            // For a font with CIDs, FreeType takes the CID in place of the glyph's index.
            const unsigned glyph = descendants
                                       ? static_cast<unsigned>(code)
                                       : FT_Get_Char_Index(embedded.face, static_cast<FT_ULong>(code));
            // In a simple font, only codes below 0x80 are sure to match the characters that
            // FreeType looks up. Glyph 0 means that the font has no such character.
            if (descendants || (code < 0x80 && glyph != 0)) {
                EXPECT_EQ(embedded.widthOf(glyph), width) << *nameOf(font, "/BaseFont") << " " << code;
                ++compared;
            }
        }
        // Without this, a font whose codes were all skipped would pass with nothing compared.
        EXPECT_GT(compared, 5);
    }
}

TEST(EmbeddedFont, InkEndsWhereTheMeasureSays) {
    const TemporaryFolder folder;
    for (const char16_t* const family :
         {u"Liberation Serif", u"IPAMincho", u"Noto Serif CJK JP", u"Nimbus Roman", u"Helvetica"}) {
        // When the font isn't embedded, pdftoppm has to draw with another one, so the position of
        // the ink then depends on the widths that the document states.
        for (const bool embed : {true, false}) {
            TextPage page;
            Font* const font = page.document().createFont(family, 400, false, false, embed);
            ASSERT_TRUE(font);
            const icu::UnicodeString text(u"iii\uFFFFWWW");  // the character in the middle becomes a blank
            page.show(*font, text);
            writeFile(folder.file("out.pdf"), page.save());
            const double width = font->getFontDetail()->getBaseFont()->getWidthPoint(text, TextPage::size);
            // The ink of a W reaches almost to the end of its width, so one point of tolerance is
            // enough.
            EXPECT_NEAR(inkEnd(folder.file("out.pdf")), TextPage::left + width, 1)

                << font->getFontDetail()->getBaseFont()->getBaseFontName();
        }
    }
}

// Ghostscript ignores the encoding of a symbolic font, and chooses the weight of another font by a flag.
// PDFium chooses it by /StemV.
TEST(ReferredFont, KeepsItsLettersAndWeightInOtherFonts) {
    for (const char16_t* const family : {u"Liberation Sans", u"DejaVu Sans"}) {
        int stems[2];
        for (const bool isBold : {false, true}) {
            TextPage page;
            Font* const font = page.document().createFont(family, isBold ? 700 : 400, false, false, false);
            ASSERT_TRUE(font);
            page.show(*font, u"Größe 1 €");
            EXPECT_EQ(shownBy(page.save()), std::vector<std::string>{"Größe 1 €"});
            auto* const descriptor = entry<PDFDictionary>(font->getFontDetail()->getBaseFont(),
                                                          "/FontDescriptor", &page.document());
            // The mask picks three bits of /Flags. Nonsymbolic must be set and symbolic clear in
            // both rounds, and the bold bit must be set only for weight 700.
            constexpr int symbolic = 4, nonsymbolic = 32, bold = 1 << 18;
            EXPECT_EQ(integerOf(descriptor, "/Flags").value() & (symbolic | nonsymbolic | bold),
                      nonsymbolic | (isBold ? bold : 0));
            stems[isBold] = static_cast<int>(integerOf(descriptor, "/StemV").value());
        }
        EXPECT_EQ(stems[0], 80);
        EXPECT_EQ(stems[1], 140);
    }
}

TEST(ReferredFont, JapaneseByThePredefinedCMap) {
    TextPage page;
    Font* const font = page.document().createFont(u"Noto Serif CJK JP", 400, false, false, false);
    ASSERT_TRUE(font);
    page.show(*font, u"A契約書𠮷");  // the CMap has no code for the last one
    EXPECT_EQ(shownBy(page.save()), std::vector<std::string>{"A契約書"});
    PDFDictionary* const dictionary = font->getFontDetail()->getBaseFont();
    // This CMap takes codes of two bytes, so 𠮷, which lies beyond U+FFFF, can't have one.
    EXPECT_EQ(nameOf(dictionary, "/Encoding"), "/UniJIS-UCS2-H");
    EXPECT_EQ(dictionary->getValueOf("/ToUnicode"), nullptr);
    auto* const descendant =
        followed<PDFDictionary>(entry<PDFObjectArray>(dictionary, "/DescendantFonts")->elements.at(0).get());
    const auto widths = statedWidths(descendant);
    // In the Japanese character collection, A has the CID 34. Its width must be the one that the
    // font measures with.
    EXPECT_EQ(widths.at(34), static_cast<int>(font->getFontDetail()->getBaseFont()->getWidth(u'A')));
    // The map is sorted, so its last entry is the highest CID, one of the Japanese characters,
    // which are a full em wide.
    EXPECT_EQ(widths.rbegin()->second, 1000);
    EXPECT_EQ(widths.size(), 5U);  // four characters, and a blank for the fifth one
}
