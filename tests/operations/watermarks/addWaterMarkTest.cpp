/*
 * Stamps a picture or a PDF page onto a small document through QmToolkit and checks the file that
 * comes out, or the error code when the call fails. The helper stamp() turns strings into streams
 * and back, so most cases are one call with a changed document, password, picture or setting.
 * Results are judged from outside: by the colour of a drawn page, by settings read back from the
 * file, and by its protection.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "operations/settings/fileInfo.h"
#include "operations/signing/signedFile.h"
#include "operations/toolkit.h"
#include "operations/values/geometry.h"
#include "operations/watermarks/waterMarkInfo.h"
#include "support/pdfBuilder.h"
#include "support/pictureFiles.h"
#include "support/protectedPdf.h"
#include "support/shownPages.h"

using namespace QMPlexaCP;

namespace {

const std::string document = [] {
    PdfBuilder pdf = PdfBuilder::withPages(2);
    // Object 3 is the first page. It becomes an empty page of 200 by 100, so any colour found on
    // it comes from the stamp.
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]>>";
    return pdf.build();
}();

// An error leaves this function as an exception, which is why the failing cases wrap the call in
// codeOf() or reasonOf(). The default settings are a temporary object that lives until the call
// has ended.
std::string stamp(const std::string& file, const std::string& password, const std::string& image,
                  const QmWaterMarkInfo& info = {}, const QmFileInfo& settings = plain()) {
    std::istringstream input(file), source(image);
    std::ostringstream output;
    QmToolkit().addImageWaterMark(input, password, WATERMARK_PNG, source, output, info, settings);
    return output.str();
}

}  // namespace

TEST(AddWaterMark, StampsAndAppliesSettings) {
    const std::string png = runPipeline({{"pnmtopng"}}, flagPicture());
    QmPDFRect place;
    place.setRect(20, 30, 60, 50);
    QmWaterMarkInfo info;
    info.setBlockType(WATERMARK_IN_RECTANGLE);
    info.setImageRect(place);
    info.setOutputPageType(WATERMARK_LISTED_PAGES);
    info.setOutputPageNoW(u"1");
    // The same stamp and settings have to work with and without web optimization, since the two
    // ways of saving must not lose the application data.
    for (const bool isOptimized : {false, true}) {
        QmFileInfo settings = plain();
        settings.setWebOptimize(isOptimized);
        settings.setCatalogAppDataName("QuillMark", "Stamp");
        settings.setCatalogAppDataString("seen");
        const std::string stamped = stamp(document, "", png, info, settings);
        // The rectangle spans 20 to 60 across and 30 to 50 upwards. Counted from the top of a page
        // 100 high it begins at 50, so the point 22, 52 lies just inside its upper left corner.
        EXPECT_EQ(colorAt(picture(stamped, 1), 22, 52), "00ff00");
        EXPECT_TRUE(stamped.starts_with("%PDF-1.5"));

        QmFileInfo found;
        // The name goes in before getFileInfo() is called, because it tells which application's
        // entry to look up. Only the string is then expected to be filled in.
        found.setCatalogAppDataName("QuillMark", "Stamp");
        std::istringstream input(stamped);
        QmToolkit().getFileInfo(input, "", found);
        EXPECT_EQ(found.getCatalogAppDataString(), "seen");
        EXPECT_EQ(found.getWebOptimize(), isOptimized);
    }
}

TEST(AddWaterMark, TakesPathsAndPdfFiles) {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), document);
    const std::string output = folder.file("out.pdf");
    // The same file serves as the document and as the stamp. Both pages have to be there
    // afterwards.
    QmToolkit().addPDFWaterMark(folder.file("in.pdf"), std::string(), folder.file("in.pdf"), std::string(),
                                output, QmWaterMarkInfo(), plain());
    EXPECT_EQ(shownBy(readFile(output)).size(), 2U);
    EXPECT_EQ(codeOf([&] {
                  QmToolkit().addImageWaterMark(folder.file("in.pdf").c_str(), "", WATERMARK_PNG,
                                                folder.file("none.png").c_str(), output.c_str(),
                                                QmWaterMarkInfo(), plain());
              }),
              1005);
}

TEST(AddWaterMark, TellsWhyItFails) {
    const std::string png = runPipeline({{"pnmtopng"}}, flagPicture());
    const auto listing = [](const std::string& pages) {
        QmWaterMarkInfo info;
        info.setOutputPageType(WATERMARK_LISTED_PAGES);
        info.setOutputPageNo(pages);
        return info;
    };
    const std::string locked = protectPdf(document, "user", "owner");
    const std::string readOnly = protectPdf(document, "", "owner", {"128", "--modify=none"});
    const std::string editable = protectPdf(document, "", "owner", {"128", "--print=none"});
    EXPECT_EQ(codeOf([&] { stamp(document, "", "no picture"); }), 104);
    // The document has two pages, so page 3 doesn't exist. A list that names no such page and a
    // list that is no number give the same code as an unreadable picture.
    EXPECT_EQ(codeOf([&] { stamp(document, "", png, listing("3")); }), 104);
    EXPECT_EQ(codeOf([&] { stamp(document, "", png, listing("one")); }), 104);
    // A list of 256 characters is refused with a code of its own, 1006, and not with the 104 of a
    // wrong page number.
    EXPECT_EQ(codeOf([&] { stamp(document, "", png, listing(std::string(256, '1'))); }), 1006);
    EXPECT_EQ(codeOf([&] { stamp("no PDF", "", png); }), 1000);
    EXPECT_EQ(codeOf([&] { stamp(locked, "wrong", png); }), 5002);
    // This file opens with the empty password, but its permissions forbid changes. That gives
    // 3002, whereas a password that doesn't open the file gives 5002.
    EXPECT_EQ(codeOf([&] { stamp(readOnly, "", png); }), 3002);
    EXPECT_EQ(reasonOf([&] { stamp(document, "", "no picture"); }),
              "The file is no picture of a known format.");
    // Whoever may edit a document may also stamp it, and its protection stays.
    EXPECT_EQ(protectionOf(stamp(editable, "", png), ""), protectionOf(editable, ""));
    // Editing rights are enough for a stamp but not for new protection: the same file that could
    // be stamped above is refused once the settings ask for encryption.
    QmFileInfo protection = plain();
    protection.setEncryption(true);
    EXPECT_EQ(codeOf([&] { stamp(editable, "", png, {}, protection); }), 3002);
    // The call with separate page arguments needs streams of its own, and it has to refuse the new
    // protection in the same way.
    std::istringstream input(editable), source(png);
    std::ostringstream output;
    EXPECT_EQ(codeOf([&] {
                  QmToolkit().addWaterMarkSub(input, "", 0, WATERMARK_PNG, source, "", 0, output,
                                              QmWaterMarkInfo(), protection);
              }),
              3002);
}
