// The rights of people who open a protected document without the owner's password.
#include <gmock/gmock.h>

#include "operations/settings/fileInfo.h"
#include "operations/toolkit.h"
#include "pdfbase/security/contentSecurity.h"
#include "pdfbase/security/standardHandler.h"
#include "platform/hexText.h"
#include "signmodule/api/WynModuleImpl.h"
#include "signmodule/documents/documents.h"
#include "support/protectedPdf.h"

using namespace PdfDigSigSub;
using namespace QMPlexaCP;

namespace {

// Writes bytes as a PDF hexadecimal string, in which encrypted text needs no escaping whatever
// bytes it has: "AB" becomes <4142>.
std::string hexString(const std::string& bytes) {
    return "<" +
           quillmark::hexText({reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size()},
                              quillmark::HexCase::upper) +
           ">";
}

// Returns a protected document that opens without a password. It has an empty signature field "Customer", and
// its /P is exactly `permissions`. Other tools would correct this number, so the file is made here.
std::string formWith(int revision, std::int32_t permissions) {
    // Revision 2 goes with /V 1 and a key of 5 bytes, so /Length is 40. Revision 3 goes with /V 2
    // and 16 bytes, so /Length is 128.
    const int version = revision - 1;
    PDF_Base::PasswordEntries entries{.revision = revision,
                                      .keyLength = revision == 2 ? 5u : 16u,
                                      .permissions = permissions,
                                      .fileIdentifier = "identifier"};
    // The order matters. The file key is computed from the owner entry, the permissions and the
    // identifier, so the owner entry must be in place before fileKey() is called, and userEntry()
    // needs the finished key.
    entries.owner = ownerEntry(entries, "owner", "");
    const std::string key = fileKey(entries, "");
    // Strings in a protected document are encrypted with a key of the object that holds them. The
    // field is object 4, generation 0, so the key is made for these numbers. If the field got
    // another number below, its name would decrypt to something else and signExisting() wouldn't
    // find "Customer".
    const std::string name = PDF_Base::encryptContent(
        PDF_Base::ENCRYPT_RC4, PDF_Base::objectKey(key, 4, 0, PDF_Base::ENCRYPT_RC4), "Customer");
    PdfBuilder builder;
    builder.objects = {
        {1, "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>"},
        {2, "<</Type/Pages/Kids[3 0 R]/Count 1>>"},
        {3, "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Resources<<>>/Annots[4 0 R]>>"},
        {4, "<</Type/Annot/Subtype/Widget/FT/Sig/F 4/Rect[10 10 90 90]/P 3 0 R/T" + hexString(name) + ">>"}};
    // The identifier, /O and /U are written as they are, because readers need them before they
    // have a key. The identifier and /P must be the values that went into the key, or the empty
    // password wouldn't open the file.
    builder.trailer += "/ID[" + hexString(entries.fileIdentifier) + hexString(entries.fileIdentifier) +
                       "]/Encrypt<</Filter/Standard/V " + std::to_string(version) + "/R " +
                       std::to_string(revision) + "/Length " + std::to_string(entries.keyLength * 8) + "/P " +
                       std::to_string(permissions) + "/O" + hexString(entries.owner) + "/U" +
                       hexString(userEntry(entries, key)) + ">>";
    return builder.build();
}

// Offers the two ways to sign that need different rights: signNew() adds a field, and
// signExisting() fills in the field that formWith() made.
class Permissions : public Documents {
protected:
    // Passwords count only with encryption type 1, which is set as soon as one of them isn't
    // empty. A document that is signed twice needs another field name the second time, hence the
    // last parameter.
    Written signNew(const std::string& file, const char16_t* userPassword = u"",
                    const char16_t* ownerPassword = u"", const char16_t* field = u"Signature") const {
        SigningJob job(certificateOf(TestPki::signer()));
        job.settings.sigField.name = field;
        job.output.encryptionType = *userPassword || *ownerPassword ? 1 : 0;
        job.output.setUserPasswd(userPassword);
        job.output.setOwnerPasswd(ownerPassword);
        return add(file, job);
    }
    // The emptied name in the settings, together with fieldName, selects the existing field
    // instead of a new one. The defaults give an ordinary signature; the last check of
    // AreReadBitByBit passes 4 and 1 to certify the document against changes.
    Written signExisting(const std::string& file, int type = 3, int certified = 2) const {
        SigningJob job(certificateOf(TestPki::signer()));
        job.settings.sigField.name.clear();
        job.settings.signType = type;
        job.settings.mdpPermissionType = certified;
        job.fieldName = u"Customer";
        return add(file, job);
    }
    // The reason is kept in the fixture's module and not in the result, so it has to be read right
    // after the signing that it belongs to.
    std::string reason() const { return WynModuleImpl::getWynModuleImplPtr(module)->getErrorReason(); }
};

}  // namespace

TEST_F(Permissions, AreReadBitByBit) {
    constexpr int refused = WYN_ERROR_SIGN_INPUT;
    const struct {
        int revision;
        // The value of /P as a signed number. For example, -44 is 0xFFFFFFD4: the bits 0x8 and
        // 0x20 are missing but 0x100 is there, so a field can be filled in and none can be added.
        std::int32_t word;
        // The expected codes. A new field takes 0x8 and 0x20 together. For an existing field, 0x20
        // is enough, and so is 0x100 in revision 3 or 0x8 in revision 2. That is why 0x8 alone is
        // refused in revision 3 only.
        int newField, existingField;
        // What the toolkit reports for the same number. The bit 0x400 makes the difference between
        // EDIT_ALL and EDIT_ALL_BUT_ASSEMBLE, and it counts in revision 3 only: -1 has it in both
        // revisions.
        DOC_EDIT_TYPE edit;
    } cases[] = {
        // These permissions include all rights that signing needs. The reserved bits differ, because programs
        // don't agree on them.
        {3, -4, 0, 0, EDIT_ALL},
        {3, -1, 0, 0, EDIT_ALL},
        {3, 2147483644, 0, 0, EDIT_ALL},
        {2, -1, 0, 0, EDIT_ALL_BUT_ASSEMBLE},
        {2, 2147422012, 0, 0, EDIT_ALL_BUT_ASSEMBLE},
        {3, 0x28, 0, 0, EDIT_ALL_BUT_ASSEMBLE},
        {3, -1812, 0, 0, EDIT_ALL_BUT_ASSEMBLE},
        // These permissions allow people to sign in an existing field, but not to add a field.
        {3, -12, refused, 0, EDIT_FILL_IN_AND_ANNOTATE},
        {3, -44, refused, 0, EDIT_FILL_IN},
        {3, 0x20, refused, 0, EDIT_FILL_IN_AND_ANNOTATE},
        {3, 0x100, refused, 0, EDIT_FILL_IN},
        {3, 0x108, refused, 0, EDIT_FILL_IN},
        {2, 0x20, refused, 0, EDIT_FILL_IN_AND_ANNOTATE},
        {2, 0x8, refused, 0, EDIT_FILL_IN},
        // These permissions don't let anybody sign.
        {3, 0, refused, refused, EDIT_NONE},
        {3, -3904, refused, refused, EDIT_NONE},
        {3, ~0x528, refused, refused, EDIT_NONE},
        {3, 0x8, refused, refused, EDIT_NONE},
        {3, 0x408, refused, refused, EDIT_ASSEMBLE},
        {2, ~0x28, refused, refused, EDIT_NONE},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(std::to_string(expected.revision) + " " + std::to_string(expected.word));
        const std::string file = formWith(expected.revision, expected.word);
        EXPECT_EQ(signNew(file).code, expected.newField);
        // Starts from the unsigned file again, so the result doesn't depend on whether signNew()
        // was allowed.
        const Written existing = signExisting(file);
        EXPECT_EQ(existing.code, expected.existingField);
        if (existing.code == 0) {
            EXPECT_EQ(verify(existing.bytes), WYN_VERIFY_VALID);
        }
        std::istringstream input(file);
        QmFileInfo info;
        // The empty password opens the file as a user and not as its owner, so the rights reported
        // are the restricted ones.
        QmToolkit().getFileInfo(input, "", info);
        EXPECT_EQ(info.getDocEdit(), expected.edit);
    }
    // The author has certified this document so that nobody may change it. The permissions don't matter then.
    const Written certified = signExisting(formWith(3, -4), 4, 1);
    ASSERT_EQ(certified.code, 0);
    // The number -4 includes every right that signing needs. The code therefore has to be the one
    // for a field that can't be created, and not WYN_ERROR_SIGN_INPUT, which the refused rows
    // above expect.
    EXPECT_EQ(signNew(certified.bytes).code, WYN_ERROR_CREATE_FIELD);
}

TEST_F(Permissions, AreNoReasonWhereAPasswordIsMissing) {
    // The documents are made from left to right, and isSigned is made from forBoth, so forBoth
    // must stay in front of it. Its field is called "First" because the loop adds one with the
    // default name.
    const std::string forBoth = protectPdf(plain, "user", "owner"), forOwner = protectPdf(plain, "", "owner"),
                      forAll = protectPdf(plain, "same", "same"),
                      forReading = protectPdf(plain, "same", "same", {"128", "--modify=none"}),
                      isSigned = signNew(forBoth, u"user", u"owner", u"First").bytes;
    const struct {
        const char* what;
        // The results of formWith() are temporary strings. They live as long as the table only
        // because braces bind them directly to this reference; with a constructor in the struct
        // they would be gone before the loop.
        const std::string& file;
        const char16_t *user, *owner;
        const char* reason;  // null when the document is signed, and needs a password as before
    } cases[] = {
        {"no password", forBoth, u"", u"", "The document needs a password."},
        {"only the user's password", forBoth, u"user", u"", "signing it takes both."},
        {"the user's password, given as the owner's", forBoth, u"", u"user",
         "The password isn't that of the document's owner."},
        {"only the owner's password", forBoth, u"", u"owner", "signing it takes both."},
        {"the user's password, and a new one for the owner", forBoth, u"user", u"new",
         "a new password takes that of its owner."},
        {"two wrong passwords", forBoth, u"wrong", u"new", "The password doesn't open the document."},
        {"both passwords", forBoth, u"user", u"owner", nullptr},
        {"only the owner's password, for a signed document", isSigned, u"", u"owner", nullptr},
        {"a wrong password for the owner", forOwner, u"", u"wrong", "isn't that of the document's owner."},
        {"a new password for the user, without the owner's", forOwner, u"new", u"",
         "a new password takes that of its owner."},
        {"the document's only password, given as the owner's", forAll, u"", u"same", nullptr},
        {"the document's only password, given as the user's", forAll, u"same", u"", nullptr},
        {"the document's only password, given twice", forAll, u"same", u"same", nullptr},
        {"the only password of a document without permissions", forReading, u"same", u"", nullptr},
        {"permission to fill in forms only", formWith(3, -44), u"", u"", "forbid new fields. An empty one"},
        {"no permissions", formWith(3, -3904), u"", u"", "The document's permissions forbid the change."},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        const Written written = signNew(test.file, test.user, test.owner);
        EXPECT_EQ(written.code, test.reason ? WYN_ERROR_SIGN_INPUT : 0);
        // Every text contains the empty string, so the reason isn't checked for a document that
        // was signed.
        EXPECT_THAT(reason(), testing::HasSubstr(test.reason ? test.reason : ""));
        if (!test.reason) {
            EXPECT_EQ(protectionOf(written.bytes, ""), "closed");
        }
    }
}

// A service that takes the password away from one document must not open those of its next customers.
TEST_F(Permissions, ToOpenAreOnlyWidenedForOneDocument) {
    const std::string closed = protectPdf(plain, "user", "owner");
    // The wish is given to the module and not to a job, so it has to come before the signing, and
    // it could outlast it.
    WynModuleImpl::getWynModuleImplPtr(module)->removeUserPassword();
    const Written open = signNew(closed, u"", u"owner");
    ASSERT_EQ(open.code, 0);
    EXPECT_NE(protectionOf(open.bytes, ""), "closed");
    // The same file and the same password as before. Now the call is refused like any that lacks
    // the user's password, which shows that the first signing used up the wish.
    EXPECT_EQ(signNew(closed, u"", u"owner").code, WYN_ERROR_SIGN_INPUT);
}
