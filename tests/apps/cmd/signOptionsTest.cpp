#include "apps/cmd/signOptions.h"

#include <gtest/gtest.h>

#include "apps/cmd/messages.h"
#include "console.h"
#include "platform/paths.h"

using namespace quillmark::cmd;

namespace {

// Fresh settings after options were applied to them, and what was printed meanwhile.
struct Applied {
    explicit Applied(const std::vector<std::string>& words) {
        options.parse(words);
        settings.flags = 7;
        std::ostringstream output;
        std::ostringstream errors;
        Reporter reporter(output, errors);
        result = applyOutputOptions(settings.output, options, reporter);
        applySignOptions(settings.sign, options, reporter);
        result = std::min(result, applyCertOptions(settings.certificate, options, reporter));
        applySignFlag(settings.flags, options, reporter);
        printed = errors.str();
    }

    CommandLine options;
    SignSettings settings;
    int result = 0;
    std::string printed;
};

std::string warning(const std::string& option) {
    return "Warning : Unknown argument option = -" + option + "\n";
}

}  // namespace

TEST(SignOptions, ReplaceNumbersOfTheSettings) {
    const Console user;
    const auto sign = [](int PdfDigSigSub::WynSignInfo::*member) {
        return [=](const SignSettings& settings) { return settings.sign.*member; };
    };
    using Info = PdfDigSigSub::WynSignInfo;
    const auto graphic = [](const SignSettings& settings) { return settings.certificate.graphicType; };
    const auto texts = [](const SignSettings& settings) { return int(settings.certificate.textFlag); };
    const auto access = [](const SignSettings& settings) { return settings.output.userAccessFlag; };
    const auto security = [](const SignSettings& settings) { return settings.output.encryptionType; };
    const auto web = [](const SignSettings& settings) { return settings.output.linearizeFlags; };
    const auto flags = [](const SignSettings& settings) { return int(settings.flags); };
    const struct {
        std::vector<std::string> words;
        std::function<int(const SignSettings&)> value;
        int expected;
        std::string printed = {};
    } cases[] = {
        {{"-sign-type", "m512"}, sign(&Info::signType), 6},
        {{"-sign-type", "N256"}, sign(&Info::signType), 3, warning("sign-type N256")},
        {{"-sign-type", "n256", "x"}, sign(&Info::signType), 3, warning("sign-type n256 x")},
        {{"-mdp-type", "ant"}, sign(&Info::mdpPermissionType), 3},
        {{"-ap-type", "img"}, sign(&Info::appearanceType), 2},
        {{"-add-flag", "chain"}, sign(&Info::addCert), 1},
        {{"-ts-type", "amano"}, sign(&Info::timestampType), 11},
        {{"-graphic-type", "none"}, graphic, 1},
        {{"-graphic-type", "file"},
         graphic,
         2,
         "Warning : No picture is shown: -graphic-type file needs -file-path.\n"},
        {{"-file-path", "a.png"}, graphic, 2},
        {{"-graphic-type", "file", "-file-path", "a b.PDF"}, graphic, 4},
        {{"-graphic-type", "file", "-file-path", "a.pdf/b.png"}, graphic, 3},
        {{"-text-flag", "name", "date"}, texts, 3},
        {{"-text-flag", "name", "none", "date"}, texts, 0},
        {{"-text-flag", "name|date"}, texts, 0, warning("text-flag name|date")},
        {{"-text-flag"}, texts, 63},
        {{"-encrypt-type", "certs"}, security, 2},
        {{"-encrypt-type", "password"}, security, 0, warning("encrypt-type password")},
        {{"-output-flag", "webopt"}, web, 1},
        {{"-owner-passwd", "0x3c", "pw"}, access, -3844},
        {{"-owner-passwd", "3", "pw"}, access, -3904},
        {{"-owner-passwd", "0xFFF", "pw"}, access, -4},
        {{"-owner-passwd", "pw"}, access, -3904},
        {{"-reason", "x"}, flags, 7},
        {{"-sign-flag"}, flags, 0},
        {{"-sign-flag", "date"}, flags, 0, warning("sign-flag date")},
        {{"-sign-flag", "trust|crl", "nldap"}, flags, 0x15},
    };
    for (const auto& test : cases) {
        const Applied applied(test.words);
        EXPECT_EQ(test.value(applied.settings), test.expected) << testing::PrintToString(test.words);
        EXPECT_EQ(applied.printed, test.printed);
        EXPECT_EQ(applied.result, 0);
    }
}

TEST(SignOptions, ReplaceTextsOfTheSettings) {
    const Console user;
    const std::string certificate = user.file("x.crt");
    writeFile(certificate, "0\x82\xFF");
    const std::string reader = user.file("Anna Reader.crt");
    writeFile(reader, "");
    const Applied applied(
        {"-reason",       "承認 𠮷",        "-p12-file",     "pw /a  b/鍵.p12",
         "-x509-file",    certificate,      "-user-passwd",  "12345678901234567890123456789012",
         "-owner-passwd", "0x4 two  words", "-finger-print", "AB01",
         "-finger-print", "4 CD02",         "-cert-file",    "/c.crt",
         "-cert-file",    "0x10 /d  e.crt", "-cert-file",    reader,
         "-cert-file",    "4 " + reader,    "-cert-file"});
    EXPECT_EQ(applied.printed, "");
    const auto& sign = applied.settings.sign;
    EXPECT_EQ(toNarrow(sign.reason), "承認 𠮷");
    const auto& signer = applied.settings.certificate.certDefine;
    EXPECT_EQ(toNarrow(signer.pkcs12Passwd), "pw");
    EXPECT_EQ(toNarrow(signer.filePath), "/a  b/鍵.p12");
    EXPECT_EQ(toNarrow(signer.x509Data), "3082FF");
    EXPECT_EQ(toNarrow(signer.fingerPrint), "AB01");
    const auto& output = applied.settings.output;
    EXPECT_STREQ(output.userPassword, "12345678901234567890123456789012");
    EXPECT_STREQ(output.ownerPassword, "two  words");
    std::string recipients;
    for (int index = 0; index < output.certsNum; ++index) {
        const auto& recipient = output.certs[index];
        recipients += toNarrow(recipient.certDefine.fingerPrint) + "," +
                      toNarrow(recipient.certDefine.filePath) + "," +
                      (recipient.uapUse ? std::to_string(recipient.userAccessPermissions) : "all") + ";";
    }
    EXPECT_EQ(recipients, "AB01,,all;CD02,,-3900;,/c.crt,all;,/d  e.crt,-3888;," + reader + ",all;," +
                              reader + ",-3900;,,all;");

    // Paths keep their bytes, but texts have to be valid.
    const Applied older({"-p12-file", "1 /\xFF.p12", "-cert-file", "1 /\xFE.crt"});
    EXPECT_EQ(older.printed, "");
    EXPECT_EQ(quillmark::pathFromUtf16(older.settings.certificate.certDefine.filePath.c_str()), "/\xFF.p12");
    EXPECT_EQ(quillmark::pathFromUtf16(older.settings.output.certs[0].certDefine.filePath.c_str()),
              "/\xFE.crt");

    // When a certificate can't be used, no other certificate takes its place.
    const std::pair<std::vector<std::string>, std::string> unusable[] = {
        {{"-p12-file", "\xFF /1.p12"},
         "WynCmd Error(-885) : The value of an option is missing or unknown = -p12-file\n"
         "Reason : The text isn't valid in the encoding that PLX_MBCS_ENCODING or LANG chooses: UTF-8"},
        // A file that can be opened, but not read.
        {{"-x509-file", "/proc/self/mem"},
         "WynCmd Error(-889) : Cannot open the input file. = -x509-file /proc/self/mem"},
    };
    for (const auto& [words, error] : unusable) {
        const Applied broken(words);
        EXPECT_EQ(broken.result, -1);
        EXPECT_EQ(broken.printed, error + "\n");
    }
}

TEST(SignOptions, DescribeFields) {
    const Console user;
    PdfDigSigSub::WynSignInfo info;
    const auto fieldsOf = [&](const std::vector<std::string>& words) {
        CommandLine options;
        options.parse(words);
        std::string text;
        for (const auto& field : buildSigFields(info, options)) {
            std::ostringstream line;
            line << toNarrow(field.name) << " " << field.page << " " << field.ax << " " << field.ay << " "
                 << field.bx << " " << field.by << ";";
            text += line.str();
        }
        return text;
    };
    EXPECT_EQ(fieldsOf({"-add"}), "");
    info.sigField.name = u"S";
    info.sigField.page = 3;
    EXPECT_EQ(fieldsOf({"-add"}), "S 3 0 0 0 0;");
    EXPECT_EQ(fieldsOf({"-sf", "A", "-sf", "山", "2", "10", "-1.5", "1e2", "7"}),
              "A 1 0 0 0 0;山 2 10 -1.5 100 7;");
    EXPECT_EQ(fieldsOf({"-sf", "A", "-sf", "B", "1", "2"}), "");
    EXPECT_EQ(fieldsOf({"-sf", "A", "-sf"}), "");
}
