/*
 * Checks that failing operations give the right code or message and leave no trace, neither in the
 * output nor in the open document. The tests open a document, make or find a signature field,
 * provoke a failure while signing or saving, and then look at what is left. To compare documents
 * they save them unsigned and normalise them with qpdf; signatures are checked through
 * complaintsAbout() or complaintsAboutBytes(), where an empty string means no complaint. Several
 * tests go on with the same toolkit after the failure, so the order of their steps matters.
 */
#include <gtest/gtest.h>

#include <functional>
#include <regex>
#include <sstream>

#include "operations/certificates/certLists.h"
#include "operations/signing/digsignInfo.h"
#include "operations/signing/signedFile.h"
#include "support/faults.h"
#include "support/pdfBuilder.h"
#include "support/temporaryFolder.h"

using namespace QMPlexaCP;

namespace {

// The page tree names one page, which isn't there.
std::string withoutPages() {
    PdfBuilder builder = PdfBuilder::withPages(0);
    builder.objects[2] = "<</Type/Pages/Count 1/Kids[9 0 R]>>";
    builder.objects[3] = "(" + std::string(1000, '-') + ")";  // shorter files don't count as PDF files
    return builder.build();
}

// A page with a text field that viewers are asked to draw, and a signature field whose value belongs into the
// field above it.
std::string withForm() {
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[10 0 R 11 0 R]/NeedAppearances true>>>>";
    // Goes right behind the "<<" that opens the page's dictionary.
    builder.objects[3].insert(2, "/Annots[10 0 R 12 0 R]");
    builder.objects[10] =
        "<</Subtype/Widget/FT/Tx/T(Name)/V(Green)/DA(/Helv 10 Tf 0 g)/Rect[10 10 90 30]/P 3 0 R>>";
    builder.objects[11] = "<</FT/Sig/T(Order)/Kids[12 0 R]>>";
    builder.objects[12] = "<</Subtype/Widget/Parent 11 0 R/Rect[10 40 90 80]/P 3 0 R/F 4>>";
    return builder.build();
}

// Everything that the document holds, but no dates. The numbers of the objects don't matter.
std::string contentOf(const std::string& file) {
    // Takes the whole date with its zone: in D:2000+09'00' the first part matches the digits, the
    // second one the rest.
    static const std::regex date("D:[0-9]+[-+Z0-9']*");
    const std::string objects =
        throughQpdf(file, {"--qdf", "--no-original-object-ids", "--object-streams=disable"});
    // Cuts off the last cross-reference table and the trailer behind it, as the offsets there
    // change with the length of any object.
    return std::regex_replace(objects.substr(0, objects.rfind("\nxref\n")), date, "");
}

int countOf(std::string_view word, std::string_view text) {
    int count = 0;
    // Moves on by one character after a match, so matches may overlap: "aa" is found twice in
    // "aaa".
    for (std::size_t at = 0; (at = text.find(word, at)) != text.npos; ++at) {
        ++count;
    }
    return count;
}

}  // namespace

TEST(SigningFailures, HaveTheirCodesAndWriteNothing) {
    const TemporaryFolder folder;
    const std::string source = PdfBuilder::withPages(1).build();
    const std::string signedFile = sign(source);
    const std::string locked =
        throughQpdf(source, {"--encrypt", "user", "owner", "128", "--use-aes=y", "--"});
    const std::string target = folder.file("target.pdf");
    // The target exists beforehand, so that the loop can tell a file that was left alone from one
    // that was emptied or replaced.
    writeFile(target, "old");
    const std::string brokenOff = folder.file("brokenOff.pdf");
    writeFile(brokenOff, "%PDF-1.4\n");

    QmFileInfo protection;
    protection.setHaveUserPassword(true);
    protection.setUserPassword("user");
    // Works on a copy, so no case sees the changes of another.
    const auto changed = [&](auto change) {
        QmFileInfo settings = protection;
        change(settings);
        return settings;
    };
    QmCertInfos expired;
    expired.add(certInfo(TestPki::expired()));

    // Opens a document, makes a field in it, and writes the document to the target.
    const auto write = [&](const std::string& file, const char* password, const QmFileInfo& settings,
                           const QmCertInfos* recipients = nullptr) {
        // The operation runs later, in the loop, so it copies the file's bytes and the settings.
        // The recipients are held by pointer only: their list has to outlive the loop.
        return [=] {
            SigningToolkit toolkit(file, password);
            toolkit.createDigsign(QmDigsignInfo());
            toolkit.outputDigsign(target.c_str(), settings, recipients);
        };
    };
    const auto signWith = [&](auto prepare, const char* path = nullptr) {
        return [=] {
            SigningToolkit toolkit(source);
            QmDigsignInfo info;
            toolkit.createDigsign(info);
            info.setCertInfo(certInfo(TestPki::signer()), CERTADD_SIGNER);
            // Comes after the usual signer is set and before the output, so a case can set another
            // signer or add an appearance.
            prepare(info);
            toolkit.outputSignDigsign(path ? path : target.c_str(), info, plain(), nullptr, SIGN_REAL);
        };
    };

    // One code may stand for several situations: 179 is expected when no document is open, when a
    // file is missing or no PDF, when the field is signed already, and when its document has been
    // closed.
    const struct {
        const char* what;
        int code;
        std::function<void()> operation;
    } cases[] = {
        {"no document", 179, [&] { QmToolkit().outputDigsign(target.c_str(), plain(), nullptr); }},
        {"missing file", 179, [&] { QmToolkit().inputDigsign(folder.file("none.pdf").c_str(), ""); }},
        {"no PDF", 179, write("no PDF", "", plain())},
        {"no password", 175, write(locked, nullptr, plain())},
        {"wrong password", 176, write(locked, "wrong", plain())},
        {"expired recipient", 177, write(source, "", QmFileInfo(), &expired)},
        {"protecting a signed file", 174, write(signedFile, "", protection)},
        {"web optimisation of a signed file", 174,
         write(signedFile, "",
               [] {
                   QmFileInfo settings = plain();
                   // Web optimisation rearranges the whole file, whereas an existing signature
                   // covers the bytes as they stand.
                   settings.setWebOptimize(true);
                   return settings;
               }())},
        {"long user password", 3001,
         write(source, "", changed([](auto& it) { it.setUserPassword(std::string(33, 'a')); }))},
        {"unusable owner password", 3002, write(source, "", changed([](auto& it) {
                                                    it.setHaveOwnerPassword(true);
                                                    it.setOwnerPassword("\x80");
                                                }))},
        {"equal passwords", 5002, write(source, "", changed([](auto& it) {
                                            // The protection already has "user" as its user
                                            // password, so this makes both passwords equal.
                                            it.setHaveOwnerPassword(true);
                                            it.setOwnerPassword("user");
                                        }))},
        {"name in use", 178,
         [&] {
             SigningToolkit toolkit(signedFile);
             QmDigsignInfo info;
             info.setName("Signature");
             toolkit.createDigsign(info);
         }},
        {"signed already", 179,
         [&] {
             SigningToolkit toolkit(signedFile);
             QmDigsignInfo info;
             toolkit.getDigsign(info, 1);
             toolkit.outputSignDigsign(target.c_str(), info, plain(), nullptr, SIGN_REAL);
         }},
        {"certifying a signed file", 179, [&] { sign(signedFile, {.field = "Second", .certify = 0}); }},
        {"signature too large for its room", 166, signWith([](QmDigsignInfo& info) {
             QmCertInfo signer;
             QmCertNames subject;
             subject.setName(CERT_NAME_COMMON_NAME, "Test");
             // The signer's certificate goes into the signature, so 12000 more bytes in its
             // subject burst the room, which has to be reserved before the signature is computed.
             subject.setNameByOID("2.5.4.13", std::string(12000, 'a'));
             signer.generate(1, 1, subject, "", KEY_RSA_2048, USAGE_SIGN);
             info.setCertInfo(signer, CERTADD_SIGNER);
         })},
        {"image that is missing", 5100, signWith([](QmDigsignInfo& info) {
             // The signature gets an area on the page, but no setImage() call follows, so there is
             // nothing to draw in it.
             info.setRect(1, 10, 10, 100, 50);
             info.setGraphic(GRAP_IMAGE);
         })},
        {"page of an incomplete PDF file", 5100, signWith([&](QmDigsignInfo& info) {
             info.setRect(1, 10, 10, 100, 50);
             info.setGraphic(GRAP_PDF_PAGE);
             info.setImportPdf(brokenOff.c_str(), 1);
         })},
        {"full disk", 1003, signWith([](auto&) {}, "/dev/full")},
        {"missing folder", 1003, signWith([](auto&) {}, "/nowhere/signed.pdf")},
        {"field of a closed document", 179,
         [&] {
             QmDigsignInfo info;
             QmToolkit toolkit;
             std::istringstream in(source), again(source);
             toolkit.inputDigsign(in, "");
             toolkit.createDigsign(info);
             // Replaces the document that info was made in. The bytes are the same, yet the field
             // belongs to the document that was opened first.
             toolkit.inputDigsign(again, "");
             toolkit.outputSignDigsign(target.c_str(), info, plain(), nullptr, SIGN_REAL);
         }},
    };
    for (const auto& [what, code, operation] : cases) {
        EXPECT_EQ(codeOf(operation), code) << what;
        EXPECT_EQ(readFile(target), "old") << what;
    }
    // The same steps without a change succeed, which shows that the failures of signWith() above
    // come from the changes. This has to follow the loop, because it overwrites the target.
    EXPECT_EQ(codeOf(signWith([](auto&) {})), 0);
    EXPECT_EQ(complaintsAbout(readFile(target), 1), "");
}

TEST(SigningFailures, TheCallersStreamGetsAllOrNothing) {
    SigningToolkit toolkit(withoutPages());
    std::ostringstream out;
    QmFileInfo settings;
    settings.setWebOptimize(true);
    // The document could be opened, so the failure shows only when it is written. By then nothing
    // may have reached the caller's stream.
    EXPECT_EQ(codeOf([&] { toolkit.outputDigsign(out, settings, nullptr); }), 165);
    EXPECT_EQ(out.str(), "");
    // A stream that refuses data gives the same code as a full disk.
    out.setstate(std::ios_base::badbit);
    EXPECT_EQ(codeOf([&] { toolkit.outputDigsign(out, plain(), nullptr); }), 1003);
}

// Whatever becomes of a signature, later outputs of the open document have nothing of it, and the next
// signature can be made.
TEST(SigningFailures, LeaveTheOpenDocumentAsItWas) {
    const struct {
        const char* what;
        int code;
        const char* target;
        std::function<void(QmDigsignInfo&, QmFileInfo&)> change;
    } cases[] = {
        {"time-stamp server that is down", 171, "/dev/null",
         [](QmDigsignInfo& info, QmFileInfo&) {
             // Nothing is expected to listen on this port of the local machine, so no outside
             // server is needed. A signature's time stamp is made from the finished signature
             // value, so this failure comes late.
             info.setTimeStampServer("http://127.0.0.1:1/", "", "", TIMESTAMP_RFC3161_SHA512);
         }},
        {"missing picture", 5100, "/dev/null",
         [](QmDigsignInfo& info, QmFileInfo&) {
             info.setGraphic(GRAP_IMAGE);
             info.setImage("/nowhere/seal.png");
         }},
        {"full disk", 1003, "/dev/full",
         [](QmDigsignInfo& info, QmFileInfo& settings) {
             // /dev/full can be opened but takes no data. By the time writing fails, the name, the
             // permission, the version and the password may all have been applied, and nothing of
             // them may remain.
             info.setName("Renamed");
             info.setPermission(PERMS_READ_NO_CHANGES, true);
             settings = QmFileInfo();
             settings.setPdfVersion(VERSION_1_7);
             settings.setHaveUserPassword(true);
             settings.setUserPassword("secret");
         }},
        {"nothing", 0, "/dev/null", [](QmDigsignInfo&, QmFileInfo&) {}},
    };
    for (const std::string& source : {PdfBuilder::withPages(1).build(), withForm()}) {
        const bool hasForm = source.find("/AcroForm") != std::string::npos;
        const auto fieldIn = [&](SigningToolkit& toolkit) {
            QmDigsignInfo info;
            info.setName("New");
            info.setRect(1, 10, 50, 90, 90);
            // EXPECT_TRUE, because ASSERT_TRUE can't be used in a function that returns a value.
            EXPECT_TRUE(hasForm ? toolkit.getDigsign(info, "Order") : toolkit.createDigsign(info));
            info.setCertInfo(certInfo(TestPki::signer()), CERTADD_SIGNER);
            return info;
        };
        const auto saved = [](SigningToolkit& toolkit) {
            std::ostringstream output;
            toolkit.outputDigsign(output, plain(), nullptr);
            return output.str();
        };
        // The document to compare with: it has the field too, but no signature was tried in it.
        SigningToolkit untouched(source);
        fieldIn(untouched);
        const std::string before = saved(untouched);
        for (const auto& [what, code, target, change] : cases) {
            SCOPED_TRACE(std::string(what) + (hasForm ? ", with a form" : ""));
            SigningToolkit toolkit(source);
            QmDigsignInfo info = fieldIn(toolkit);
            // Only the copy is altered; info is needed as it was for the signature at the end.
            QmDigsignInfo changed = info;
            QmFileInfo settings = plain();
            change(changed, settings);
            EXPECT_EQ(
                codeOf([&] { toolkit.outputSignDigsign(target, changed, settings, nullptr, SIGN_REAL); }),
                code);
            const std::string after = saved(toolkit);
            EXPECT_EQ(contentOf(after), contentOf(before));
            // Counted in the file as written, since qpdf drops objects that nothing refers to, and
            // contentOf() would therefore hide them.
            EXPECT_EQ(countOf("endobj", after), countOf("endobj", before));  // nothing is left unused

            QmDigsignInfo found;
            // Searching by the old name also shows that "Renamed" hasn't stuck.
            EXPECT_TRUE(toolkit.getDigsign(found, info.getName().c_str()) && !found.getHasSigDict());
            std::ostringstream output;
            // Has to work after the successful case as well: the same field can be signed again
            // from the open document.
            toolkit.outputSignDigsign(output, info, plain(), nullptr, SIGN_REAL);
            EXPECT_EQ(complaintsAboutBytes(output.str(), 1), "");
        }
    }
}

// The same for a source that can't be read for a moment.
TEST(SigningFailures, LeaveTheOpenDocumentAsItWasWhereverReadingFails) {
    const std::string source = withForm();
    std::string before;
    // Each round moves the failure further on. Round 0 supplies the content that later rounds are
    // compared with. From round 1 on, the first one whose failure isn't reached ends the loop,
    // since signing then has no later place to fail. 1000 is just the upper limit.
    for (int point = 0; point < 1000; ++point) {
        SCOPED_TRACE(point);
        Faults faults;
        FaultyInput input(faults, source);
        QmToolkit toolkit;
        toolkit.inputDigsign(input, "");
        QmDigsignInfo info;
        ASSERT_TRUE(toolkit.getDigsign(info, "Order"));
        info.setCertInfo(certInfo(TestPki::signer()), CERTADD_SIGNER);
        // Set only now, so that opening the document and finding the field succeed. The input
        // works with this same object and so notices the change.
        faults = {.failing = point};
        std::ostringstream output, saved;
        const int code =
            codeOf([&] { toolkit.outputSignDigsign(output, info, plain(), nullptr, SIGN_REAL); });
        // Has to be asked before faults is reset below.
        const bool isBehindLast = point > 0 && !faults.wereReached();
        // Success may be reported only if the signature is flawless; a damaged output without an
        // error code is what must not happen.
        EXPECT_TRUE(code != 0 || complaintsAboutBytes(output.str(), 1).empty());
        faults = {};
        toolkit.outputDigsign(saved, plain(), nullptr);
        const std::string content = contentOf(saved.str());
        before = point == 0 ? content : before;
        EXPECT_EQ(content, before);
        if (isBehindLast) {
            break;
        }
    }
}

TEST(SigningFailures, LeaveNothingOfACertification) {
    SigningToolkit toolkit(PdfBuilder::withPages(1).build());
    QmDigsignInfo approval;
    toolkit.createDigsign(approval);
    approval.setCertInfo(certInfo(TestPki::signer()), CERTADD_SIGNER);
    // A copy, so both descriptions mean the same field, but only this one gets a permission and
    // thereby certifies.
    QmDigsignInfo certification = approval;
    certification.setRect(1, 10, 10, 50, 50);
    certification.setPermission(PERMS_READ_NO_CHANGES, true);
    EXPECT_EQ(
        codeOf([&] { toolkit.outputSignDigsign("/dev/full", certification, plain(), nullptr, SIGN_REAL); }),
        1003);
    // Another place than the certification's, so that x1 tells below whose rectangle was written:
    // 60 from here or 10 from there.
    approval.setRect(1, 60, 10, 100, 50);
    std::ostringstream output;
    toolkit.outputSignDigsign(output, approval, plain(), nullptr, SIGN_REAL);
    EXPECT_EQ(complaintsAbout(output.str(), 1), "");
    // /DocMDP is the entry by which a PDF file marks a certification.
    EXPECT_EQ(output.str().find("/DocMDP"), std::string::npos);

    SigningToolkit reader(output.str());
    QmDigsignInfo read;
    ASSERT_TRUE(reader.getDigsign(read, 1));
    int page = 0;
    float x1 = 0, y1 = 0, x2 = 0, y2 = 0;
    read.getRect(page, x1, y1, x2, y2);
    EXPECT_EQ(x1, 60);
}

TEST(SigningFailures, TellWhatToDo) {
    const std::string source = PdfBuilder::withPages(1).build();
    SigningToolkit toolkit(source);
    QmDigsignInfo first, second;
    // Both fields are made before anything is signed, so the refusal below is about the second
    // signature and not about a missing field.
    for (QmDigsignInfo* const info : {&first, &second}) {
        toolkit.createDigsign(*info);
        info->setCertInfo(certInfo(TestPki::signer()), CERTADD_SIGNER);
    }
    const auto reasonFor = [](QmToolkit& used, const QmDigsignInfo& info) {
        std::ostringstream output;
        return reasonOf([&] { used.outputSignDigsign(output, info, plain(), nullptr, SIGN_REAL); });
    };
    EXPECT_EQ(reasonFor(toolkit, first), "");
    // Refused because it is a different field; signing the first one had just succeeded.
    EXPECT_EQ(reasonFor(toolkit, second),
              "An open document takes one signature: open the output to sign the next field.");
    // Has no document of its own, and the field in first comes from the other toolkit. The message
    // must name the missing document, as that is what the caller can put right.
    QmToolkit empty;
    EXPECT_EQ(reasonFor(empty, first), "No document is open: inputDigsign() opens one.");
    EXPECT_EQ(reasonOf([&] { empty.inputDigsign("/nowhere/a.pdf", ""); }), "The file can't be read.");
    EXPECT_EQ(reasonOf([&] { empty.appendMergeFile("/nowhere/a.pdf", "", ""); }),
              "There is no such file: /nowhere/a.pdf");
    // The failed call above mustn't spoil the toolkit. Now that it has one readable document to
    // merge, the complaint has to be about the output path.
    std::istringstream input(source);
    empty.appendMergeFile(input, "", "");
    EXPECT_EQ(reasonOf([&] { empty.mergeFile("/nowhere/a.pdf", {}); }),
              "The file can't be written: /nowhere/a.pdf");
}
