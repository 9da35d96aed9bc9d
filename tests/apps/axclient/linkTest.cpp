/*
 * Fixes how readSigningLink() takes a "wynsign:" address apart. A refused value leaves its own
 * field empty or 0 while the other values are still read, and an address of another form gives an
 * empty session id.
 */
#include <gtest/gtest.h>

#include "apps/axclient/signingLink.h"

using quillmark::client::readSigningLink;

TEST(SigningLink, GivesTheValuesOfThePage) {
    const std::string page =
        "wynsign:?server=https%3A%2F%2Fexample.org%2Fa%20b&sid=%E5%B1%B1+%26%22&debug=yes&orgdlg=yes";
    // substr(8) cuts off "wynsign:". The second address shows that the case of the scheme and a
    // path don't matter, the third that a fragment isn't read.
    for (const std::string& address : {page, "WynSign://ignored/path" + page.substr(8), page + "#?sid=2"}) {
        const auto link = readSigningLink(address);
        EXPECT_EQ(link.server, "https://example.org/a b") << address;
        // A "+" stays a plus sign; only the percent codes are decoded.
        EXPECT_EQ(link.sessionId, "山+&\"");
        EXPECT_TRUE(link.isDebug && link.wantsOwnDialog && !link.isLocal);
        EXPECT_EQ(link.digestLength, 0);
    }
}

TEST(SigningLink, RefusesValuesOneByOne) {
    // Forty hexadecimal digits give 20 bytes.
    const std::string forty = "00ffAB0000000000000000000000000000000017";
    const std::string huge(100'000, 'x');
    // The first value of a name wins, even when it is refused, as with "%00". Decoding happens
    // once, so "%2541" gives "%41". An odd digit at the end of a hash is dropped, but it counts
    // for the limit of 512 digits.
    const struct {
        std::string query;
        std::string session;
        int digestLength = 0;
        bool isDebug = false;
    } cases[] = {
        {"sid=" + std::string(4096, 'a'), std::string(4096, 'a')},
        {"sid=" + std::string(4097, 'a'), ""},
        {"sid=" + std::string(4095, 'a') + "%C3%A9", ""},  // 4097 bytes when decoded, which is one too many
        {"hash=" + forty, "", 20},
        {"hash=" + forty + "1", "", 20},
        {"hash=" + std::string(512, '1'), "", 256},
        {"hash=" + std::string(513, '1'), "", 0},
        {"sid=a&debug=yes", "a", 0, true},
        {"debug=YES&sid=a", "a"},
        {"debug=yes%20&sid=a", "a"},
        {"SID=a&Sid=b", ""},
        {"sid=a&sid=b", "a"},
        {"sid=%00&sid=b", ""},
        {"sid", ""},
        {"&&=&sid=a=b&", "a=b"},
        {"sid=%", "%"},
        {"sid=%4", "%4"},
        {"sid=%4g%41", "%4gA"},
        {"sid=%2541", "%41"},
        {"sid=%FF", ""},
        {"sid=a%0Ab", ""},
        {"sid=a%7Fb", ""},
        {"x" + huge + "=" + huge + "&sid=a", "a"},
        {"sid=" + huge, ""},
    };
    for (const auto& expected : cases) {
        const auto link = readSigningLink("wynsign:?" + expected.query);
        // Some queries have more than 100,000 characters, so a failure shows only their start.
        EXPECT_EQ(link.sessionId, expected.session) << expected.query.substr(0, 100);
        EXPECT_EQ(link.digestLength, expected.digestLength) << expected.query.substr(0, 100);
        EXPECT_EQ(link.isDebug, expected.isDebug) << expected.query.substr(0, 100);
    }
    const auto link = readSigningLink("wynsign:?hash=" + forty);
    EXPECT_EQ(link.digest[1], 0xFF);
    EXPECT_EQ(link.digest[19], 0x17);
    // Without a "?" there is no query, and after "#" the "?" belongs to the fragment.
    for (const char* other :
         {"", "wynsign", "wynsign:", "wynsign:sid=a", "https://x/?sid=a", "wynsign:#?sid=a"}) {
        EXPECT_EQ(readSigningLink(other).sessionId, "") << other;
    }
}
