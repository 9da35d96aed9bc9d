// Fonts in saved documents, also when a document is saved several times.

#include <gmock/gmock.h>

#include <fstream>

#include "support/shownPages.h"
#include "support/textPage.h"
#include "support/texts.h"

using namespace PDF_Base;

TEST(SavedFonts, LaterSavesFillTheSameObjects) {
    // The three families bring different kinds of font programs, which is why the count further
    // down adds up three different entries.
    for (const char16_t* const family : {u"Noto Serif CJK JP", u"Liberation Serif", u"Nimbus Roman"}) {
        TextPage page;
        Font* const font = page.document().createFont(family, 400, false, false, true);
        ASSERT_TRUE(font);
        page.show(*font, u"first");
        EXPECT_EQ(shownBy(page.save()), std::vector<std::string>{"first"});
        page.show(*font, u"second");
        // Each write to /dev/full fails for lack of space. The failed save comes after "second"
        // was shown, so the saves that follow prove that it neither lost this text nor left the
        // font half written.
        std::ofstream full("/dev/full");
        EXPECT_THROW(page.document().save(full, false), std::exception);
        for (const bool incremental : {false, true, false}) {
            const std::string file = page.save(incremental);
            EXPECT_EQ(shownBy(file), std::vector<std::string>{"firstsecond"});
            // A later save that made new font objects, instead of filling those of the first save,
            // would leave a second descriptor or a second font program here.
            EXPECT_EQ(countOf(file, "/Type /FontDescriptor"), 1);
            EXPECT_EQ(countOf(file, "/Length1 ") + countOf(file, "/Subtype /CIDFontType0C") +
                          countOf(file, "/Subtype /Type1C"),
                      1);
        }
    }
}

TEST(SavedFonts, EachCallGivesASizeOfItsOwn) {
    TextPage page;
    Font* const title = page.document().createFont(u"Liberation Serif", 400, false, false, true);
    title->setSize(24);
    Font* const text = page.document().createFont(u"Liberation Serif", 400, false, false, true);
    text->setSize(9);
    // The size is read after the second font was set to 9. Both calls find the same face, but a
    // shared Font object would now give 9 for the title, too.
    EXPECT_EQ(title->getSize(), 24);
    page.show(*title, u"Title");
    page.show(*text, u"Text");
    const std::string file = page.save();
    EXPECT_EQ(shownBy(file), std::vector<std::string>{"TitleText"});
    EXPECT_EQ(countOf(file, "/Type /FontDescriptor"), 1);
}

TEST(SavedFonts, FontsOfTwoProgramsStayApart) {
    std::string file;
    std::vector<std::string> tags;
    for (const char16_t* const text : {u"Hanako", u"Taro"}) {
        // The second round opens the file that the first one saved. Its document knows nothing of
        // the earlier font object, so it embeds a second subset with other characters, and the two
        // subsets need different names.
        TextPage page = file.empty() ? TextPage() : TextPage(file);
        Font* const font = page.document().createFont(u"Liberation Serif", 400, false, false, true);
        ASSERT_TRUE(font);
        page.show(*font, text);
        tags.emplace_back(font->getFontDetail()->getBaseFont()->getBaseFontName());
        file = page.save(true);
    }
    EXPECT_NE(tags[0], tags[1]);
}

TEST(SavedFonts, AddedPagesBringTheirs) {
    TextPage source;
    Font* const font = source.document().createFont(u"IPAMincho", 400, false, false, true);
    ASSERT_TRUE(font);
    source.show(*font, u"契約書");
    TextPage page;
    // The source is never saved, so its font must be complete in the target without that. The
    // target's own empty page comes first, hence the "" in front of the expected text.
    ASSERT_TRUE(page.document().addPage(source.document().getPage(1)));
    EXPECT_EQ(shownBy(page.save()), (std::vector<std::string>{"", "契約書"}));
}

TEST(SavedFonts, AFewCharactersStaySmall) {
    const struct {
        const char16_t* family;
        icu::UnicodeString text;
        std::size_t limit;
    } cases[] = {
        {u"Noto Serif CJK JP", u"契約書甲乙丙丁戊己", 12000},
        {u"IPAMincho", u"契約書甲乙丙丁戊己", 12000},
        {u"Liberation Serif", u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz01234567", 10000},
    };
    for (const auto& [family, text, limit] : cases) {
        TextPage page;
        // The size without the font is taken first, so that the limit applies only to what the
        // font and its text add. The sizes are unsigned: a file that shrank would give a huge
        // difference and fail, too.
        const std::size_t before = page.save().size();
        Font* const font = page.document().createFont(family, 400, false, false, true);
        ASSERT_TRUE(font);
        page.show(*font, text);
        EXPECT_LT(page.save().size() - before, limit);
    }
}

TEST(SavedFonts, BlanksAndMissingCharactersShowNothing) {
    const std::string blank = picture(TextPage().save(), 1);
    for (const char16_t* const family :
         {u"ＭＳ 明朝", u"ＭＳ ゴシック", u"IPAPMincho", u"Noto Serif CJK JP", u"Noto Sans CJK SC"}) {
        // Both ways are tried, because without embedding the viewer chooses the glyphs, and a box
        // for a missing character would show up in the picture.
        for (const bool embed : {false, true}) {
            SCOPED_TRACE(embed);
            TextPage page;
            Font* const font = page.document().createFont(family, 400, false, false, embed);
            ASSERT_TRUE(font);
            page.show(*font, u" \u00A0\u3000\uE000\U0001F600");
            // The text has three blanks, a private-use character and an emoji. The comparison
            // stands inside EXPECT_TRUE so that a failure doesn't print two whole pictures.
            EXPECT_TRUE(picture(page.save(), 1) == blank);
            // Text that is added later is still shown.
            page.show(*font, u"A契");
            EXPECT_THAT(shownBy(page.save()).front(), testing::HasSubstr("A契"));
        }
    }
}
