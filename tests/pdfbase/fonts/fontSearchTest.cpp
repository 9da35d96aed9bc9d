/*
 * Asks for fonts by family, weight and slant and checks which installed face comes back, what is
 * simulated when the family has no such face, and which family is offered for a single character.
 * Some tests build a Font without a document and look at its base font; others go through
 * createFont() of a document, which gives null for an unknown family. The expected names need the
 * Liberation, IPA and Noto fonts to be installed.
 */
#include <gtest/gtest.h>

#include "pdfbase/object/entries.h"
#include "support/textPage.h"

using namespace PDF_Base;

TEST(FontSearch, NearestFaceOfTheFamily) {
    const struct {
        const char16_t* family;
        int weight;
        bool italic;
        std::string name;
        bool simulatesBold, simulatesItalic;
    } cases[] = {
        {u"Liberation Serif", 400, false, "/LiberationSerif", false, false},
        {u"Liberation Serif", 800, true, "/LiberationSerif-BoldItalic", false, false},
        {u"Times New Roman", 0, true, "/LiberationSerif-Italic", false, false},
        {u"Arial", 600, false, "/LiberationSans-Bold", false, false},
        {u"IPA明朝", 400, true, "/IPAMincho", false, true},
        {u"IPAMincho", 700, false, "/IPAMincho", true, false},
        {u"Noto Serif CJK JP", 700, true, "/NotoSerifCJKjp-Bold", false, true},
        {u"Noto Sans CJK KR", 500, false, "/NotoSansCJKkr-Regular", false, false},
    };
    // Weight 500 still gives the regular face and 600 already the bold one, both without
    // simulation. A style is simulated only where the family has no face for it: IPAMincho at 700
    // stays "/IPAMincho" with simulated bold.
    for (const auto& [family, weight, italic, name, simulatesBold, simulatesItalic] : cases) {
        const Font font(nullptr, family, weight, italic, false, false);
        ASSERT_TRUE(font.good()) << name;
        const BaseFont& base = *font.getFontDetail()->getBaseFont();
        EXPECT_EQ(base.getBaseFontName(), name);
        EXPECT_EQ(base.getSimulateBold(), simulatesBold) << name;
        EXPECT_EQ(base.getSimulateItalic(), simulatesItalic) << name;
    }
}

TEST(FontSearch, JapaneseDefaultsStandForInstalledFonts) {
    for (const char16_t* const family :
         {u"ＭＳ 明朝", u"MS PMincho", u"ＭＳ\u3000Ｐゴシック", u"ms gothic"}) {
        const Font font(nullptr, family, 400, false, false, true);
        ASSERT_TRUE(font.good());
        EXPECT_TRUE(font.getFontDetail()->getBaseFont()->charExists(u'契'));
    }
}

TEST(FontSearch, UnknownFamilyGivesNothing) {
    PDFDocument document;
    // The same unknown name is asked for twice, because the second request to a document must fail
    // like the first.
    for (const char16_t* const family : {u"No Such Family", u"No Such Family", u"", u"serif"}) {
        EXPECT_EQ(document.createFont(family, 400, false, false, true), nullptr);
    }
}

TEST(FontSearch, FamilyWithACharacter) {
    for (const char32_t character : {U'A', U'Ł', U'契', U'𠮷', U'한', U'Ж'}) {
        const auto family = familyWith(character);
        ASSERT_TRUE(family);
        TextPage page;
        Font* const font = page.document().createFont(family->c_str(), 400, false, false, true);
        ASSERT_TRUE(font);
        // The cast makes one code point of the character. 𠮷 lies above U+FFFF and becomes two
        // UTF-16 units.
        page.show(*font, icu::UnicodeString(static_cast<UChar32>(character)));
        EXPECT_TRUE(font->getFontDetail()->getBaseFont()->getWidth(
                        icu::UnicodeString(static_cast<UChar32>(character))) > 0);
    }
    EXPECT_FALSE(familyWith(0x10FFFF));
    // Noto Looped Thai, which would come first otherwise, hides the tone marks behind the vowels.
    EXPECT_EQ(familyWith(U'ป'), u"Noto Sans Thai");
}
