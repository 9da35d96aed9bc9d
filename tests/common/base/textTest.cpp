/*
 * Checks how LxCStr converts between UTF-16 text and bytes, either in the encoding set by
 * PLX_MBCS_ENCODING or in one that the caller passes. It also covers the shared bogus and empty
 * strings, and the placeholders of LxMessage.
 */
#include <gtest/gtest.h>

#include "common/base/LxCStr.h"
#include "common/base/LxMessage.h"
#include "common/base/sharedTexts.h"
#include "support/environmentVariable.h"

using TrelCommon::LxBogusString;
using TrelCommon::LxCStr;
using TrelCommon::LxEmptyString;

TEST(NarrowText, ConvertsAgainWhenTextOrEncodingChanges) {
    LxCStr text(u"\uFF5E");
    {
        const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "WINDOWS31J");
        EXPECT_EQ(text.getCString(), "\x81\x60");
        // Asking for another encoding in between must not spoil the next plain call, which has to
        // give 81 60 again and not EF BD 9E.
        EXPECT_EQ(text.getCString("UTF-8"), "\xEF\xBD\x9E");
        EXPECT_EQ(text.getCString(), "\x81\x60");
    }
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    EXPECT_EQ(text.getCString(), "\xEF\xBD\x9E");
    text.append(u'x');
    EXPECT_EQ(text.getCString(), "\xEF\xBD\x9Ex");
    const LxCStr copy = text;
    text = icu::UnicodeString();
    EXPECT_EQ(text.getCString(), "");
    EXPECT_EQ(copy.getCString(), "\xEF\xBD\x9Ex");
    EXPECT_EQ(LxCStr(LxBogusString::BOGUS_VALUE).getCString(), "");
}

TEST(NarrowText, GivesBackTheBytesItCameFrom) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "WINDOWS31J");
    const LxCStr malformed("a\x81");
    // In this encoding 81 is the first half of a two-byte character. It has no second half here,
    // yet both original bytes must come back.
    EXPECT_EQ(malformed.getCString(), "a\x81");
    EXPECT_EQ(malformed.charAt(0), u'a');
    const LxCStr wave("\x81\x60");
    EXPECT_EQ(wave, icu::UnicodeString(u"\uFF5E"));
    EXPECT_EQ(wave.getCString("UTF-8"), "\xEF\xBD\x9E");
    EXPECT_TRUE(LxCStr(static_cast<const char*>(nullptr)).isEmpty());
}

TEST(SharedTexts, BogusIsNotEmpty) {
    EXPECT_TRUE(LxBogusString::BOGUS_VALUE.isBogus());
    EXPECT_TRUE(LxEmptyString::EMPTY_VALUE.isEmpty() && !LxEmptyString::EMPTY_VALUE.isBogus());
    EXPECT_FALSE(LxEmptyString::EMPTY_VALUE == LxBogusString::BOGUS_VALUE);
    const LxBogusString copy = LxBogusString::BOGUS_VALUE;
    EXPECT_TRUE(copy.isBogus());
}

TEST(Message, PutsArgumentsInPlace) {
    const auto message = [](const char16_t* pattern) {
        return TrelCommon::LxMessage(pattern, u"3", u"7", u"", u"{0}").toString();
    };
    EXPECT_EQ(message(u"{0} of {1}"), u"3 of 7");
    // Inserted arguments are not scanned again, so argument 3 stays "{0}". A doubled apostrophe
    // gives one, and quotes protect the "{0}" between them.
    EXPECT_EQ(message(u"{3}{1}{1} it''s '{0}'"), u"{0}77 it's {0}");
    EXPECT_EQ(message(u"{0"), u"");
    EXPECT_EQ(TrelCommon::getLibVersion(), 401);
}
