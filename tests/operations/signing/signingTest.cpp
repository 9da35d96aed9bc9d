/*
 * Builds small PDFs in memory, creates and signs fields in them through SigningToolkit or sign(),
 * and lets openssl, qpdf and pdfsig judge the resulting bytes. An empty string from
 * complaintsAbout() means that they accept the file with the expected number of signatures. Most
 * tests then open the output again and compare what QmDigsignInfo reads with what was put in. A
 * recurring question is whether the output begins with the exact bytes of its source: a signature
 * covers bytes by their place in the file, so a file that is already signed may only grow at its
 * end.
 */
#include <gmock/gmock.h>

#include <array>
#include <regex>
#include <sstream>

#include "operations/certificates/certLists.h"
#include "operations/signing/digsignInfo.h"
#include "operations/signing/signedFile.h"
#include "platform/textEncoding.h"
#include "support/environmentVariable.h"
#include "support/germanLocale.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace QMPlexaCP;
using testing::HasSubstr;

namespace {

// A file with these unsigned fields.
std::string withFields(const std::vector<std::string>& names, int pages = 1) {
    // The new fields exist only in the toolkit until outputDigsign() writes them, so all the names
    // go into a single output. Each field needs its own QmDigsignInfo here, since the name is set
    // before createDigsign().
    SigningToolkit toolkit(PdfBuilder::withPages(pages).build());
    for (const std::string& name : names) {
        QmDigsignInfo field;
        field.setName(name);
        EXPECT_TRUE(toolkit.createDigsign(field));
    }
    std::ostringstream out;
    toolkit.outputDigsign(out, plain(), nullptr);
    return out.str();
}

}  // namespace

TEST(Signing, IsAcceptedByOtherReaders) {
    // Each variant below is a copy of this builder with one property changed, so a failing case
    // points to that property. build() is called per case because the kind of cross-reference data
    // is its argument, not a part of the builder.
    const PdfBuilder small = PdfBuilder::withPages(3);
    const std::string table = small.build();
    PdfBuilder preamble = small;
    preamble.preamble = "Some bytes in front\n";
    PdfBuilder lineEnds = small;
    lineEnds.lineEnd = "\r\n";
    PdfBuilder oldVersion = small;
    oldVersion.header = "%PDF-1.3";
    const std::string large = PdfBuilder::withPages(400).build();  // fills several object streams of qpdf

    // The rows are filled by position. A row that stops after the file gets an empty password and
    // expects an update. A row that expects a rewritten file must spell out the password as well,
    // which is why "with a field" has an empty one.
    const struct {
        const char* what;
        std::string file;
        const char* password = "";
        bool isUpdate = true;  // the signed file begins with the whole source
    } cases[] = {
        {"table", table},
        {"xref stream", small.build(PdfBuilder::XREF_STREAM)},
        {"object streams", small.build(PdfBuilder::OBJECT_STREAMS)},
        {"hybrid", small.build(PdfBuilder::HYBRID)},
        {"preamble, table", preamble.build()},
        {"preamble, object streams", preamble.build(PdfBuilder::OBJECT_STREAMS)},
        {"carriage returns", lineEnds.build()},
        {"carriage returns, xref stream", lineEnds.build(PdfBuilder::XREF_STREAM)},
        {"PDF 1.3", oldVersion.build()},
        {"large table", large},
        {"updated", small.update(table)},
        {"linearized", throughQpdf(table, {"--linearize"})},
        {"qpdf's object streams", throughQpdf(large, {"--object-streams=generate"})},
        {"with a field", withFields({"Signature"}), "", false},
        {"RC4, 40 bits", throughQpdf(table, {"--encrypt", "user", "owner", "40", "--"}), "user", false},
        {"RC4, 128 bits", throughQpdf(table, {"--encrypt", "user", "owner", "128", "--"}), "owner", false},
        {"AES", throughQpdf(table, {"--encrypt", "user", "owner", "128", "--use-aes=y", "--"}), "user",
         false},
        {"AES, object streams",
         throughQpdf(table,
                     {"--object-streams=generate", "--encrypt", "user", "owner", "128", "--use-aes=y", "--"}),
         "user", false},
        {"only an owner password", throughQpdf(table, {"--encrypt", "", "owner", "128", "--use-aes=y", "--"}),
         "", false},
        {"readable metadata",
         throughQpdf(table,
                     {"--encrypt", "user", "owner", "128", "--use-aes=y", "--cleartext-metadata", "--"}),
         "user", false},
    };
    for (const auto& [what, file, password, isUpdate] : cases) {
        SCOPED_TRACE(what);
        // throughQpdf() returns qpdf's error text when qpdf fails, and this check stops the test
        // with that text instead of trying to sign it. It searches the whole file because the
        // preamble cases have bytes in front of the header.
        ASSERT_NE(file.find("%PDF-"), std::string::npos) << file;
        const std::string once = sign(file, {.password = password});
        // This holds in both directions: a case with isUpdate false also fails when the output
        // does begin with the source.
        EXPECT_EQ(once.starts_with(file), isUpdate);
        EXPECT_EQ(complaintsAbout(once, 1, password), "");
        const std::string twice =
            sign(once, {.field = "Second", .signer = &TestPki::secondSigner(), .password = password});
        // Here no case is exempt, not even the encrypted ones. The source now has a signature, and
        // writing the file anew would move or change the bytes that it covers.
        EXPECT_TRUE(twice.starts_with(once));
        EXPECT_EQ(complaintsAbout(twice, 2, password), "");
    }
}

// Other programs are to sign in a new field, and some of them misread an update with a cross-reference
// stream. So the file is written anew, unless that would break a signature, or add a row for each of many
// unused numbers. If pdfsig takes an unused number for its signature, judges of later changes take the
// earlier signatures for changed. It doesn't list its signature in a form that is no object of its own.
TEST(Signing, PreparesFieldsThatOthersCanSign) {
    const PdfBuilder pdf = PdfBuilder::withPages(3);
    // The builder has only a few low numbers besides this one, so a table over the whole range
    // would need a row for almost 100,000 unused numbers. The expected result is therefore an
    // update, although the source has a cross-reference stream.
    PdfBuilder unusedNumbers = pdf;
    unusedNumbers.objects[100'000] = "(Last)";
    PdfBuilder usageRights = pdf;
    // Position 2 is just behind the opening "<<" of the catalog, so this works only while the
    // object's text begins with these two characters. The form below is inserted in the same way.
    usageRights.objects[1].insert(2, "/Perms<</UR3 20 0 R>>");
    // The contents are a single zero byte, so this is no signature that could be verified. Its
    // presence under /Perms is enough to make the toolkit keep the bytes of the source.
    usageRights.objects[20] = "<</ByteRange[0 9 20 9]/Contents<00>>>";
    PdfBuilder form = pdf;
    // The form is written directly into the catalog. After a rewrite it has to be an object of its
    // own, which the search for a reference behind /AcroForm checks below.
    form.objects[1].insert(2, "/AcroForm<</Fields[9 0 R]>>");
    form.objects[9] = "<</FT/Tx/T(Name)>>";
    const struct {
        const char* what;
        std::string file;
        bool isUpdate;
        std::size_t signatures = 1;  // with the one in the new field
    } cases[] = {
        {"table", pdf.build(), true},
        {"hybrid", pdf.build(PdfBuilder::HYBRID), true},
        {"xref stream", pdf.build(PdfBuilder::XREF_STREAM), false},
        {"object streams", pdf.build(PdfBuilder::OBJECT_STREAMS), false},
        {"form", form.build(PdfBuilder::OBJECT_STREAMS), false},
        {"unused numbers", unusedNumbers.build(PdfBuilder::XREF_STREAM), true},
        {"usage rights", usageRights.build(PdfBuilder::XREF_STREAM), true},
        {"signed", sign(pdf.build(PdfBuilder::OBJECT_STREAMS)), true, 2},
    };
    for (const auto& [what, file, isUpdate, signatures] : cases) {
        SCOPED_TRACE(what);
        SigningToolkit toolkit(file);
        QmDigsignInfo field;
        field.setName("Customer");
        ASSERT_TRUE(toolkit.createDigsign(field));
        std::ostringstream out;
        toolkit.outputDigsign(out, plain(), nullptr);
        EXPECT_EQ(out.str().starts_with(file), isUpdate);
        // A row of a cross-reference table that ends in f stands for an unused number. The first
        // row of a usual table has the generation 65535 and so doesn't match; only further unused
        // numbers, with generation 0, would.
        EXPECT_TRUE(isUpdate || out.str().find(" 00000 f") == std::string::npos);
        EXPECT_TRUE(isUpdate || std::regex_search(out.str(), std::regex("/AcroForm [0-9]+ 0 R")));
        // The name is that of the field just prepared, so sign() fills this field and doesn't make
        // another one. For the source that was already signed, two signatures must hold
        // afterwards.
        EXPECT_EQ(complaintsAbout(sign(out.str(), {.field = "Customer"}), signatures), "");
    }
}

TEST(Signing, KeepsTheOrderOfSigning) {
    // The field that comes second in the form is signed first. That way, a mix-up of the order of
    // fields with the order of signing shows in the numbers below.
    const std::string file =
        sign(sign(withFields({"First", "Later"}), {.field = "Later"}), {.field = "First"});
    EXPECT_EQ(complaintsAbout(file, 2), "");
    SigningToolkit toolkit(file);
    EXPECT_EQ(toolkit.getMaxVer(), 2);
    EXPECT_EQ(toolkit.getFieldNum(0), 2);
    // The argument counts signatures in the order of signing, and the result is the number of the
    // field. Signature 1 is in "Later", which is field 2, and signature 2 is in "First", which is
    // field 1. There is no signature 3, so the answer for it is 0.
    EXPECT_EQ(toolkit.getFieldNum(1), 2);
    EXPECT_EQ(toolkit.getFieldNum(2), 1);
    EXPECT_EQ(toolkit.getFieldNum(3), 0);

    // A copy of `info` stays with its signature when nextDigsign() moves `info` to the next one.
    QmDigsignInfo info;
    // The enumeration follows the order of the fields: "First" comes before "Later", though it was
    // signed after it. The second nextDigsign() fails because there are only two fields.
    ASSERT_TRUE(toolkit.enumDigsign(0, info));
    const QmDigsignInfo first = info;
    ASSERT_TRUE(toolkit.nextDigsign(info));
    EXPECT_FALSE(toolkit.nextDigsign(info));
    EXPECT_EQ(first.getName(), "First");
    EXPECT_TRUE(first.verifyDigsign() && first.coversWholeInput());
    // Field 2 is "Later". Its signature is still valid, but the signing of "First" added bytes
    // behind the ones it covers, so it doesn't cover the whole input.
    ASSERT_EQ(toolkit.getDigsign(info, 2), 2);
    EXPECT_TRUE(info.verifyDigsign());
    EXPECT_FALSE(info.coversWholeInput());
    std::ostringstream asSigned;
    // This gives the document as it was when "Later" was signed. The other signature isn't in it
    // yet, so one signature is expected, and it covers that whole file.
    EXPECT_TRUE(info.getSignedPdf(asSigned));
    EXPECT_EQ(complaintsAbout(asSigned.str(), 1), "");
    QmCertInfos certificates;
    ASSERT_TRUE(first.getSignedCertInfos(certificates));
    EXPECT_EQ(certificates[0].getHash(), certInfo(TestPki::signer()).getHash());
}

// A QmDigsignInfo keeps what was read from the file. Questions that need the file itself fail once the
// document is closed.
TEST(Signing, IsToldByTheOpenDocumentAlone) {
    const std::string file = sign(PdfBuilder::withPages(1).build());
    // Both objects outlive the document they are read from, each in another way: the toolkit of
    // the first is destroyed at the end of the block, and the toolkit of the second opens another
    // document.
    QmDigsignInfo ofClosed, ofFormer;
    {
        SigningToolkit toolkit(file);
        EXPECT_TRUE(toolkit.enumDigsign(0, ofClosed));
    }
    SigningToolkit toolkit(file);
    EXPECT_TRUE(toolkit.enumDigsign(0, ofFormer));
    // The answer is true as long as the document is open. The false answers in the loop therefore
    // come from opening the next one.
    EXPECT_TRUE(ofFormer.coversWholeInput());
    std::istringstream other(file);
    // The new document has the same bytes as the former one. An info still belongs to the document
    // it was read from, so equal content doesn't make it usable again.
    toolkit.inputDigsign(other, "");
    for (const QmDigsignInfo& info : {ofClosed, ofFormer}) {
        std::ostringstream document, certificate;
        EXPECT_FALSE(info.verifyDigsign() || info.canBeJudged() || info.coversWholeInput());
        EXPECT_FALSE(info.getSignedPdf(document));
        EXPECT_EQ(document.str(), "");
        // The certificate was read together with the signature and needs no access to the file, so
        // it is still available. The signed document isn't, and nothing of it may reach the
        // stream.
        EXPECT_TRUE(info.getSignCert(certificate));
        EXPECT_EQ(certificate.str(), TestPki::signer().certificateDer());
    }
}

TEST(Signing, FindsTheRevisionOfASignature) {
    const std::string once = sign(PdfBuilder::withPages(1).build());
    const std::string twice = sign(once, {.field = "Second"});
    SigningToolkit toolkit(twice);
    // The revisions of the source are not assumed to have a certain number, so the test counts
    // back from the last one. The second signature made revision `last`, and the first made the
    // one before it.
    const int last = toolkit.getDocMaxVer();
    EXPECT_EQ(toolkit.getDocVerByFieldNum(2), last);
    EXPECT_EQ(toolkit.getDocVerByDigsignName("Second"), last);
    EXPECT_EQ(toolkit.getDocVerByDigsignName(u"Signature"), last - 1);
    // 0 tells that no field has this name. The names can be given as char or as UTF-16 text, as
    // the call above shows.
    EXPECT_EQ(toolkit.getDocVerByDigsignName("None"), 0);
    std::ostringstream revision, none;
    EXPECT_TRUE(toolkit.getDocVerPdf(last - 1, revision));
    // The earlier revision must be the first signed file byte for byte, since its signature covers
    // exactly these bytes.
    EXPECT_EQ(revision.str(), once);
    EXPECT_FALSE(toolkit.getDocVerPdf(last + 1, none));
}

TEST(Signing, WritesNumbersWithoutRegardToTheLocale) {
    // German notation has a comma before decimals and a point between thousands. In a PDF, 10,5 or
    // 1.200 would be misread or break the file. The object must live through both writing and
    // reading, so it is declared first.
    const GermanLocale locale;
    // With 1200 pages, the file has counts and object numbers above 999, where a separator between
    // thousands would show.
    SigningToolkit toolkit(PdfBuilder::withPages(1200).build());
    QmDigsignInfo info;
    info.setRect(1, 10.5, 20.25, 110.5, 60.75);
    ASSERT_TRUE(toolkit.createDigsign(info));
    info.setCertInfo(certInfo(TestPki::signer()), CERTADD_SIGNER);
    info.setDigestMethod(1);
    std::ostringstream out;
    // Whatever locale the stream took over when it was made, it now has the classic one. Wrong
    // separators would then come from conversions made elsewhere.
    out.imbue(std::locale::classic());
    toolkit.outputSignDigsign(out, info, plain(), nullptr, SIGN_REAL);
    EXPECT_EQ(complaintsAbout(out.str(), 1), "");
    QmToolkit reader;
    std::istringstream result(out.str());
    reader.inputDigsign(result, "");
    ASSERT_TRUE(reader.enumDigsign(1, info));
    int page;
    float x1, y1, x2, y2;
    info.getRect(page, x1, y1, x2, y2);
    // The four values are sums of powers of two, such as 20.25 = 16 + 4 + 0.25, so a float holds
    // them exactly and they can be compared without a tolerance.
    EXPECT_EQ((std::array{x1, y1, x2, y2}), (std::array{10.5f, 20.25f, 110.5f, 60.75f}));
}

TEST(Signing, RespectsCertifications) {
    for (const int permission : {0, 1, 2}) {
        SCOPED_TRACE(permission);
        // Both fields are made before the certification, because afterwards createDigsign() is
        // refused. "Approval" stays unsigned for the attempts below.
        const std::string certified =
            sign(withFields({"Author", "Approval"}), {.field = "Author", .certify = permission});
        EXPECT_EQ(complaintsAbout(certified, 1), "");
        SigningToolkit toolkit(certified);
        QmDigsignInfo info;
        ASSERT_TRUE(toolkit.getDigsign(info, "Author"));
        DIGSIGN_PERMS_TYPE read{};
        bool flag = false;
        EXPECT_TRUE(info.getPermission(read, flag));
        // Signing::certify counts from 0, but the value that is read back counts from 1: certify 0
        // is read as 1, and 2 as 3.
        EXPECT_EQ(read, permission + 1);
        EXPECT_EQ(codeOf([&] { toolkit.deleteDigsign(info); }), 173);
        EXPECT_EQ(codeOf([&] { toolkit.createDigsign(QmDigsignInfo()); }), 173);

        std::string second;
        // `second` stays empty when sign() throws. With permission 0 even the existing field can't
        // be signed; with 1 and 2 it can, and the certification must still hold beside the new
        // signature.
        const int code = codeOf([&] { second = sign(certified, {.field = "Approval"}); });
        if (permission == 0) {
            EXPECT_EQ(code, 167);
        } else {
            EXPECT_EQ(code, 0);
            EXPECT_EQ(complaintsAbout(second, 2), "");
        }
        // A second certification is refused whatever the first one permits. With permission 0 the
        // code is 179 too, and not the 167 of an ordinary signature.
        EXPECT_EQ(codeOf([&] { sign(certified, {.field = "Approval", .certify = 1}); }), 179);
    }
}

TEST(Signing, FindsItsPlaceWhateverTheTextsSay) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    // In UTF-16BE, the second text has the bytes of "/Contents" and a zero. The third text has another byte
    // and then the bytes of "/Contents".
    for (const char* text :
         {"/Contents", "\u2F43\u6F6E\u7465\u6E74\u7300", "\u012F\u436F\u6E74\u656E\u7473"}) {
        // The reason is stored beside the real /Contents of the signature. A plain byte search for
        // this word could stop inside the text and take the wrong place for the signature.
        const std::string file = sign(PdfBuilder::withPages(1).build(), {.reason = text});
        EXPECT_EQ(complaintsAbout(file, 1), "");
        SigningToolkit toolkit(file);
        QmDigsignInfo info;
        ASSERT_TRUE(toolkit.enumDigsign(1, info));
        EXPECT_EQ(info.getSigReason(), text);
        // Only the reason was handed over, but sign() uses it as the contact information as well,
        // so the text is in the file more than once.
        EXPECT_EQ(info.getSigContactInfo(), text);
    }
}

TEST(Signing, KeepsJapaneseTextsUnderEveryLocale) {
    // This is empty in the first pass, which then compares its text with itself. Each later pass
    // must write the same characters as the pass before.
    std::string reasonInFile;
    for (const std::optional<std::string>& locale :
         {std::optional<std::string>("ja_JP.UTF-8"), std::optional<std::string>("C"),
          std::optional<std::string>()}) {
        const EnvironmentVariable encoding("PLX_MBCS_ENCODING", std::nullopt);
        const EnvironmentVariable language("LANG", locale);
        // This has to run in each pass after both variables are set and before the first text is
        // converted, since the variables are what differs between the passes.
        quillmark::useUtf8WhenUnset();
        const std::string file =
            sign(PdfBuilder::withPages(1).build(), {.field = "署名欄", .reason = "契約を承認します。𠮷田"});
        EXPECT_EQ(complaintsAbout(file, 1), "");
        const std::size_t start = file.find("/Reason");
        ASSERT_NE(start, std::string::npos);
        // The cut at the next '>' fits a text written as a hexadecimal string, which ends with
        // this character. The character 𠮷 is above U+FFFF and needs the pair D842 DFB7 in UTF-16,
        // so it tests more than the others do.
        const std::string written = file.substr(start, file.find('>', start) - start);
        EXPECT_EQ(written, reasonInFile.empty() ? written : reasonInFile);
        reasonInFile = written;

        SigningToolkit toolkit(file);
        QmDigsignInfo info;
        ASSERT_TRUE(toolkit.getDigsign(info, u"署名欄"));
        EXPECT_EQ(info.getName(), "署名欄");
        EXPECT_EQ(info.getSigReason(), "契約を承認します。𠮷田");
    }
}

// Fields as other programs write them: without /P, inside other fields, or with the widget in an object of
// its own.
TEST(Signing, KnowsFieldsOfOtherProducers) {
    const auto fileWith = [](std::map<int, std::string> form, const std::string& widget) {
        PdfBuilder builder = PdfBuilder::withPages(2);
        builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[20 0 R]>>>>";
        builder.objects[5] = "<</Type/Page/Parent 2 0 R/Contents 6 0 R/Annots[" + widget + "]>>";
        // merge() skips a number that the builder already has, so the forms must use numbers that
        // are still free, such as 20 to 22. It also moves the entries out of `form`, which is why
        // the map is taken by value.
        builder.objects.merge(form);
        return builder.build();
    };
    const std::string place = "/Type/Annot/Subtype/Widget/Rect[0 0 0 0]";
    const struct {
        const char* name;
        std::string file;
    } cases[] = {
        {"sig", fileWith({{20, "<</FT/Sig/T(sig)" + place + ">>"}}, "20 0 R")},
        {"form.part.sig", fileWith({{20, "<</T(form)/Kids[21 0 R]>>"},
                                    {21, "<</T(part)/Parent 20 0 R/Kids[22 0 R]>>"},
                                    {22, "<</FT/Sig/T(sig)/Parent 21 0 R" + place + ">>"}},
                                   "22 0 R")},
        {"sig", fileWith({{20, "<</FT/Sig/T(sig)/Kids[21 0 R]>>"}, {21, "<</Parent 20 0 R" + place + ">>"}},
                         "21 0 R")},
    };
    // The expected name joins the /T of the field and its parents with points: form, part and sig
    // give "form.part.sig". In the last case the widget has no /T of its own and adds nothing.
    for (const auto& [name, file] : cases) {
        SCOPED_TRACE(file);
        const std::string signedFile = sign(file, {.field = name});
        // pdfsig isn't asked: it calls a field unsigned when the field's widget is an object of its own.
        EXPECT_EQ(complaintsAboutBytes(signedFile, 1), "");
        for (const std::string& opened : {file, signedFile}) {
            SigningToolkit toolkit(opened);
            QmDigsignInfo info;
            // The argument is a page. The widget is listed in the annotations of the second page
            // only, and without /P this list is the one thing that tells its page.
            EXPECT_FALSE(toolkit.enumDigsign(1, info));
            ASSERT_TRUE(toolkit.enumDigsign(2, info));
            EXPECT_EQ(info.getName(), name);
            EXPECT_FALSE(toolkit.nextDigsign(info));
            // The comparison counts as 1 for the signed file and 0 for the unsigned one, which is
            // the number of signatures.
            EXPECT_EQ(toolkit.getMaxVer(), opened == signedFile);
            ASSERT_TRUE(toolkit.getDigsign(info, name));
            // The copy still describes the field after deleteDigsign() has removed it. Deleting
            // the field through the copy must then fail and not remove something else.
            const QmDigsignInfo copy = info;
            EXPECT_TRUE(toolkit.deleteDigsign(info));
            EXPECT_EQ(codeOf([&] { toolkit.deleteDigsign(copy); }), 179);
            EXPECT_FALSE(toolkit.enumDigsign(0, info));
            std::ostringstream out;
            toolkit.outputDigsign(out, plain(), nullptr);
            // A new toolkit reads the output, because the first one could have forgotten the field
            // without removing it from the file.
            QmToolkit reader;
            std::istringstream result(out.str());
            reader.inputDigsign(result, "");
            EXPECT_FALSE(reader.enumDigsign(0, info));
        }
    }
}

// Programs that judge later changes accept only a new value and appearance of a field, and new annotations on
// its page. Whatever else changes makes the first signature invalid for them.
TEST(Signing, LeavesWhatAnEarlierSignatureCovers) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[20 0 R 21 0 R]>>>>";
    // The page has no boxes of its own and inherits these two. Writing them into the page would
    // change an object that the first signature covers.
    builder.objects[2] = "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 500 500]/CropBox[0 0 400 500]>>";
    builder.objects[3] = "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Annots[20 0 R 21 0 R]>>";
    const std::string field = "<</FT/Sig/Type/Annot/Subtype/Widget/P 3 0 R/F 4";
    builder.objects[20] = field + "/T(First)/Rect[0 0 0 0]>>";
    // The values are ones that a rewrite would easily alter: a number with six decimals, corners
    // in reverse order, and a border style in an object of its own. The toolkit must leave them as
    // they are.
    builder.objects[21] =
        field + "/T(Second)/Rect[100.000001 90 10 10]/MK<</BC[0.2]/R 90>>/BS 22 0 R/DA(/F1 7 Tf)>>";
    builder.objects[22] = "<</W 3/S/D/D[2]>>";
    const std::string once = sign(builder.build(), {.field = "First"});
    const TemporaryFolder folder;
    // This returns an object as qpdf prints it, without the entries that may change: the
    // appearance, the value and the list of annotations. The pattern relies on qpdf's spacing, and
    // each match includes the space behind it, so that removing an entry leaves no gap.
    const auto keptOf = [&folder](const std::string& file, int number) {
        writeFile(folder.file("file.pdf"), file);
        const std::regex permitted(R"(/(AP << /N \d+ 0 R >>|V \d+ 0 R|Annots \[[^\]]*\]) )");
        return std::regex_replace(
            runTool({"qpdf", "--show-object=" + std::to_string(number), folder.file("file.pdf")}).output,
            permitted, "");
    };

    for (const char* const name : {"Second", "New"}) {
        SCOPED_TRACE(name);
        SigningToolkit toolkit(once);
        QmDigsignInfo info;
        // "Second" is in the file and is signed as it is. "New" isn't, so it is created first,
        // which also adds an annotation to the page.
        if (!toolkit.getDigsign(info, name)) {
            info.setName(name);
            info.setRect(1, 200, 10, 300, 90);
            ASSERT_TRUE(toolkit.createDigsign(info));
        }
        info.setCertInfo(certInfo(TestPki::signer()), CERTADD_SIGNER);
        info.setBackColor(0, 1, 0);
        std::ostringstream out;
        toolkit.outputSignDigsign(out, info, plain(), nullptr, SIGN_REAL);
        const std::string twice = out.str();
        EXPECT_EQ(complaintsAbout(twice, 2), "");
        // The green background proves that an appearance was written. Without it, the comparisons
        // below could pass although nothing was drawn.
        EXPECT_THAT(throughQpdf(twice, {"--stream-data=uncompress"}), HasSubstr("0  1  0  rg"));
        // Some programs can't read a name in UTF-16, and would give it to a field of their own.
        EXPECT_THAT(twice.substr(once.size()), HasSubstr("(" + std::string(name) + ")"));
        // These are the page tree, the page, both fields and the border style. When "New" is
        // signed, the unsigned field 21 has to stay unchanged as well.
        for (const int number : {2, 3, 20, 21, 22}) {
            EXPECT_EQ(keptOf(twice, number), keptOf(once, number));
        }
    }
}

// A new QmDigsignInfo has the flag Invisible, and keeps it when it reads a field without flags. A visible
// signature must not get this flag.
TEST(Signing, IsSeenByEveryReaderThatKnowsTheFlag) {
    PdfBuilder present = PdfBuilder::withPages(1);
    present.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[20 0 R]>>>>";
    present.objects[3] = "<</Type/Page/Parent 2 0 R/Annots[20 0 R]>>";
    present.objects[20] = "<</FT/Sig/T(Signature)/Type/Annot/Subtype/Widget/P 3 0 R/Rect[10 10 90 90]>>";
    // In the first file no field is found and one is created; in the second, the field is read and
    // has no /F. Both ways must lead to the same flags.
    for (const std::string& file : {PdfBuilder::withPages(1).build(), present.build()}) {
        SigningToolkit toolkit(file);
        QmDigsignInfo info;
        if (!toolkit.enumDigsign(0, info)) {
            info.setRect(1, 10, 10, 90, 90);
            ASSERT_TRUE(toolkit.createDigsign(info));
        }
        EXPECT_EQ(info.getFlag(), 133);
        info.setCertInfo(certInfo(TestPki::signer()), CERTADD_SIGNER);
        std::ostringstream out;
        toolkit.outputSignDigsign(out, info, plain(), nullptr, SIGN_REAL);
        ASSERT_TRUE(SigningToolkit(out.str()).enumDigsign(0, info));
        // Invisible has the value 1, so 133 without it is 132. The other flags must survive.
        EXPECT_EQ(info.getFlag(), 132);
    }
}

// A signature can show a page of another document. Each output needs its own copy of this page.
TEST(Signing, ShowsAPageInEveryOutput) {
    const TemporaryFolder folder;
    PdfBuilder seal = PdfBuilder::withPages(1);
    seal.objects[3] =
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Resources<</XObject<</X 5 0 R>>>>/Contents 4 0 R>>";
    seal.objects[4] = streamObject("", "/X Do");
    // The mark is in a form that the page's content draws by way of its resources. It reaches the
    // output only when the objects that the page refers to are copied too.
    seal.objects[5] = streamObject("/Type/XObject/Subtype/Form/BBox[0 0 9 9]", "0 0 9 9 re f % seal");
    writeFile(folder.file("seal.pdf"), seal.build());

    SigningToolkit toolkit(PdfBuilder::withPages(1).build());
    QmDigsignInfo info;
    info.setRect(1, 10, 10, 90, 90);
    ASSERT_TRUE(toolkit.createDigsign(info));
    info.setCertInfo(certInfo(TestPki::signer()), CERTADD_SIGNER);
    info.setGraphic(GRAP_PDF_PAGE);
    info.setImportPdf(folder.file("seal.pdf"), 0);
    // The same toolkit and info write three times. A missing mark would mean that a later output
    // relies on a copy made for an earlier one, and a second mark that copies pile up.
    for (int output = 0; output < 3; ++output) {
        std::ostringstream out;
        toolkit.outputSignDigsign(out, info, plain(), nullptr, SIGN_REAL);
        const std::string file = out.str();
        EXPECT_EQ(complaintsAbout(file, 1), "");
        const std::size_t found = file.find("% seal");
        EXPECT_NE(found, std::string::npos);
        EXPECT_EQ(file.find("% seal", found + 1), std::string::npos) << output;
    }
}
