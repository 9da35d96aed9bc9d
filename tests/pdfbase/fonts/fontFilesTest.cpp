// Font files that disappear while they are in use, or that forbid embedding. This program finds only two
// installed fonts, in a folder of its own.

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "pdfbase/object/entries.h"
#include "support/shownPages.h"
#include "support/textPage.h"

using namespace PDF_Base;

namespace {

constexpr const char* installedFonts = "/usr/share/fonts/truetype/liberation/";

// Installs the two fonts before any test runs, because a process looks only once which fonts are installed.
class OwnFonts : public testing::Environment {
public:
    void SetUp() override {
        std::filesystem::copy_file(std::string(installedFonts) + "LiberationSerif-Regular.ttf", serif());
        std::string restricted = readFile(std::string(installedFonts) + "LiberationMono-Regular.ttf");
        // A font file begins with a list of its tables. For each table, the list has the name, a checksum and
        // the place in the file.
        const std::size_t row = restricted.find("OS/2");
        std::size_t place = 0;
        for (std::size_t i = 8; i < 12; ++i) {
            place = place << 8 | static_cast<unsigned char>(restricted.at(row + i));
        }
        restricted.at(place + 9) = 2;  // the lower byte of fsType; 2 forbids embedding
        writeFile(folder_.file("restricted.ttf"), restricted);

        writeFile(folder_.file("none.conf"), "<fontconfig/>");
        writeFile(folder_.file("more.conf"), "<fontconfig><dir>" + folder_.path() + "</dir><cachedir>" +
                                                 folder_.path() + "</cachedir></fontconfig>");
        setenv("FONTCONFIG_FILE", folder_.file("none.conf").c_str(), 1);
        setenv("KRF41_FONT_CONFIGFILE", std::filesystem::relative(folder_.file("more.conf")).c_str(), 1);
    }

    std::string serif() const { return folder_.file("serif.ttf"); }

private:
    TemporaryFolder folder_;
};

OwnFonts& ownFonts = *static_cast<OwnFonts*>(testing::AddGlobalTestEnvironment(new OwnFonts));

}  // namespace

TEST(FontFiles, SaveFailsWithoutTheFileAndWorksAfterwards) {
    TextPage page;
    Font* const font = page.document().createFont(u"Liberation Serif", 400, false, false, true);
    ASSERT_TRUE(font);
    page.show(*font, u"signed");
    const std::string file = ownFonts.serif();
    std::filesystem::rename(file, file + ".away");
    std::ostringstream output;
    EXPECT_THROW(page.document().save(output, false), std::runtime_error);
    EXPECT_EQ(output.str(), "");
    std::filesystem::rename(file + ".away", file);
    EXPECT_EQ(shownBy(page.save()), std::vector<std::string>{"signed"});
}

TEST(FontFiles, ForbiddenFontIsOnlyReferredTo) {
    TextPage page;
    Font* const font = page.document().createFont(u"Liberation Mono", 400, false, false, true);
    ASSERT_TRUE(font);
    EXPECT_TRUE(font->isEmbed());
    page.show(*font, u"text");
    page.save();
    PDFDictionary* const dictionary = font->getFontDetail()->getBaseFont();
    EXPECT_EQ(nameOf(dictionary, "/BaseFont"), "/LiberationMono");
    PDFDictionary* const descriptor = entry<PDFDictionary>(dictionary, "/FontDescriptor");
    ASSERT_TRUE(descriptor);
    EXPECT_EQ(descriptor->getValueOf("/FontFile2"), nullptr);
    EXPECT_EQ(familyWith(U'A'), u"Liberation Serif");
}
