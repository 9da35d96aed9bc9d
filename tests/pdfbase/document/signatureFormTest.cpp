/*
 * Signs PDF files on disk with signaturesave() and checks what ends up in them. The first test
 * signs a ready-made file with a placeholder and compares its bytes. The second builds the
 * signature dictionary and its field itself, saves them as an update, and only then signs the
 * saved file. The programs qpdf and pdfsig judge that result, and pdfsig looks again after three
 * more updates have been saved on top of the signature.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <stdexcept>

#include "pdfbase/annotations/annotation.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/originObject.h"
#include "pdfbase/page/page.h"
#include "savedDocument.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/signaturePlaceholder.h"
#include "support/temporaryFolder.h"
#include "support/testPki.h"

using namespace PDF_Base;
using testing::HasSubstr;

TEST(SignatureForm, SignsAFileByPath) {
    const TemporaryFolder folder;
    const std::string path = folder.file("signed.pdf");
    const PlaceholderPdf pdf = makePlaceholderPdf();
    writeFile(path, pdf.bytes);
    const TestIdentity& signer = TestPki::signer();
    PDFDocument document;
    // The key always belongs to the first signer. Only the certificate varies, so a caller can
    // pass one that doesn't match the key.
    const auto sign = [&](const std::string& file, std::int64_t position, CryptoHandle certificate) {
        document.signaturesave(file.c_str(), position, signer.keyHandle(), certificate, nullptr, nullptr, 0,
                               1);
    };

    // A certificate that doesn't fit the key is refused, and the file keeps every byte. That's why
    // the next call can use the same position again.
    EXPECT_THROW(sign(path, pdf.position, TestPki::secondSigner().certificateHandle()), std::runtime_error);
    EXPECT_EQ(readFile(path), pdf.bytes);

    sign(path, pdf.position, signer.certificateHandle());
    const std::string result = readFile(path);
    const auto hole = static_cast<std::size_t>(pdf.hole);
    // Signing overwrites the placeholder in place. The size has to stay the same, or the offsets
    // in the cross-reference data would be wrong. The hole then holds hexadecimal digits that
    // start with 30, the tag of the DER sequence around a PKCS#7 signature.
    EXPECT_EQ(result.size(), pdf.bytes.size());
    EXPECT_EQ(result.substr(hole, 3), "<30");
    // /ByteRange stands directly behind the hole. The first signed range goes from 0 up to the
    // hole, so its length is the hole's offset. With a hole at 1234, the 14 characters are
    // "/ByteRange[0 1".
    EXPECT_EQ(result.substr(hole + placeholderHoleSize, 14),
              "/ByteRange[0 " + std::to_string(hole).substr(0, 1));

    const std::string missing = folder.file("missing.pdf");
    // Without a key and a certificate, the call returns quietly even though the file is missing.
    // With both it throws. Neither call may create the file.
    document.signaturesave(missing.c_str(), 0, 0, 0, nullptr, nullptr, 0, 1);
    EXPECT_THROW(sign(missing, 0, signer.certificateHandle()), std::runtime_error);
    EXPECT_FALSE(std::filesystem::exists(missing));
}

// Signs a document that has no signature yet. Another program judges the signature, at once and after later
// changes.
static void signSavedUpdate(const std::string& source) {
    const TemporaryFolder folder;
    const std::string path = folder.file("signed.pdf");
    writeFile(folder.file("plain.pdf"), source);
    {
        PDFDocument document;
        ASSERT_EQ(document.load(folder.file("plain.pdf").c_str()), LOAD_DONE);
        const auto signature = makeObject<PDFDictionary>("/Sig");
        signature->setValue("/Filter", "/Adobe.PPKLite", true);
        signature->setValue("/SubFilter", "/adbe.pkcs7.detached", true);
        // The two angle brackets count towards placeholderHoleSize, hence the 2 fewer zeros. The
        // 40 spaces behind the hole leave room for /ByteRange, which signing writes there.
        const std::string hole = "<" + std::string(placeholderHoleSize - 2, '0') + ">" + std::string(40, ' ');
        signature->put("/Contents", new PDFOriginObj(hole.data(), static_cast<long>(hole.size())));
        const auto signatureReference = document.addObject(signature.get());

        const auto field = makeObject<PDFDictionary>();
        PDFAnnotation widget(field, &document);
        widget.setType();
        widget.setSubtype(PDFAnnotation::ANNOT_WIDGET);
        // A rectangle without width and height is how PDF describes a signature that shows nothing
        // on the page.
        widget.setRect(0, 0, 0, 0);
        widget.setV(*signatureReference);
        field->put("/T", new PDFString("Signature1"));
        const auto fieldReference = document.addObject(field.get());
        const auto fields = makeObject<PDFObjectArray>();
        // The field is one indirect object. The page's /Annots and the form's /Fields each get
        // their own array, but both refer to that same object.
        appendTo(*fields, fieldReference->clone(true));
        document.getPage(1)->addAnnots(fields->clone(true).get());
        const auto form = makeObject<PDFDictionary>();
        form->put("/Fields", fields);
        document.getCatalog()->put("/AcroForm", form);

        document.setHasSig(true);
        document.save(path.c_str(), true);
        const TestIdentity& signer = TestPki::signer();
        // This has to follow save(): the file must exist, and the position of the signature object
        // is its place in that saved file.
        document.signaturesave(path.c_str(), document.getSourceFileIndPos(signatureReference.get()),
                               signer.keyHandle(), signer.certificateHandle(), nullptr, nullptr, 0, 1);
    }
    EXPECT_EQ(runTool({"qpdf", "--check", path}).exitCode, 0);
    // With -nocert, pdfsig doesn't check the certificate, so the test identity needs no known
    // issuer.
    const std::string report = runTool({"pdfsig", "-nocert", path}).output;
    EXPECT_THAT(report, HasSubstr("Signature is Valid."));
    EXPECT_THAT(report, HasSubstr("Total document signed"));
    EXPECT_THAT(runTool({"qpdf", "--json", path}).output, HasSubstr("/PDFDocEncoding"));

    PDFDocument document;
    ASSERT_EQ(document.load(path.c_str()), LOAD_DONE);
    // From here on, each change is saved behind the signed bytes. Rewriting any of those bytes
    // would make the signature invalid.
    document.setPDFPageMode(PdfCommon::MODE_USE_THUMBS);
    document.save(path.c_str(), true);
    ASSERT_EQ(document.load(path.c_str()), LOAD_DONE);
    auto* const note = new PDFAnnotation(&document);
    note->setSubtype(PDFAnnotation::ANNOT_TEXT);
    document.getPage(1)->insertAnnotation(*note);
    document.save(path.c_str(), true);
    // The signature field stays on the page when the only note is deleted.
    ASSERT_EQ(document.load(path.c_str()), LOAD_DONE);
    ASSERT_TRUE(document.getPage(1)->initAnnotation());
    ASSERT_TRUE(document.getPage(1)->eraseAnnotation(document.getPage(1)->beginAnnotations()));
    // The widget of the signature is still in /Annots, so the array must not vanish together with
    // the note.
    ASSERT_TRUE(document.getPage(1)->getAnnots());
    document.save(path.c_str(), true);
    const std::string laterReport = runTool({"pdfsig", "-nocert", path}).output;
    EXPECT_THAT(laterReport, HasSubstr("Signature is Valid."));
    // The signature still matches its own byte range, but the later updates lie outside that
    // range.
    EXPECT_THAT(laterReport, HasSubstr("Not total document signed"));
}

TEST(SignatureForm, SignsASavedUpdate) {
    const PdfBuilder pdf = PdfBuilder::withPages(2);
    signSavedUpdate(pdf.build());
    signSavedUpdate(pdf.build(PdfBuilder::OBJECT_STREAMS));
    // Here the update and the signature go into a file that qpdf has encrypted with 128-bit AES.
    signSavedUpdate(qpdf(pdf.build(), {"--allow-weak-crypto", "--encrypt", "", "owner", "128", "--use-aes=y",
                                       "--", "IN", "OUT"}));
}
