// What viewers show for notes, stamps and attached files.

#include <gtest/gtest.h>

#include <functional>
#include <optional>
#include <set>
#include <tuple>

#include "openEditor.h"
#include "support/environmentVariable.h"
#include "support/germanLocale.h"
#include "support/pdfBuilder.h"
#include "support/shownPages.h"

namespace PDFOLAnnotsEdit {
namespace {

using namespace PdfCommon;

// The counters overlap: a pure red pixel raises both `red` and `all`. The limits leave room for
// the mixed pixels at smooth edges, so a colour need not be exact to be counted.
struct Pixels {
    int red = 0, pink = 0, blue = 0, green = 0, black = 0, all = 0;
};

// Draws a page with one annotation, and counts the pixels of each colour. The page has 200 by 100 points, and
// each point is one pixel.
Pixels pixelsOf(const AnnotBaseData& base, const MarkUpAnnot& markUp,
                const std::function<bool(CAnnotsOperation&)>& set) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]>>";
    OpenEditor open(pdf.build());
    // The annotation is created as a text note even for stamps and attached files. `set` then
    // gives it the data of the kind that a test wants.
    CAnnotsOperation& operation = open.editor.createNewAnnot(ANNOT_TEXT, 1);
    EXPECT_TRUE(operation.setBaseData(base) && operation.setMarkUpData(markUp) && set(operation));
    const std::string image = picture(open.write(), 1);
    // The picture is a PPM file, whose header ends with the maximum value and a line break,
    // "255\n". The first pixel follows these 4 characters.
    const std::size_t start = image.find("255\n") + 4;
    Pixels pixels;
    for (std::size_t at = start; at + 2 < image.size(); at += 3) {
        // A plain char may be signed, and a byte such as 0xFF would then become -1 and fail the
        // comparisons.
        const int red = static_cast<unsigned char>(image[at]);
        const int green = static_cast<unsigned char>(image[at + 1]);
        const int blue = static_cast<unsigned char>(image[at + 2]);
        // White adds up to 3 * 255 = 765, so this counts whatever differs from pure white, however
        // faintly.
        pixels.all += red + green + blue < 765;
        pixels.red += red > 230 && green < 60 && blue < 60;
        // Red at half opacity on white paper gives about (255, 127, 127), which lies in these
        // ranges.
        pixels.pink += red > 240 && green > 110 && green < 145 && blue > 110 && blue < 145;
        pixels.blue += red < 60 && green < 60 && blue > 230;
        pixels.green += red < 120 && green > 130 && blue < 120;
        pixels.black += red + green + blue < 60;
    }
    return pixels;
}

void showsColours() {
    AnnotBaseData base = placedAt({20, 90, 80, 0});
    const auto setNote = [](CAnnotsOperation& operation) { return operation.setTextData({"Note"}); };
    // With no colour chosen in the mask, a note is drawn in blue.
    EXPECT_GT(pixelsOf(base, {}, setNote).blue, 1000);

    base.mask = AnnotBaseData::COLOR;
    base.color = {1, 0, 0};
    const Pixels red = pixelsOf(base, {}, setNote);
    EXPECT_GT(red.red, 1000);
    // A chosen colour must replace the blue entirely, not just cover a part of it.
    EXPECT_EQ(red.blue, 0);

    MarkUpAnnot half;
    half.mask = MarkUpAnnot::OPACITY;
    half.opacity = .5F;
    EXPECT_GT(pixelsOf(base, half, setNote).pink, 1000);
    // The parts of black are all zero. The mask still holds COLOR, so this must not be taken for a
    // missing colour and end up blue.
    base.color = {0, 0, 0};
    EXPECT_GT(pixelsOf(base, {}, setNote).black, 1000);
}

}  // namespace

TEST(Looks, Colours) {
    showsColours();
}

TEST(Looks, ColoursInAGermanLocale) {
    // German writes a comma in decimal fractions, but PDF needs a point. The object has to live
    // until showsColours() returns, since the numbers are written there.
    const GermanLocale german;
    showsColours();
}

// Every icon and stamp has a picture of its own.
TEST(Looks, EachPictureIsDifferent) {
    // Pictures are compared by their pixel counts. Two with equal counts fall together in the set,
    // which then stays smaller than `count`.
    std::set<std::tuple<int, int, int>> seen;
    const AnnotBaseData base = placedAt({20, 90, 80, 0});
    int count = 0;
    for (const char* icon : {"Comment", "Key", "Note", "Help", "NewParagraph", "Paragraph", "Insert"}) {
        const Pixels p = pixelsOf(base, {}, [icon](CAnnotsOperation& o) { return o.setTextData({icon}); });
        EXPECT_GT(p.blue, 200) << icon;
        seen.insert({p.all, p.blue, p.black});
        ++count;
    }
    for (const char* icon : {"Graph", "PushPin", "Paperclip", "Tag"}) {
        AnnotFAttach file;
        file.icon = icon;
        file.fileName = "a";
        const Pixels p = pixelsOf(base, {}, [&file](CAnnotsOperation& o) { return o.setFAttachData(file); });
        EXPECT_GT(p.blue, 200) << icon;
        seen.insert({p.all, p.blue, p.black});
        ++count;
    }
    // Both languages go into the same set, so a stamp must also differ from its own translation.
    // With 7 notes, 4 files and 2 * 14 stamps, 39 entries are expected.
    for (const char* language : {"en_GB.UTF-8", "ja_JP.UTF-8"}) {
        const EnvironmentVariable user("LC_ALL", language);
        for (const char* stamp : {"Approved", "Experimental", "NotApproved", "AsIs", "Expired",
                                  "NotForPublicRelease", "Confidential", "Final", "Sold", "Departmental",
                                  "ForComment", "TopSecret", "Draft", "ForPublicRelease"}) {
            const Pixels p = pixelsOf(placedAt({10, 90, 190, 0}), {},
                                      [stamp](CAnnotsOperation& o) { return o.setStampData({stamp}); });
            EXPECT_GT(p.all, 1000) << stamp;
            seen.insert({p.all, p.green, p.black});
            ++count;
        }
    }
    EXPECT_EQ(seen.size(), static_cast<std::size_t>(count));
}

TEST(Looks, StampsInTheLanguageOfTheUserUnlessChosen) {
    // Returns whether the saved stamp uses the name /GS2, by which the test tells the English
    // picture from the Japanese one.
    const auto draft = [](const char* user, std::optional<PDF_Base::APLangType> chosen) {
        const EnvironmentVariable language("LC_ALL", user);
        OpenEditor open(PdfBuilder::withPages(1).build());
        if (chosen) {
            open.editor.setAnnotAPLang(*chosen);
        }
        EXPECT_TRUE(open.editor.createNewAnnot(ANNOT_STAMP, 1).setStampData({"Draft"}));
        return open.write().find("/GS2") != std::string::npos;
    };
    EXPECT_TRUE(draft("en_GB.UTF-8", std::nullopt));
    EXPECT_FALSE(draft("ja_JP.UTF-8", std::nullopt));
    // The choice made in the editor wins over the language of the environment.
    EXPECT_TRUE(draft("ja_JP.UTF-8", PDF_Base::APPEARANCE_ENGLISH));
}

}  // namespace PDFOLAnnotsEdit
