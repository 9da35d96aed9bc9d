// These tests check the pages of the settings window: how they show and store values, and what their buttons
// do.
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <QClipboard>
#include <QComboBox>
#include <QGuiApplication>
#include <QImage>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QTreeWidget>

#include "apps/setting/CCertInfoPage.h"
#include "apps/setting/COutputInfoPage.h"
#include "apps/setting/CPermissionDialog.h"
#include "apps/setting/CSignInfoPage.h"
#include "apps/setting/CVerifyInfoPage.h"
#include "apps/setting/ImprintView.h"
#include "platform/keystore/keyStore.h"
#include "settingsUser.h"
#include "support/runTool.h"
#include "support/windows/layoutFaults.h"

using namespace PdfDigSigSub;
using namespace quillmark::setting;

namespace {

// Gives each test its own user and its own module. `user` is declared before `module` so that it
// exists when the constructor loads the settings, and it is destroyed after the module.
class SettingPages : public testing::Test {
protected:
    SettingPages() { module.load(); }
    const SettingsUser user;
    WynModuleImpl module;
};

bool isEnabled(const QWidget& page, const char* name) {
    return control(page, name).isEnabled();
}

// Returns the texts of the recipients from top to bottom, so that tests can compare their order as
// well as their number.
std::vector<std::string> linesOf(const QWidget& page) {
    std::vector<std::string> lines;
    const auto& list = control<QListWidget>(page, "recipients");
    for (int row = 0; row < list.count(); ++row) {
        lines.push_back(list.item(row)->text().toStdString());
    }
    return lines;
}

}  // namespace

// Each case is stored, shown by a new page, and stored again without a change. The page splits the
// type into two lists. Type 4 with permission 3, for example, shows purpose 4 and digest 1. For
// the types 2, 4 and 6 the purpose entry is the permission plus one; the types 1, 3 and 5 show
// entry 1 whatever the permission is.
TEST_F(SettingPages, TypesOfSignaturesComeBack) {
    struct Case {
        int type, permission, purposeEntry, digestEntry;
    };
    // An entry of -1 means that the list shows nothing, because the number is unknown to the page.
    // Storing must then keep the old number: type 99 has to come back as 99. In the last case only
    // the permission is unknown, so the digest is still shown.
    const Case cases[] = {{0, 2, 0, 1}, {1, 2, 1, 0},    {2, 1, 2, 0},    {2, 2, 3, 0},
                          {2, 3, 4, 0}, {3, 2, 1, 1},    {4, 3, 4, 1},    {5, 2, 1, 2},
                          {6, 1, 2, 2}, {99, 1, -1, -1}, {-1, 1, -1, -1}, {4, 9, -1, 1}};
    for (const Case& one : cases) {
        WynSignInfo info;
        info.signType = one.type;
        info.mdpPermissionType = one.permission;
        module.setSignInfo(u"default", info);
        CSignInfoPage page(module, -1);
        page.show();
        EXPECT_EQ(control<QComboBox>(page, "type").currentIndex(), one.purposeEntry) << one.type;
        EXPECT_EQ(control<QComboBox>(page, "digest").currentIndex(), one.digestEntry) << one.type;
        EXPECT_EQ(isEnabled(page, "appearance"), one.type != 0);
        page.storeSetting();
        module.getSignInfo(u"default", info);
        EXPECT_EQ(std::pair(info.signType, info.mdpPermissionType), std::pair(one.type, one.permission));
    }
}

TEST_F(SettingPages, TimeStampsDecideWhatIsAsked) {
    CSignInfoPage page(module, -1);
    page.show();
    const auto enabled = [&] {
        return std::tuple(isEnabled(page, "url"), isEnabled(page, "user"), isEnabled(page, "password"));
    };
    EXPECT_EQ(enabled(), std::tuple(false, false, false));
    choose(page, "timeStamp", 1);
    EXPECT_EQ(enabled(), std::tuple(true, true, true));

    const EnvironmentVariable japanese("LC_ALL", "ja_JP.UTF-8");
    // The page is built anew under the Japanese locale, which offers further kinds of time stamps.
    // The entries 3 and 4 ask for a user but not for both fields in the same words: entry 4 turns
    // the label into one for a license.
    CSignInfoPage japanesePage(module, -1);
    japanesePage.show();
    choose(japanesePage, "timeStamp", 3);
    EXPECT_FALSE(isEnabled(japanesePage, "url"));
    EXPECT_TRUE(isEnabled(japanesePage, "user"));
    choose(japanesePage, "timeStamp", 4);
    EXPECT_EQ(control<QLabel>(japanesePage, "userLabel").text(), QStringLiteral("ライセンス(&U):"));
    japanesePage.storeSetting();
    WynSignInfo info;
    module.getSignInfo(module.getSignSelectName(), info);
    // The position in the list is not the number that is stored: entry 4 becomes type 11.
    EXPECT_EQ(info.timestampType, 11);
}

// Goes through all 54 combinations of the three groups, each with and without a value for the
// restriction. The largest one adds 0x528, 0x804 and 0x210 to the base, which together are 0xF3C.
// The dialog is never shown, so this checks only that reading its controls gives back what the
// constructor put into them.
TEST_F(SettingPages, PermissionsComeBack) {
    for (const int changes : {0, 0x400, 0x100, 0x120, 0x528, 0x28}) {
        for (const int printing : {0, 0x4, 0x804}) {
            for (const int reading : {0, 0x200, 0x210}) {
                const int bits = WYN_PERMIT_NOTHING | changes | printing | reading;
                for (const std::optional<bool> restricted : {std::optional<bool>(), std::optional(true)}) {
                    const Permissions shown =
                        CPermissionDialog({restricted, bits}, {}, nullptr).permissions();
                    EXPECT_EQ(shown.bits, bits);
                    EXPECT_EQ(shown.isRestricted, restricted);
                }
            }
        }
    }
}

TEST_F(SettingPages, PasswordsCanBeTypedAgain) {
    WynOutputInfo info;
    info.encryptionType = 1;
    info.setUserPasswd(u"stored");
    module.setOutputInfo(u"default", info);
    COutputInfoPage page(module, -1);
    page.show();
    auto& field = control<QLineEdit>(page, "userPassword");
    // Asking to see the passwords does not uncover a stored one. The field stays masked until its
    // text has been replaced, which the paste below does.
    press(page, "showPasswords");
    EXPECT_EQ(field.echoMode(), QLineEdit::Password);
    page.activateWindow();
    field.setFocus();
    QCoreApplication::processEvents();
    // The rest works on the field as a user would, so the test stops here if the window system has
    // not given it the focus.
    ASSERT_TRUE(field.hasFocus());
    // The line breaks around the text must not end up in the password. "store" is also shorter
    // than "stored" on purpose of the check after the undo: finding "stored" there could only mean
    // that the old password has come back.
    QGuiApplication::clipboard()->setText(QStringLiteral("\r\nstore\r\n"));
    field.paste();
    EXPECT_EQ(field.echoMode(), QLineEdit::Normal);
    field.undo();
    EXPECT_FALSE(field.text().contains(QStringLiteral("stored")));
    field.clear();
    field.paste();
    press(page, "showPasswords");
    EXPECT_EQ(field.echoMode(), QLineEdit::Password);
    page.storeSetting();
    module.getOutputInfo(u"default", info);
    EXPECT_TRUE(info.getUserPasswd() == u"store");
}

// The first press takes the password away and the second puts it back. The page stores its setting
// in between, so the module holds an empty password by then, and "secret" can come back only if
// the page itself has kept it.
TEST_F(SettingPages, APasswordTakenAwayAndPutBackIsTheSame) {
    WynOutputInfo info;
    info.encryptionType = 1;
    info.setOwnerPasswd(u"secret");
    module.setOutputInfo(u"default", info);
    COutputInfoPage page(module, -1);
    page.show();
    for (const bool isThere : {false, true}) {
        press(page, "hasOwnerPassword");
        page.storeSetting();
        module.getOutputInfo(u"default", info);
        EXPECT_TRUE(info.getOwnerPasswd() == (isThere ? u"secret" : u""));
    }
}

// The page knows three kinds of protection: 0 is none, 1 is passwords, and 2 is certificates. It shows any
// other number as certificates.
TEST_F(SettingPages, AnUnknownProtectionBecomesTheOneThatIsShown) {
    WynOutputInfo info;
    info.encryptionType = 7;
    module.setOutputInfo(u"default", info);
    COutputInfoPage page(module, -1);
    page.show();
    page.storeSetting();
    module.getOutputInfo(u"default", info);
    EXPECT_EQ(info.encryptionType, 2);
}

TEST_F(SettingPages, BitsComeBack) {
    const std::string fingerprint = user.makeCertificate("Ann");
    // One bit at a time, from 1 to 0x80, so that a control that is tied to the wrong bit, or a bit
    // that is dropped, shows up by its value. The page is created after the setting is stored
    // because it has to start from that value.
    for (unsigned int bit = 1; bit <= 0x80; bit *= 2) {
        WynCertInfo info;
        info.textFlag = bit;
        module.setCertInfo(u"default", info);
        CCertInfoPage page(module, -1);
        page.show();
        page.storeSetting();
        module.getCertInfo(u"default", info);
        EXPECT_EQ(info.textFlag, bit);
    }
    for (unsigned int bit = 1; bit <= 0x10; bit *= 2) {
        module.setDefaultCertFlag(bit, bit);
        CVerifyInfoPage page(module);
        page.show();
        page.storeSetting();
        // The date flag is the exception: the call with false gives 0 for it, while the call with
        // true returns it like the other flags.
        EXPECT_EQ(module.getDefaultCertFlag(false), bit == WYN_VERIFY_DATE ? 0 : bit);
        EXPECT_EQ(module.getDefaultCertFlag(true), bit);
    }
}

TEST_F(SettingPages, NamesAreAddedResetAndDeleted) {
    CSignInfoPage page(module, 7);  // no setting has the position 7, so the page shows the first one
    page.show();
    // The last setting that is left cannot be deleted. The same check after the deletion below
    // shows that the button goes back to this state.
    EXPECT_FALSE(isEnabled(page, "deleteName"));
    // Answers the dialog for a new name. The OK button has to be disabled while the name is still
    // empty.
    const auto name = [](const char16_t* text) -> Answers::Answer {
        return [text](QWidget& dialog) {
            EXPECT_FALSE(isEnabled(dialog, "id1"));
            type(dialog, "name", QString::fromUtf16(text));
            press(dialog, "id1");
        };
    };
    // The order follows the presses below. The first name is new. The second exists already, and
    // the question about it is cancelled. The third is the same name again, this time confirmed.
    // The message belongs to the deletion. The percent sign and the tag in the first name are to
    // be taken as plain text.
    Answers answers({name(u"契約 %s <b>"), name(u"default"), pressCancel, name(u"default"), pressOk,
                     readMessage(QStringLiteral("Delete setting name default\ndo you agree?"))});
    type(page, "reason", QStringLiteral("old"));
    press(page, "addName");
    // The page has moved on to the new setting, which starts empty. "old" went into "default" on
    // the way, as the check after the next press shows.
    EXPECT_EQ(control<QLineEdit>(page, "reason").text(), QString());
    type(page, "reason", QStringLiteral("new"));
    WynSignInfo info;
    press(page, "addName");
    module.getSignInfo(u"default", info);
    EXPECT_TRUE(info.reason == u"old");
    // Confirming the name of an existing setting resets it, so the reason "old" is gone from
    // "default". The page now shows that setting, and the deletion therefore asks about "default".
    press(page, "addName");
    module.getSignInfo(u"default", info);
    EXPECT_TRUE(info.reason.empty());
    press(page, "deleteName");
    EXPECT_FALSE(isEnabled(page, "deleteName"));
    // With "default" deleted, the page falls back to the setting that was added first, which still
    // has the text typed into it.
    EXPECT_EQ(control<QLineEdit>(page, "reason").text(), QStringLiteral("new"));
}

TEST_F(SettingPages, ACertificateIsChosenFromStoreOrFile) {
    CCertInfoPage page(module, -1);
    page.show();
    EXPECT_FALSE(isEnabled(page, "file"));
    // A certificate without its key cannot sign, so choosing it from the store leads to the
    // message and leaves the page as it was, with the file button disabled.
    user.stores.put("MY", TestPki::signer());  // the certificate without its key
    const std::string file = user.folder.file("me & you.p12");
    // The content is no certificate, yet the file is accepted as the choice. Only the details and
    // the name are missing, which is why the button is disabled and the placeholder is shown.
    writeFile(file, "anything");
    Answers answers({[](QWidget& chooser) { press(chooser, "id1"); },
                     readMessage(QStringLiteral("Cannot use or display the certificate")),
                     giveFiles({file})});
    press(page, "fromStore");
    EXPECT_FALSE(isEnabled(page, "file"));
    press(page, "fromFile");
    EXPECT_TRUE(isEnabled(page, "file"));
    EXPECT_FALSE(isEnabled(page, "showDetails"));
    EXPECT_EQ(control<QLabel>(page, "shownName").accessibleName().toStdString(), "<Certificate Common Name>");
    WynCertInfo info;
    // The page is not told to store its setting here, so the choice of the file alone must have
    // brought the path into the module. The ampersand in the file name has to arrive unchanged.
    module.getCertInfo(u"default", info);
    EXPECT_EQ(toQString(info.certDefine.filePath).toStdString(), file);
    EXPECT_TRUE(info.certDefine.fingerPrint.empty());
}

TEST_F(SettingPages, AFileFromAnAuthorityIsImportedIntoTheStore) {
    CCertInfoPage page(module, -1);
    page.show();
    const std::string file = user.folder.file("Ähm.p12");
    // The file holds a key with its certificate and, in addition, the certificate of the
    // authority. The password has an accent, so it also has to be encoded in the same way on both
    // sides.
    writeFile(file, makePkcs12(TestPki::signer(), "sécret", {&TestPki::intermediate()}));
    // Tries the password without the accent first. The dialog must survive the message about it,
    // so that the second attempt needs no new choice of the file.
    const auto import = [&](QWidget& dialog) {
        EXPECT_FALSE(isEnabled(dialog, "id1"));
        press(dialog, "browse");
        type(dialog, "password", QStringLiteral("secret"));
        press(dialog, "id1");
        EXPECT_TRUE(dialog.isVisible());
        type(dialog, "password", QStringLiteral("sécret"));
        press(dialog, "id1");
    };
    const auto wrong =
        readMessage(QStringLiteral("The password is wrong, or the file holds no key with its certificate."));
    // The list of certificates is answered twice: first to start the import, and after the import
    // to choose from it. The file chooser and the message come from within the import dialog.
    Answers answers({[](QWidget& list) { press(list, "import"); }, import, giveFiles({file}), wrong,
                     [](QWidget& list) {
                         // One entry, although the file held two certificates: the authority has
                         // no key and goes to the address book, as the end of the test checks.
                         EXPECT_EQ(control<QTreeWidget>(list, "id1046").topLevelItemCount(), 1);
                         press(list, "id1");
                     }});
    press(page, "fromStore");
    EXPECT_TRUE(isEnabled(page, "showDetails"));
    const quillmark::KeyStore others(quillmark::StoreKind::addressBook);
    EXPECT_TRUE(others.contains(*TestPki::intermediate().certificate));
}

TEST_F(SettingPages, GraphicsKeepTheirKindAndPath) {
    WynCertInfo info;
    // The page needs a certificate before it lets anybody choose a picture. Any path will do for
    // that.
    info.certDefine.filePath = u"/me.p12";
    module.setCertInfo(u"default", info);
    CCertInfoPage page(module, -1);
    page.show();
    const std::string pdf = user.folder.file("SEAL.PDF");
    writeFile(pdf, "%PDF");
    // Two answers for three presses of the button. The first closes the chooser without a file,
    // and "noGraphic" stays checked. The third press finds no answer left, so it must reuse the
    // path that the page remembers instead of asking again.
    Answers answers({[](QWidget& dialog) { dialog.close(); }, giveFiles({pdf})});
    press(page, "file");
    EXPECT_TRUE(control<QAbstractButton>(page, "noGraphic").isChecked());
    press(page, "file");
    const auto stored = [&] {
        page.storeSetting();
        module.getCertInfo(u"default", info);
        return std::pair(info.graphicType, toQString(info.filePath).toStdString());
    };
    // Kind 4 stands for the PDF file, which shows that the suffix is recognised in capital
    // letters, too.
    EXPECT_EQ(stored(), std::pair(4, pdf));
    press(page, "commonName");
    // Choosing the name as the graphic changes the kind to 2 but keeps the path, which is what
    // makes the last step possible.
    EXPECT_EQ(stored(), std::pair(2, pdf));
    press(page, "file");
    EXPECT_EQ(stored(), std::pair(4, pdf));
}

TEST_F(SettingPages, RecipientsComeFromFilesAndKeepTheirOrder) {
    std::vector<std::string> files;
    int number = 0;
    for (const TestIdentity* identity :
         {&TestPki::root(), &TestPki::intermediate(), &TestPki::signer(), &TestPki::secondSigner()}) {
        files.push_back(user.folder.file(std::to_string(++number) + ".cer"));
        // The files alternate between the two encodings: 1.cer and 3.cer are PEM, 2.cer and 4.cer
        // are DER. Both have to be read under the same suffix.
        writeFile(files.back(), number % 2 == 0 ? identity->certificateDer() : identity->certificatePem());
    }
    const std::string text = user.folder.file("text.cer");
    writeFile(text, "no certificate");
    COutputInfoPage page(module, -1);
    page.show();
    const auto change = [](QWidget& dialog) {
        press(dialog, "restricts");
        choose(dialog, "printing", 1);
        press(dialog, "id1");
    };
    // The first answer cancels the window that opens by itself. The next choice holds two
    // unreadable files around a good one: the good one is added, and a single message covers the
    // other two.
    Answers answers(
        {pressCancel, giveFiles({text, files[0], text}),
         readMessage(QStringLiteral("Cannot open the file\nPlease confirm file format or password")),
         giveFiles({files[1], files[2], files[3]}), change});
    press(page, "byCertificates");  // the list is empty, so a certificate is asked for at once
    press(page, "addFiles");
    EXPECT_EQ(linesOf(page).size(), 1U);
    press(page, "addFiles");
    const std::vector<std::string> four = linesOf(page);
    // The rows up to 3 are used below, so the test cannot go on with fewer.
    ASSERT_EQ(four.size(), 4U);

    auto& list = control<QListWidget>(page, "recipients");
    EXPECT_EQ(list.selectedItems().size(), 3);  // the new ones
    EXPECT_FALSE(list.item(0)->isSelected());
    list.clearSelection();
    EXPECT_FALSE(isEnabled(page, "recipientPermissions"));
    list.item(1)->setSelected(true);
    list.item(2)->setSelected(true);
    // Two recipients are selected. Permissions can be set for both at once, but details are shown
    // for one at a time.
    EXPECT_FALSE(isEnabled(page, "showRecipient"));
    press(page, "recipientPermissions");
    page.storeSetting();
    WynOutputInfo info;
    module.getOutputInfo(u"default", info);
    std::vector<int> permissions;
    for (int index = 0; index < info.getCertsNum(); ++index) {
        permissions.push_back(info.getCerts(index)->userAccessPermissions - WYN_PERMIT_NOTHING);
        EXPECT_EQ(info.getCerts(index)->uapUse, index == 1 || index == 2 ? 1 : 0);
    }
    // Only the rows 1 and 2 were selected, so only they have the bit 4, which is printing entry 1,
    // on top of the base value. The others keep the base value and have `uapUse` 0.
    EXPECT_EQ(permissions, (std::vector<int>{0, 4, 4, 0}));
    press(page, "deleteRecipients");
    EXPECT_EQ(linesOf(page), (std::vector<std::string>{four[0], four[3]}));
    // The rows 1 and 2 are gone, and the former row 3 has moved up to row 1.
    EXPECT_TRUE(list.item(1)->isSelected());  // the neighbour of those that were deleted
}

TEST_F(SettingPages, AuthoritiesAreNoRecipientsUnlessTheyHaveAKeyHere) {
    // Issues a certificate with a chosen name and end. Without an issuer it signs itself. The
    // stored key is the same for each of them, so they differ in name, date and issuer but not in
    // the key.
    const auto issue = [&](const std::string& name, const char* end, const TestIdentity* issuer = nullptr) {
        return issueCertificate({.subject = {{"C", "JP"}, {"O", "QuillMark Tests"}, {"CN", name}},
                                 .issuer = issuer,
                                 .notAfter = end,
                                 .storedKey = "secondSigner"});
    };
    const TestIdentity owner = issue("Owner", "20310101000000Z");
    for (const TestIdentity* own : {&owner, &TestPki::signer()}) {
        ASSERT_TRUE(
            quillmark::KeyStore(quillmark::StoreKind::personal).add(*own->certificate, own->key.get()));
    }
    for (const TestIdentity* authority : {&TestPki::root(), &TestPki::intermediate()}) {
        user.stores.put("ADDRESSBOOK", *authority);
    }
    COutputInfoPage page(module, -1);
    page.show();
    std::vector<std::string> offered;
    // Keeps the heading of the list first and then a line for each row, made of the columns 0 and
    // 2: the name and the last day. Each dialog replaces what the one before has left.
    const auto read = [&](QWidget& dialog) {
        EXPECT_EQ(layoutFaults(dialog), std::vector<std::string>());
        offered = {control<QLabel>(dialog, "id1045").text().toStdString()};
        const auto& list = control<QTreeWidget>(dialog, "id1046");
        for (int row = 0; row < list.topLevelItemCount(); ++row) {
            const QTreeWidgetItem& item = *list.topLevelItem(row);
            offered.push_back((item.text(0) + u' ' + item.text(2)).toStdString());
        }
        pressCancel(dialog);
    };
    Answers answers({read, read, read});
    press(page, "byCertificates");
    // The address book holds just two authorities at this point, and neither is offered. What
    // remains is the heading, which points to the button for files.
    EXPECT_THAT(offered, testing::ElementsAre(testing::HasSubstr("\"File...\"")));

    // Ann has renewed the certificate that she issued to herself, and has signed one for a guest. Somebody
    // has the name of an authority.
    const TestIdentity ann = issue("Ann", "20330101000000Z");
    user.stores.put("ADDRESSBOOK", issue("Ann", "20300101000000Z"));
    user.stores.put("ADDRESSBOOK", ann);
    user.stores.put("ADDRESSBOOK",
                    issueCertificate({.subject = {{"CN", "Guest"}}, .issuer = &ann, .storedKey = "expired"}));
    user.stores.put("ADDRESSBOOK", issue("Test Intermediate", "20310101000000Z", &TestPki::intermediate()));
    user.stores.put(
        "ADDRESSBOOK",
        issueCertificate({.subject = {{"CN", "Customer"}}, .issuer = &owner, .storedKey = "expired"}));
    // Rows are sorted by name, and the later date comes first for the same name: Ann 2033 stands
    // before Ann 2030 although it was added second. Having signed the guest's certificate does not
    // make Ann an authority. The real intermediate is still left out; the entry with its name is
    // the certificate that ends in 2031.
    press(page, "addOthers");
    EXPECT_THAT(offered,
                testing::ElementsAre("Select certificate of other trusted individuals", "Ann 2033-01-01",
                                     "Ann 2030-01-01", testing::StartsWith("Customer "),
                                     testing::StartsWith("Guest "), "Test Intermediate 2031-01-01"));
    // Owner has issued a certificate as well, but its key is in the personal store, so it is
    // offered among the user's own.
    press(page, "addOwn");
    EXPECT_THAT(offered,
                testing::ElementsAre(testing::_, "Owner 2031-01-01", testing::StartsWith("Test Signer ")));
}

TEST_F(SettingPages, DetailsTellWhoseCertificateItIsAndWhichAuthorityIsMissing) {
    std::string line;
    // Saves the certificate as the only recipient, opens a new page on it, and reads one item of
    // its details. The text is cut after the first `item` and then at the end of that line, so a
    // missing item gives an empty text. `line` keeps the row of the list as a second result.
    const auto detailOf = [&](const TestIdentity& identity, const char16_t* item = u"Validity : ") {
        const std::string file = user.folder.file("customer.cer");
        writeFile(file, identity.certificateDer());
        WynOutputInfo info;
        info.encryptionType = 2;
        info.allocCerts(1);
        info.certs[0].certDefine.filePath = QString::fromStdString(file).toStdU16String().c_str();
        module.setOutputInfo(u"default", info);
        COutputInfoPage page(module, -1);
        page.show();
        line = linesOf(page).at(0);
        std::string detail;
        Answers answers({[&](QWidget& dialog) {
            const QString text = control<QPlainTextEdit>(dialog, "id1041").toPlainText();
            detail = text.section(QString::fromUtf16(item), 1).section(u'\n', 0, 0).toStdString();
            pressOk(dialog);
        }});
        press(page, "showRecipient");
        return detail;
    };
    const std::string unknown = "Unknown. The store has no usable certificate of its authority ";
    // The stores are filled step by step, and the order matters. Each call names the first
    // authority that is missing on the way up: the intermediate, then the root. With both in place
    // the same certificate is valid.
    EXPECT_EQ(detailOf(TestPki::signer()), unknown + "Test Intermediate");
    user.stores.put("ADDRESSBOOK", TestPki::intermediate());
    EXPECT_EQ(detailOf(TestPki::signer()), unknown + "Test Root");
    user.stores.put("ROOT", TestPki::root());
    EXPECT_EQ(detailOf(TestPki::signer()), "Valid.");
    EXPECT_EQ(detailOf(TestPki::expired()), "Invalid.");
    // This certificate has no subject, so the name has to come from its alternative name, both in
    // the details and in the row of the list.
    const TestIdentity forMail =
        issueCertificate({.issuer = &TestPki::intermediate(),
                          .extensions = {{"subjectAltName", "email:ann@example.com"}},
                          .storedKey = "signer"});
    EXPECT_EQ(detailOf(forMail, u"Subject : "), "ann@example.com");
    EXPECT_THAT(line, testing::HasSubstr("Owner: ann@example.com / Issuer: Test Intermediate"));

    const TestIdentity oldAuthority = issueCertificate({.subject = {{"CN", "Old Authority"}},
                                                        .issuer = &TestPki::root(),
                                                        .extensions = {{"basicConstraints", "CA:TRUE"}},
                                                        .notBefore = "20200101000000Z",
                                                        .notAfter = "20210101000000Z",
                                                        .storedKey = "intermediate"});
    user.stores.put("ADDRESSBOOK", oldAuthority);
    // The authority is found this time but ended in 2021, so the answer is a definite "Invalid."
    // and not "Unknown".
    EXPECT_EQ(detailOf(issueCertificate({.issuer = &oldAuthority, .storedKey = "signer"})), "Invalid.");
}

TEST_F(SettingPages, ThePreviewTurnsPhotographs) {
    QImage picture(200, 100, QImage::Format_RGB32);
    picture.fill(Qt::red);
    for (int x = 100; x < 200; ++x) {
        for (int y = 0; y < 100; ++y) {
            picture.setPixelColor(x, y, Qt::blue);
        }
    }
    const std::string photograph = user.folder.file("photograph.jpg");
    ASSERT_TRUE(picture.save(QString::fromStdString(photograph), nullptr, 100));
    // The length is given because the text contains null characters; without it the view would end
    // at the first one.
    constexpr std::string_view onItsSide(
        "\xFF\xE1\0\x22"
        "Exif\0\0MM\0*\0\0\0\x08\0\1\1\x12\0\3\0\0\0\1\0\6\0\0\0\0\0\0",
        36);
    // The segment goes in after the first two bytes, which mark the start of a JPEG file, and
    // before everything else.
    writeFile(photograph, readFile(photograph).insert(2, onItsSide));
    ImprintView view;
    view.show();
    view.showFile(QString::fromStdString(photograph));
    const QImage shown = view.grab().toImage();
    // Red was on the left and blue on the right, so red above blue means that the picture has been
    // turned. It is now half as wide as it is high and leaves the left edge white. The limits of
    // 200 allow for the losses of JPEG.
    EXPECT_GT(shown.pixelColor(36, 10).red(), 200);
    EXPECT_GT(shown.pixelColor(36, 60).blue(), 200);
    EXPECT_EQ(shown.pixelColor(10, 36), QColor(Qt::white));
}

TEST_F(SettingPages, HostileCertificatesAndPicturesDoNoHarm) {
    const std::string name = "<img src='file:///etc/hostname'>" + std::string(100'000, 'x');
    const TestIdentity hostile =
        issueCertificate({.subject = {{"2.5.4.3", name, V_ASN1_UTF8STRING}}, .storedKey = "signer"});
    const std::string file = user.folder.file("hostile.cer");
    writeFile(file, hostile.certificateDer());
    COutputInfoPage page(module, -1);
    page.show();
    Answers answers({pressCancel, giveFiles({file}), pressOk});
    press(page, "byCertificates");
    press(page, "addFiles");
    ASSERT_EQ(linesOf(page).size(), 1U);
    // The name has more than 100,000 characters, so the row must hold a shortened form of it.
    EXPECT_LT(linesOf(page)[0].size(), 1000U);
    // Qt shows a tool tip that looks like HTML as rich text, so the tag must not arrive there as
    // it is.
    EXPECT_FALSE(
        control<QListWidget>(page, "recipients").item(0)->toolTip().contains(QStringLiteral("<img")));
    press(page, "showRecipient");

    ImprintView view;
    view.show();
    // Reads two points of the view: one inside the picture and one in the corner, which a wide
    // picture leaves free. The corner also tells a file that was opened from one that was not.
    const auto colours = [&](const std::string& path) {
        view.showFile(QString::fromStdString(path));
        const QImage shown = view.grab().toImage();
        return std::pair(shown.pixelColor(36, 36).name().toStdString(),
                         shown.pixelColor(1, 1).name().toStdString());
    };
    QImage red(2000, 1000, QImage::Format_RGB32);
    red.fill(Qt::red);
    const std::string jpeg = user.folder.file("red.jpg");
    ASSERT_TRUE(red.save(QString::fromStdString(jpeg), nullptr, 100));
    // JPEG turns the pure red into #fe0000. The picture is twice as wide as it is high, so the
    // corner stays white.
    EXPECT_EQ(colours(jpeg), std::pair(std::string("#fe0000"), std::string("#ffffff")));
    const std::string white = "#ffffff";
    // The first 100 bytes are not enough for a picture. The view stays empty but keeps its white
    // ground.
    const std::string cut = user.folder.file("cut.jpg");
    writeFile(cut, readFile(jpeg).substr(0, 100));
    EXPECT_EQ(colours(cut), std::pair(white, white));
    const std::string gif = user.folder.file("large.gif");
    const char header[] =
        "GIF89a\xE8\xFD\xE8\xFD\x80\x00\x00\x00\x00\x00\xFF\xFF\xFF,"
        "\x00\x00\x00\x00\xE8\xFD\xE8\xFD\x00\x02\x02\x44\x01\x00;";
    // The header contains null characters, so its size is passed, less the one that ends the
    // literal.
    writeFile(gif, std::string(header, sizeof(header) - 1));
    EXPECT_EQ(colours(gif), std::pair(white, white));
    const std::string pipe = user.folder.file("pipe.gif");
    // Opening a pipe for reading waits until somebody writes to it. Nobody does here, so the view
    // has to recognise the pipe beforehand, or the test would hang.
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    // A pipe, a folder and a missing file are no readable files at all, and the view shows grey
    // for them instead of white.
    for (const std::string& none : {pipe, user.folder.path(), user.folder.file("missing.bmp")}) {
        EXPECT_EQ(colours(none).second, "#c0c0c0") << none;
    }
}
