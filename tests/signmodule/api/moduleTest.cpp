#include <gtest/gtest.h>

#include <atomic>
#include <sstream>
#include <thread>
#include <vector>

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

TEST(Module, TellsEachThreadOfItsOwnLastOperation) {
    const EnvironmentVariable all("LC_ALL", "C");
    WynModule module;
    const WynModule& shared = module;
    // An operation that succeeds only when it asks for a setting that exists.
    const auto ask = [&shared](bool isKnown) {
        WynSignInfo info;
        return shared.getSignInfo(isKnown ? shared.getSignSelectName() : u"unknown", info) == WYN_SUCCESS;
    };
    const auto inThread = [](const auto& work) { std::thread(work).join(); };
    const WynWString unknown = u"Cannot find the setting info.";

    ASSERT_EQ(module.loadSetting(u"/nowhere"), WYN_ERROR_LOAD_SETTINGS);
    // This thread has called nothing since it loaded the settings, so it reads what the other one leaves.
    inThread([&] { EXPECT_FALSE(ask(false)); });
    EXPECT_TRUE(shared.getErrorMessage() == unknown);
    // A window that has read its own message wants to know what its worker has found since.
    EXPECT_TRUE(ask(true));
    EXPECT_TRUE(shared.getErrorMessage().empty());
    inThread([&] { EXPECT_FALSE(ask(false)); });
    EXPECT_TRUE(shared.getErrorMessage() == unknown);
    // The threads of a server read their own messages, twice for a log and for the answer.
    EXPECT_TRUE(ask(true));
    inThread([&] {
        EXPECT_FALSE(ask(false));
        EXPECT_TRUE(shared.getErrorMessage() == unknown);
    });
    WynModule copy(shared);
    EXPECT_TRUE(copy.getErrorMessage().empty());
    EXPECT_TRUE(shared.getErrorMessage().empty());
    inThread([&] { EXPECT_TRUE(shared.getErrorMessage() == unknown); });
    EXPECT_TRUE(shared.getErrorMessage().empty());

    std::atomic<int> wrongMessages = 0;
    std::vector<std::thread> threads;
    for (int number = 0; number < 8; ++number) {
        threads.emplace_back([&, number] {
            for (int round = 0; round < 2000; ++round) {
                const bool isKnown = (number + round) % 3 != 0;
                wrongMessages += ask(isKnown) != isKnown;
                for (int reader = 0; reader < 2; ++reader) {  // a log, and then the answer
                    wrongMessages += shared.getErrorMessage().empty() != isKnown;
                }
            }
        });
    }
    for (std::thread& thread : threads) {
        thread.join();
    }
    EXPECT_EQ(wrongMessages, 0);
}
