/*
 * Signs small documents with a picture, or a page of another PDF, as the look of the signature,
 * and examines what comes out. The fixture writes the picture to a file and makes a job that names
 * this file; add() signs with it, and the result is drawn again to compare pages or single
 * colours. Most checks run both with the picture in the field and with it on the page. Input that
 * can't be shown must give an error code and no output.
 */
#include <gtest/gtest.h>

#include "operations/signing/signedFile.h"
#include "signmodule/documents/documents.h"
#include "support/pictureFiles.h"
#include "support/protectedPdf.h"
#include "support/shownPages.h"

using namespace PdfDigSigSub;

namespace {

class SignWithPictures : public Documents {
protected:
    // The numbers are passed on as appearanceType, so they can't be changed freely.
    enum Appearance { IN_FIELD = 1, ON_PAGE = 2 };

    // A field of 40 x 40 points, with a picture and without text.
    SigningJob job(Appearance appearance, const std::string& fileName, const std::string& picture) const {
        // The job holds only the path, so the file must stay until the job has run. A second call
        // with the same name overwrites it. Each byte of the path becomes one UTF-16 unit, which
        // is right for ASCII paths.
        const std::string path = stores.folder.file(fileName.c_str());
        writeFile(path, picture);
        SigningJob made(certificateOf(TestPki::signer()));
        made.settings.appearanceType = appearance;
        made.settings.sigField.ax = made.settings.sigField.ay = 100;
        made.settings.sigField.bx = made.settings.sigField.by = 140;
        // The type follows from the ending: 4 for ".pdf", 3 for all others. The comparison minds
        // upper and lower case, so "seal.GIF" gets 3 like "seal.png".
        made.certificate.graphicType = fileName.ends_with(".pdf") ? 4 : 3;
        made.certificate.filePath = std::u16string(path.begin(), path.end()).c_str();
        made.certificate.textFlag = 0;
        return made;
    }

    const std::string png = runPipeline({{"pnmtopng"}}, flagPicture());
    const std::string page = [] {
        PdfBuilder pdf = PdfBuilder::withPages(1);
        // The page has a known size and no content, so whatever isn't white on it comes from the
        // signature. middleOf() relies on the height of 200.
        pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]>>";
        return pdf.build();
    }();
};

// The colour just above the middle of the signature: red when the flag is shown, otherwise white.
std::string middleOf(const std::string& file) {
    // The field reaches from 100 to 140, so its middle is 120 from the bottom and 200 - 120 = 80
    // from the top. Row 78 is two points above that.
    return colorAt(picture(file, 1), 120, 78);
}

}  // namespace

// The content of a page may name a picture that the page doesn't have. Such a page must not show the picture
// of the signature instead.
TEST_F(SignWithPictures, ThatNobodyElseShows) {
    const auto signedWith = [&](const std::string& contents) {
        PdfBuilder pdf = PdfBuilder::withPages(2);
        // Resources in the parent are inherited by pages that have none of their own. A picture
        // that was added to this shared dictionary could be named by the content of both pages.
        pdf.objects[2] = "<</Type/Pages/Count 2/MediaBox[0 0 300 200]/Resources<<>>/Kids[3 0 R 5 0 R]>>";
        pdf.objects[4] = pdf.objects[6] = streamObject("", contents);
        return add(pdf.build(), job(ON_PAGE, "seal.png", png)).bytes;
    };
    // The two documents differ only in the content that asks for Im0. The picture of the signature
    // is in both, so any difference between their pages would come from this request.
    const std::string asking = signedWith("q 1 0 0 1 20 20 cm /Im0 Do Q"), honest = signedWith("");
    for (const int number : {1, 2}) {
        EXPECT_TRUE(picture(asking, number) == picture(honest, number)) << number;
    }
}

TEST_F(SignWithPictures, OfEveryFormat) {
    const struct {
        const char* name;
        std::string bytes;
    } pictures[] = {{"seal.png", png},
                    {"seal.jpeg", runPipeline({{"ppmtojpeg", "-quality=100"}}, flagPicture())},
                    {"seal.GIF", runPipeline({{"ppmtogif"}}, flagPicture())},
                    {"seal.tif", runPipeline({{"pamtotiff", "-truecolor", "-output=@out"}}, flagPicture())},
                    {"seal.bmp", runPipeline({{"ppmtobmp", "-bpp=24"}}, flagPicture())}};
    for (const auto& [name, bytes] : pictures) {
        for (const Appearance appearance : {IN_FIELD, ON_PAGE}) {
            const Written signedFile = add(page, job(appearance, name, bytes));
            ASSERT_EQ(signedFile.code, 0) << name;
            EXPECT_EQ(complaintsAbout(signedFile.bytes, 1), "") << name;
            const std::string color = middleOf(signedFile.bytes);
            // Lossy formats don't give pure red, so the test leaves room. The rest is compared as
            // text: "fe0102" leaves "0102", which is less than "30", while white leaves "ffff".
            EXPECT_TRUE(color.starts_with("f") && color.substr(2) < "30") << name << " " << color;
        }
    }
}

TEST_F(SignWithPictures, KeepEarlierSignaturesAndProtection) {
    const std::string once = sign(page, u"First");
    SigningJob second = job(IN_FIELD, "seal.png", png);
    const Written twice = add(once, second);
    EXPECT_EQ(twice.code, 0);
    EXPECT_EQ(complaintsAbout(twice.bytes, 2), "");
    // The same picture is accepted in the field of a second signature, but a signed document
    // refuses to have it on the page.
    EXPECT_EQ(add(once, job(ON_PAGE, "seal.png", png)).code, WYN_ERROR_APPEARANCE);

    // The new picture has to fit a document that is already encrypted, so this runs once without
    // and once with the option for AES.
    for (const std::vector<std::string>& options :
         {std::vector<std::string>{"128"}, std::vector<std::string>{"128", "--use-aes=y"}}) {
        const std::string locked = protectPdf(page, "user", "owner", options);
        SigningJob stamped = job(ON_PAGE, "seal.png", png);
        stamped.output.encryptionType = 1;
        stamped.output.setUserPasswd(u"user");
        stamped.output.setOwnerPasswd(u"owner");
        const Written result = add(locked, stamped);
        ASSERT_EQ(result.code, 0);
        EXPECT_EQ(complaintsAbout(result.bytes, 1, "user"), "");
        EXPECT_EQ(protectionOf(result.bytes, ""), "closed");
    }
}

TEST_F(SignWithPictures, OrNotAtAll) {
    const std::string noPages = [] {
        PdfBuilder pdf = PdfBuilder::withPages(1);
        pdf.objects[2] = "<</Type/Pages/Count 0/Kids[]>>";
        return pdf.build();
    }();
    std::string huge = png;
    // A PNG file starts with 8 bytes of signature, 4 of length and 4 of chunk name, so the width
    // is at byte 16 and the height at byte 20. Both become 0xEA60, or 60000. The length 8 is
    // needed because the literal starts with a zero byte and would otherwise end there.
    huge.replace(16, 8, std::string("\0\0\xEA\x60\0\0\xEA\x60", 8));
    const struct {
        const char* name;
        std::string bytes;
    } files[] = {{"empty.png", ""},
                 {"text.png", "no picture"},
                 {"cut.png", png.substr(0, png.size() / 2)},
                 {"huge.png", huge},
                 {"empty.pdf", ""},
                 {"pages.pdf", noPages},
                 {"locked.pdf", protectPdf(page, "user", "owner")}};
    for (const auto& [name, bytes] : files) {
        for (const Appearance appearance : {IN_FIELD, ON_PAGE}) {
            const Written result = add(page, job(appearance, name, bytes));
            EXPECT_TRUE(result.code == WYN_ERROR_APPEARANCE || result.code == WYN_ERROR_APPEARANCE_FILE)
                << name << " " << result.code;
            // A failure must not leave a half-written document either.
            EXPECT_EQ(result.bytes, "") << name;
        }
    }
    // These bytes work under the name "seal.png", so it is the ending that is refused here.
    EXPECT_EQ(add(page, job(ON_PAGE, "seal.jp2", png)).code, WYN_ERROR_APPEARANCE);
}
