/*
 * Signs documents and lets other programs judge the result: pdfsig checks the signatures, qpdf the
 * structure, and drawn pages show what a reader sees. The sources vary in their cross-reference
 * data, in shared objects and in forms without fonts. Several tests sign or change a file that
 * already has a signature, where the old bytes must stay in place. Others look at the placeholder
 * of the signature, which must be found reliably and filled only once.
 */
#include <gmock/gmock.h>

#include <sstream>
#include <stdexcept>

#include "contents/image.h"
#include "contents/pageContents.h"
#include "openForm.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/page/page.h"
#include "support/pdfBuilder.h"
#include "support/pictureFiles.h"
#include "support/qpdfCheck.h"
#include "support/runTool.h"
#include "support/shownPages.h"
#include "support/temporaryFolder.h"

using namespace PDF_Acroform;
using namespace PDF_Base;

namespace {

// Opens the file, adds a field on page 1 and signs it, all with an editor of its own. So a second
// call sees nothing but the bytes that the first one returned.
std::string newSignature(const std::string& file, const char16_t* name, bool incremental) {
    const OpenForm form(file);
    CSigField& field = form.newField(name);
    beginSignature(field);
    return form.sign(field, incremental);
}

}  // namespace

TEST(Signing, OtherReadersCallItValid) {
    PdfBuilder plain = PdfBuilder::withPages(2);
    PdfBuilder moved = plain;
    // With bytes in front of the header, the positions in the cross-reference table no longer have
    // to match the positions in the file.
    moved.preamble = "Some bytes in front\n";
    PdfBuilder large = plain;
    // The stream makes this source longer than 50,000 bytes.
    large.objects[20] = streamObject("", std::string(50000, 'x'));
    const struct {
        const char* name;
        std::string file;
    } sources[] = {{"table", plain.build()},
                   {"cross-reference stream", plain.build(PdfBuilder::XREF_STREAM)},
                   {"object streams", plain.build(PdfBuilder::OBJECT_STREAMS)},
                   {"hybrid", plain.build(PdfBuilder::HYBRID)},
                   {"bytes in front", moved.build()},
                   {"many blocks", large.build()}};
    for (const auto& [name, file] : sources) {
        SCOPED_TRACE(name);
        for (const bool incremental : {false, true}) {
            const std::string result = newSignature(file, u"Signature", incremental);
            EXPECT_EQ(checkedSignatures(result), "Signature, whole file: valid");
            expectClean(result);
            // An update must begin with the unchanged bytes of its source, while a full save must
            // not. Comparing with the flag checks both.
            EXPECT_EQ(result.starts_with(file), incremental);
        }
    }
}

TEST(Signing, SecondSignatureKeepsTheFirst) {
    const std::string once = newSignature(PdfBuilder::withPages(1).build(), u"one", false);
    const std::string twice = newSignature(once, u"two", true);
    EXPECT_TRUE(twice.starts_with(once));
    // The first signature ends where the update begins. It is still valid, but doesn't cover the
    // whole file any more.
    EXPECT_EQ(checkedSignatures(twice), "one: valid\ntwo, whole file: valid");
    expectClean(twice);
}

// In a document with a form, Chromium draws comments with the fonts of the form. When the form has no fonts,
// Chromium doesn't draw the comments.
TEST(Signing, CommentsFindTheFontsOfTheForm) {
    // The first document has no form at all, and the second has a form without fields and fonts.
    // Both must have a font dictionary in the form's /DR after signing.
    for (const char* const form : {"", "/AcroForm<</Fields[]>>"}) {
        PdfBuilder pdf = PdfBuilder::withPages(1);
        pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R" + std::string(form) + ">>";
        pdf.objects[3] = "<</Type/Page/Parent 2 0 R/Annots[9 0 R]>>";
        pdf.objects[9] = "<</Subtype/FreeText/Contents(Note)/DA(/F1 12 Tf)/Rect[10 10 90 50]>>";
        const OpenForm signedForm(newSignature(pdf.build(), u"Signature", true));
        auto* const fields = entry<PDFDictionary>(signedForm->getDoc()->getCatalog(), "/AcroForm");
        EXPECT_NE(entry<PDFDictionary>(entry<PDFDictionary>(fields, "/DR"), "/Font"), nullptr) << form;
    }
}

// Signing changes the first page's list of annotations, and the form's fields and fonts. The second page must
// look as before, even when it uses the same objects, or has a text field without a font.
TEST(Signing, ChangesNothingElseThatPeopleSee) {
    // The three texts are left open without their final ">>", so that each case can add entries.
    // The field belongs to page 2, and its value "secret" must not become visible there.
    const std::string text = "<</Subtype/Widget/FT/Tx/T(text)/V(secret)/Rect[10 10 190 90]/P 5 0 R";
    const std::string page = "<</Type/Page/Parent 2 0 R/Contents 6 0 R";
    const std::string catalog = "<</Type/Catalog/Pages 2 0 R/AcroForm";
    const struct {
        const char* what;
        std::map<int, std::string> objects;
    } cases[] = {
        {"both pages have the same list of annotations",
         {{3, "<</Type/Page/Parent 2 0 R/Annots 9 0 R>>"}, {5, page + "/Annots 9 0 R>>"}, {9, "[]"}}},
        {"the list of fields is also the contents of page 2",
         {{1, catalog + "<</Fields 9 0 R>>>>"},
          {5, "<</Type/Page/Parent 2 0 R/Contents 9 0 R>>"},
          {9, "[6 0 R]"}}},
        {"the form and page 2 have the same fonts",
         {{1, catalog + "<</Fields[]/DR 9 0 R>>>>"},
          {5, page + "/Resources 9 0 R>>"},
          {6, streamObject("", "BT /Helv 24 Tf 10 50 Td (secret) Tj ET")},
          {9, "<</Font 10 0 R>>"},
          {10, "<<>>"}}},
        {"a text field without /DA",
         {{1, catalog + "<</Fields[9 0 R]>>>>"}, {5, page + "/Annots[9 0 R]>>"}, {9, text + ">>"}}},
        {"a text field whose /DA names no font",
         {{1, catalog + "<</Fields[9 0 R]>>>>"}, {5, page + "/Annots[9 0 R]>>"}, {9, text + "/DA(0 g)>>"}}},
    };
    for (const auto& [what, objects] : cases) {
        PdfBuilder builder = PdfBuilder::withPages(2);
        // These objects replace or extend those of the builder. Objects that a case doesn't name
        // stay as withPages() made them.
        for (const auto& [number, object] : objects) {
            builder.objects[number] = object;
        }
        // Page 2 is drawn before the signing, as the standard for both ways of saving.
        const std::string file = builder.build(), other = picture(file, 2);
        for (const bool incremental : {false, true}) {
            SCOPED_TRACE(what);
            const OpenForm form(file);
            CSigField& field = form.newField(u"Signature");
            beginSignature(field);
            // The red background proves that the new field is really drawn on page 1. Otherwise,
            // an unchanged page 2 would say little. The point (50, 50) lies inside the rectangle
            // that newField() sets.
            field.setBGcolor({COLOR_RGB, 1, 0, 0, 0});
            field.buildAppearance();
            const std::string result = form.sign(field, incremental);
            EXPECT_EQ(colorAt(picture(result, 1), 50, 50), "ff0000");
            // EXPECT_EQ would print both pictures when they differ, so only the result of the
            // comparison is checked.
            EXPECT_TRUE(picture(result, 2) == other);
        }
    }
}

TEST(Signing, PicturesCanBeAddedToASignedFile) {
    const std::string file = newSignature(PdfBuilder::withPages(1).build(), u"one", false);
    std::istringstream source(file);
    PDFDocument document;
    ASSERT_EQ(document.load(source), LOAD_DONE);
    std::istringstream png(runPipeline({{"pnmtopng"}}, pnmPicture(3)));
    PDFImage image(&document, png);
    // This call must succeed before new contents are added to the existing page.
    ASSERT_TRUE(document.getPage(1)->savePageContentState());
    PDFContents contents(&document, 1, Rectangle(200, 100));
    contents.addTemplate(&image, 10, 10);
    contents.outputContents();
    std::ostringstream output;
    document.save(output, true);
    EXPECT_TRUE(output.str().starts_with(file));
    // The picture is appended as an update, so the signature stays valid without covering the
    // whole file.
    EXPECT_EQ(checkedSignatures(output.str()), "one: valid");
    expectClean(output.str());
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), output.str());
    const ToolResult pictures = runTool({"pdfimages", "-list", folder.file("in.pdf")});
    // The picture is 37 points wide and 23 high. Finding it in the list proves that it was really
    // added, because a valid signature alone would also result from adding nothing.
    EXPECT_NE(pictures.output.find("37    23  rgb"), std::string::npos) << pictures.output;
}

// The signature is written behind the first "/Contents" in its dictionary. So the bytes of the texts in this
// dictionary must never contain "/Contents".
TEST(Signing, TextsCannotBeTakenForThePlaceholder) {
    // Written as big-endian UTF-16, these five characters are the bytes 2F 43 6F 6E 74 65 6E 74 73
    // 00, which is "/Contents" and a zero byte. So a text without any ASCII letter can also look
    // like the key.
    const std::u16string inUtf16 = u"\u2F43\u6F6E\u7465\u6E74\u7300";
    for (const std::u16string& text : {std::u16string(u"/Contents"), inUtf16}) {
        const OpenForm form(PdfBuilder::withPages(1).build());
        CSigField& field = form.newField(u"Signature");
        beginSignature(field);
        const PDFString string{std::u16string_view(text)};
        field.setContactInfo(string);
        field.setReason(string);
        field.setLocation(PDFString(u""));
        const std::string result = form.sign(field);
        EXPECT_EQ(checkedSignatures(result), "Signature, whole file: valid");

        const OpenForm again(result);
        PDFSmartPtr<PDFDictionary> signature;
        again.field(u"Signature").getacroform()->getSignature(signature, true);
        const PDFSmartPtr<PDFString> reason(signature->getValueOf("/Reason"));
        // However the text is written in the file, reading it must give back the same characters.
        EXPECT_EQ(reason->text(), text);
        // An empty text must not leave an entry in the dictionary.
        EXPECT_EQ(signature->getValueOf("/Location"), nullptr);
        EXPECT_NE(signature->getValueOf("/Prop_Build"), nullptr);
    }
}

// The document is written with an empty placeholder, and then the signature output is called with
// wrong positions and changed bytes. Each call must throw before it writes anything.
TEST(Signing, RefusesAnythingButAnUntouchedPlaceholder) {
    const OpenForm form(PdfBuilder::withPages(1).build());
    CSigField& field = form.newField(u"Signature");
    beginSignature(field);
    std::stringstream file;
    form->PDFAcroformOutput(file, true);
    const std::string written = file.str();
    const std::int64_t position = form->getSignaturePos(field.getSigIndObj());
    // The key and the certificate are 0 here. That is enough to fill in the /ByteRange, which is
    // all that the last checks need.
    const auto frame = [&](std::iostream& output, std::int64_t offset) {
        form->PDFSignatureOutput(output, offset, 0, 0, nullptr, nullptr, 0, 1);
    };
    const auto refuses = [&](std::string bytes, std::int64_t offset) {
        // Each attempt works on its own copy, so the stream "file" stays untouched until the real
        // call below.
        std::stringstream output(bytes, std::ios::in | std::ios::out | std::ios::binary);
        EXPECT_THROW(frame(output, offset), std::runtime_error) << offset;
        EXPECT_EQ(output.str(), bytes);
    };

    refuses(written, position + 1);
    refuses(written, -1);
    refuses(written, static_cast<std::int64_t>(written.size()) + 5);
    // The text "/Contents <" has 11 characters, so adding 10 gives the position of the "<".
    const std::size_t hole = written.find("/Contents <", static_cast<std::size_t>(position)) + 10;
    // This file ends 20,040 bytes behind the start of the placeholder.
    refuses(written.substr(0, hole + 20040), position);
    std::string used = written;
    // A single digit other than 0, far inside the placeholder, must be enough to treat it as used.
    used[hole + 12345] = '1';
    refuses(used, position);

    frame(file, position);
    // The first signed range starts at 0 and ends just before the "<". With the "<" at 1500, the
    // file contains "/ByteRange[0 1500 ".
    EXPECT_NE(file.str().find("/ByteRange[0 " + std::to_string(hole) + ' '), std::string::npos);
    // The position is still right, but the placeholder is no longer as it was written, so a second
    // call must fail.
    refuses(file.str(), position);
}

TEST(Signing, CertifiesAndLetsOthersSign) {
    for (const int permission : {0, 1, 2}) {
        const OpenForm form(PdfBuilder::withPages(1).build());
        // The second field exists before the document is certified, so the next signer only fills
        // it in. It was also created first, which is why it comes first in the result of pdfsig.
        form.newField(u"second");
        CSigField& field = form.newField(u"first");
        beginSignature(field);
        EXPECT_FALSE(form->hasMDPSig());
        field.setPermission(PL_VerifyDocPerm(permission), true);
        const std::string certified = form.sign(field);

        const OpenForm next(certified);
        EXPECT_TRUE(next->hasMDPSig());
        PDFSmartPtr<PDFDictionary> signature;
        next.field(u"first").getacroform()->getSignature(signature, true);
        const PDFSmartPtr<PDFObjectArray> references(signature->getValueOf("/Reference"));
        const PDFSmartPtr<PDFDictionary> reference(references->elements.at(0).get());
        const PDFSmartPtr<PDFDictionary> parameters(reference->getValueOf("/TransformParams"));
        // The permissions count from 0 in the interface and from 1 in the file, so 0, 1 and 2 are
        // stored as 1, 2 and 3.
        EXPECT_EQ(numberIn(parameters->getValueOf("/P"))->getInt(), permission + 1);

        CSigField& second = next.field(u"second");
        // The second signer prepares the field and signs it. The default signer in either call
        // would mix two identities.
        beginSignature(second, TestPki::secondSigner());
        EXPECT_EQ(checkedSignatures(next.sign(second, true, TestPki::secondSigner())),
                  "second, whole file: valid\nfirst: valid");
    }
    const OpenForm form(PdfBuilder::withPages(1).build());
    CSigField& field = form.newField(u"first");
    beginSignature(field);
    // The value 3 is just above the valid range and must be refused, not stored as 4.
    EXPECT_THROW(field.setPermission(PL_VerifyDocPerm(3), false), std::invalid_argument);
}
