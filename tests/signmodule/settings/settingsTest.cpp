#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <filesystem>
#include <optional>

#include "signmodule/api/WynModule.h"
#include "signmodule/api/WynModuleImpl.h"
#include "support/environmentVariable.h"
#include "support/germanLocale.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace PdfDigSigSub;

namespace {

bool hasSecondNames = true;  // false: the disk gives no file a second name, and can't exchange two names

// A user with a settings folder of his own.
class Settings : public testing::Test {
protected:
    TemporaryFolder folder;
    EnvironmentVariable config{"XDG_CONFIG_HOME", folder.path()};
    EnvironmentVariable encoding{"PLX_MBCS_ENCODING", "UTF-8"};
    EnvironmentVariable all{"LC_ALL", std::nullopt};
    EnvironmentVariable messages{"LC_MESSAGES", std::nullopt};
    EnvironmentVariable language{"LANG", "en_US.UTF-8"};
    std::string home = folder.path() + "/QuillMark/WynModule/1.0/";
    std::string file = home + "WynSettings.xml";
    WynModuleImpl module;

    // Writes the settings file of the user, and loads it.
    WynErrCode load(const std::string& content) {
        std::filesystem::create_directories(home);
        writeFile(file, content);
        return module.load();
    }
    // Protects nothing, but writes a document.
    static WynErrCode write(WynModuleImpl& used) {
        std::istringstream input(PdfBuilder::withPages(1).build());
        std::ostringstream output;
        const WynErrCode result = used.addDigSig(input, output, WynOutputInfo(), 0, nullptr, nullptr, nullptr,
                                                 nullptr, WYN_VERIFY_STORED);
        EXPECT_EQ(output.str().empty(), result != WYN_SUCCESS);
        return result;
    }
    static std::string names(const WynNamesSet& set) {
        std::string result;
        for (int index = 0; index < set.size(); ++index) {
            const std::u16string name = set[index].c_str();
            result += std::string(name.begin(), name.end()) + " ";
        }
        return result;
    }
};

}  // namespace

TEST_F(Settings, ComeBackFromTheFile) {
    const GermanLocale locale;
    ASSERT_EQ(module.load(), WYN_SUCCESS);
    WynSignInfo sign;
    sign.signType = 6;
    sign.mdpPermissionType = 3;
    sign.sigField.name = u"署名 <1>";
    sign.sigField.page = -16;
    sign.sigField.ax = 72.0F;
    sign.sigField.ay = 0.1F;
    sign.sigField.bx = -0.00048828125F;
    sign.sigField.by = 1234567.5F;
    sign.appearanceType = 2;
    sign.addCert = 1;
    sign.reason = u"\"a\" & 'b'\n承認";
    sign.location = u"東京";
    sign.contactInfo = u"x@example.com";
    sign.timestampType = 10;
    sign.timestampUrl = u"http://ts.example/";
    sign.timestampUserId = u"user";
    sign.timestampPasswd = u"秘密";
    WynCertInfo cert;
    cert.certDefine.fingerPrint = u"AB01";
    cert.certDefine.filePath = u"/tmp/a.p12";
    cert.certDefine.pkcs12Passwd = u"never stored";
    cert.graphicType = 3;
    cert.filePath = u"/tmp/山.png";
    cert.textFlag = 0x7F;
    WynOutputInfo output;
    output.linearizeFlags = 1;
    output.encryptionType = 2;
    output.encryptionLength = 128;
    output.revision = 4;
    output.allocCerts(2);
    output.certs[1].certDefine.fingerPrint = u"CD";
    output.certs[1].certDefine.filePath = u"/tmp/b.cer";
    output.certs[1].uapUse = 1;
    output.certs[1].userAccessPermissions = -1;
    module.setSignInfo(u"mine", sign);
    module.setCertInfo(u"mine", cert);
    module.setOutputInfo(u"mine", output);
    module.delCertInfo(u"default");
    module.setSignSelectName(u"mine");
    module.setDefaultCertFlag(0x1F, 0);
    ASSERT_EQ(module.save(), WYN_SUCCESS);

    EXPECT_EQ(modeOf(home), 0700U);
    EXPECT_EQ(modeOf(file), 0600U);
    EXPECT_EQ(runTool({"xmllint", "--noout", file}).exitCode, 0);
    const std::string text = readFile(file);
    EXPECT_NE(text.find("sig-page=\"-16\" sig-ax=\"72.\" sig-ay=\"0.10000000149011612\" "
                        "sig-bx=\"-4.8828125e-004\" sig-by=\"1234567.5\""),
              std::string::npos)
        << text;
    EXPECT_NE(text.find("text-flag=\"0x7f\""), std::string::npos);
    EXPECT_EQ(text.find("never stored"), std::string::npos);

    WynModuleImpl other;
    ASSERT_EQ(other.load(), WYN_SUCCESS);
    EXPECT_TRUE(other.getSignSelectName() == u"mine");
    EXPECT_TRUE(other.getOutputSelectName() == u"default");
    EXPECT_EQ(other.getDefaultCertFlag(false), 0x1Fu);
    EXPECT_EQ(other.getDefaultCertFlag(true), 0u);
    WynSignInfo readSign;
    ASSERT_EQ(other.getSignInfo(u"mine", readSign), WYN_SUCCESS);
    EXPECT_TRUE(readSign.name == u"mine");
    const auto signNumbers = [](const WynSignInfo& info) {
        return std::vector<double>{double(info.signType),      double(info.mdpPermissionType),
                                   double(info.sigField.page), info.sigField.ax,
                                   info.sigField.ay,           info.sigField.bx,
                                   info.sigField.by,           double(info.appearanceType),
                                   double(info.addCert),       double(info.timestampType)};
    };
    EXPECT_EQ(signNumbers(readSign), signNumbers(sign));
    for (const auto member :
         {&WynSignInfo::reason, &WynSignInfo::location, &WynSignInfo::contactInfo, &WynSignInfo::timestampUrl,
          &WynSignInfo::timestampUserId, &WynSignInfo::timestampPasswd}) {
        EXPECT_TRUE(readSign.*member == sign.*member);
    }
    EXPECT_TRUE(readSign.sigField.name == sign.sigField.name);
    WynCertInfo readCert;
    ASSERT_EQ(other.getCertInfo(u"mine", readCert), WYN_SUCCESS);
    EXPECT_TRUE(readCert.certDefine.fingerPrint == u"AB01");
    EXPECT_TRUE(readCert.certDefine.filePath == u"/tmp/a.p12");
    EXPECT_TRUE(readCert.certDefine.pkcs12Passwd.empty());
    EXPECT_TRUE(readCert.filePath == cert.filePath);
    EXPECT_EQ(readCert.graphicType, 3);
    EXPECT_EQ(readCert.textFlag, 0x7Fu);
    WynOutputInfo readOutput;
    ASSERT_EQ(other.getOutputInfo(u"mine", readOutput), WYN_SUCCESS);
    EXPECT_EQ(readOutput.linearizeFlags, 1);
    EXPECT_EQ(readOutput.encryptionType, 2);
    EXPECT_EQ(readOutput.encryptionLength, 128);
    EXPECT_EQ(readOutput.revision, 4);
    ASSERT_EQ(readOutput.getCertsNum(), 2);
    EXPECT_EQ(readOutput.certs[0].userAccessPermissions, -3904);
    EXPECT_TRUE(readOutput.certs[1].certDefine.fingerPrint == u"CD");
    EXPECT_TRUE(readOutput.certs[1].certDefine.filePath == u"/tmp/b.cer");
    EXPECT_EQ(readOutput.certs[1].uapUse, 1);
    EXPECT_EQ(readOutput.certs[1].userAccessPermissions, -1);
}

TEST_F(Settings, KeepPasswordsOfEveryLength) {
    module.load();
    for (std::size_t length = 1; length <= 32; ++length) {
        const std::u16string password(length, u'p');
        WynOutputInfo info;
        info.encryptionType = 1;
        info.setUserPasswd(password.c_str());
        info.setOwnerPasswd(u"山山山山山山山山山山山");  // 33 bytes in UTF-8
        // The list of certificates is saved, too, although this setting uses passwords.
        info.allocCerts(1);
        module.setOutputInfo(u"default", info);
        EXPECT_EQ(module.save(), WYN_ERROR_SETTING_WITHOUT_CERTIFICATE);
        WynModuleImpl other;
        other.load();
        WynOutputInfo read;
        other.getOutputInfo(u"default", read);
        EXPECT_TRUE(read.getUserPasswd() == password.c_str()) << length;
        EXPECT_TRUE(read.getOwnerPasswd() == u"山山山山山山山山山山山");
        EXPECT_EQ(read.getCertsNum(), 1);
    }
}

TEST_F(Settings, ReadOldAndOddFiles) {
    // Numbers are written here as other versions and people write them. The password has small letters and a
    // digit too many.
    ASSERT_EQ(load("<wyn-config><sign-settings selected='gone'>"
                   "<sign-setting name='a' ts-type='2' sign-type='0x' sig-page='010' sig-ax=' +1.5x'/>"
                   "<sign-setting name='b' ts-type='3' ts-passwd='5b5c1c1d7'/><sign-setting sign-type='3'/>"
                   "</sign-settings><cert-settings>"
                   "<cert-setting name='a' text-flag='3f'/><cert-setting name='b' text-flag='ff'/>"
                   "<cert-setting name='c' text-flag='63'/><cert-setting name='d' text-flag='0x3f'/>"
                   "</cert-settings><output-settings>"
                   "<output-setting name='a' encrypt-type='2' perm-flag='0xfffff0c4'>\n"
                   "  <encrypt-cert finger-print='1'/><!-- and --><encrypt-cert finger-print='3'/>\n"
                   "</output-setting></output-settings></wyn-config>"),
              WYN_SUCCESS);
    WynNamesSet names;
    module.getSignNames(names);
    EXPECT_EQ(this->names(names), "a b ");
    EXPECT_TRUE(module.getSignSelectName() == u"gone");
    WynSignInfo sign;
    module.getSignInfo(u"a", sign);
    EXPECT_EQ(sign.timestampType, 10);
    EXPECT_EQ(sign.signType, 0);
    EXPECT_EQ(sign.sigField.page, 8);
    EXPECT_EQ(sign.sigField.ax, 1.5F);
    module.getSignInfo(u"b", sign);
    EXPECT_EQ(sign.timestampType, 11);
    EXPECT_TRUE(sign.timestampPasswd == u"A");
    const std::pair<const char16_t*, unsigned int> flags[] = {{u"a", 3}, {u"b", 255}, {u"c", 63}, {u"d", 63}};
    for (const auto& [name, flag] : flags) {
        WynCertInfo cert;
        module.getCertInfo(name, cert);
        EXPECT_EQ(cert.textFlag, flag);
    }
    WynOutputInfo output;
    module.getOutputInfo(u"a", output);
    EXPECT_EQ(output.userAccessFlag, -3900);
    ASSERT_EQ(output.getCertsNum(), 3);
    EXPECT_TRUE(output.certs[1].certDefine.fingerPrint.empty());
    EXPECT_TRUE(output.certs[2].certDefine.fingerPrint == u"3");

    // Only an old file without a list of directory servers gets the default ones.
    const auto savedServers = [&] {
        module.save();
        const std::string text = readFile(file);
        return text.find("directory1.example") != std::string::npos;
    };
    EXPECT_TRUE(savedServers());
    ASSERT_EQ(load("<wyn-config version='2'><sign-settings><sign-setting name='a' ts-type='2'/>"
                   "</sign-settings></wyn-config>"),
              WYN_SUCCESS);
    module.getSignInfo(u"a", sign);
    EXPECT_EQ(sign.timestampType, 2);
    EXPECT_FALSE(savedServers());
}

// The document would leave without the password that the damaged file asks for.
TEST_F(Settings, NobodyWritesDocumentsAfterADamagedFile) {
    EXPECT_EQ(write(module), WYN_SUCCESS);  // nothing was loaded
    module.load();                          // there is no file
    EXPECT_EQ(write(module), WYN_SUCCESS);
    const std::string good = "<wyn-config version='2'/>";
    for (const bool isSaved : {false, true}) {
        load(good + "<");
        const std::string reason = module.getErrorReason();
        WynModuleImpl copy(module);
        for (WynModuleImpl* const used : {&module, &copy}) {
            EXPECT_EQ(write(*used), WYN_ERROR_LOAD_SETTINGS);
            EXPECT_EQ(used->getErrorReason(), reason);
        }
        isSaved ? module.save() : load(good);
        EXPECT_EQ(write(module), WYN_SUCCESS);
    }
}

TEST_F(Settings, AreNeverLostToAFailure) {
    // Without a file, the defaults count.
    EXPECT_EQ(module.load(), WYN_SUCCESS);
    EXPECT_TRUE(module.getSignSelectName() == u"default");
    EXPECT_EQ(module.save(), WYN_ERROR_SETTING_WITHOUT_CERTIFICATE);
    EXPECT_FALSE(std::filesystem::exists(file + ".bak"));
    const std::string good = readFile(file);

    // A damaged or foreign file is put aside when it is replaced.
    for (const char* damaged : {"<wyn-config", "<other/>"}) {
        EXPECT_EQ(load(damaged), WYN_ERROR_LOAD_SETTINGS);
        EXPECT_EQ(module.getErrorMessage(), u"Cannot open setting file.");
        WynNamesSet names;
        module.getOutputNames(names);
        EXPECT_EQ(this->names(names), "default ");
        EXPECT_EQ(readFile(file), damaged);
        module.save();
        EXPECT_EQ(readFile(file + ".bak"), damaged);
        EXPECT_EQ(readFile(file), good);
        module.save();
        EXPECT_EQ(readFile(file + ".bak"), damaged);
    }

    // If a word or an empty text counted as the number 0, files could stay unsigned or unprotected, and
    // unknown authorities could be trusted.
    const std::pair<std::string, std::string> words[] = {
        {"<sign-settings><sign-setting name='a'/><sign-setting name='b' sign-type='n256'/></sign-settings>",
         "sign-type=\"n256\" has to be a number"},
        {"<sign-settings><sign-setting name='a' ts-type='sha2'/></sign-settings>",
         "ts-type=\"sha2\" has to be a number"},
        {"<output-settings><output-setting name='a' perm-flag='copy'/></output-settings>",
         "perm-flag=\"copy\" has to be a number"},
        {"<output-settings><output-setting name='a'><encrypt-cert perm-use='yes'/></output-setting>"
         "</output-settings>",
         "perm-use=\"yes\" has to be a number"},
        {"<output-settings><output-setting name='a' encrypt-type='passwd'/></output-settings>",
         "encrypt-type=\"passwd\" has to be a number"},
        {"<vrfy-setting sign-flag='0' vrfy-flag='trust crl'/>", "vrfy-flag=\"trust crl\" has to be a number"},
        {"<vrfy-setting vrfy-flag=''/>", "vrfy-flag=\"\" has to be a number"},
        {"<sign-settings><sign-setting name='a' ts-passwd='secret'/></sign-settings>",
         "ts-passwd isn't in the form in which WynSetting stores passwords"},
        {"<output-settings><output-setting name='a' user-passwd='1234'/></output-settings>",
         "user-passwd isn't in the form in which WynSetting stores passwords"},
        {"<sign-settings/><sign-settings/>", "There is more than one sign-settings"},
    };
    for (const auto& [wrong, reason] : words) {
        EXPECT_EQ(load("<wyn-config version='2'>" + wrong + "</wyn-config>"), WYN_ERROR_LOAD_SETTINGS);
        EXPECT_EQ(module.getErrorReason(), reason + ": " + file);
        WynNamesSet names;
        module.getSignNames(names);
        EXPECT_EQ(this->names(names), "default ");
        EXPECT_EQ(module.getDefaultCertFlag(false), 7U);
    }
    // load() refuses these passwords, which somebody typed into the file. A stored password has some padding
    // in front of the text. Read as stored passwords, the first two are too short, the third has no padding,
    // and the fourth has too much.
    for (const std::string typed : {"5", "5812", "5a1234", "531234567890123456789012"}) {
        EXPECT_EQ(load("<wyn-config version='2'><output-settings><output-setting name='a' user-passwd='" +
                       typed + "'/></output-settings></wyn-config>"),
                  WYN_ERROR_LOAD_SETTINGS)
            << typed;
    }

    // save() puts a good file aside, too, when the module has loaded nothing, or when its last load failed.
    const std::string elsewhere = folder.file("other.xml");
    EXPECT_EQ(module.loadSetting(elsewhere.c_str()), WYN_ERROR_LOAD_SETTINGS);
    WynModuleImpl unloaded;
    for (WynModuleImpl* const saving : {&unloaded, &module}) {
        writeFile(file, good);
        std::filesystem::remove(file + ".bak");
        saving->save();
        EXPECT_EQ(readFile(file + ".bak"), good);
    }
    EXPECT_FALSE(std::filesystem::exists(elsewhere));

    // save() writes to the file from which the settings were loaded.
    writeFile(elsewhere, good);
    EXPECT_EQ(module.loadSetting(elsewhere.c_str()), WYN_SUCCESS);
    module.setDefaultCertFlag(0, 0);
    ASSERT_EQ(chmod(elsewhere.c_str(), 0644), 0);  // everybody on a server may read it
    module.save();
    EXPECT_EQ(modeOf(elsewhere), 0644U);
    EXPECT_NE(readFile(elsewhere), good);
    EXPECT_EQ(readFile(file), good);

    // When another program has saved other settings meanwhile, the first save() fails and says so. The next
    // save() replaces them.
    writeFile(elsewhere, good);
    EXPECT_EQ(module.save(), WYN_ERROR_SAVE_SETTINGS);
    EXPECT_EQ(readFile(elsewhere), good);
    module.save();
    EXPECT_NE(readFile(elsewhere), good);

    // Saving fails when the disk is full.
    const std::string full = folder.file("settings.xml");
    writeFile(full, good);
    EXPECT_EQ(module.loadSetting(full.c_str()), WYN_SUCCESS);
    std::filesystem::remove(full);
    std::filesystem::create_symlink("/dev/full", full);
    EXPECT_EQ(module.save(), WYN_ERROR_SAVE_SETTINGS);
}

// The libraries call these functions instead of those of the C library, because symbols of the program come
// first.
extern "C" __attribute__((visibility("default"))) int link(const char* file, const char* name) noexcept {
    errno = EPERM;
    return hasSecondNames ? linkat(AT_FDCWD, file, AT_FDCWD, name, 0) : -1;
}
extern "C" __attribute__((visibility("default"))) int renameat2(int fromFolder, const char* from,
                                                                int toFolder, const char* to,
                                                                unsigned flags) noexcept {
    errno = EINVAL;
    return hasSecondNames ? static_cast<int>(syscall(SYS_renameat2, fromFolder, from, toFolder, to, flags))
                          : -1;
}

// Settings that demand little must not count for the documents of somebody else.
TEST_F(Settings, OfAnEarlierFileNeverCount) {
    const auto fileWith = [](const std::string& content) {
        return "<wyn-config version='2'>" + content + "</wyn-config>";
    };
    const std::optional<std::string> files[] = {
        fileWith(
            "<sign-settings selected='a'><sign-setting name='a'/></sign-settings><cert-settings selected='b'>"
            "<cert-setting name='b'/></cert-settings><output-settings selected='c'><output-setting name='c'/>"
            "</output-settings><vrfy-setting sign-flag='0' vrfy-flag='0' more='1'>"
            "<dir-server srv-name='ldap://a/'/></vrfy-setting>"),
        fileWith(
            "<sign-settings><sign-setting name='d'/></sign-settings><cert-settings><cert-setting name='e'/>"
            "</cert-settings><output-settings><output-setting name='f'/></output-settings>"),
        fileWith("<vrfy-setting sign-flag='zero'/>"),
        "<wyn-config",
        std::nullopt,  // there is no file
    };
    const std::string elsewhere = folder.file("other.xml");
    const auto prepare = [](const std::string& path, const std::optional<std::string>& content) {
        std::filesystem::remove(path);
        if (content) {
            writeFile(path, *content);
        }
    };
    // Loads one of the files, and returns all that the module then says and saves.
    const auto use = [&](WynModuleImpl& used, const std::optional<std::string>& content, bool isOwn) {
        prepare(file, isOwn ? content : files[0]);
        prepare(elsewhere, isOwn ? files[0] : content);
        const WynErrCode loaded = isOwn ? used.load() : used.loadSetting(elsewhere.c_str());
        std::string said = std::to_string(loaded) + used.getErrorReason() + used.getSettingsWarning();
        said +=
            std::to_string(used.getDefaultCertFlag(false)) + std::to_string(used.getDefaultCertFlag(true));
        said += std::to_string(used.save()) + used.getErrorReason();
        for (const std::string& path : {file, elsewhere}) {
            said += std::filesystem::exists(path) ? readFile(path) : "none";
        }
        return said;
    };
    std::filesystem::create_directories(home);
    for (const auto& earlier : files) {
        for (const auto& content : files) {
            for (const bool isOwn : {true, false}) {
                WynModuleImpl fresh;
                const std::string expected = use(fresh, content, isOwn);
                WynModuleImpl used;
                use(used, earlier, !isOwn);
                EXPECT_EQ(use(used, content, isOwn), expected);
            }
        }
    }
    // A text that is no path names no file.
    WynModule facade;
    prepare(elsewhere, files[0]);
    ASSERT_EQ(facade.loadSetting(std::u16string(elsewhere.begin(), elsewhere.end()).c_str()), WYN_SUCCESS);
    EXPECT_EQ(facade.getDefaultCertFlag(true), 0U);
    EXPECT_EQ(facade.loadSetting(u""), WYN_ERROR_LOAD_SETTINGS);
    EXPECT_EQ(facade.getDefaultCertFlag(true), 15U);
}

// While settings replace others that they weren't loaded from, other programs go on signing with the old
// ones.
TEST_F(Settings, StayWhileTheyAreReplaced) {
    const std::string old = "<wyn-config version='2'><later/></wyn-config>";
    std::filesystem::create_directories(home);
    writeFile(file, old);
    // The system ends a program that writes more than it may. Here that is the first byte of the new
    // settings.
    EXPECT_EXIT(
        {
            const rlimit nothing{};
            setrlimit(RLIMIT_FSIZE, &nothing);
            module.save();
        },
        testing::KilledBySignal(SIGXFSZ), "");
    EXPECT_EQ(readFile(file), old);

    // Two programs find a damaged file. The second one is told that the first one has saved meanwhile. What
    // either of them replaces stays as a backup.
    const std::string damaged = "<wyn-config";
    writeFile(file, damaged);
    WynModuleImpl second;
    EXPECT_EQ(module.load(), WYN_ERROR_LOAD_SETTINGS);
    EXPECT_EQ(second.load(), WYN_ERROR_LOAD_SETTINGS);
    module.setSignInfo(u"first", {});
    EXPECT_EQ(module.save(), WYN_ERROR_SETTING_WITHOUT_CERTIFICATE);
    const std::string first = readFile(file);
    EXPECT_EQ(second.save(), WYN_ERROR_SAVE_SETTINGS);
    EXPECT_EQ(second.getErrorReason(),
              "Another program has changed the file since it was read. To save again replaces it.");
    EXPECT_EQ(readFile(file), first);
    EXPECT_EQ(second.save(), WYN_ERROR_SETTING_WITHOUT_CERTIFICATE);
    const std::string latest = readFile(file);
    WynModuleImpl().save();
    EXPECT_EQ(readFile(file + ".bak"), latest);
    EXPECT_EQ(readFile(file + ".bak2"), first);
    EXPECT_EQ(readFile(file + ".bak1"), damaged);
    EXPECT_EQ(filesIn(home), 5U);  // with the folder for revocation lists
    const std::string usual = readFile(file);
    for (int start = 0; start < 3; ++start) {
        WynModuleImpl().save();
    }
    EXPECT_EQ(filesIn(home), 6U) << "the same settings were kept more than once";

    // Some disks give no file a second name.
    hasSecondNames = false;
    writeFile(file, old);
    WynModuleImpl().save();
    hasSecondNames = true;
    EXPECT_EQ(readFile(file), usual);
    EXPECT_EQ(readFile(file + ".bak"), old);

    // Other users may need the file behind a link.
    const std::string shared = folder.file("shared.xml");
    writeFile(shared, old);
    std::filesystem::remove(file);
    std::filesystem::create_symlink(shared, file);
    WynModuleImpl().save();
    EXPECT_FALSE(std::filesystem::is_symlink(file));
    EXPECT_EQ(readFile(shared), old);
    EXPECT_EQ(std::filesystem::read_symlink(file + ".bak"), shared);

    // Like another user's file, a folder can't have two names at a time.
    std::filesystem::remove(file);
    std::filesystem::create_directory(file);
    WynModuleImpl().save();
    EXPECT_TRUE(std::filesystem::is_regular_file(file));
    EXPECT_TRUE(std::filesystem::is_directory(file + ".bak"));
}

// Two users' settings may be links to one file. Whoever can't have its lock saves nothing.
TEST_F(Settings, AreSavedByOneProgramAtATime) {
    const TemporaryFolder office;
    const std::string shared = office.file("shared.xml");
    const std::string old = "<wyn-config version='2'/>";
    writeFile(shared, old);
    std::filesystem::create_directories(home);
    std::filesystem::create_symlink(shared, file);
    ASSERT_EQ(module.load(), WYN_SUCCESS);
    const int locked = open(office.path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    ASSERT_EQ(flock(locked, LOCK_EX), 0);
    EXPECT_EQ(module.save(), WYN_ERROR_SAVE_SETTINGS);
    EXPECT_EQ(module.getErrorReason(),
              "Another program is saving these settings. Nothing was saved: please try again.");
    EXPECT_EQ(readFile(shared), old);
    close(locked);
    EXPECT_EQ(module.save(), WYN_ERROR_SETTING_WITHOUT_CERTIFICATE);
    EXPECT_NE(readFile(shared), old);
}

// A copy of a module saves to the user's own file, even when its settings come from another file.
TEST_F(Settings, OfCopiesReplaceNothingForGood) {
    const std::string server = "<vrfy-setting><dir-server srv-name='ldap://own.example/'/></vrfy-setting>";
    ASSERT_EQ(load("<wyn-config version='2'>" + server + "</wyn-config>"), WYN_SUCCESS);
    EXPECT_EQ(WynModuleImpl(module).save(), WYN_ERROR_SETTING_WITHOUT_CERTIFICATE);
    const std::string own = readFile(file);
    EXPECT_NE(own.find("ldap://own.example/"), std::string::npos);
    EXPECT_FALSE(std::filesystem::exists(file + ".bak"));

    const std::string elsewhere = folder.file("other.xml");
    const std::string others =
        "<wyn-config version='2'><sign-settings><sign-setting name='other'/></sign-settings></wyn-config>";
    writeFile(elsewhere, others);
    ASSERT_EQ(module.loadSetting(elsewhere.c_str()), WYN_SUCCESS);
    WynModuleImpl copy(module);
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(copy.save(), WYN_ERROR_SETTING_WITHOUT_CERTIFICATE);
        EXPECT_NE(readFile(file).find("\"other\""), std::string::npos);
        EXPECT_EQ(readFile(file + ".bak"), own);
        EXPECT_EQ(readFile(elsewhere), others);
    }

    // When a save fails, the backup of an earlier save isn't renamed back. Here the save fails because no
    // file may grow beyond 100 bytes.
    std::filesystem::remove(file);
    rlimit old{};
    getrlimit(RLIMIT_FSIZE, &old);
    std::signal(SIGXFSZ, SIG_IGN);
    const rlimit small{100, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const WynErrCode result = WynModuleImpl(module).save();
    setrlimit(RLIMIT_FSIZE, &old);
    EXPECT_EQ(result, WYN_ERROR_SAVE_SETTINGS);
    EXPECT_FALSE(std::filesystem::exists(file));
    EXPECT_EQ(readFile(file + ".bak"), own);
}

// Unknown entries may come from a later version, or from somebody who has added them for his office.
TEST_F(Settings, KeepWhatTheyDoNotKnow) {
    const std::string added = " note='for the &lt;office&gt;'";
    const std::string more = "<later when='2030'>text<one/>more<two" + added + "/></later>";
    const std::string recipients = "<encrypt-cert cert-file='a' level='1'/><encrypt-cert cert-file='b'/>";
    ASSERT_EQ(load("<wyn-config version='3' by='x'><sign-settings selected='a' selectd='b'>"
                   "<sign-setting name='a' sig-ax='left' add-flag=''" +
                   added + ">" + more + "</sign-setting><sign-setting name='b'" + added +
                   " gone='1'/><sign-seting/></sign-settings><output-settings><output-setting name='a'" +
                   added + "><later/>" + recipients +
                   "</output-setting></output-settings><vrfy-setting vrfy-flg='0'>"
                   "<dir-server srv-name='ldap://a/' port='1'/></vrfy-setting></wyn-config>"),
              WYN_SUCCESS);
    EXPECT_EQ(module.getSettingsWarning(),
              "Not understood in " + file +
                  ", and ignored: add-flag=\"\" of sign-setting, "
                  "by of wyn-config, gone of sign-setting, later of output-setting, later of sign-setting, "
                  "level of encrypt-cert, note of output-setting, note of sign-setting, port of dir-server, "
                  "selectd of sign-settings, sig-ax=\"left\" of sign-setting, sign-seting of sign-settings, "
                  "vrfy-flg of vrfy-setting.");
    WynOutputInfo output;
    module.getOutputInfo(u"a", output);
    ASSERT_EQ(output.getCertsNum(), 2);
    std::swap(output.certs[0], output.certs[1]);
    module.setOutputInfo(u"a", output);
    module.delSignInfo(u"b");
    module.save();

    const std::string saved = readFile(file);
    const auto has = [&](std::string part) {
        std::ranges::replace(part, '\'', '"');
        return saved.find(part) != std::string::npos;
    };
    EXPECT_TRUE(has("<wyn-config version='2' by='x'>"));
    EXPECT_TRUE(has("<sign-settings selected='a' selectd='b'>"));
    EXPECT_TRUE(has(" ts-passwd=''" + added + ">" + more + "</sign-setting><sign-seting/></sign-settings>"));
    EXPECT_TRUE(has(" cert-file='a' perm-use='0' perm-flag='0xfffff0c0' level='1'/>"));
    EXPECT_TRUE(has(" owner-passwd=''" + added + ">"));
    EXPECT_TRUE(has(" srv-name='ldap://a/' port='1'/>"));
    EXPECT_FALSE(has("gone"));
    module.save();
    EXPECT_EQ(readFile(file), saved);
}

TEST_F(Settings, AreChosenAndChangedByName) {
    module.load();
    WynSignInfo info;
    EXPECT_EQ(module.delSignInfo(u"unknown"), WYN_ERROR_LAST_SETTING);
    for (const char16_t* name : {u"ab", u"a", u"B"}) {
        EXPECT_EQ(module.setSignInfo(name, info), WYN_SUCCESS);
    }
    EXPECT_EQ(module.setSignInfo(u"", info), WYN_ERROR_NO_SUCH_SETTING);
    EXPECT_EQ(module.getSignInfo(u"", info), WYN_ERROR_NO_SUCH_SETTING);
    EXPECT_EQ(module.delSignInfo(u""), WYN_ERROR_NO_SUCH_SETTING);
    WynNamesSet names;
    EXPECT_EQ(module.getSignNames(names), WYN_SUCCESS);
    EXPECT_EQ(this->names(names), "B a ab default ");

    EXPECT_EQ(module.setSignSelectName(nullptr), WYN_ERROR_NO_SUCH_SETTING);
    EXPECT_EQ(module.setSignSelectName(u"b"), WYN_ERROR_NO_SUCH_SETTING);
    EXPECT_TRUE(module.getSignSelectName() == u"default");
    EXPECT_EQ(module.setSignSelectName(u"B"), WYN_SUCCESS);
    EXPECT_EQ(module.getErrorMessage(), u"Cannot find the setting info.");
    EXPECT_EQ(module.delSignInfo(u"B"), WYN_SUCCESS);
    EXPECT_TRUE(module.getSignSelectName() == u"B");

    // saveCheck() returns the first fault, and save() returns the last one.
    WynOutputInfo output;
    output.encryptionType = 1;
    module.setOutputInfo(u"default", output);
    EXPECT_EQ(module.saveCheck(), WYN_ERROR_SETTING_WITHOUT_CERTIFICATE);
    EXPECT_FALSE(std::filesystem::exists(file));
    EXPECT_EQ(module.save(), WYN_ERROR_SECURITY_WITHOUT_PASSWORD);
    EXPECT_TRUE(std::filesystem::exists(file));
}

TEST_F(Settings, AreMissingInAHomeThatTheUserCannotEnter) {
    const std::string closed = folder.file("closed");
    std::filesystem::create_directory(closed);
    chmod(closed.c_str(), 0);
    const EnvironmentVariable homeFolder("HOME", closed);
    const uid_t user = geteuid();
    ASSERT_TRUE(user != 0 || seteuid(65534) == 0);  // root may enter every folder
    {
        const EnvironmentVariable none("XDG_CONFIG_HOME", std::nullopt);
        EXPECT_EQ(module.load(), WYN_SUCCESS);
        EXPECT_NE(module.getSettingsWarning().find(closed), std::string::npos);
        EXPECT_EQ(module.save(), WYN_ERROR_SAVE_SETTINGS);
        EXPECT_EQ(module.loadSetting((closed + "/named.xml").c_str()), WYN_ERROR_LOAD_SETTINGS);
    }
    const EnvironmentVariable named("XDG_CONFIG_HOME", closed + "/.config");
    EXPECT_EQ(module.load(), WYN_ERROR_LOAD_SETTINGS);
    EXPECT_EQ(module.getSettingsWarning(), "");
    ASSERT_TRUE(user != 0 || seteuid(user) == 0);
}

// A service would otherwise drop the password that its settings ask for. Who keeps the HOME of somebody else
// has no settings there.
TEST_F(Settings, InAClosedHomeKeepOnlyTheirOwnerFromSigning) {
    constexpr uid_t root = 0, somebody = 65533, service = 65534;
    const uid_t tester = geteuid();
    const struct {
        const char* what;
        const char* closed;
        uid_t owner, user;
        WynErrCode written;
    } cases[] = {
        {"his own home", "", service, service, WYN_ERROR_LOAD_SETTINGS},
        {"a folder in it", "/.config", service, service, WYN_ERROR_LOAD_SETTINGS},
        {"the home of root, closed by systemd", "", root, root, WYN_ERROR_LOAD_SETTINGS},
        {"a folder that root has made for him", "/.config", root, service, WYN_ERROR_LOAD_SETTINGS},
        {"somebody else's home", "", somebody, service, WYN_SUCCESS},
        {"a folder in somebody else's home", "/.config", somebody, service, WYN_SUCCESS},
    };
    chmod(folder.path().c_str(), 0755);
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        if (tester != root && test.owner != test.user) {
            continue;  // only root can give a folder away
        }
        const std::string place = folder.file(std::to_string(&test - cases)), closed = place + test.closed;
        std::filesystem::create_directories(place + "/.config");
        chown(place.c_str(), test.owner, -1);
        chmod(closed.c_str(), 0);
        const EnvironmentVariable homeFolder("HOME", place);
        ASSERT_TRUE(tester != root || seteuid(test.user) == 0);
        {
            const EnvironmentVariable none("XDG_CONFIG_HOME", std::nullopt);
            EXPECT_EQ(module.load(), WYN_SUCCESS);
            EXPECT_TRUE(module.areSettingsClosed());
            EXPECT_NE(module.getSettingsWarning().find(place), std::string::npos);
            EXPECT_EQ(write(module), test.written);
            EXPECT_EQ(module.getErrorReason().find("XDG_CONFIG_HOME") != std::string::npos,
                      test.written != WYN_SUCCESS);
            std::istringstream document(PdfBuilder::withPages(1).build());
            std::ostringstream output;
            EXPECT_NE(module.getSignData(document, output, 1, nullptr, nullptr), WYN_ERROR_LOAD_SETTINGS);
            module.writeWithoutClosedSettings();
            EXPECT_EQ(write(module), WYN_SUCCESS);
        }
        const EnvironmentVariable elsewhere("XDG_CONFIG_HOME", folder.file("no/where"));
        EXPECT_EQ(module.load(), WYN_SUCCESS);
        EXPECT_EQ(write(module), WYN_SUCCESS);
        ASSERT_TRUE(tester != root || seteuid(tester) == 0);
    }
}

TEST_F(Settings, ClearOnlyRevocationListsFromTheCache) {
    module.clrCrlCache();
    {
        const EnvironmentVariable away("XDG_CONFIG_HOME", folder.file("nowhere/config"));
        module.load();
        EXPECT_FALSE(std::filesystem::exists(folder.file("nowhere")));
    }
    module.load();
    const std::string cache = home + "cache/";
    writeFile(cache + "a.crl", "");
    writeFile(cache + "a.txt", "");
    std::filesystem::create_directory(cache + "b.crl");
    module.clrCrlCache();
    EXPECT_FALSE(std::filesystem::exists(cache + "a.crl"));
    EXPECT_TRUE(std::filesystem::exists(cache + "a.txt"));
    EXPECT_TRUE(std::filesystem::exists(cache + "b.crl"));
}

TEST_F(Settings, LoadThroughTheFacade) {
    WynModule facade;
    EXPECT_EQ(facade.loadSetting(u""), WYN_ERROR_LOAD_SETTINGS);
    const std::string path = folder.file("設定.xml");
    writeFile(path,
              "<wyn-config><sign-settings selected='x'><sign-setting name='x'/></sign-settings>"
              "</wyn-config>");
    WynWString wide;
    wide.setUTF8(path.data(), path.size());
    const EnvironmentVariable narrow("PLX_MBCS_ENCODING", "WINDOWS31J");  // has no effect on paths
    ASSERT_EQ(facade.loadSetting(wide), WYN_SUCCESS);
    const WynModule copy = facade;
    EXPECT_TRUE(copy.getSignSelectName() == u"x");
}
