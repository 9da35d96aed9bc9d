#include <gtest/gtest.h>

#include <filesystem>

#include "console.h"
#include "signmodule/api/WynModuleImpl.h"
#include "support/germanLocale.h"

using namespace PdfDigSigSub;

namespace {

// Writes a settings file with settings for signatures, certificates, outputs and checks.
void saveSettings(const std::string& path) {
    writeFile(path, "<wyn-config/>");
    WynModuleImpl module;
    module.loadSetting(path.c_str());
    WynSignInfo sign;
    sign.name = u"契約";
    sign.signType = 2;
    sign.mdpPermissionType = 3;
    sign.sigField.name = u"署名";
    sign.sigField.page = 2;
    sign.sigField.ax = 0.1F;
    sign.sigField.ay = 72;
    sign.sigField.bx = 1234567;
    sign.sigField.by = -1.5F;
    sign.addCert = 1;
    sign.reason = u"承認";
    sign.location = u"東京";
    sign.contactInfo = u"x@example.com";
    sign.timestampType = 10;
    sign.timestampUrl = u"http://ts.example/";
    sign.timestampUserId = u"user";
    sign.timestampPasswd = u"secret";
    module.setSignInfo(sign.name, sign);
    WynSignInfo certifying;
    certifying.name = u"m256";
    certifying.signType = 4;
    certifying.mdpPermissionType = 1;
    module.setSignInfo(certifying.name, certifying);
    WynCertInfo certificate;
    certificate.name = u"p12";
    certificate.certDefine.filePath = u"/tmp/a b.p12";
    certificate.graphicType = 4;
    certificate.filePath = u"/tmp/seal.pdf";
    certificate.textFlag = 0x7F;
    module.setCertInfo(certificate.name, certificate);
    WynOutputInfo output;
    output.name = u"closed";
    output.linearizeFlags = 1;
    output.encryptionType = 2;
    output.encryptionLength = 128;
    output.revision = 4;
    output.allocCerts(1);
    output.certs[0].certDefine.fingerPrint = u"AB01";
    output.certs[0].certDefine.filePath = u"/tmp/a.crt";
    output.certs[0].uapUse = 1;
    output.certs[0].userAccessPermissions = -1;
    module.setOutputInfo(output.name, output);
    module.setDefaultCertFlag(0x10, 0xF);
    module.save();
}

}  // namespace

TEST(SettingsCommand, ShowsAndChoosesSettings) {
    const GermanLocale locale;
    const Console user;
    const std::string path = user.file("設定.xml");
    saveSettings(path);
    const struct {
        std::vector<std::string> words;
        int exitCode;
        std::string output, errors;
    } cases[] = {
        {{"-sinfo", "-list"}, 0, "* default [default]\n  m256\n  契約\n", ""},
        {{"-cinfo", "-default", "x"}, 0, "  default\n", "Warning : Unknown argument option = -default x\n"},
        {{"-sinfo", "-show", "契約"},
         0,
         "sign-setting [Basic setting info of the signature.]\n"
         "  name = 契約\n"
         "  sign-type = 2 (mdp = MDP signature)\n"
         "  mdp-type = 3 (ant = MDP signature - Permit changes to form fields and comments)\n"
         "  sig-name = 署名\n"
         "  sig-page = 2\n"
         "  sig-ax = 0.1\n"
         "  sig-ay = 72\n"
         "  sig-bx = 1.23457e+06\n"
         "  sig-by = -1.5\n"
         "  ap-type = 1 (wgt = With appearance - Specify the appearance as Widget comment.)\n"
         "  add-flag = 0x1 (chain = Include all certificate chains of signature certificates in the "
         "signature "
         "data.)\n"
         "  reason = 承認\n"
         "  location = 東京\n"
         "  contact = x@example.com\n"
         "  ts-type = 10 (pfu = Include the PFU timestamp in the signature data.)\n"
         "  ts-url = http://ts.example/\n"
         "  ts-userid = user\n"
         "  ts-passwd = ****\n",
         ""},
        {{"-sinfo", "-show", "m256"},
         0,
         "sign-setting [Basic setting info of the signature.]\n"
         "  name = m256\n"
         "  sign-type = 4 \n"
         "  mdp-type = 1 (chg = MDP signature - Prohibit changes)\n"
         "  sig-name = \n"
         "  sig-page = 1\n"
         "  sig-ax = 0\n"
         "  sig-ay = 0\n"
         "  sig-bx = 0\n"
         "  sig-by = 0\n"
         "  ap-type = 1 (wgt = With appearance - Specify the appearance as Widget comment.)\n"
         "  add-flag = 0x0 (none = Include only the signature certificate in the signature data.)\n"
         "  ts-type = 0 (none = Do not include the timestamp in the signature data.)\n"
         "  ts-url = \n"
         "  ts-userid = \n"
         "  ts-passwd = \n",
         ""},
        {{"-cinfo", "-show", "p12"},
         0,
         "cert-setting [Appearance/Certificate setting info]\n"
         "  name = p12\n"
         "  p12-file = /tmp/a b.p12\n"
         "  graphic-type = 4 (file = File specification/PDF file)\n"
         "  file-path = /tmp/seal.pdf\n"
         "  text-flag = 0x7f (name = Name | date = Date | location = Signature location | \n"
         "                    reason = Reason | issuer = Identifiers  | label = Label | \n"
         "                    logo = Logo)\n",
         ""},
        {{"-oinfo", "-show", "closed"},
         0,
         "output-setting [Security/Output setting info]\n"
         "  name = closed\n"
         "  output-flag = 0x1 (webopt = Linearize for first Web view.)\n"
         "  encrypt-type = 2 (certs = Encryption by the certificate)\n"
         "  encrypt-len = 128 (key length= 128 bit)\n"
         "  encrypt-rev = 4 (3 = PDF1.6 or more)\n"
         "  user-passwd = \n"
         "  owner-passwd = \n"
         "  perm-flag = 0xfffff0c0\n"
         "  encrypt-cert [0]\n"
         "    finger-print = AB01\n"
         "    cert-file = /tmp/a.crt\n"
         "    perm-use = 1\n"
         "    perm-flag = 0xffffffff\n",
         ""},
        {{"-vinfo", "-show"},
         0,
         "vrfy-setting [Verify setting info]\n"
         "  sign-flag = 0x10 ()\n"
         "  vrfy-flag = 0xf (\n"
         "    trust = Check the reliability of the root certificate.\n"
         "    crl = Verify the revocation by the Certificate Revocation List (CRL) and OCSP.\n"
         "    cache = Use the cache of Certificate Revocation List (CRL).\n"
         "    date = Verify certificates by signature date (time stamp etc.).)\n",
         ""},
        {{"-cinfo", "-select", "P12"}, 1, "", "Error(-299) : Cannot find the setting info.\n"},
        {{"-cinfo", "-default"}, 0, "  default\n", ""},
        // Choosing a setting succeeds even when the setting `default` has no certificate.
        {{"-cinfo", "-select", "p12"}, 0, "", ""},
        {{"-cinfo", "-default"}, 0, "  p12\n", ""},
    };
    for (const auto& test : cases) {
        std::vector<std::string> words = test.words;
        words.insert(words.end(), {"-set", path, "-out", user.file("untouched")});
        const ToolResult result = user.run(words);
        EXPECT_EQ(result.exitCode, test.exitCode);
        EXPECT_EQ(result.output, test.output);
        EXPECT_EQ(result.errors, test.errors);
    }
    EXPECT_FALSE(std::filesystem::exists(user.file("untouched")));
}

TEST(SettingsCommand, TellsWhatItDoesNotKnow) {
    const Console user;
    const std::string path = user.file("settings.xml");
    writeFile(path,
              "<wyn-config version='2'><sign-settings selected='a'><sign-setting name='a'/>"
              "<sign-setting name='b' note='for the office'/></sign-settings></wyn-config>");
    const std::vector<std::string> commands[] = {
        {"-sinfo", "-list"}, {"-vinfo", "-show"}, {"-sinfo", "-select", "b"}, {"-sign", "-help", "s"}};
    for (std::vector<std::string> words : commands) {
        words.insert(words.end(), {"-set", path});
        const ToolResult result = Console::run(words);
        EXPECT_EQ(result.exitCode, 0);
        EXPECT_EQ(result.errors,
                  "Warning : Not understood in " + path + ", and ignored: note of sign-setting.\n");
    }
}

TEST(SettingsCommand, TellsThatAChoiceCannotBeStored) {
    const Console user;
    const std::string path = user.file("set.xml");
    saveSettings(path);
    const std::string limited = "ulimit -f 0; trap '' XFSZ; exec \"$@\"";
    const ToolResult result =
        runTool({"sh", "-c", limited, "sh", WYNCMD, "-cinfo", "-select", "default", "-set", path});
    EXPECT_EQ(result.exitCode, 1);
    EXPECT_EQ(result.errors,
              "Error(-399) : Cannot open the setting file.\n"
              "Reason : Nothing was saved. Is the disk full, or the folder protected? " +
                  path + "\n");
}

TEST(SettingsCommand, ShowsFreshSettings) {
    const Console user;
    const EnvironmentVariable language("LANG", "ja_JP.UTF-8");
    EXPECT_EQ(user.run({"-cinfo", "-show"}).output,
              "cert-setting [外観/証明書設定情報]\n"
              "  name = 初期設定\n"
              "  finger-print = [ERROR] : 証明書が未設定です\n"
              "  graphic-type = 2 (name = 証明書の名前)\n"
              "  file-path = \n"
              "  text-flag = 0x3f (name = 名前 | date = 日付 | location = 署名場所 | \n"
              "                    reason = 理由 | issuer = 識別名 | label = ラベル)\n");
    EXPECT_EQ(user.run({"-oinfo", "-show"}).output,
              "output-setting [セキュリティ/出力設定情報]\n"
              "  name = 初期設定\n"
              "  output-flag = 0x0 (none = Web表示用に最適化しない)\n"
              "  encrypt-type = 0 (none = セキュリティなし)\n"
              "  encrypt-len = 0 (0 = 入力ファイルに従い自動調整)\n"
              "  encrypt-rev = 0 (0 = 入力ファイルに従い自動調整)\n"
              "  user-passwd = \n"
              "  owner-passwd = \n"
              "  perm-flag = 0xfffff0c0\n");
}
