/*
 * Checks how a value chooses its storage class from a text and how it is written back, compared
 * and copied. Plain numbers, names and colours are followed by compound values, which hold a
 * colour with a profile or a map of named members. The last test divides an expression into
 * tokens, which come either as values or as codes.
 */
#include <gtest/gtest.h>

#include <optional>

#include "common/values/LxNamedValue.h"
#include "common/values/LxTokenizer.h"
#include "support/germanLocale.h"

using icu::UnicodeString;
using namespace TrelCommon;
using Class = LxValue::StorageClass;

TEST(Value, ParsesAndWritesItsText) {
    // The integer is limited to 2147483647 and halves round upwards, so 2.5 gives 3 and -2.5 gives
    // -2. Quotes make "12" a text whose integer is 0. A colour needs six digits after the #, so
    // #0080f is a name.
    struct {
        const char16_t* text;
        Class storage;
        const char16_t* written;
        int integer;
    } const cases[] = {
        {u"12", Class::integer, u"12", 12},
        {u"-7", Class::integer, u"-7", -7},
        {u"99999999999", Class::integer, u"99999999999", 2147483647},
        {u"2.5", Class::real, u"2.5", 3},
        {u"-2.5", Class::real, u"-2.5", -2},
        {u"1e30", Class::real, u"1e+30", 2147483647},
        {u"'a b'", Class::text, u"a b", 0},
        {u"\"12\"", Class::text, u"12", 0},
        {u"#0080ff", Class::integer, u"#0080FF", 0x0080FF},
        {u"#0080f", Class::name, u"#0080f", 0},
        {u"block", Class::name, u"block", 0},
        {u"1.2.3", Class::name, u"1.2.3", 0},
        {u"nan", Class::name, u"nan", 0},
        {u"", Class::name, u"", 0},
    };
    // Empty in the first round and filled before the second, so the same rows must hold with and
    // without the German locale, where a comma divides the decimals.
    std::optional<GermanLocale> german;
    for (int round = 0; round < 2; ++round) {
        for (const auto& expected : cases) {
            const LxValue value = LxValue::parse(expected.text);
            std::string trace;
            SCOPED_TRACE(UnicodeString(expected.text).toUTF8String(trace));
            EXPECT_EQ(value.getStorageClass(), expected.storage);
            EXPECT_EQ(value.toString(), UnicodeString(expected.written));
            EXPECT_EQ(value.getIntegerValue(), expected.integer);
        }
        german.emplace();
    }
    EXPECT_EQ(LxValue(), LxValue());
    // The kind of a value counts in comparisons, not only its number: a colour is also stored as
    // an integer, yet differs from the plain integer 0x0080FF.
    EXPECT_NE(LxValue(5L), LxValue(LxNameEnum{5}));
    EXPECT_NE(LxValue(0x0080FFL), LxValue(LxColor(0x0080FF)));
}

TEST(Value, ColoursWithProfilesAreShared) {
    const LxColor plain(0xABCDEF);
    // The profile name and its components don't fit into an integer, so a value with this colour
    // becomes a compound.
    const LxColor spot(0xABCDEF, u"ink", {0.25, 1});
    EXPECT_EQ(plain.toString(true), u"#ABCDEF");
    EXPECT_EQ(spot.toString(true), u"#ABCDEF icc-color(ink,0.25,1)");
    EXPECT_EQ(spot.toString(false), u"rgb-icc(ink,0.25,1)");
    const LxValue value(spot);
    const LxValue copy = value;
    EXPECT_EQ(copy.getStorageClass(), Class::compound);
    EXPECT_EQ(copy.getTypeCode(), LxValue::colorType);
    EXPECT_EQ(copy.getColorValue(), spot);
    EXPECT_EQ(copy, value);
    // Compound storage alone doesn't mean that there is a map; the type code tells the kinds
    // apart, and a colour gives null here.
    EXPECT_EQ(copy.getNamedValueMap(), nullptr);
}

TEST(Value, CompoundsListTheirMembersById) {
    const LxPtr<LxNamedValueMap> map(new LxNamedValueMap);
    map->put(LxName(u"maximum"), 3);
    map->put(LxName(u"minimum"), 1.5);
    // Replaces the 3 put before. The minimum still comes first in the text, although it was put
    // later, because the order is that of the ids.
    map->put(LxName(u"maximum"), 4);
    const LxValue value(map.get());
    EXPECT_EQ(value.toString(), u"1.5 4");
    LxNamedValueMapIterator members(value.getNamedValueMap());
    EXPECT_EQ(members.next().getName().toString(), u"minimum");
    EXPECT_EQ(members.next().getValue(), LxValue(4));
    EXPECT_FALSE(members.hasNext());
}

TEST(Value, ExpressionsAreDividedIntoTokens) {
    // A single character such as = is its own token code, and blanks only separate. The last
    // piece, x1.5+, is one name including its plus sign, so the end follows at once and is then
    // repeated.
    LxTokenizer tokens(u" page = 2,'a b' #fff000 x1.5+");
    EXPECT_EQ(tokens.nextTokenValue(), LxValue(LxName(u"page")));
    EXPECT_EQ(tokens.nextToken(), u'=');
    EXPECT_EQ(tokens.nextTokenValue(), LxValue(2));
    EXPECT_EQ(tokens.nextToken(), u',');
    EXPECT_EQ(tokens.nextTokenValue(), LxValue(UnicodeString(u"a b")));
    EXPECT_EQ(tokens.nextToken(), LxTokenizer::color);
    EXPECT_EQ(tokens.nextToken(), LxTokenizer::name);
    EXPECT_EQ(tokens.nextToken(), LxTokenizer::end);
    EXPECT_EQ(tokens.nextToken(), LxTokenizer::end);
    // A text without its closing quote reaches to the end of the input.
    LxTokenizer open(u"'open");
    EXPECT_EQ(open.nextTokenValue().toString(), u"open");
    EXPECT_EQ(open.nextToken(), LxTokenizer::end);
}
