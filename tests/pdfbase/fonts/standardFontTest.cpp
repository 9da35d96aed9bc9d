// Tests of everything that needs no installed font. The installed fonts are hidden from this program, and it
// must not load the libraries that find and read them.

#include <dlfcn.h>
#include <gtest/gtest.h>

#include "pdfbase/fonts/compositeFont.h"
#include "pdfbase/fonts/creatorPort.h"
#include "pdfbase/object/entries.h"
#include "support/textPage.h"

using namespace PDF_Base;

TEST(StandardFont, NeedsNeitherFilesNorLibraries) {
    const struct {
        const char16_t* family;
        int weight;
        bool italic;
        std::string name;
        icu::UnicodeString text;
        int width;
    } cases[] = {
        {u"Helvetica", 400, false, "/Helvetica", u"iW", 222 + 944},
        {u"Helvetica", 700, true, "/Helvetica-BoldOblique", u"iW", 278 + 944},
        {u"times", 400, true, "/Times-Italic", u"€", 500},
        {u"Courier", 700, false, "/Courier-Bold", u"Ł日", 1200},  // both characters become blanks
        {u"Symbol", 400, false, "/Symbol", u"a\uF061", 2 * 631},
        {u"ZapfDingbats", 400, false, "/ZapfDingbats", u"4", 846},
    };
    // Widths are in thousandths of the font size and add up over the text: "iW" in Helvetica gives
    // 222 + 944 = 1166, and two blanks in Courier give 2 * 600. In Symbol, U+F061 stands for the
    // same glyph as "a", whose code is 0x61, so the width counts twice. The family "times" shows
    // that the case of the letters doesn't matter.
    for (const auto& [family, weight, italic, name, text, width] : cases) {
        const Font font(nullptr, family, weight, italic, false, true);
        ASSERT_TRUE(font.good()) << name;
        const BaseFont& base = *font.getFontDetail()->getBaseFont();
        EXPECT_EQ(base.getBaseFontName(), name);
        EXPECT_EQ(base.getWidth(text), static_cast<float>(width)) << name;
        EXPECT_EQ(base.getRawWidth(text[0], nullptr), base.getWidth(text[0])) << name;
    }
    // With RTLD_NOLOAD, dlopen() loads nothing and gives a handle only for a library that is
    // already in the process. So null proves that the fonts above did without it. The check must
    // stay in front of the request for an installed font below.
    for (const char* const library : {"libfreetype.so.6", "libfontconfig.so.1", "libharfbuzz.so.0"}) {
        EXPECT_EQ(dlopen(library, RTLD_NOLOAD | RTLD_LAZY), nullptr) << library;
    }
    EXPECT_FALSE(Font(nullptr, u"Liberation Serif", 400, false, false, true).good());
}

TEST(StandardFont, DictionaryListsWhatWasWritten) {
    const struct {
        icu::UnicodeString text;
        std::string bytes;
        std::int64_t first, last;
    } cases[] = {
        {u"", "", 255, 255},
        {u"é", "\xE9", 233, 233},
        {u"A€Ł\u0081𠮷B", "A\x80   B", 32, 128},  // characters that the font lacks become blanks
        {u"þÿ", "\xFE\xFF", 254, 255},
    };
    for (const auto& [text, bytes, first, last] : cases) {
        TextPage page;
        Font* const font = page.document().createFont(u"Helvetica", 400, false, false, true);
        ASSERT_TRUE(font);
        // This call must come before the save, because it is what marks the characters as used.
        // The text is never shown on the page.
        EXPECT_EQ(font->getFontDetail()->convertToBytes(text).bytes(), bytes);
        page.save();
        PDFDictionary* const dictionary = font->getFontDetail()->getBaseFont();
        EXPECT_EQ(integerOf(dictionary, "/FirstChar"), first);
        EXPECT_EQ(integerOf(dictionary, "/LastChar"), last);
        EXPECT_EQ(numbersOf(dictionary, "/Widths")->size(), static_cast<std::size_t>(last - first + 1));
        EXPECT_EQ(nameOf(dictionary, "/Encoding"), "/WinAnsiEncoding");
        // A standard font is known to viewers by its name, so it is written without a descriptor
        // and without a font program.
        EXPECT_EQ(dictionary->getValueOf("/FontDescriptor"), nullptr);
    }
}

// Neighbouring characters of equal width become "first last width", others "first [widths]". In
// the fourth case, 1 and 2 share the width 5 and form a run, while 3 and 4 differ and form a list.
// Number 5 is missing, so 6 starts a list of its own although its width equals that of 4.
TEST(CompositeFont, WidthsInRunsAndLists) {
    const struct {
        std::map<int, int> widths;
        std::string array;
    } cases[] = {
        {{{10, 500}, {11, 500}, {12, 500}}, "10 12 500 "},
        {{{10, 500}, {11, 600}, {20, 700}}, "10 [500 600 ] 20 [700 ] "},
        {{{10, 500}, {11, 600}, {12, 600}, {13, 600}}, "10 [500 ] 11 13 600 "},
        {{{1, 5}, {2, 5}, {3, 6}, {4, 7}, {6, 7}}, "1 2 5 3 [6 7 ] 6 [7 ] "},
        {{{7, 0}}, "7 [0 ] "},
    };
    for (const auto& [widths, array] : cases) {
        const auto written = CJKFont::convertToHCIDMetrics(widths);
        std::string text;
        for (const auto& element : written->elements) {
            // numbersIn() has a value only for an array, so its presence decides between a list in
            // brackets and a plain number.
            const auto numbers = numbersIn(element.get());
            text += numbers ? "[" : "";
            for (const float number : numbers.value_or(std::vector<float>())) {
                text += std::to_string(static_cast<int>(number)) + " ";
            }
            text += numbers ? "] " : std::to_string(numberIn(element.get())->getInt()) + " ";
        }
        EXPECT_EQ(text, array);
    }
    // An empty map gives null and no empty array.
    EXPECT_FALSE(CJKFont::convertToHCIDMetrics({}));
}

TEST(FontLanguage, IsThatOfAllFacesOfTheFamily) {
    constexpr int other = 0;
    const struct {
        std::vector<int> charSets;
        PF_LanType language;
    } cases[] = {
        {{}, LANGUAGE_WESTERN},
        {{0x80, 0x80}, LANGUAGE_JAPANESE},
        {{0x81}, LANGUAGE_KOREAN},
        {{0x86, other}, LANGUAGE_WESTERN},
        {{other, 0x88}, LANGUAGE_TRADITIONAL_CHINESE},
        // Here the faces have different East Asian languages, and the family counts as Japanese.
        {{0x80, 0x86, 0x86}, LANGUAGE_JAPANESE},
        {{0x88, 0x81}, LANGUAGE_JAPANESE},
    };
    for (const auto& [charSets, language] : cases) {
        // The result is carried from call to call in this variable, as the faces of a family are
        // reported one by one. A return value other than 0 ends the enumeration early. Faces with
        // different East Asian languages give Japanese even when none of them is Japanese, as with
        // 0x88 and 0x81.
        PF_LanType found = LANGUAGE_WESTERN;
        for (const int charSet : charSets) {
            if (PDFCreatorPort::enumFontLanProc({u"", static_cast<std::uint8_t>(charSet)}, &found) != 0) {
                break;
            }
        }
        EXPECT_EQ(found, language);
    }
    EXPECT_STREQ(PDFCreatorPort::getCMap(CMAP_FIXED_H, LANGUAGE_JAPANESE, CODING_UNICODE),
                 "UniJIS-UCS2-HW-H");
    // With the identity coding, the name tells only the writing direction and not the language.
    EXPECT_STREQ(PDFCreatorPort::getCMap(CMAP_FIXED_V, LANGUAGE_KOREAN, CODING_IDENTITY), "Identity-V");
    // The cast makes a type for which there is no CMap. The answer is then null.
    EXPECT_EQ(PDFCreatorPort::getCMap(static_cast<PF_CMapTypeE>(6), LANGUAGE_JAPANESE, CODING_NATIVE),
              nullptr);
}
