/*
 * Checks the encryption of saved files, with passwords and with the certificates of recipients.
 * The settings go into the editor with SetEncryptionTD(), and the saved file is opened again with
 * a right, a wrong or no key. What GetEncryptionTD() finds is compared with what was asked for,
 * and qpdf serves as a second reader. The last test combines protection with signing, first in a
 * full save and then in an update.
 */
#include <gmock/gmock.h>

#include <algorithm>

#include "openForm.h"
#include "support/pdfBuilder.h"
#include "support/qpdfCheck.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace PDF_Acroform;
using namespace PDF_Base;

namespace {

// The passwords must fit into the arrays of the structure. An empty view copies nothing and leaves
// its password as the structure was created.
B_EncryptionTD passwords(std::string_view owner, std::string_view user, PdfCommon::DeniedRights denied = {}) {
    B_EncryptionTD encryption;
    std::copy(owner.begin(), owner.end(), encryption.ownerPassword);
    std::copy(user.begin(), user.end(), encryption.userPassword);
    encryption.denied = denied;
    encryption.keyLength = 128;
    encryption.method = 2;
    return encryption;
}

// The password may be the one of the owner or of the user. For a file without encryption, the
// tests pass an empty one.
std::string securityOf(const std::string& file, const std::string& password) {
    const TemporaryFolder folder;
    writeFile(folder.file("file.pdf"), file);
    return runTool({"qpdf", "--show-encryption", "--password=" + password, folder.file("file.pdf")}).output;
}

}  // namespace

TEST(Security, EachOutputHasWhatWasAskedLast) {
    const OpenForm form(PdfBuilder::withPages(1).build());
    const TestIdentity& reader = TestPki::signer();
    const TestIdentity& printer = TestPki::secondSigner();
    // The two recipients get different rights in the same file: the first may not print or modify,
    // and the second is denied nothing.
    B_RecipientTD recipients[2] = {{reader.certificateHandle(), {}}, {printer.certificateHandle(), {}}};
    recipients[0].denied.print = recipients[0].denied.modify = 1;
    B_EncryptionTD forRecipients;
    forRecipients.mode = B_EncryptionTD::RECIPIENTS;
    forRecipients.method = 2;
    forRecipients.recipients = recipients;
    forRecipients.recipientCount = 2;
    const B_EncryptionTD nothing;
    PdfCommon::DeniedRights noCopy;
    noCopy.copy = 1;

    // The second round repeats the settings after an output without encryption. So each kind of
    // output also follows another one, and anything left over from the output before would show.
    for (int round = 0; round < 2; ++round) {
        ASSERT_TRUE(form->SetEncryptionTD(forRecipients));
        const std::string sealed = form.save(false);
        EXPECT_EQ(OpenForm(sealed).state, FORM_NEEDS_KEY);
        // The expired identity isn't among the recipients, so its key must not open the file any
        // more than no key does.
        EXPECT_EQ(OpenForm(sealed, TestPki::expired()).state, FORM_NEEDS_KEY);
        // Both open the same bytes, but each must find the rights that were set for its own
        // certificate.
        for (const auto& [identity, denied] : {std::pair(&reader, recipients[0].denied), {&printer, {}}}) {
            const OpenForm opened(sealed, *identity);
            B_EncryptionTD found;
            ASSERT_EQ(opened.state, FORM_OPEN);
            EXPECT_TRUE(opened->GetEncryptionTD(found));
            EXPECT_EQ(found.denied, denied);
            EXPECT_EQ(found.mode, B_EncryptionTD::RECIPIENTS);
        }

        ASSERT_TRUE(form->SetEncryptionTD(passwords("owner", "user", noCopy)));
        const std::string locked = form.save(false);
        EXPECT_EQ(OpenForm(locked).state, FORM_NEEDS_PASSWORD);
        EXPECT_EQ(OpenForm(locked, "wrong").state, FORM_NEEDS_PASSWORD);
        // Opened with the password of the owner, the file also reveals the password of the user,
        // which is compared below.
        const OpenForm opened(locked, "owner");
        B_EncryptionTD found;
        EXPECT_TRUE(opened->GetEncryptionTD(found));
        EXPECT_EQ(found.denied, noCopy);
        EXPECT_STREQ(reinterpret_cast<const char*>(found.userPassword), "user");
        // Only copying was denied. So qpdf must report that extracting is not allowed, while
        // printing stays allowed.
        EXPECT_THAT(
            securityOf(locked, "user"),
            testing::AllOf(testing::HasSubstr("R = 4"), testing::HasSubstr("extract for any purpose: not"),
                           testing::HasSubstr("print high resolution: allowed")));

        // A structure with its default values turns the encryption off, even after the two
        // protected outputs.
        ASSERT_TRUE(form->SetEncryptionTD(nothing));
        EXPECT_THAT(securityOf(form.save(false), ""), testing::HasSubstr("not encrypted"));
    }
}

// When only a user password is given, it also becomes the owner password. With an empty owner password,
// everybody could open the document as its owner.
TEST(Security, AUserPasswordAloneIsAlsoTheOwners) {
    const OpenForm form(PdfBuilder::withPages(1).build());
    form->SetEncryptionTD(passwords("", "user"));
    const std::string locked = form.save(false);
    EXPECT_EQ(OpenForm(locked).state, FORM_NEEDS_PASSWORD);
    // No password is passed here. If the owner password had stayed empty, qpdf could open the file
    // with it, and this error would be missing.
    EXPECT_THAT(checkedByQpdf(locked).errors, testing::HasSubstr("invalid password"));
    expectClean(locked, "user");
}

TEST(Security, ProtectedDocumentsAreSigned) {
    const OpenForm form(PdfBuilder::withPages(1).build());
    form->SetEncryptionTD(passwords("owner", "user"));
    CSigField& field = form.newField(u"one");
    beginSignature(field);
    // The source has no encryption, so the whole file is written anew. An update would leave the
    // old objects as they are, unencrypted.
    const std::string once = form.sign(field, false);
    EXPECT_EQ(checkedSignatures(once, "user"), "one, whole file: valid");

    // An update keeps the passwords of its source, even when other passwords are asked for.
    const OpenForm next(once, "user");
    next->SetEncryptionTD(passwords("other", "another"));
    CSigField& second = next.newField(u"two");
    beginSignature(second);
    const std::string twice = next.sign(second);
    // The file still opens with "user" and not with "another". The first signature stays valid
    // because the update only adds bytes behind it, but it no longer covers the whole file.
    EXPECT_EQ(checkedSignatures(twice, "user"), "one: valid\ntwo, whole file: valid");
    expectClean(twice, "user");
}
