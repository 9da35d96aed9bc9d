// These tests check what WynSetting writes into the settings file.
#include <fcntl.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <unistd.h>

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <csignal>

#include "settingsUser.h"
#include "signmodule/api/WynModuleImpl.h"
#include "support/pdfBox.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"

using namespace PdfDigSigSub;

namespace {

// Checks that WynCmd has printed these lines about the settings. A line with a number may go on with an
// explanation.
void expectLines(const std::string& output, const std::vector<std::string>& lines) {
    // The search is for substrings, so the last character of an expected line matters: "sig-page =
    // 12\n" does not match page 123, and "sign-type = 6 " does not match 60. EXPECT lets the loop
    // go on, so one run reports all missing lines.
    for (const std::string& line : lines) {
        EXPECT_NE(output.find(line), std::string::npos) << line << "\n in \n" << output;
    }
}

// The settings without values that may differ: the selected names, and the passwords, which are scrambled
// anew each time.
std::string comparable(std::string xml) {
    // Both texts include the opening quote. The second starts with a hyphen to match each
    // attribute whose name ends in "-passwd". The space before "selected" keeps out longer names
    // that end in this word.
    for (const std::string attribute : {" selected=\"", "-passwd=\""}) {
        // After the erasing, `at` points to the closing quote, so the next search starts behind
        // the value. An attribute x-passwd="abc" becomes x-passwd="", which means that the
        // attribute itself still counts in a comparison.
        for (std::size_t at = 0; (at = xml.find(attribute, at)) != std::string::npos;) {
            at += attribute.size();
            xml.erase(at, xml.find('"', at) - at);
        }
    }
    return xml;
}

// Saves settings. Some have values for which the window has no entry, such as the signature type 9.
void writeOddSettings(const SettingsUser& user) {
    // One WynSignInfo serves for all three settings, and no member is reset between the calls. "c"
    // therefore also has the appearance type 7 that was set for "b", and "b" and "c" have the time
    // stamp and the reason of "a".
    WynModuleImpl module;
    module.load();
    WynSignInfo sign;
    sign.timestampType = 10;
    sign.timestampUserId = u"me";
    sign.reason = u"line\nline";
    sign.addCert = 3;
    // 0.1 has no exact binary value, so a needless conversion on the way through the window could
    // change the written digits.
    sign.sigField.ax = 0.1F;
    module.setSignInfo(u"a", sign);
    sign.signType = 9;
    sign.appearanceType = 7;
    module.setSignInfo(u"b", sign);
    sign.signType = 4;
    sign.mdpPermissionType = 8;
    module.setSignInfo(u"c", sign);

    WynCertInfo cert;
    cert.certDefine.fingerPrint = u"00ff";
    cert.graphicType = 3;
    cert.filePath = u"/media/usb/seal.jpg";
    cert.textFlag = 0x85;
    module.setCertInfo(u"a", cert);
    cert.certDefine.filePath = u"/media/usb/me.p12";
    cert.graphicType = 2;
    module.setCertInfo(u"b", cert);

    WynOutputInfo output;
    output.encryptionType = 2;
    output.linearizeFlags = 5;
    output.allocCerts(3);
    output.certs[0].certDefine.filePath = u"/media/usb/friend.cer";
    output.certs[0].userAccessPermissions = 0x3c;
    output.certs[1].certDefine.fingerPrint = u"0123";
    output.certs[1].uapUse = 1;
    const std::string known = user.stores.put("ADDRESSBOOK", TestPki::signer());
    output.certs[2].certDefine.fingerPrint = QString::fromStdString(known).toLower().toStdU16String().c_str();
    module.setOutputInfo(u"a", output);
    output.encryptionType = 1;
    output.userAccessFlag = 0x3c;
    output.setOwnerPasswd(u"秘密 secret");
    module.setOutputInfo(u"b", output);
    module.save();
}

}  // namespace

// Fills in all four pages in one run, and then checks the result in three ways: by what WynCmd
// prints, by what the module returns, and by signing and encrypting a PDF with these settings.
TEST(SettingSaving, OtherProgramsReadWhatWasEdited) {
    const SettingsUser user;
    const std::string fingerprint = user.makeCertificate("Ann");
    const auto use = [](QWidget& sheet) {
        QWidget& sign = openPage(sheet, 0);
        // The position in the list is not the stored number: entry 3 of "type" is expected below
        // as "sign-type = 6".
        choose(sign, "type", 3);
        choose(sign, "digest", 2);
        choose(sign, "appearance", 2);
        control<QAbstractButton>(sign, "chain").click();
        type(sign, "reason", QStringLiteral("I agree"));
        type(sign, "location", QStringLiteral("東京"));
        type(sign, "contact", QStringLiteral("123"));
        choose(sign, "timeStamp", 2);
        type(sign, "url", QStringLiteral("http://ts.example/"));
        type(sign, "user", QStringLiteral("ann"));
        // The characters < and & have a meaning in XML. The password has to come back unchanged
        // all the same.
        type(sign, "password", QStringLiteral("p<&>w"));
        press(sign, "field");
        QWidget& cert = openPage(sheet, 1);
        press(cert, "fromStore");
        press(cert, "noGraphic");
        press(cert, "textName");
        press(cert, "textLogo");
        QWidget& output = openPage(sheet, 2);
        press(output, "byPasswords");
        press(output, "hasUserPassword");
        type(output, "userPassword", QStringLiteral("open"));
        press(output, "hasOwnerPassword");
        type(output, "ownerPassword", QStringLiteral("change"));
        press(output, "permissions");
        press(output, "forWeb");
        QWidget& verify = openPage(sheet, 3);
        press(verify, "signTrust");
        press(verify, "verifyCrl");
    };
    // The names in the dialog differ from the printed ones: 0.5 in x1 is expected as "sig-ax =
    // 0.5", and 99 in y2 as "sig-by = 99".
    const auto field = [](QWidget& dialog) {
        type(dialog, "name", QStringLiteral("Field 1"));
        type(dialog, "page", QStringLiteral("12"));
        type(dialog, "x1", QStringLiteral("0,5"));
        press(dialog, "id1");  // the comma causes a warning, and the dialog stays open
        type(dialog, "x1", QStringLiteral("0.5"));
        type(dialog, "y2", QStringLiteral("99"));
        press(dialog, "id1");
    };
    const auto permissions = [](QWidget& dialog) {
        // With passwords, this box cannot be switched. In the dialog for a recipient it can, and
        // RecipientsOpenTheirDocuments presses it.
        EXPECT_FALSE(control<QAbstractButton>(dialog, "restricts").isEnabled());
        choose(dialog, "printing", 2);
        choose(dialog, "changes", 3);
        press(dialog, "id1");
    };
    // ASSERT stops the test when the sheet does not end with 0, since the checks below read the
    // file that it saves. The answers stand in the order in which the dialogs open, and useSheet()
    // puts the one for the sheet before them.
    ASSERT_EQ(useSheet({}, use,
                       {field, readMessage(QStringLiteral("Please enter a number.")), pressOk, permissions}),
              0);

    expectLines(
        user.wynCmd({"-sinfo", "-show", "default"}),
        {"sign-type = 6 ", "sig-name = Field 1\n", "sig-page = 12\n", "sig-ax = 0.5\n", "sig-by = 99\n",
         "ap-type = 2 ", "add-flag = 0x1 ", "reason = I agree\n", "location = 東京\n", "contact = 123\n",
         "ts-type = 2 ", "ts-url = http://ts.example/\n", "ts-userid = ann\n", "ts-passwd = ****"});
    expectLines(user.wynCmd({"-cinfo", "-show", "default"}),
                {fingerprint, "graphic-type = 1 ", "text-flag = 0x7e "});
    expectLines(user.wynCmd({"-oinfo", "-show", "default"}), {"encrypt-type = 1 ", "perm-flag = 0xfffff9e4"});
    expectLines(user.wynCmd({"-vinfo", "-show"}), {"sign-flag = 0x3", "vrfy-flag = 0xc"});
    EXPECT_EQ(runTool({"xmllint", "--noout", user.file}).exitCode, 0);

    // WynCmd prints the password of the time stamp as asterisks, so the real value is read through
    // the module.
    WynModuleImpl module;
    module.load();
    WynSignInfo info;
    module.getSignInfo(u"default", info);
    EXPECT_EQ(info.mdpPermissionType, 2);
    EXPECT_TRUE(info.timestampPasswd == u"p<&>w");
    WynOutputInfo output;
    module.getOutputInfo(u"default", output);
    EXPECT_TRUE(output.getUserPasswd() == u"open" && output.getOwnerPasswd() == u"change");
    EXPECT_EQ(output.linearizeFlags, 1);

    const std::string input = user.folder.file("in.pdf");
    const std::string protectedFile = user.folder.file("out.pdf");
    writeFile(input, PdfBuilder::withPages(1).build());
    const std::string said = user.wynCmd({"-sign", "-security", "-in", input, "-out", protectedFile});
    EXPECT_EQ(runTool({"qpdf", "--check", "--password=open", protectedFile}).exitCode, 0) << said;
    // Without this check, a file that was not encrypted at all would pass too, because qpdf also
    // accepts it with a password.
    EXPECT_NE(runTool({"qpdf", "--check", protectedFile}).exitCode, 0);
}

TEST(SettingSaving, AskWhetherAPasswordWasForgotten) {
    for (const bool lacksUser : {true, false}) {
        const SettingsUser user;
        const auto use = [lacksUser](QWidget& sheet) {
            QWidget& output = openPage(sheet, 2);
            press(output, "byPasswords");
            press(output, "hasUserPassword");
            press(output, "hasOwnerPassword");
            type(output, lacksUser ? "ownerPassword" : "userPassword", QStringLiteral("one"));
            // This first attempt meets the question, and "Cancel" leaves the sheet open. The
            // missing password is then typed, and useSheet() presses the button again. There is no
            // second answer, because with both passwords nothing is left to ask.
            press(sheet, "id1");
            type(output, lacksUser ? "userPassword" : "ownerPassword", QStringLiteral("two"));
        };
        const auto refuse = [lacksUser](QWidget& message) {
            EXPECT_TRUE(messageOf(message).contains(lacksUser
                                                        ? QStringLiteral("Everybody can open the documents.")
                                                        : QStringLiteral("Everything is permitted.")))
                << messageOf(message).toStdString();
            pressCancel(message);
        };
        EXPECT_EQ(useSheet({}, use, {refuse}), 0);
    }
}

TEST(SettingSaving, RecipientsOpenTheirDocuments) {
    const SettingsUser user;
    const TestIdentity& friendOf = TestPki::signer();
    user.stores.put("ADDRESSBOOK", friendOf);
    const std::string other = user.folder.file("other.cer");
    writeFile(other, TestPki::secondSigner().certificateDer());
    const auto use = [](QWidget& sheet) {
        QWidget& output = openPage(sheet, 2);
        press(output, "byCertificates");
        press(output, "addFiles");
        press(output, "recipientPermissions");
    };
    const auto allowPrinting = [](QWidget& dialog) {
        // The certificate just added from the file has to be the chosen recipient. The restriction
        // is then for him alone, and the friend from the address book keeps all permissions.
        EXPECT_EQ(control<QLabel>(dialog, "recipient").text(), QStringLiteral("Recipient: Second Signer"));
        press(dialog, "restricts");
        choose(dialog, "printing", 2);
        press(dialog, "id1");
    };
    ASSERT_EQ(useSheet({}, use, {pressOk, giveFiles({other}), allowPrinting}), 0);

    const std::string input = user.folder.file("in.pdf");
    const std::string protectedFile = user.folder.file("out.pdf");
    writeFile(input, PdfBuilder::withPages(1).build());
    const std::string said = user.wynCmd({"-sign", "-security", "-in", input, "-out", protectedFile});
    const std::string keys = user.folder.file("keys.p12");
    // Makes a key file for one recipient, in place of the previous one, and decrypts the same
    // document with it. The output tells what this recipient may do, so two calls show both sets
    // of permissions.
    const auto allowedFor = [&](const TestIdentity& identity) {
        writeFile(keys, makePkcs12(identity, "secret"));
        return runPdfBox({"decrypt", protectedFile, user.folder.file("plain.pdf"), keys, "secret"});
    };
    EXPECT_EQ(allowedFor(friendOf), "print true\nextract true\nmodify true\n") << said;
    EXPECT_EQ(allowedFor(TestPki::secondSigner()), "print true\nextract false\nmodify false\n");
}

TEST(SettingSaving, ANewCertificateSigns) {
    const SettingsUser user;
    const auto use = [](QWidget& sheet) {
        QWidget& cert = openPage(sheet, 1);
        press(cert, "generate");
        press(cert, "generate");
        // Turns off the check that the certificate is trusted, because no authority has signed it.
        press(openPage(sheet, 3), "signTrust");
    };
    // The returned answer outlives this call and keeps a copy of the pointer. That works because
    // the callers pass string literals, which exist until the program ends.
    const auto make = [](const char* serial) -> Answers::Answer {
        return [serial](QWidget& dialog) {
            auto& number = control<QLineEdit>(dialog, "serial");
            EXPECT_EQ(number.text().toStdString(), serial);
            type(dialog, "commonName", QStringLiteral("山田 Ann"));
            // The last text is one more than 2147483647, the largest signed 32-bit number.
            // setText() does not ask a validator, so even texts that a validator would refuse get
            // into the field.
            for (const char* wrong : {"", "0", "-3", "1.5", "2147483648"}) {
                number.setText(QString::fromLatin1(wrong));
                EXPECT_FALSE(control<QAbstractButton>(dialog, "id1").isEnabled()) << wrong;
            }
            number.setText(QString::fromLatin1(serial));
            // A country is either empty or two letters. A good one has to be last, because its
            // text stays in the field and the button has to be enabled for the press below.
            for (const auto& [country, isOne] :
                 {std::pair("JPN", false), {"1P", false}, {"J", false}, {"", true}, {"JP", true}}) {
                control<QLineEdit>(dialog, "country").setText(QString::fromLatin1(country));
                EXPECT_EQ(control<QAbstractButton>(dialog, "id1").isEnabled(), isOne) << country;
                EXPECT_EQ(control<QLabel>(dialog, "missing").text().contains(QStringLiteral("country")),
                          !isOne);
            }
            press(dialog, "id1");
        };
    };
    ASSERT_EQ(useSheet({}, use, {make("1"), make("2")}), 0);

    int certificates = 0;
    for (const auto& entry : std::filesystem::directory_iterator(user.stores.folder.file("MY"))) {
        if (entry.path().extension() == ".crt") {
            ++certificates;
            // The option utf8 makes openssl print the Japanese letters as they are instead of as
            // escapes, so that the search can find them.
            const ToolResult text = runTool({"openssl", "x509", "-in", entry.path(), "-noout", "-serial",
                                             "-subject", "-nameopt", "utf8,sep_comma_plus"});
            EXPECT_EQ(text.exitCode, 0);
            EXPECT_NE(text.output.find("山田 Ann"), std::string::npos) << text.output;
        } else {
            EXPECT_EQ(runTool({"openssl", "pkey", "-in", entry.path(), "-noout"}).exitCode, 0)
                << entry.path();
        }
    }
    EXPECT_EQ(certificates, 2);

    const std::string input = user.folder.file("in.pdf");
    const std::string signedFile = user.folder.file("out.pdf");
    writeFile(input, PdfBuilder::withPages(1).build());
    const std::string said =
        user.wynCmd({"-sign", "-addnew", "S", "-sf", "S", "-in", input, "-out", signedFile});
    // The option -nocert keeps pdfsig from judging the certificate, so the answer is about the
    // signature alone.
    EXPECT_NE(runTool({"pdfsig", "-nocert", signedFile}).output.find("Signature is Valid."),
              std::string::npos)
        << said;
}

// Shows each setting of the first three pages once, with values for which the lists have no entry,
// and then saves. What the user has merely looked at has to come out unchanged.
TEST(SettingSaving, LookingLosesNothing) {
    for (const char* language : {"C", "ja_JP.UTF-8"}) {
        const SettingsUser user(language);
        writeOddSettings(user);
        const std::string old = readFile(user.file);
        const auto lookAtAll = [](QWidget& sheet) {
            for (int position = 0; position < 4; ++position) {
                QWidget& page = openPage(sheet, position);
                for (int entry = 0; position < 3 && entry < control<QComboBox>(page, "names").count();
                     ++entry) {
                    choose(page, "names", entry);
                }
            }
        };
        EXPECT_EQ(useSheet({}, lookAtAll, {pressOk}), 0);
        EXPECT_EQ(comparable(readFile(user.file)), comparable(old)) << language;
        WynModuleImpl module;
        module.load();
        WynOutputInfo info;
        module.getOutputInfo(u"b", info);
        EXPECT_TRUE(info.getOwnerPasswd() == u"秘密 secret");
    }
}

// All runs share one user, so each starts with what the run before has saved. The line about the
// password comes back in the last two runs, because the second run has saved encryption by
// passwords without a password.
TEST(SettingSaving, AsksOnlyAboutWhatIsForgotten) {
    const SettingsUser user;
    const QString noCertificate = QStringLiteral("Appearance/certificate setting without certificates.\n");
    const QString noPassword = QStringLiteral("Security setting without password.\n");
    const auto ask = [](const QString& forgotten) {
        return readMessage(QStringLiteral("Caution:\n") + forgotten + QStringLiteral("Save changes, OK?"));
    };
    const auto useNothing = [](QWidget& sheet) { openPage(sheet, 1); };
    EXPECT_EQ(useSheet({}, useNothing), 0);
    EXPECT_EQ(
        useSheet({}, [](QWidget& sheet) { press(openPage(sheet, 2), "byPasswords"); }, {ask(noPassword)}), 0);
    const auto addSetting = [](QWidget& sheet) { press(openPage(sheet, 1), "addName"); };
    const auto nameIt = [](QWidget& dialog) {
        type(dialog, "name", QStringLiteral("mine"));
        press(dialog, "id1");
    };
    EXPECT_EQ(useSheet({}, addSetting, {nameIt, pressCancel, ask(noCertificate + noPassword)}), 0);
    const auto chooseFile = [](QWidget& sheet) { press(openPage(sheet, 1), "fromFile"); };
    const std::string file = user.folder.file("me.p12");
    writeFile(file, "anything");
    EXPECT_EQ(useSheet({}, chooseFile, {giveFiles({file}), ask(noPassword)}), 0);
}

TEST(SettingSaving, UnopenedPagesChangeNothing) {
    const SettingsUser user;
    writeOddSettings(user);
    const std::string old = comparable(readFile(user.file));
    EXPECT_EQ(
        useSheet({.page = 3}, [](QWidget& sheet) { press(openPage(sheet, 3), "signTrust"); }, {pressOk}), 0);
    const std::string now = comparable(readFile(user.file));
    // Compares all that stands before the settings for verifying. The next check is needed too,
    // since a sheet that saved nothing would pass this one.
    EXPECT_EQ(now.substr(0, now.find("<vrfy-setting")), old.substr(0, old.find("<vrfy-setting")));
    EXPECT_NE(now, old);
}

TEST(SettingSaving, AWrongPathShowsTheUsersOwnSettings) {
    const SettingsUser user;
    writeOddSettings(user);
    const std::string old = comparable(readFile(user.file));
    const std::string mistyped = user.folder.file("mistyped.xml");
    const Answers::Answer readWarning =
        readMessage(QStringLiteral("Cannot open setting file.\nThe file does not exist: ") +
                    QString::fromStdString(mistyped));
    const auto use = [](QWidget& sheet) {
        EXPECT_EQ(sheet.windowTitle().toStdString(), "PDF Digital Signature Settings");
        type(openPage(sheet, 0), "location", QStringLiteral("here"));
    };
    // The warning comes before the sheet.
    Answers user2({readWarning,
                   [&](QWidget& sheet) {
                       use(sheet);
                       press(sheet, "id1");
                   },
                   pressOk});
    // useSheet() would put the answer for the sheet first. Here a warning opens earlier, so
    // runSheet() is called directly.
    EXPECT_EQ(quillmark::setting::runSheet({.settingsFile = mistyped}), 0);
    const std::string now = comparable(readFile(user.file));
    // "here" has four letters and fills an empty location, so the file grows by exactly four
    // bytes. A value lost or added elsewhere would change the size as well.
    EXPECT_EQ(now.size(), old.size() + 4);
    EXPECT_NE(now.find("location=\"here\""), std::string::npos);
}

TEST(SettingSaving, ADamagedFileIsKept) {
    const SettingsUser user;
    const std::string word = "<wyn-config><vrfy-setting sign-flag='検証'/></wyn-config>";
    for (const auto& [content, reason] :
         {std::pair<std::string, QString>{"<wyn-config>\n<sign-",
                                          QStringLiteral("\nThe file is damaged in line 2: ")},
          {"<other/>", QStringLiteral("\nThe file holds no settings: ")},
          {word, QStringLiteral("\nsign-flag=\"検証\" has to be a number: ")}}) {
        writeFile(user.file, content);
        Answers answers({readMessage(QStringLiteral("Cannot open setting file.") + reason +
                                     QString::fromStdString(user.file)),
                         [](QWidget& sheet) { press(sheet, "id1"); }});
        EXPECT_EQ(quillmark::setting::runSheet({}), 0);
        // Each round has its own content, so the copy from the round before has to be replaced.
        EXPECT_EQ(readFile(user.file + ".bak"), content);
    }
}

TEST(SettingSaving, AFailureIsNoSuccess) {
    const SettingsUser user;
    writeOddSettings(user);
    const std::string old = readFile(user.file);
    const auto save = [&](QWidget& sheet) {
        // A write beyond the limit raises SIGXFSZ, which by default would end the test program.
        // With the signal ignored, the write fails with an error instead, much as on a full disk.
        const auto ignored = std::signal(SIGXFSZ, SIG_IGN);
        rlimit limit{};
        getrlimit(RLIMIT_FSIZE, &limit);
        // Just the soft limit goes down to 100 bytes. A process without privileges cannot raise
        // its hard limit again, so lowering that one too would make the restoring below fail.
        const rlimit full{.rlim_cur = 100, .rlim_max = limit.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
        press(sheet, "id1");
        setrlimit(RLIMIT_FSIZE, &limit);
        // The sheet also stays open when a file has taken the place of the settings' folder.
        const std::string folder = user.home.substr(0, user.home.size() - 1);
        std::filesystem::rename(folder, folder + ".moved");
        writeFile(folder, "");
        press(sheet, "id1");
        // The file has to go first, since a folder cannot be renamed onto a file.
        std::filesystem::remove(folder);
        std::filesystem::rename(folder + ".moved", folder);
        std::signal(SIGXFSZ, ignored);
        EXPECT_TRUE(sheet.isVisible());
        press(sheet, "id2");
    };
    const QString failure =
        QStringLiteral(
            "Cannot open the setting file.\nNothing was saved. Is the disk full, or the folder "
            "protected? ") +
        QString::fromStdString(user.file);
    // Each of the two attempts meets a question and then the message about the failure. The exit
    // code is 1 because the button "id2" closes the sheet after them.
    EXPECT_EQ(useSheet({}, save, {pressOk, readMessage(failure), pressOk, readMessage(failure)}), 1);
    EXPECT_EQ(readFile(user.file), old);
}

TEST(SettingSaving, NothingTypedIsLostWhileAnotherProgramSaves) {
    const SettingsUser user("ja_JP.UTF-8");
    const int folder = open(user.home.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    const auto save = [&](QWidget& sheet) {
        type(openPage(sheet, 0), "location", QStringLiteral("東京"));
        // A lock of flock() belongs to the opened file and not to the process, so this test can
        // stand for the other program although the sheet runs in the same process.
        EXPECT_EQ(flock(folder, LOCK_EX), 0);
        press(sheet, "id1");
        EXPECT_TRUE(sheet.isVisible());
        EXPECT_FALSE(std::filesystem::exists(user.file));
        // Now that the lock is gone, the second press, which comes from useSheet(), saves the text
        // that has stayed in the field.
        flock(folder, LOCK_UN);
    };
    const QString reason = QStringLiteral(
        "別のプログラムがこの設定を保存中です。保存されていませんので、もう一度お試しください。");
    EXPECT_EQ(useSheet({}, save, {readMessage(QStringLiteral("設定ファイルが開けません。\n") + reason)}), 0);
    EXPECT_NE(readFile(user.file).find("東京"), std::string::npos);
    close(folder);
}

TEST(SettingSaving, ANamedFileIsShownInTheTitleAndSaved) {
    const SettingsUser user;
    WynModuleImpl().save();
    for (const auto& [name, shown] :
         {std::pair("short.xml", ""), std::pair("設定設定設定設定設定設定設定設定.xml", "...")}) {
        const std::string path = user.folder.file(name);
        std::filesystem::copy_file(user.file, path);
        const auto use = [&](QWidget& sheet) {
            const std::string title = sheet.windowTitle().toStdString();
            const std::string part = title.substr(std::string("PDF Digital Signature Settings - ").size());
            // An empty `shown` fits any title, so the short name may appear with or without dots.
            // What follows the dots has to be the real end of the path.
            EXPECT_TRUE(part.starts_with(shown) &&
                        path.ends_with(part.substr(part.starts_with("...") ? 3 : 0)))
                << title;
            // size() counts the bytes of UTF-8, and each Japanese character here takes three.
            // After "..." and ".xml", 46 bytes leave room for 39, which is thirteen characters.
            EXPECT_LE(part.size(), 46U);
            type(openPage(sheet, 0), "location", QStringLiteral("here"));
        };
        EXPECT_EQ(useSheet({.settingsFile = path}, use), 0);
        EXPECT_NE(readFile(path).find("here"), std::string::npos);
        EXPECT_EQ(readFile(user.file).find("here"), std::string::npos);
    }
}
