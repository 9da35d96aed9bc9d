#include <gtest/gtest.h>

#include <fstream>
#include <sstream>
#include <utility>

#include "signmodule/api/WynModule.h"
#include "support/environmentVariable.h"

using namespace PdfDigSigSub;

TEST(WideString, HoldsNothingWhenEmpty) {
    WynWString text(u"");
    EXPECT_EQ(text.c_str(), nullptr);
    text = u"山田";
    EXPECT_EQ(text.size(), 2u);
    text = text.c_str() + 1;  // a part of itself
    EXPECT_TRUE(text == u"田");
    text = std::as_const(text);
    EXPECT_TRUE(text == u"田");
    text = u"";
    EXPECT_EQ(text.c_str(), nullptr);
    EXPECT_TRUE(text < WynWString(u"B"));
    EXPECT_FALSE(WynWString(u"B") < text);
    EXPECT_TRUE(WynWString(u"B") < WynWString(u"a"));
}

TEST(WideString, TravelsAsUtf8) {
    std::istringstream input("a山😀");
    input.seekg(3);
    WynWString text;
    EXPECT_EQ(text.setUTF8(input), WYN_SUCCESS);
    EXPECT_TRUE(text == u"a山😀");
    std::ostringstream output;
    text.getUTF8(output);
    EXPECT_EQ(output.str(), "a山😀");

    std::istream unusable(nullptr);
    text.setUTF8(unusable);
    EXPECT_TRUE(text.empty());
}

TEST(SignatureFields, AreOrderedByPageCornersName) {
    const auto field = [](const char16_t* name, int page, float ax, float by) {
        WynSigField result;
        result.name = name;
        result.page = page;
        result.ax = ax;
        result.by = by;
        return result;
    };
    const WynSigField ordered[] = {field(u"z", 1, 9, 9), field(u"z", 2, 1, 9), field(u"a", 2, 2, 1),
                                   field(u"b", 2, 2, 1), field(u"a", 2, 2, 3)};
    for (const WynSigField& left : ordered) {
        for (const WynSigField& right : ordered) {
            EXPECT_EQ(left < right, &left < &right);
        }
    }
}

TEST(OutputInfo, KeepsAllThatCountsOfAPassword) {
    const struct {
        const char* encoding;
        std::u16string text, kept;
    } cases[] = {
        {"UTF-8", std::u16string(32, u'x'), std::u16string(32, u'x')},
        {"UTF-8", std::u16string(40, u'x'), std::u16string(32, u'x')},
        {"UTF-8", std::u16string(40, u'€'), std::u16string(32, u'€')},  // PDF stores each € in one byte
        // A document may be protected with the 32 bytes that 16 of these characters have in Shift_JIS.
        {"UTF-8", std::u16string(16, u'山'), std::u16string(16, u'山')},
        // The ä fill 32 bytes of UTF-8. But without a 山, PDF would store each ä in one byte, which gives
        // another password.
        {"UTF-8", std::u16string(16, u'ä') + u"山山", std::u16string(16, u'ä') + u"山山"},
        {"UTF-8", u"", u""},
        {"WINDOWS31J", std::u16string(40, u'山'), std::u16string(32, u'山')},
        {"EUC-JP", u"x" + std::u16string(40, u'山'), u"x" + std::u16string(31, u'山')},
        // WINDOWS31J lacks ä and 한, so the password is also kept in UTF-8. Fewer than 32 characters are kept
        // when their UTF-8 is too long for WynOutputInfo::userPassword.
        {"WINDOWS31J", std::u16string(40, u'ä'), std::u16string(32, u'ä')},
        {"WINDOWS31J", u"x" + std::u16string(40, u'한'), u"x" + std::u16string(30, u'한')},
    };
    WynOutputInfo info;
    for (const auto& [name, text, kept] : cases) {
        const EnvironmentVariable encoding("PLX_MBCS_ENCODING", name);
        info.setUserPasswd(text.c_str());
        EXPECT_TRUE(info.getUserPasswd() == kept.c_str());
    }
}

TEST(Values, AreAssignedFromPointers) {
    WynSignInfo source;
    source.reason = u"x";
    WynSignInfo target;
    target = &source;
    source = static_cast<const WynSignInfo*>(nullptr);
    EXPECT_TRUE(target.reason == u"x" && source.reason == u"x");
    target.reason = &source.sigField.name;
    EXPECT_TRUE(target.reason.empty());
    target = &source;
    target.reason = nullptr;
    EXPECT_TRUE(target.reason.empty());
    target = &source;
    target = {};
    EXPECT_TRUE(target.reason.empty()) << "{} must mean an empty value, not a null pointer";
}

TEST(OutputInfo, CopiesItsRecipients) {
    WynOutputInfo three;
    three.allocCerts(3);
    three.getCerts(2)->certDefine.fingerPrint = u"AB";
    EXPECT_EQ(three.getCerts(0)->userAccessPermissions, -3904);
    EXPECT_EQ(three.getCerts(3), nullptr);
    EXPECT_EQ(three.getCerts(-1), nullptr);
    WynOutputInfo five;
    five.allocCerts(5);
    five = three;
    five = std::as_const(five);
    three.freeCerts();
    EXPECT_EQ(five.getCertsNum(), 3);
    EXPECT_TRUE(five.getCerts(2)->certDefine.fingerPrint == u"AB");
    EXPECT_EQ(three.getCerts(0), nullptr);
}

TEST(CertificateDefinition, KeepsACertificateAsHexadecimalText) {
    std::istringstream input(std::string("\x00\xAB\x0F", 3));
    WynCertDefine define;
    EXPECT_EQ(define.setX509Data(input), WYN_SUCCESS);
    EXPECT_TRUE(define.x509Data == u"00AB0F");

    std::ifstream closed, folder("/"), strict;
    strict.exceptions(std::ios::failbit | std::ios::badbit);
    for (std::ifstream* unreadable : {&closed, &folder, &strict}) {
        EXPECT_EQ(define.setX509Data(*unreadable), -491);
        EXPECT_TRUE(define.x509Data == u"00AB0F");
    }
}

TEST(NamesSet, FindsNames) {
    WynNamesSet names;
    EXPECT_EQ(names.find(u"x"), -1);
    names.allocate(2);
    names[1] = u"x";
    const WynNamesSet copy = names;
    EXPECT_EQ(copy.find(u"x"), 1);
    EXPECT_EQ(copy.find(u""), -1);
    EXPECT_EQ(copy.find(nullptr), -1);
}
