#include <gtest/gtest.h>

#include <sstream>

#include "signmodule/api/WynModule.h"
#include "signmodule/api/WynModuleImpl.h"
#include "support/environmentVariable.h"

using namespace PdfDigSigSub;

TEST(Module, StartsWithDefaults) {
    const WynModule module;
    EXPECT_EQ(module.getDefaultCertFlag(false), 7u);
    EXPECT_EQ(module.getDefaultCertFlag(true), 15u);
    EXPECT_TRUE(module.getVersion() == u"1.0");
    EXPECT_TRUE(module.getErrorMessage().empty());

    const WynModuleImpl& impl = *WynModuleImpl::getWynModuleImplPtr(module);
    std::string name(200, 'x');
    ASSERT_NE(impl.getModuleName(name.data(), 200), nullptr);
    const auto length = static_cast<unsigned int>(name.find('\0'));
    std::string buffer(length, 'x');
    EXPECT_EQ(impl.getModuleName(buffer.data(), length), nullptr);
    EXPECT_EQ(buffer, std::string(length, 'x'));
}

TEST(Module, TellsResultsInTheUsersLanguage) {
    const EnvironmentVariable all("LC_ALL", std::nullopt);
    const EnvironmentVariable messages("LC_MESSAGES", std::nullopt);
    WynModule module;
    WynModuleImpl& impl = *WynModuleImpl::getWynModuleImplPtr(module);
    const struct {
        const char* language;
        const char16_t *error, *unknownError, *verified, *unknownResult, *certificate;
    } cases[] = {
        {"en_US.UTF-8", u"Siganture data already have timestamp.", u"Unknown Error Code.", u"Valid.",
         u"Unknown Error.", u"Untrusted root certificate."},
        {"ja_JP.UTF-8", u"署名データは既にタイムスタンプが付いています。", u"未定義のエラーコードです。",
         u"検証結果は有効です。", u"Unknown Error.", u"ルート証明書の信頼性が確認できません。"},
    };
    for (const auto& expected : cases) {
        const EnvironmentVariable language("LANG", expected.language);
        const auto messageOf = [&](auto result) {
            EXPECT_EQ(impl.setErrorMessage(result), result);
            return impl.getErrorMessage();
        };
        EXPECT_EQ(messageOf(WYN_ERROR_HAS_TIME_STAMP), expected.error);
        EXPECT_EQ(messageOf(WynErrCode{-1}), expected.unknownError);
        EXPECT_EQ(messageOf(WYN_VERIFY_VALID), expected.verified);
        EXPECT_EQ(messageOf(WynVerifyResult{7}), expected.unknownResult);
        EXPECT_EQ(messageOf(WYN_CERT_UNTRUSTED), expected.certificate);
        EXPECT_EQ(messageOf(WYN_SUCCESS), u"");
    }
}
