/*
 * Checks which protection a signed or saved document ends up with: by passwords, by recipient
 * certificates, or none. The tests make a source with a chosen PDF version or an existing
 * protection, send it through sign() or directly through a toolkit, and then read the result with
 * qpdf, PDFBox or a second toolkit. The settings decide the outcome together with the rights of
 * the reader who opened the source and with the protection the document already has. Refusals are
 * compared by their error codes, where 0 stands for success.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "operations/certificates/certLists.h"
#include "operations/signing/signedFile.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/document/outputRequest.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "support/pdfBox.h"
#include "support/pdfBuilder.h"
#include "support/protectedPdf.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace QMPlexaCP;
using testing::HasSubstr;

namespace {

// An empty password also clears the flag that asks for it, so two empty strings ask for no
// protection by password. Unlike plain(), this doesn't touch the encryption setting.
QmFileInfo protectedBy(const std::string& user, const std::string& owner, DOC_PRINT_TYPE print = PRINT_ALL,
                       DOC_EDIT_TYPE edit = EDIT_ALL) {
    QmFileInfo settings;
    settings.setUserPassword(user);
    settings.setHaveUserPassword(!user.empty());
    settings.setOwnerPassword(owner);
    settings.setHaveOwnerPassword(!owner.empty());
    settings.setDocPrint(print);
    settings.setDocEdit(edit);
    return settings;
}

// The version matters because the strength of the protection follows from it: the tests expect a
// different method for 1.3, 1.4 and 1.6.
std::string sourceOf(int minorVersion) {
    PdfBuilder builder = PdfBuilder::withPages(2);
    builder.header = "%PDF-1." + std::to_string(minorVersion);
    return builder.build();
}

// What qpdf tells a reader with this password.
std::string encryptionOf(const std::string& file, const std::string& password) {
    const TemporaryFolder folder;
    writeFile(folder.file("file.pdf"), file);
    const ToolResult result =
        runTool({"qpdf", "--password=" + password, "--show-encryption", folder.file("file.pdf")});
    // Both channels are joined, and the exit code is ignored, so that a refusal such as "Incorrect
    // password supplied" can be searched for like the list of permissions.
    return result.output + result.errors;
}

// The word "secret" only opens the key file. The document itself is decrypted with the private key
// of `reader`, and the returned text lists the rights that PDFBox found, one per line.
std::string throughPdfBox(const std::string& file, const TestIdentity& reader) {
    const TemporaryFolder folder;
    writeFile(folder.file("file.pdf"), file);
    writeFile(folder.file("keys.p12"), makePkcs12(reader, "secret"));
    return runPdfBox(
        {"decrypt", folder.file("file.pdf"), folder.file("plain.pdf"), folder.file("keys.p12"), "secret"});
}

// Checks a file prepared for a signature that is made elsewhere. The room for it must decode to
// nothing but zero bytes, and the byte range must already reach the end of the file. The assertion
// on the size guards the accesses to found[0], but it leaves only this function, and the calling
// test goes on.
void expectEmptyRoom(const std::string& file) {
    const std::vector<FoundSignature> found = findSignatures(file);
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(found[0].der.find_first_not_of('\0'), std::string::npos);
    EXPECT_EQ(found[0].end, file.size());
}

}  // namespace

// Runs four pairs of passwords with three versions and two modes, which makes 24 files. Any
// password must lead to encryption, and two empty ones must lead to none.
TEST(ProtectedSigning, GivesThePasswordsAskedFor) {
    const struct {
        const char* user;
        const char* owner;
    } passwords[] = {{"", ""}, {"user", ""}, {"", "owner"}, {"user", "owner"}};
    // The text is what qpdf must report for a source of this version: "R = 2" for 1.3, "R = 3" for
    // 1.4 and "AESv2" for 1.6.
    const struct {
        int version;
        const char* method;
    } sources[] = {{3, "R = 2"}, {4, "R = 3"}, {6, "AESv2"}};
    for (const auto& [user, owner] : passwords) {
        for (const auto& [version, method] : sources) {
            for (const DUMMY_SIGN_TYPE mode : {SIGN_REAL, SIGN_DUMMY_CADES}) {
                SCOPED_TRACE(std::string(user) + "/" + owner + " 1." + std::to_string(version) + " " +
                             std::to_string(mode));
                const bool isProtected = *user || *owner;
                // The print limit is asked for only together with a password, so the settings
                // without passwords restrict nothing.
                const std::string file =
                    sign(sourceOf(version),
                         {.settings = protectedBy(user, owner, isProtected ? PRINT_NONE : PRINT_ALL),
                          .mode = mode});
                // With only an owner password, `user` is empty here. The file must then open
                // without a password and still show the limits.
                const std::string protection = encryptionOf(file, user);
                if (!isProtected) {
                    EXPECT_THAT(protection, HasSubstr("File is not encrypted"));
                } else {
                    EXPECT_THAT(protection, HasSubstr(method));
                    EXPECT_THAT(protection, HasSubstr("print low resolution: not allowed"));
                    // Extracting stays allowed although printing is forbidden, so the one limit
                    // that was asked for didn't spread to other rights.
                    EXPECT_THAT(protection, HasSubstr("extract for any purpose: allowed"));
                    EXPECT_THAT(encryptionOf(file, "wrong"), HasSubstr("Incorrect password supplied"));
                }
                if (*owner) {
                    EXPECT_THAT(encryptionOf(file, owner), HasSubstr("Supplied password is owner password"));
                }
                // A dummy signature can't pass the checks of a real one, since its room is still
                // empty. Only its byte range and the zeros are tested.
                if (mode == SIGN_REAL) {
                    EXPECT_EQ(complaintsAbout(file, 1, user), "");
                } else {
                    expectEmptyRoom(file);
                }
            }
        }
    }
}

// Encrypts one file for two recipients, the first with all rights and the second without printing
// and with filling in only. Both sets of rights must survive in the same file, and a reader gets
// those that belong to his certificate.
TEST(ProtectedSigning, GivesEachRecipientItsPermissions) {
    QmCertInfos recipients;
    recipients.add(certInfo(TestPki::signer()));
    QmCertInfo restricted = certInfo(TestPki::secondSigner());
    restricted.setDocPrint(PRINT_NONE);
    restricted.setDocEdit(EDIT_FILL_IN);
    recipients.add(restricted);
    // PDFBox takes seconds for a file, so only one of the two recipients reads each file.
    const struct {
        int version;
        DUMMY_SIGN_TYPE mode;
        const TestIdentity& reader;
        const char* permissions;
    } cases[] = {
        {3, SIGN_REAL, TestPki::signer(), "print true\nextract true\nmodify true\n"},
        {4, SIGN_DUMMY, TestPki::signer(), "print true\nextract true\nmodify true\n"},
        {6, SIGN_REAL, TestPki::secondSigner(), "print false\nextract true\nmodify false\n"},
    };
    for (const auto& [version, mode, reader, permissions] : cases) {
        SCOPED_TRACE(version);
        // The settings are a fresh QmFileInfo and not plain(), which would switch encryption off.
        const std::string file =
            sign(sourceOf(version), {.settings = QmFileInfo(), .recipients = &recipients, .mode = mode});
        QmToolkit toolkit;
        std::istringstream in(file);
        toolkit.inputDigsign(in, restricted);
        EXPECT_EQ(toolkit.getCertDocEdit(), EDIT_FILL_IN);
        // The same file is opened in two wrong ways. A password in place of a certificate gives
        // 177, and a certificate that isn't among the recipients gives 176.
        EXPECT_EQ(codeOf([&] { toolkit.inputDigsign(in, ""); }), 177);
        EXPECT_EQ(codeOf([&] { toolkit.inputDigsign(in, certInfo(TestPki::ocspSigner())); }), 176);
        // With an empty room there is no signature to verify and none to keep intact, so this case
        // ends after the rights are read.
        if (mode == SIGN_DUMMY) {
            expectEmptyRoom(file);
            EXPECT_EQ(throughPdfBox(file, reader), permissions);
            continue;
        }
        EXPECT_EQ(complaintsAboutBytes(file, 1), "");
        // A recipient can sign the file again, and the recipients keep their permissions.
        const std::string twice =
            sign(file, {.field = "Second", .settings = QmFileInfo(), .recipients = &recipients});
        EXPECT_EQ(complaintsAboutBytes(twice, 2), "");
        EXPECT_EQ(throughPdfBox(twice, reader), permissions);
    }
}

// Encrypting a document for recipients could take away its limits. So only a reader with all rights may do
// it. There is one exception: a recipient with fewer rights may name himself as the only recipient. The
// output then keeps the protection of the document, with all its recipients.
TEST(ProtectedSigning, NewRecipientsTakeAllRights) {
    const auto recipient = [](const TestIdentity& identity, DOC_PRINT_TYPE print = PRINT_ALL) {
        QmCertInfo info = certInfo(identity);
        info.setDocPrint(print);
        return info;
    };
    const auto listOf = [](std::initializer_list<QmCertInfo> members) {
        QmCertInfos list;
        for (const QmCertInfo& member : members) {
            list.add(member);
        }
        return list;
    };
    // The cases below hold references to the recipient lists, so the lists are named variables
    // that live as long as the table.
    const QmCertInfo other = recipient(TestPki::secondSigner());
    const QmCertInfos self = listOf({recipient(TestPki::signer())}),
                      both = listOf({recipient(TestPki::signer()), other}),
                      limited = listOf({recipient(TestPki::signer(), PRINT_NONE), other});
    // Makes a source that is encrypted for recipients but not signed. The input has no protection,
    // so its reader has all rights and may name any recipients.
    const auto encryptedFor = [](const QmCertInfos& recipients) {
        std::istringstream in(sourceOf(6));
        std::ostringstream out;
        QmToolkit toolkit;
        toolkit.inputDigsign(in, "");
        toolkit.outputDigsign(out, QmFileInfo(), &recipients);
        return out.str();
    };
    // The user password is empty, so everybody can open this file but not print it. Only the
    // password "owner" lifts the limit.
    const std::string locked = protectPdf(sourceOf(6), "", "owner", {"128", "--print=none"});
    // `code` is the expected error. The two flags are looked at only when it is 0, so in the rows
    // with 3002 they have no effect.
    const struct {
        const char* what;
        std::string file;
        const char* password;
        const QmCertInfos& recipients;
        int code;
        bool isPrintable, isOpenToOther;
    } cases[] = {
        {"the reader may not print", locked, "", self, 3002, false, false},
        {"the owner may print", locked, "owner", self, 0, true, false},
        {"everybody may print", protectPdf(sourceOf(6), "", "owner"), "", self, 0, true, false},
        {"the recipient may print", encryptedFor(both), "", self, 0, true, false},
        {"the recipient may not print", encryptedFor(limited), "", self, 0, false, true},
        {"the recipient may not print and names others", encryptedFor(limited), "", both, 3002, false, false},
    };
    for (const auto& [what, file, password, recipients, code, isPrintable, isOpenToOther] : cases) {
        SCOPED_TRACE(what);
        std::string output;
        // sign() hands over the certificate of the signer along with the password. That is how the
        // sources encrypted for recipients open here although their password is empty.
        EXPECT_EQ(codeOf([&] {
                      output = sign(
                          file, {.password = password, .settings = QmFileInfo(), .recipients = &recipients});
                  }),
                  code);
        if (code == 0) {
            EXPECT_EQ(complaintsAboutBytes(output, 1), "");
            std::istringstream in(output);
            QmToolkit toolkit;
            QmFileInfo info;
            toolkit.inputDigsign(in, self[0]);
            toolkit.getDigsignFileInfo(info);
            // For the source made with `limited`, the new list asks for PRINT_ALL, but the output
            // must still report PRINT_NONE. This shows that the old protection was kept and not
            // replaced.
            EXPECT_EQ(info.getDocPrint(), isPrintable ? PRINT_ALL : PRINT_NONE);
            // The other recipient gets in only where the old protection was kept. With `both` as
            // the source, the reader has all rights, so the new list replaces the old one and the
            // other recipient is turned away with 176.
            EXPECT_EQ(codeOf([&] { toolkit.inputDigsign(in, other); }), isOpenToOther ? 0 : 176);
        }
    }
}

// Compares two readings of the same permission word: `signing` is what getCertDocEdit() returns,
// and `edit` is what the file information holds. They can differ, as 0x9 gives EDIT_ALL for the
// first and EDIT_NONE for the second. Rows that differ in one bit show its effect: 0x1 gives
// EDIT_NONE twice, and 0x401 changes only `edit`, to EDIT_ASSEMBLE.
TEST(ProtectedSigning, ReadsTheRightsOfARecipientBitByBit) {
    const struct {
        int word;
        DOC_EDIT_TYPE signing, edit;
    } cases[] = {
        {0x529, EDIT_ALL, EDIT_ALL},         {0x29, EDIT_ALL, EDIT_ALL_BUT_ASSEMBLE},
        {0x9, EDIT_ALL, EDIT_NONE},          {0x21, EDIT_FILL_IN, EDIT_FILL_IN_AND_ANNOTATE},
        {0x101, EDIT_FILL_IN, EDIT_FILL_IN}, {0x401, EDIT_NONE, EDIT_ASSEMBLE},
        {0x1, EDIT_NONE, EDIT_NONE},         {0x3, EDIT_ALL, EDIT_ALL},  // the second bit grants all rights
    };
    const QmCertInfo reader = certInfo(TestPki::signer());
    for (const auto& [word, signing, edit] : cases) {
        SCOPED_TRACE(word);
        std::istringstream source(sourceOf(6));
        std::stringstream file;
        // The document is opened and saved below the level of the toolkit, because the test needs
        // to choose the permission word itself and not an edit type.
        const PDF_Base::OpenedDocument document(source, {}, PDF_Base::OpenedFor::REWRITING);
        const std::vector<PdfCommon::Recipient> recipients = {
            {TestPki::signer().certificateHandle(), PDF_Base::recipientPermission(word)}};
        document.document().save(file, {.protection = PdfCommon::Protection{.recipients = recipients}});
        QmToolkit toolkit;
        QmFileInfo info;
        toolkit.inputDigsign(file, reader);
        toolkit.getDigsignFileInfo(info);
        EXPECT_EQ(toolkit.getCertDocEdit(), signing);
        EXPECT_EQ(info.getDocEdit(), edit);
    }
}

// The second call asks for other passwords, allows printing and forbids editing. None of this may
// take effect, since the first signature covers the file as it was encrypted.
TEST(ProtectedSigning, ASecondSignatureLeavesTheProtectionAlone) {
    for (const char* user : {"user", ""}) {
        SCOPED_TRACE(user);
        const std::string once = sign(sourceOf(6), {.settings = protectedBy(user, "owner", PRINT_NONE)});
        const std::string twice =
            sign(once, {.field = "Second",
                        .password = user,
                        .settings = protectedBy("other", "another", PRINT_ALL, EDIT_NONE)});
        EXPECT_EQ(complaintsAbout(twice, 2, user), "");
        // Comparing the whole report of qpdf covers the method and all permissions at once, and it
        // also shows that the old password still opens the file.
        EXPECT_EQ(encryptionOf(twice, user), encryptionOf(once, user));
        QmCertInfos recipients;
        recipients.add(certInfo(TestPki::signer()));
        // Recipients can't be added to a signed file that is protected by passwords. This must be
        // refused with 174 and not silently ignored, whether or not a user password is set.
        EXPECT_EQ(codeOf([&] {
                      sign(once, {.field = "Second",
                                  .password = user,
                                  .settings = QmFileInfo(),
                                  .recipients = &recipients});
                  }),
                  174);
    }
}

// After an output, the open document has the protection of this output. The next output keeps this
// protection, unless its settings ask for another one.
TEST(ProtectedSigning, LaterOutputsKeepWhatAnEarlierOneGot) {
    const std::string source = protectPdf(sourceOf(6), "user", "owner", {"128", "--print=none"});
    const std::string kept = protectionOf(source, "owner");
    // A fresh QmFileInfo has no passwords and encryption not switched off, and so it removes a
    // protection. In contrast, plain() asks for no change and keeps what the document has.
    // `asRead` carries the settings of the source, which bring the original protection back.
    const QmFileInfo asRead = infoOf(source, "user"), removed, changed = protectedBy("user", "other");
    // `password` opens the second output and `protection` describes it. After "changed" it is
    // "other", the new owner password. When the settings of the source return, it is "owner"
    // again.
    const struct {
        const char* what;
        QmFileInfo first, second;
        const char* password;
        std::string protection;
    } cases[] = {
        {"kept", plain(), plain(), "owner", kept},
        {"removed, then kept", removed, plain(), "", "plain"},
        {"changed, then kept", changed, plain(), "other", "R4 P-4 owner"},
        {"removed, then as in the source", removed, asRead, "owner", kept},
        {"changed, then as in the source", changed, asRead, "owner", kept},
    };
    for (const auto& [what, first, second, password, protection] : cases) {
        SCOPED_TRACE(what);
        SigningToolkit toolkit(source, "owner");
        std::ostringstream other, output;
        // The contents of the first output aren't looked at. What counts is its effect on the open
        // document, from which the same toolkit writes the second output.
        toolkit.outputDigsign(other, first, nullptr);
        toolkit.outputDigsign(output, second, nullptr);
        EXPECT_EQ(protectionOf(output.str(), password), protection);
    }
}

TEST(ProtectedSigning, LaterOutputsDontNeedTheRecipientsAnyMore) {
    SigningToolkit toolkit(sourceOf(6));
    std::stringstream first, second;
    {
        QmCertInfos recipients;
        recipients.add(certInfo(TestPki::secondSigner()));
        toolkit.outputDigsign(first, QmFileInfo(), &recipients);
    }
    // Neither these settings nor the null list name a recipient, and the source had no protection.
    // So the encryption of this output can only stem from the first one.
    toolkit.outputDigsign(second, plain(), nullptr);
    QmToolkit reader;
    EXPECT_EQ(codeOf([&] { reader.inputDigsign(second, certInfo(TestPki::secondSigner())); }), 0);
    EXPECT_EQ(codeOf([&] { reader.inputDigsign(second, certInfo(TestPki::signer())); }), 176);
}
