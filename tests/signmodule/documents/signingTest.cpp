/*
 * Signs small PDF documents in memory and checks the results twice: with the module's own
 * verification, and with independent tools such as pdftotext, qpdf and openssl. A test takes a
 * SigningJob from job(), changes the settings it is about, and passes it with the file's bytes to
 * add(), which returns a code and the new bytes; sign() is the shortcut for tests that need just a
 * signed file. Reasons and warnings are kept in the WynModuleImpl behind `module` and describe the
 * latest call, so a test must read them before it adds anything else. Encodings and languages come
 * from environment variables that are set for the length of a scope. Servers for revocation lists,
 * OCSP and time stamps run locally and must be started before the certificates or jobs that
 * contain their addresses.
 */
#include <gmock/gmock.h>

#include <chrono>
#include <functional>

#include "operations/signing/signedFile.h"
#include "signmodule/api/WynModuleImpl.h"
#include "signmodule/documents/documents.h"
#include "support/environmentVariable.h"
#include "support/localHttpServer.h"
#include "support/runTool.h"
#include "support/texts.h"
#include "support/timeStampServer.h"

using namespace PdfDigSigSub;
using testing::HasSubstr;

namespace {

// Adds to the shared fixture a job that is ready to sign. The tests rely on it succeeding
// unchanged, so that a failure can be put down to the one setting a test has altered.
class SignDocuments : public Documents {
protected:
    // Builds a new job at each call, so changes made to one job never reach another. The signer's
    // certificate setting is filled in, and the field to be made has a default name, "Signature".
    // Signing the same file again therefore needs another field name, or the name clashes.
    SigningJob job(const TestIdentity& signer = TestPki::signer()) const {
        return SigningJob(certificateOf(signer));
    }
};

// Returns the text that pdftotext finds on the pages. The tool needs a file, so the bytes go into
// a temporary folder that lives until the output has been fetched; "-" sends the text to standard
// output. A wrong user password yields no page text, and then the caller's search for a word
// fails.
std::string pageText(const std::string& file, const std::string& password = "") {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), file);
    return runTool({"pdftotext", "-upw", password, "-layout", folder.file("in.pdf"), "-"}).output;
}

}  // namespace

TEST_F(SignDocuments, AreAcceptedByOtherReaders) {
    // The first signature covers the file as it is now. The word "Because" is the reason for
    // signing, and finding it through pdftotext shows that the signature's appearance is really
    // drawn on the page.
    const std::string once = sign(plain);
    EXPECT_EQ(complaintsAbout(once, 1), "");
    EXPECT_TRUE(module.getErrorMessage().empty());
    EXPECT_THAT(pageText(once), HasSubstr("Because"));
    EXPECT_EQ(verify(once), WYN_VERIFY_VALID);
    EXPECT_EQ(verifyAll(once, WYN_VERIFY_TRUST), WYN_VERIFY_VALID);

    // A signature holds for a fixed range of bytes, so the second one must be appended behind the
    // first file without touching it. That is what starts_with checks. The first signature is then
    // still intact but no longer covers the whole file, hence MODIFIED; the second covers
    // everything and is VALID. For the whole document the weaker verdict counts.
    const std::string twice = sign(once, u"Second", TestPki::secondSigner());
    EXPECT_TRUE(twice.starts_with(once));
    EXPECT_EQ(complaintsAbout(twice, 2), "");
    EXPECT_EQ(verify(twice, 1), WYN_VERIFY_MODIFIED);
    EXPECT_EQ(verify(twice, 2), WYN_VERIFY_VALID);
    EXPECT_EQ(verifyAll(twice), WYN_VERIFY_MODIFIED);
}

TEST_F(SignDocuments, PutDamagedCrossReferencesInOrder) {
    // Readers start from the last startxref in a file. Appending one that points to byte 17 leads
    // them astray, while all earlier bytes stay in place, so that objects and signed ranges can
    // still be found by searching.
    const auto damaged = [](const std::string& file) { return file + "startxref\n17\n%%EOF\n"; };
    const std::string once = sign(damaged(plain));
    EXPECT_EQ(complaintsAbout(once, 1), "");
    EXPECT_EQ(verifyAll(once), WYN_VERIFY_VALID);

    // The damage now lies behind a signature. Putting the cross references in order must again
    // happen by appending: if the signed bytes were rewritten, signature 1 would no longer be
    // merely MODIFIED but broken.
    SigningJob second = job();
    second.settings.sigField = visibleField(u"Second");
    const std::string twice = add(damaged(once), second).bytes;
    EXPECT_EQ(complaintsAbout(twice, 2), "");
    EXPECT_EQ(verify(twice, 1), WYN_VERIFY_MODIFIED);
    EXPECT_EQ(verify(twice, 2), WYN_VERIFY_VALID);

    // Signatures can be judged even when the cross references were damaged after signing.
    EXPECT_EQ(verifyAll(damaged(once)), WYN_VERIFY_MODIFIED);
    // A file that was cut off may have lost its signatures, so there is no verdict.
    std::string cut = once.substr(0, once.rfind("/ByteRange") + 60);
    // The file ends 60 characters after the start of the last /ByteRange, in the middle of the
    // signature. A startxref left over from an earlier state could still lead to a complete
    // document without that signature, so each is made unusable. Replacing the 5 letters of
    // "start" by "other" gives "otherxref": the length and all offsets stay the same, and the loop
    // ends because find() no longer matches.
    for (std::size_t at; (at = cut.find("startxref")) != std::string::npos;) {
        cut.replace(at, 5, "other");
    }
    EXPECT_EQ(verifyAll(cut), WYN_VERIFY_ERROR);
    // In PDF names, # introduces a hexadecimal character code, and 52 is the letter R. So /#52oot
    // is the same name as /Root, and a search for the literal text would miss it.
    EXPECT_EQ(verifyAll(sign(replaced(plain, "/Root", "/#52oot"))), WYN_VERIFY_VALID);
}

// Each object that a large hole of zeros has swallowed is searched up to the end of the hole. So this is
// given up, as it is for files that were made to take long.
TEST_F(SignDocuments, TellOfAHoleInTheFile) {
    // The page gets 90 annotations, objects 10 to 99, with 20,000 letters each, which makes a hole
    // of more than 1.8 million bytes. If each object is searched for up to the hole's end, the
    // first costs 1.8 million steps and the last 20,000, together about 82 million.
    PdfBuilder pdf = PdfBuilder::withPages(1);
    constexpr int last = 99;
    std::string notes;
    for (int number = 10; number <= last; ++number) {
        notes += std::to_string(number) + " 0 R ";
        pdf.objects[number] = "<</Subtype/Text/Rect[0 0 9 9]/Contents(" + std::string(20'000, 'x') + ")>>";
    }
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Annots[" + notes + "]>>";
    std::string holed = pdf.build();
    // The zeros run from the first annotation to just before the cross-reference table. The table
    // itself survives, so its entries still point to places inside the hole. Were it overwritten
    // too, the file would be a case of missing cross references instead.
    std::fill(holed.begin() + static_cast<std::ptrdiff_t>(holed.find("10 0 obj")),
              holed.begin() + static_cast<std::ptrdiff_t>(holed.rfind("\nxref")), '\0');
    EXPECT_NE(add(holed, job()).code, 0);
    EXPECT_EQ(WynModuleImpl::getWynModuleImplPtr(module)->getErrorReason(),
              "The file is damaged, or it is no PDF document.");
}

TEST_F(SignDocuments, KeepTheProtectionOfASignedFile) {
    // Encryption type 1 protects with passwords. The user may print and nothing else, which gives
    // qpdf something distinctive to report later.
    SigningJob first = job();
    first.output.encryptionType = 1;
    first.output.setUserPasswd(u"user");
    first.output.setOwnerPasswd(u"owner");
    first.output.userAccessFlag = WYN_PERMIT_NOTHING | WYN_PERMIT_PRINT;
    const Written once = add(plain, first);
    ASSERT_EQ(once.code, 0);
    EXPECT_EQ(complaintsAbout(once.bytes, 1, "user"), "");

    // The second job asks for all rights with ~0, although the first file grants printing alone.
    // An appended signature can't change the encryption of the bytes before it, so the request has
    // no effect and qpdf must report exactly the same protection for both files.
    SigningJob second = first;
    second.settings.sigField = visibleField(u"Second");
    second.output.userAccessFlag = ~0;
    const Written twice = add(once.bytes, second);
    ASSERT_EQ(twice.code, 0);
    EXPECT_EQ(complaintsAbout(twice.bytes, 2, "user"), "");
    EXPECT_THAT(pageText(twice.bytes, "user"), HasSubstr("Because"));
    // Opens the file with the user's password and returns qpdf's description of the encryption.
    // Comparing two of these texts covers the method, the rights and the passwords' role at once,
    // without naming each.
    const auto encryption = [](const std::string& file) {
        const TemporaryFolder folder;
        writeFile(folder.file("in.pdf"), file);
        return runTool({"qpdf", "--show-encryption", "--password=user", folder.file("in.pdf")}).output;
    };
    EXPECT_THAT(encryption(once.bytes), HasSubstr("print low resolution: allowed"));
    EXPECT_EQ(encryption(once.bytes), encryption(twice.bytes));
    EXPECT_EQ(verify(twice.bytes, 2, "user"), WYN_VERIFY_VALID);
    EXPECT_EQ(verify(twice.bytes, 2, "wrong"), WYN_VERIFY_ERROR);

    // The owner's password is enough to sign again. Asking for another user password is an error, because a
    // signed document can't get one. When only a stored setting asks for it, there is a warning.
    second.output.setUserPasswd(u"");
    EXPECT_EQ(add(once.bytes, second).code, 0);
    second.output.setUserPasswd(u"new");
    WynModuleImpl* const answers = WynModuleImpl::getWynModuleImplPtr(module);
    EXPECT_EQ(add(once.bytes, second).code, WYN_ERROR_SIGNED_FILE_SECURITY);
    EXPECT_THAT(answers->getErrorReason(), HasSubstr("The document is signed"));
    // The password "new" is still asked for. What differs from the refused call is that the output
    // now has a name, and the same output is stored in the module under that name. The request
    // then counts as a stored setting and ends in a warning. That the result opens with "user"
    // shows that the old password was kept.
    second.output.name = u"Stored";
    ASSERT_EQ(answers->setOutputInfo(u"Stored", second.output), 0);
    const Written stored = add(once.bytes, second);
    EXPECT_EQ(stored.code, 0);
    EXPECT_THAT(answers->getWarning(), HasSubstr("The document is signed"));
    EXPECT_EQ(verify(stored.bytes, 2, "user"), WYN_VERIFY_VALID);

    // Without settings and certificate the job consists of its protection alone. Asking for what
    // the file already has succeeds. Asking for other rights fails, though the same ~0 was passed
    // over when there was a signature to add, because here nothing else would be left to do.
    SigningJob protect = first;
    protect.hasSettings = protect.hasCertificate = false;
    EXPECT_EQ(add(once.bytes, protect).code, 0);
    protect.output.userAccessFlag = ~0;
    EXPECT_EQ(add(once.bytes, protect).code, WYN_ERROR_SIGNED_FILE_SECURITY);
}

TEST_F(SignDocuments, HavePasswordsThatOtherReadersUnderstand) {
    const TemporaryFolder folder;
    const std::string file = folder.file("protected.pdf");
    // A hexadecimal escape takes in all hexadecimal digits that follow, so the e after \xDF has to
    // be written as \x65. The long password has 31 letters, which are 31 bytes in a one-byte
    // encoding but 36 in UTF-8, because five umlauts take two bytes each. As 32 bytes of a
    // password count, a wrong choice of encoding shows up in its cut end as well. Korean has no
    // one-byte form here, so its bytes are those of UTF-8.
    const struct {
        const char* encoding;
        const char16_t* text;
        // `password` is in UTF-8. `letters` holds the bytes with which qpdf must open the document.
        std::string password, letters;
    } cases[] = {{"UTF-8", u"Grüße", "Grüße", "Gr\xFC\xDF\x65"},
                 {"UTF-8", u"Für Jürgen Müllers Büro in Köln", "Für Jürgen Müllers Büro in Köln",
                  "F\xFCr J\xFCrgen M\xFCllers B\xFCro in K\xF6ln"},
                 // The encoding WINDOWS31J lacks letters of the next two passwords.
                 {"WINDOWS31J", u"Grüße", "Grüße", "Gr\xFC\xDF\x65"},
                 {"WINDOWS31J", u"한국어", "한국어", "한국어"}};
    writeFile(folder.file("plain.pdf"), plain);
    for (const auto& [encodingName, text, password, letters] : cases) {
        SCOPED_TRACE(encodingName + (" " + password));
        // The encoding must be set before the module writes the file and must still be set when it
        // reads the file made by qpdf, so the variable lives for the whole round.
        const EnvironmentVariable encoding("PLX_MBCS_ENCODING", encodingName);
        SigningJob protect = job();
        protect.output.encryptionType = 1;
        protect.output.setUserPasswd(text);
        protect.output.setOwnerPasswd(u"owner");
        writeFile(file, add(plain, protect).bytes);
        // Normally qpdf tries other encodings of a password that fails. That is switched off,
        // because the test is about the exact bytes: a recovered password would hide a file that
        // stricter readers can't open.
        const ToolResult seen = runTool(
            {"qpdf", "--suppress-password-recovery", "--password=" + letters, "--show-encryption", file});
        EXPECT_THAT(seen.output, HasSubstr("Supplied password is user password")) << seen.errors;

        // Now the other way round: qpdf protects the plain file, overwriting the module's, and the
        // module has to open it with the same password given as text.
        runTool({"qpdf", "--allow-weak-crypto", "--encrypt", password, "owner", "128", "--use-aes=y", "--",
                 folder.file("plain.pdf"), file});
        std::istringstream input(readFile(file));
        EXPECT_EQ(module.getDocVersion(input, protect.output.userPassword, nullptr), 0);
    }
}

// Programs whose encoding is Shift_JIS write kanji in a password with its bytes, of which 32 count.
TEST_F(SignDocuments, OpenWithPasswordsThatWereWrittenInShiftJis) {
    // Both variables are removed, so neither of them names Shift_JIS. The module has to open the
    // files although nothing here tells it which encoding was used.
    const EnvironmentVariable language("LANG", {}), encoding("PLX_MBCS_ENCODING", {});
    // These are the three kanji of the first case in Shift_JIS, two bytes each: 93 FA, 96 7B and
    // 8C EA.
    const std::string written = "\x93\xFA\x96\x7B\x8C\xEA";
    // The second text has an x and 18 kanji, which are 1 + 36 = 37 bytes. After 32 bytes the
    // password is cut: x and five times six bytes make 31, and the last byte is 93, the first half
    // of a kanji. So the cut must be made in the encoded bytes; cutting between whole letters
    // would give 31 bytes and another password.
    const struct {
        const char16_t* text;
        std::string written;
    } cases[] = {{u"日本語", written},
                 {u"x日本語日本語日本語日本語日本語日本語",
                  "x" + written + written + written + written + written + "\x93"}};
    const TemporaryFolder folder;
    const std::string file = folder.file("protected.pdf");
    writeFile(folder.file("plain.pdf"), plain);
    for (const auto& c : cases) {
        // The option --password-mode=bytes makes qpdf take the password as it stands. Otherwise it
        // might convert or reject bytes that are no valid UTF-8.
        runTool({"qpdf", "--allow-weak-crypto", "--password-mode=bytes", "--encrypt", "reader", c.written,
                 "128", "--use-aes=y", "--", folder.file("plain.pdf"), file});
        // The kanji are given as the owner's password, which is needed to change the file. The
        // user's password "reader" stays the same, so the result can be checked with plain ASCII.
        SigningJob again = job();
        again.output.encryptionType = 1;
        again.output.setUserPasswd(u"reader");
        again.output.setOwnerPasswd(c.text);
        const Written result = add(readFile(file), again);
        ASSERT_EQ(result.code, 0);
        EXPECT_EQ(complaintsAbout(result.bytes, 1, "reader"), "");
    }
}

TEST_F(SignDocuments, OpenForTheirRecipients) {
    SigningJob first = job();
    // The certificate setting is emptied first, so that the fingerprint alone identifies the
    // signer's key in the personal store. The same fingerprint makes the signer a recipient,
    // without which the second job could not open the file it is to sign.
    first.certificate.certDefine = WynCertDefine();
    first.certificate.certDefine.fingerPrint = putIntoPersonalStore(TestPki::signer());
    first.output.encryptionType = 2;
    first.output.allocCerts(2);
    first.output.certs[0].certDefine.fingerPrint = first.certificate.certDefine.fingerPrint;
    const std::string path = stores.folder.file("other.crt");
    writeFile(path, TestPki::secondSigner().certificatePem());
    // The second recipient is given by a certificate file without a key. That is enough to encrypt
    // for somebody, and both ways of naming a recipient are covered by one document.
    first.output.certs[1].certDefine.filePath = std::u16string(path.begin(), path.end()).c_str();
    for (const int optimised : {0, 1}) {
        SCOPED_TRACE(optimised);
        first.output.linearizeFlags = optimised;
        const Written once = add(plain, first);
        ASSERT_EQ(once.code, 0);
        // The reason for signing is a string in the document, so it must not be readable in the
        // encrypted file. Below, the report shows it again once the recipient's certificate is
        // passed.
        EXPECT_EQ(once.bytes.find("Because"), std::string::npos);

        SigningJob second = first;
        second.settings.sigField = visibleField(u"Second");
        // Web optimisation rearranges a file and so can't be applied to one that is signed; asking
        // for it would be an error. The second job therefore switches it off even in the round
        // where the first used it.
        second.output.linearizeFlags = 0;
        const Written twice = add(once.bytes, second);
        ASSERT_EQ(twice.code, 0);
        EXPECT_EQ(complaintsAboutBytes(twice.bytes, 2), "");
        // One stream serves three calls, so none of them may depend on where the one before
        // stopped reading. Without a certificate to decrypt with, there is no verdict but an
        // error. The profile is asked about signature 1 and returns 2, as the file has two
        // signatures.
        std::istringstream input(twice.bytes);
        EXPECT_EQ(module.signatureVerify(input, 2, nullptr, &first.certificate), WYN_VERIFY_VALID);
        EXPECT_EQ(module.signatureVerify(input, 2, nullptr, nullptr), WYN_VERIFY_ERROR);
        WynWString report;
        EXPECT_EQ(module.getDigSigProfile(input, 1, &report, nullptr, &first.certificate), 2);
        std::ostringstream text;
        report.getUTF8(text);
        EXPECT_THAT(text.str(), HasSubstr("Reason = Because\n"));
    }
}

// A protected document can have only some combinations of these rights. It gets a combination that allows no
// more than was asked for. But the right to annotate always includes the right to fill in fields.
TEST_F(SignDocuments, NeverGrantMoreThanAskedFor) {
    constexpr int modify = WYN_PERMIT_MODIFY, annotate = WYN_PERMIT_ANNOTATE, fill = WYN_PERMIT_FILL_IN,
                  assemble = WYN_PERMIT_ASSEMBLE;
    // Read the table as rules: modifying is dropped unless annotating is asked for too. Filling in
    // and assembling can't be had together without annotating and modifying, and then filling in
    // wins. So assemble | fill gives fill, and assemble | annotate gives annotate | fill, while
    // asking for assemble, annotate and modify gives all four rights.
    const struct {
        int asked, granted;
    } cases[] = {
        {0, 0},
        {fill, fill},
        {modify, 0},
        {fill | modify, fill},
        {annotate, annotate | fill},
        {annotate | fill, annotate | fill},
        {annotate | modify, annotate | fill | modify},
        {assemble, assemble},
        {assemble | fill, fill},
        {assemble | modify, assemble},
        {assemble | fill | modify, fill},
        {assemble | annotate, annotate | fill},
        {assemble | annotate | modify, assemble | annotate | fill | modify},
    };
    for (const auto& [asked, granted] : cases) {
        SigningJob protect = job();
        protect.output.encryptionType = 1;
        protect.output.setOwnerPasswd(u"owner");
        protect.output.userAccessFlag = WYN_PERMIT_NOTHING | asked;
        const TemporaryFolder folder;
        writeFile(folder.file("in.pdf"), add(plain, protect).bytes);
        const std::string shown = runTool({"qpdf", "--show-encryption", folder.file("in.pdf")}).output;
        // The number after "P = " is the permission value stored in the file. It is usually
        // negative, since unused high bits are set; stoi reads the sign and stops at the end of
        // the digits. The mask then leaves the four rights under test, so other bits don't matter.
        // No password is needed, because none was set for the user.
        const std::size_t start = shown.find("P = ");
        ASSERT_NE(start, std::string::npos) << shown;
        EXPECT_EQ(std::stoi(shown.substr(start + 4)) & (modify | annotate | fill | assemble), granted)
            << std::hex << asked;
    }
}

TEST_F(SignDocuments, CertifyWhatMayStillChange) {
    // Both fields exist before the certification. A field made afterwards would itself be a change
    // to the certified document, and the test would no longer be about signing alone.
    const std::string prepared = withFields(plain, {u"First", u"Second"});
    const char* const texts[] = {"No changes permitted.", "Permit change to form field and signing.",
                                 "Permit change to form field, annotation and signing."};
    for (int permission = 1; permission <= 3; ++permission) {
        SigningJob certify = job();
        certify.settings.signType = 4;
        certify.settings.mdpPermissionType = permission;
        // An empty name means that no new field is made. The field to sign is then the existing
        // one named by `fieldName`.
        certify.settings.sigField.name.clear();
        certify.fieldName = u"First";
        const Written certified = add(prepared, certify);
        ASSERT_EQ(certified.code, 0);
        EXPECT_EQ(complaintsAbout(certified.bytes, 1), "");
        EXPECT_THAT(profile(certified.bytes),
                    HasSubstr(std::string("MDP Signed = Yes.\nMDP permissions = ") + texts[permission - 1]));
        std::istringstream input(certified.bytes);
        EXPECT_EQ(module.getMdpPermission(input, 1, nullptr, nullptr), permission);

        // Signing the second field is a change to the certified document. Permission 1 allows
        // none, so this is refused; 2 and 3 both include signing. The refused round has no file
        // that could be examined further.
        SigningJob approve = job(TestPki::secondSigner());
        approve.settings.sigField.name.clear();
        approve.fieldName = u"Second";
        const Written approved = add(certified.bytes, approve);
        EXPECT_EQ(approved.code, permission == 1 ? WYN_ERROR_MDP_PERMISSION : WYN_SUCCESS);
        if (permission > 1) {
            EXPECT_EQ(complaintsAbout(approved.bytes, 2), "");
        }
    }
}

TEST_F(SignDocuments, KeepTextsInEveryLocale) {
    std::string expected;
    for (const std::optional<std::string>& language :
         {std::optional<std::string>("ja_JP.UTF-8"), std::optional<std::string>("C"),
          std::optional<std::string>()}) {
        // LC_ALL and LC_MESSAGES take precedence over LANG, and PLX_MBCS_ENCODING chooses an
        // encoding directly. They are removed so that LANG alone makes the difference between the
        // rounds; in the last round it is missing too.
        const EnvironmentVariable all("LC_ALL", std::nullopt), messages("LC_MESSAGES", std::nullopt),
            encoding("PLX_MBCS_ENCODING", std::nullopt), lang("LANG", language);
        SigningJob japanese = job(TestPki::japaneseName());
        japanese.settings.sigField.name = u"署名欄";
        japanese.settings.reason = u"承認しました";
        japanese.settings.location = u"東京・Zürich";
        const Written signedFile = add(plain, japanese);
        ASSERT_EQ(signedFile.code, 0);
        // This is the reason in UTF-16, high byte first: the mark FEFF and then four digits for
        // each of the six characters, from 627F to 305F. Searching for these digits shows that the
        // file holds the right letters, whatever the language of the system.
        EXPECT_THAT(signedFile.bytes, HasSubstr("<FEFF627F8A8D3057307E3057305F>"));
        const std::string report = withoutDates(profile(signedFile.bytes));
        EXPECT_THAT(report, HasSubstr("Signature field Name = 署名欄\n"));
        EXPECT_THAT(report, HasSubstr("Reason = 承認しました\nSignature Dict Location = 東京・Zürich\n"));
        EXPECT_THAT(report, HasSubstr("Subject name = 山田太郎\n"));
        // The first round sets the standard and the later ones are compared with it. The dates are
        // taken out because each round signs at its own time.
        if (expected.empty()) {
            expected = report;
        }
        EXPECT_EQ(report, expected);
    }
}

// Nobody signs "Gr??e" for "Grüße". The encoding has all letters of the Japanese texts.
TEST_F(SignDocuments, RefuseTextsThatTheChosenEncodingLacks) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "WINDOWS31J");
    // A pointer to a member selects which text of the settings is changed, so one loop serves them
    // all. The field's name lies in a nested structure, which such a pointer can't reach; nullptr
    // stands for it. A bad name already fails when the field is made, the other texts when the
    // signature is written, hence the two codes.
    const struct {
        WynWString WynSignInfo::*text;
        WynErrCode failure;
    } cases[] = {{&WynSignInfo::reason, WYN_ERROR_SIGN_OUTPUT},
                 {&WynSignInfo::location, WYN_ERROR_SIGN_OUTPUT},
                 {&WynSignInfo::contactInfo, WYN_ERROR_SIGN_OUTPUT},
                 {nullptr, WYN_ERROR_CREATE_FIELD}};  // the name of the field
    for (const auto& [text, failure] : cases) {
        // The local variable hides the method of the same name, even in its own initialiser, so
        // the call needs `this->`.
        SigningJob job = this->job();
        WynWString& changed = text ? job.settings.*text : job.settings.sigField.name;
        // The wide tilde and the circled 1 are in WINDOWS31J, but a stricter table for Shift_JIS
        // lacks the circled digit. Accepting them shows that the right table is used.
        changed = u"契約～①";
        EXPECT_EQ(add(plain, job).code, 0);
        // The yen sign looks harmless, but in this encoding its usual byte 5C stands for the
        // backslash. A lenient conversion could quietly turn an amount into other text, so it is
        // refused like the umlauts.
        for (const char16_t* const lacking : {u"Grüße", u"¥1,234"}) {
            changed = lacking;
            const Written refused = add(plain, job);
            EXPECT_EQ(refused.code, failure);
            EXPECT_EQ(refused.bytes, "");
            EXPECT_EQ(
                WynModuleImpl::getWynModuleImplPtr(module)->getErrorReason(),
                "The encoding WINDOWS31J, chosen by PLX_MBCS_ENCODING or LANG, lacks letters of the text.");
        }
    }
}

// A field that another program has made is signed under its own name.
TEST_F(SignDocuments, KeepNamesThatTheChosenEncodingLacks) {
    std::string prepared;
    {
        // The field has to be made under UTF-8, since making a field of this name under WINDOWS31J
        // is refused. The block ends before signing, so that the two encodings don't overlap.
        const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
        prepared = withFields(plain, {u"Prüfer"});
    }
    SigningJob existing = job();
    // No new field is asked for. The name serves to find a field that exists, so it needn't be
    // written in the chosen encoding.
    existing.settings.sigField.name.clear();
    existing.fieldName = u"Prüfer";
    Written signedFile;
    {
        const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "WINDOWS31J");
        signedFile = add(prepared, existing);
    }
    ASSERT_EQ(signedFile.code, 0);
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    EXPECT_THAT(profile(signedFile.bytes), HasSubstr("Signature field Name = Prüfer\n"));
}

TEST_F(SignDocuments, WarnOfWhatThePageDoesNotShow) {
    // Reads the warning of the latest call. Where an empty one is expected after a job that
    // warned, this also shows that old warnings don't linger.
    const auto warning = [this] { return WynModuleImpl::getWynModuleImplPtr(module)->getWarning(); };
    SigningJob small = job();
    ASSERT_EQ(add(plain, small).code, 0);
    EXPECT_EQ(warning(), "");
    // A width of 10 is too narrow for the text, and a lower edge of -20 lies below the page, whose
    // coordinates start at 0. Both warnings must appear, in this order and separated by a space.
    small.settings.sigField.bx = small.settings.sigField.ax + 10;
    small.settings.sigField.ay = -20;
    ASSERT_EQ(add(plain, small).code, 0);
    EXPECT_EQ(
        warning(),
        "The text doesn't fit into the signature's field. The signature's field reaches beyond the page.");
    // A field without a rectangle is invisible. It has no text to fit and no edge to cross, so
    // neither warning applies.
    small.settings.sigField = WynSigField();
    small.settings.sigField.name = u"Invisible";
    ASSERT_EQ(add(plain, small).code, 0);
    EXPECT_EQ(warning(), "");
    // Without the cross-reference table and all that follows it the objects are still there, so
    // signing goes on. But nobody can tell what else was lost, hence a warning and not an error.
    ASSERT_EQ(add(plain.substr(0, plain.rfind("\nxref")), small).code, 0);
    EXPECT_EQ(warning(),
              "The end of the file is missing: the document may have lost pages or parts of them.");
}

// Other programs save a signed document anew when somebody fills it in or merges it. The signature is then
// invalid, and the next signer sends the document on.
TEST_F(SignDocuments, WarnOfAnEarlierSignatureThatIsBroken) {
    const TemporaryFolder folder;
    const auto warningFor = [&](const std::string& file) {
        SigningJob next = job();
        next.settings.sigField = visibleField(u"Next");
        EXPECT_EQ(add(file, next).code, 0);
        return WynModuleImpl::getWynModuleImplPtr(module)->getWarning();
    };
    const std::string once = sign(plain);
    EXPECT_EQ(warningFor(once), "");
    // The first signature no longer covers the whole file once a second is appended, but it is
    // still intact. That must not count as broken, or each further signer would be warned without
    // cause.
    EXPECT_EQ(warningFor(sign(once, u"Second")), "");
    writeFile(folder.file("signed.pdf"), once);
    // qpdf writes all objects anew at other positions. The byte range stored in the signature then
    // covers different bytes, and the signature fails.
    ASSERT_EQ(runTool({"qpdf", folder.file("signed.pdf"), folder.file("anew.pdf")}).exitCode, 0);
    EXPECT_THAT(warningFor(readFile(folder.file("anew.pdf"))), HasSubstr("An earlier signature is invalid"));
}

// Partners who don't know the authority between signer and root can't check the signature without it.
TEST_F(SignDocuments, WarnWhenAnAuthorityIsLeftOut) {
    // This signer's certificate comes straight from the root, so there is no authority in between
    // that could be left out. The case keeps the warning from depending on `addCert` alone.
    const TestIdentity byRoot = issueCertificate({.subject = {{"CN", "Near"}}, .issuer = &TestPki::root()});
    const struct {
        const TestIdentity& signer;
        int addCert;
        bool isWarned;
    } cases[] = {{TestPki::signer(), 0, true}, {TestPki::signer(), 1, false}, {byRoot, 0, false}};
    for (const auto& [signer, addCert, isWarned] : cases) {
        SigningJob own = job(signer);
        own.settings.addCert = addCert;
        own.flags = WYN_VERIFY_TRUST;
        ASSERT_EQ(add(plain, own).code, 0);
        const std::string warning = WynModuleImpl::getWynModuleImplPtr(module)->getWarning();
        EXPECT_EQ(warning.find("leaves out an authority") != std::string::npos, isWarned) << warning;
        EXPECT_EQ(WynModuleImpl::getWynModuleImplPtr(module)->getTopic(),
                  isWarned ? Topic::MISSING_AUTHORITY : Topic::OTHER);
    }
}

// A form keeps asking programs to draw its fields anew when no font has the characters of a value. Some
// programs then leave out the signature.
TEST_F(SignDocuments, WarnWhenAFormKeepsAskingForNewLooks) {
    const auto warning = [this] { return WynModuleImpl::getWynModuleImplPtr(module)->getWarning(); };
    PdfBuilder form = PdfBuilder::withPages(1);
    form.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</NeedAppearances true/Fields[10 0 R]>>>>";
    form.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Annots[10 0 R]>>";
    // Puts a value into the text field and builds the form again. The value is inserted as PDF
    // source, so the caller chooses between a string in parentheses and one in hexadecimal digits.
    const auto withValue = [&form](const std::string& value) {
        form.objects[10] =
            "<</Subtype/Widget/FT/Tx/T(text)/DA(/Helv 9 Tf)/Rect[10 300 90 330]/V" + value + ">>";
        return form.build();
    };
    // After the mark FEFF comes a surrogate pair, DBFF and DFFD, which is the character U+10FFFD.
    // It is the last one for private use and has no agreed shape, so fonts can't be expected to
    // have it.
    const std::string noFontHasIt = "<FEFFDBFFDFFD>";
    ASSERT_EQ(add(withValue("(a)"), job()).code, 0);
    EXPECT_EQ(warning(), "");
    ASSERT_EQ(add(withValue(noFontHasIt), job()).code, 0);
    EXPECT_THAT(warning(), HasSubstr("don't show the signature"));
    // The form is the same and still asks for new looks, but an invisible signature has nothing
    // that a program could fail to show.
    SigningJob invisible = job();
    invisible.settings.sigField = WynSigField();
    invisible.settings.sigField.name = u"Invisible";
    ASSERT_EQ(add(withValue(noFontHasIt), invisible).code, 0);
    EXPECT_EQ(warning(), "");
}

// Some programs draw an XFA form only as long as the document has no fields but invisible signatures.
// Otherwise they show the text of the page, which says that another program is needed.
TEST_F(SignDocuments, WarnWhenTheyHideAForm) {
    const auto warning = [this] { return WynModuleImpl::getWynModuleImplPtr(module)->getWarning(); };
    const std::string hidden = "Some programs show this form only when its signature is invisible.";
    PdfBuilder form = PdfBuilder::withPages(1);
    // The list of fields is empty and the form consists of its XFA part, so the first visible
    // field changes how such programs treat the document. The later cases each take away one of
    // these conditions.
    form.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/NeedsRendering true/AcroForm<</Fields[]/XFA[(template)9 0 R]>>>>";
    form.objects[9] = "<</Length 4>>stream\n<a/>\nendstream";
    const std::string file = form.build();
    PdfBuilder withValue = form;
    withValue.objects[1] = replaced(form.objects[1], "[]", "[10 0 R]");
    withValue.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Annots[10 0 R]>>";
    withValue.objects[10] = "<</Subtype/Widget/FT/Tx/T(text)/Rect[10 300 90 330]>>";
    // Three ways to add a field: signed and invisible, signed and visible, and with `signType` 0 a
    // visible field that is left unsigned. The visible one is called "Second", since `seen`
    // already has a field with the default name.
    SigningJob invisible = job(), visible = job(), onlyField = job();
    invisible.settings.sigField = WynSigField();
    invisible.settings.sigField.name = u"Invisible";
    visible.settings.sigField = visibleField(u"Second");
    onlyField.settings.signType = 0;
    const std::string once = add(file, invisible).bytes, seen = add(file, job()).bytes;
    // The warning is due when this job is the one that hides the form. After an invisible
    // signature it is still shown, so a visible one warns; in `seen` an earlier signature has
    // hidden it already, so there is nothing new to tell. The changed words have the same length,
    // such as "true" and "null", so the offsets in the file stay right.
    const struct {
        const char* what;
        std::string file;
        const SigningJob& job;
        std::string warning;
    } cases[] = {{"invisible", file, invisible, ""},
                 {"visible", file, visible, hidden},
                 {"a field to sign later", file, onlyField, hidden},
                 {"visible after an invisible one", once, visible, hidden},
                 {"hidden already", seen, visible, ""},
                 {"a form with pages", replaced(file, "Rendering true", "Rendering null"), visible, ""},
                 {"no XFA form", replaced(file, "/XFA", "/XFB"), visible, ""},
                 {"a form with other fields", withValue.build(), visible, ""}};
    for (const auto& test : cases) {
        ASSERT_EQ(add(test.file, test.job).code, 0) << test.what;
        EXPECT_EQ(warning(), test.warning) << test.what;
    }
}

TEST_F(SignDocuments, WarnOfARevokedTimeStamp) {
    LocalHttpServer::Reply list;
    // The server looks up `list` by reference at each request. Assigning to `list` between the
    // cases therefore changes its answer without a new server or a new certificate.
    LocalHttpServer lists([&](const auto&) { return list; });
    // The address of the revocation list is part of the certificate, so the list's server has to
    // run before this is issued. The critical usage timeStamping is what a time stamp's signer
    // must have to be accepted at all.
    const TestIdentity authority =
        issueCertificate({.subject = {{"CN", "Authority"}},
                          .issuer = &TestPki::intermediate(),
                          .extensions = {{"extendedKeyUsage", "critical,timeStamping"},
                                         {"crlDistributionPoints", "URI:" + lists.address("/list")}},
                          .storedKey = "timeStamper"});
    const TimeStampServer server(authority);
    const std::string address = server.address();
    SigningJob stamped = job();
    stamped.settings.addCert = 1;
    stamped.settings.timestampType = 2;
    stamped.settings.timestampUrl = std::u16string(address.begin(), address.end()).c_str();
    const LocalHttpServer::Reply good{.body = makeCrl(TestPki::intermediate(), {})},
        revoked{.body = makeCrl(TestPki::intermediate(), {&authority})}, silent{.silent = true};
    const std::string warning =
        "The authority that made the time stamp has been revoked, or its server doesn't know it.";
    // The signature is made in all four cases, as the doubt concerns the time stamp and not the
    // signer. A server that stays silent says nothing about revocation, so there is no warning;
    // nor is there one when the flags don't ask for the check.
    const struct {
        const char* what;
        LocalHttpServer::Reply reply;
        unsigned int flags;
        std::string warning = "";
    } cases[] = {
        {"good", good, WYN_VERIFY_TRUST | WYN_VERIFY_CRL},
        {"revoked", revoked, WYN_VERIFY_TRUST | WYN_VERIFY_CRL, warning},
        {"revoked, but revocation isn't checked", revoked, WYN_VERIFY_TRUST},
        {"no answer", silent, WYN_VERIFY_TRUST | WYN_VERIFY_CRL},
    };
    for (const auto& [what, reply, flags, expected] : cases) {
        list = reply;
        stamped.flags = flags;
        const auto start = std::chrono::steady_clock::now();
        EXPECT_EQ(add(plain, stamped).code, WYN_SUCCESS) << what;
        EXPECT_EQ(WynModuleImpl::getWynModuleImplPtr(module)->getWarning(), expected) << what;
        // The silent server accepts the request but never answers. The limit makes sure that
        // signing gives up waiting instead of hanging.
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20)) << what;
    }
}

// Each case changes a job that would succeed. The result is the code of the first step that fails.
TEST_F(SignDocuments, TellTheFirstFailure) {
    // LC_ALL outranks LANG and LC_MESSAGES, so the language is English on any machine. The case
    // about a service for Japanese users depends on it.
    const EnvironmentVariable english("LC_ALL", "en_US.UTF-8");
    const std::string signedFile = sign(plain);
    const std::string twoFields = withFields(plain, {u"First", u"Second"});
    // The user's password is empty, so the file opens without one, but changing it is forbidden.
    // The owner's password lifts that, which separates the cases that fail from the one that
    // succeeds.
    const std::string readOnly =
        throughQpdf(plain, {"--encrypt", "", "owner", "128", "--modify=none", "--use-aes=y", "--"});
    // Appends an update to the plain file that replaces the catalog and adds field 90. With
    // "/FT/Tx" this is a text field itself; with "/Kids[91 0 R]" it is a group without a type of
    // its own that contains one. Either way the name is taken.
    const auto withTextField = [&](const std::string& name, const std::string& above) {
        PdfBuilder update;
        update.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[90 0 R]>>>>";
        update.objects[90] = "<</T(" + name + ")" + above + ">>";
        update.objects[91] = "<</T(Text)/FT/Tx/Parent 90 0 R>>";
        return update.update(plain);
    };
    const std::string textField = withTextField("Signature", "/FT/Tx");
    const std::string groupedField = withTextField("Signature", "/Kids[91 0 R]");
    const std::string expiredPath = stores.folder.file("expired.crt");
    writeFile(expiredPath, TestPki::expired().certificateDer());
    const WynWString ownKey = putIntoPersonalStore(TestPki::signer());

    const auto encryptFor = [](SigningJob& changed, const std::string& path) {
        changed.output.encryptionType = 2;
        changed.output.allocCerts(1);
        changed.output.certs[0].certDefine.filePath = std::u16string(path.begin(), path.end()).c_str();
    };
    const auto useField = [](SigningJob& changed, const char16_t* name) {
        changed.settings.sigField.name.clear();
        changed.fieldName = name;
    };
    // `file` is a reference, so the large documents aren't copied for each case. Where a case
    // gives "", the temporary string lives as long as the array, because it is bound in a braced
    // initialiser. The case with `expiredPath` passes the path's own letters as the document, not
    // the file's content.
    const struct {
        const char* what;
        int code;
        const std::string& file;
        std::function<void(SigningJob&)> change;
    } cases[] = {
        {"nothing", 0, plain, [](SigningJob&) {}},
        {"a recipient's certificate that isn't there", -189, plain,
         [&](SigningJob& c) { encryptFor(c, "/nowhere"); }},
        {"an expired recipient", -188, plain, [&](SigningJob& c) { encryptFor(c, expiredPath); }},
        {"an unknown protection", -194, plain, [](SigningJob& c) { c.output.encryptionType = 3; }},
        {"an image without certificate setting", -195, plain,
         [](SigningJob& c) { c.settings.appearanceType = 2, c.hasCertificate = false; }},
        {"an image without file", -185, plain, [](SigningJob& c) { c.settings.appearanceType = 2; }},
        {"no document", -199, "", [](SigningJob&) {}},
        {"a file that is no PDF", -199, expiredPath, [](SigningJob&) {}},
        {"a missing image on a page", -186, plain,
         [](SigningJob& c) {
             // A file is named here, so this gets past the check that gives -185 for a missing
             // setting. It fails later, when the image itself is needed, with -186.
             c.settings.appearanceType = 2;
             c.certificate.graphicType = 3;
             c.certificate.filePath = u"seal.png";
         }},
        {"a document that may not change", -199, readOnly, [](SigningJob&) {}},
        {"a document that may not change, to be encrypted for its signer", -199, readOnly,
         [&](SigningJob& c) {
             // The recipient is complete and usable: the empty path leaves the choice to the
             // fingerprint from the personal store. So the code must come from the document's own
             // ban on changes.
             encryptFor(c, "");
             c.output.certs[0].certDefine.fingerPrint = ownKey;
         }},
        {"the wrong password", -199, readOnly,
         [](SigningJob& c) { c.output.encryptionType = 1, c.output.setOwnerPasswd(u"wrong"); }},
        {"the owner's password", 0, readOnly,
         [](SigningJob& c) { c.output.encryptionType = 1, c.output.setOwnerPasswd(u"owner"); }},
        {"a rectangle without width", -187, plain, [](SigningJob& c) { c.settings.sigField.bx = 10; }},
        {"an invisible field", 0, plain,
         [](SigningJob& c) {
             c.settings.sigField = WynSigField();
             c.settings.sigField.name = u"Invisible";
         }},
        {"a field without name", -191, plain,
         [](SigningJob& c) {
             // The second field has no name. One bad field is enough to refuse the job, even
             // though the first could have been made.
             c.fields = {visibleField(u"First"), visibleField(u"")};
         }},
        {"a page that isn't there", -191, plain, [](SigningJob& c) { c.settings.sigField.page = 3; }},
        {"a new field with the name of a signature field", -193, signedFile, [](SigningJob&) {}},
        {"a new field with the name of a text field", -193, textField, [](SigningJob&) {}},
        {"a new field with the name of a group of fields", -193, groupedField, [](SigningJob&) {}},
        {"no signature setting", 0, plain, [](SigningJob& c) { c.hasSettings = false; }},
        {"fields only", 0, plain, [](SigningJob& c) { c.settings.signType = 0, c.hasCertificate = false; }},
        {"no certificate setting", -195, plain, [](SigningJob& c) { c.hasCertificate = false; }},
        {"a field that is missing", -192, plain, [](SigningJob& c) { c.fieldName = u"Third"; }},
        {"one field made, another signed", 0, twoFields, [](SigningJob& c) { c.fieldName = u"Second"; }},
        {"no field to sign", -197, plain, [](SigningJob& c) { c.settings.sigField.name.clear(); }},
        {"two fields, neither to be signed", -197, plain,
         [](SigningJob& c) {
             // With a single new field it is clear which one is signed. With two and no
             // `fieldName` the choice is open, and the job is refused rather than decided by
             // order.
             c.fields = {visibleField(u"First"), visibleField(u"Second")};
         }},
        {"a signed field", -182, signedFile, [&](SigningJob& c) { useField(c, u"Signature"); }},
        {"a time stamp without address", -181, plain, [](SigningJob& c) { c.settings.timestampType = 1; }},
        {"an unknown time stamp", -181, plain, [](SigningJob& c) { c.settings.timestampType = 3; }},
        {"a time-stamp service for Japanese users only", -181, plain,
         [](SigningJob& c) {
             // A user name and a password are filled in, so their absence can't be the cause of
             // the failure.
             c.settings.timestampType = 10;
             c.settings.timestampUserId = c.settings.timestampPasswd = u"x";
         }},
        {"no password of the certificate", -179, plain,
         [](SigningJob& c) { c.certificate.certDefine.pkcs12Passwd.clear(); }},
        {"no certificate", -189, plain, [](SigningJob& c) { c.certificate.certDefine = WynCertDefine(); }},
        {"a certificate that isn't there", -189, plain,
         [](SigningJob& c) {
             // Emptying the setting first removes the signer's own certificate. The 40 digits have
             // the length of a SHA-1 fingerprint, so the search really takes place and finds
             // nothing.
             c.certificate.certDefine = WynCertDefine();
             c.certificate.certDefine.fingerPrint = u"0123456789012345678901234567890123456789";
         }},
        {"a field's image without file", -185, plain, [](SigningJob& c) { c.certificate.graphicType = 3; }},
        {"a field's PDF page without file", -185, plain,
         [](SigningJob& c) { c.certificate.graphicType = 4; }},
        {"an image that isn't there", -186, plain,
         [](SigningJob& c) { c.certificate.graphicType = 3, c.certificate.filePath = u"/nowhere.png"; }},
        {"a PDF page from a file that is no PDF", -186, plain,
         [](SigningJob& c) { c.certificate.graphicType = 4, c.certificate.filePath = u"/dev/null"; }},
        {"a certification with an unknown permission", -194, plain,
         [](SigningJob& c) { c.settings.signType = 2, c.settings.mdpPermissionType = 4; }},
        {"a time stamp that doesn't come", -180, plain,
         [](SigningJob& c) {
             // This address is on the machine itself, at a port where normally nothing listens.
             // The connection is refused at once, and the test needs no network.
             c.settings.timestampType = 1;
             c.settings.timestampUrl = u"http://127.0.0.1:1/";
         }},
        {"web optimisation of a signed file", -183, signedFile,
         [](SigningJob& c) { c.settings.sigField.name = u"New", c.output.linearizeFlags = 1; }},
        {"passwords for a signed file", -183, signedFile,
         [](SigningJob& c) {
             // The signed file already has a field with the default name. The new name keeps that
             // clash from being the reason for the failure.
             c.settings.sigField.name = u"New";
             c.output.encryptionType = 1;
             c.output.setUserPasswd(u"user");
         }},
        {"equal passwords", -190, plain,
         [](SigningJob& c) {
             c.output.encryptionType = 1;
             c.output.setUserPasswd(u"same");
             c.output.setOwnerPasswd(u"same");
         }},
        {"a second certification", -190, signedFile,
         [](SigningJob& c) { c.settings.signType = 4, c.settings.sigField.name = u"New"; }},
    };
    // Each case starts from a fresh job. Besides the code, two rules are checked for all of them:
    // there are bytes exactly when the job succeeded, and there is an error message exactly when
    // it didn't. A caller can therefore never mistake half a document for a signed one.
    for (const auto& [what, code, file, change] : cases) {
        SigningJob changed = job();
        change(changed);
        const Written result = add(file, changed);
        EXPECT_EQ(result.code, code) << what;
        EXPECT_EQ(result.bytes.empty(), code != 0) << what;
        EXPECT_EQ(module.getErrorMessage().empty(), code == 0) << what;
    }
}

TEST_F(SignDocuments, JudgeTheSignersChain) {
    const std::string list = makeCrl(TestPki::intermediate(), {});
    // This list can't be made yet. It has to name a certificate that contains the server's
    // address, and the server must run to have one. The server therefore refers to the variable,
    // which is filled in before the first request comes.
    std::string revoked;
    LocalHttpServer server([&](const LocalHttpServer::Request& request) {
        return LocalHttpServer::Reply{.status = request.target == "/gone" ? 404 : 200,
                                      .body = request.target == "/revoked" ? revoked : list};
    });
    // Issues a certificate whose revocation list is at the given path of the server. The path
    // decides the answer: "/revoked" gives the list with an entry, "/gone" the status 404, and
    // others the empty list.
    const auto listed = [&](const char* target, const TestIdentity& issuer = TestPki::intermediate()) {
        return issueCertificate({.subject = {{"CN", "Listed"}},
                                 .issuer = &issuer,
                                 .extensions = {{"crlDistributionPoints", "URI:" + server.address(target)}}});
    };
    // An OCSP responder that knows only the certificate `withdrawn`, which was revoked.
    const TemporaryFolder folder;
    writeFile(folder.file("issuer"), TestPki::intermediate().certificatePem());
    writeFile(folder.file("signer"), TestPki::ocspSigner().certificatePem());
    writeFile(folder.file("key"), TestPki::ocspSigner().keyPem());
    // Each request is written to a file and answered by a new run of openssl, which reads the
    // index at that moment. So the index may be written after the responder has started. The
    // requests share their files and must come one at a time.
    LocalHttpServer responder([&](const LocalHttpServer::Request& request) {
        writeFile(folder.file("request"), request.body);
        runTool({"openssl", "ocsp", "-index", folder.file("index"), "-CA", folder.file("issuer"), "-rsigner",
                 folder.file("signer"), "-rkey", folder.file("key"), "-reqin", folder.file("request"),
                 "-respout", folder.file("response")});
        return LocalHttpServer::Reply{.body = readFile(folder.file("response"))};
    });
    const TestIdentity withdrawn =
        issueCertificate({.subject = {{"CN", "Withdrawn"}},
                          .issuer = &TestPki::intermediate(),
                          .extensions = {{"authorityInfoAccess", "OCSP;URI:" + responder.address()}},
                          .serial = "0123"});
    // A line of OpenSSL's index, with tabs between the columns: R for revoked, the expiry, the
    // time of revocation, the serial number, a file name and the subject. The responder looks
    // certificates up by serial number, so 0123 must match the one issued above.
    writeFile(folder.file("index"), "R\t350101000000Z\t240101000000Z\t0123\tunknown\t/CN=Withdrawn\n");

    const TestIdentity good = listed("/good"), bad = listed("/revoked"), unknown = listed("/gone");
    revoked = makeCrl(TestPki::intermediate(), {&bad});
    // No issuer is given, so this authority stands for itself and is none of the trusted ones:
    // untrusted. The orphan below is issued by it, but nobody supplies the stranger's certificate,
    // so its chain can't even be built. These are different verdicts.
    const TestIdentity stranger = issueCertificate(
        {.subject = {{"CN", "Stranger"}}, .extensions = {{"basicConstraints", "critical,CA:TRUE"}}});
    const TestIdentity orphan = issueCertificate({.subject = {{"CN", "Orphan"}}, .issuer = &stranger});

    // Each state of the chain has one code when signing and another when verifying. An expired
    // certificate is found with WYN_VERIFY_TRUST too, so that flag includes the dates. Unknown
    // flags such as 0x100 lead to the same strict verdict as WYN_VERIFY_TRUST, while
    // WYN_VERIFY_DATE alone lets the stranger pass.
    const struct {
        const char* what;
        const TestIdentity& signer;
        unsigned int flags;
        int signing, verifying;
    } cases[] = {
        {"good", good, WYN_VERIFY_TRUST, 0, WYN_CERT_VALID},
        {"expired", TestPki::expired(), WYN_VERIFY_TRUST, -165, WYN_CERT_DATE},
        {"revoked", bad, WYN_VERIFY_CRL, -164, WYN_CERT_REVOKED_CRL},
        {"revoked by OCSP", withdrawn, WYN_VERIFY_CRL, -163, WYN_CERT_REVOKED_OCSP},
        {"no list", unknown, WYN_VERIFY_CRL, -160, WYN_CERT_REVOCATION_UNKNOWN},
        {"untrusted", stranger, WYN_VERIFY_TRUST, -161, WYN_CERT_UNTRUSTED},
        {"flags without a meaning", stranger, 0x100, -161, WYN_CERT_UNTRUSTED},
        {"untrusted, but trust isn't checked", stranger, WYN_VERIFY_DATE, 0, WYN_CERT_VALID},
        {"no issuer", orphan, WYN_VERIFY_TRUST, -162, WYN_CERT_NO_CHAIN},
    };
    for (const auto& [what, signer, flags, signing, verifying] : cases) {
        SigningJob checked = job(signer);
        checked.flags = flags;
        EXPECT_EQ(add(plain, checked).code, signing) << what;
        // The first call has shown whether the signer is refused. With flags 0 the chain isn't
        // judged, so even a revoked signer yields a signed file, and the same flags can then be
        // tried on the verifying side.
        checked.flags = 0;
        std::istringstream input(add(plain, checked).bytes);
        EXPECT_EQ(module.signatureCertVerify(input, 1, flags, nullptr, nullptr), verifying) << what;
    }
}
