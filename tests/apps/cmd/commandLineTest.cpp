#include "apps/cmd/commandLine.h"

#include <gtest/gtest.h>

#include <cctype>

#include "apps/cmd/optionValues.h"
#include "support/environmentVariable.h"
#include "support/germanLocale.h"

using namespace quillmark::cmd;

namespace {

using Words = std::vector<std::string>;

std::string optionsOf(const Words& words, OptionRules rules) {
    CommandLine options(rules);
    if (!options.parse(words)) {
        return "none";
    }
    std::string text;
    // findUnknown() gets no known names here, so it lists every option, sorted by name.
    std::string last;
    int index = 0;
    for (const std::string& name : options.findUnknown({})) {
        index = !text.empty() && name == last ? index + 1 : 0;
        text += "[" + name + ":" + options.getAll(name)[static_cast<std::size_t>(index)] + "]";
        last = name;
    }
    return text;
}

}  // namespace

TEST(CommandLine, IsReadByTheRulesOfEachProgram) {
    const struct {
        Words words;
        std::string current, older;
    } cases[] = {
        {{}, "none", "none"},
        {{"-sign", "-add", "F1", "-in", "a", "b.pdf"},
         "[add:F1][in:a b.pdf][sign:]",
         "[:][add:F1][in:a b.pdf][sign:]"},
        {{"x", "y", "-verify"}, "[:x y][verify:]", "[:x y][verify:]"},
        {{"-SF", "A", "-1", "-", "--", "-sf", "B"}, "[sf:A -1 - --][sf:B]", "[:][-:][1:][sf:B]"},
        {{"-reason", "", "x", "", " y"}, "[reason:x   y]", "[:][reason:x   y]"},
        {{"-\xC3\x84\x41", "-A\xC3\x84"}, "[:-\xC3\x84\x41][a\xC3\x84:]", "[:][a\xC3\x84:][\xC3\x84\x61:]"},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(optionsOf(test.words, OptionRules::current), test.current);
        EXPECT_EQ(optionsOf(test.words, OptionRules::older), test.older);
    }

    CommandLine options;
    options.parse(Words{"-a", "1", "-a", "2", "-b"});
    std::string value = "old";
    EXPECT_TRUE(options.get("a", value));
    EXPECT_EQ(value, "1");
    EXPECT_TRUE(options.get("b", value));
    EXPECT_FALSE(options.get("c", value = "old"));
    EXPECT_EQ(value, "");
}

TEST(CommandLine, FindsMisspelledOptions) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    const std::string_view known[] = {"in", "owner-passwd", "passwd"};
    const struct {
        const char* word;
        std::string option;
    } cases[] = {
        {"--owner-passwd", "owner-passwd"},
        {"–Owner-Passwd", "owner-passwd"},
        {"—in", "in"},
        {"－in", "in"},
        {"-–in=a.pdf", "in"},
        {"-password", "passwd"},
        {"--owner-password", "owner-passwd"},
        {"-Owner-Password=secret", "owner-passwd"},
        {"-owner-passwd=secret", "owner-passwd"},
        {"-Owner-Passwd", ""},
        {"-certpassword", ""},
        {"--certpassword", ""},
        {"- password", ""},
        {"--password of the office", ""},
        {"password", ""},
        {"-in", ""},
        {"--", ""},
        {"- see annex", ""},
        {"–50 %", ""},
        {"--in the annex", ""},
        {"--input", ""},
        {"in", ""},
        {"--\xFF", ""},
    };
    for (const auto& test : cases) {
        CommandLine options;
        options.parse(Words{"-reason", "x", test.word}, known);
        EXPECT_EQ(options.findMistyped(), test.option) << test.word;
        const std::string_view word = test.word;
        const bool isOption = !test.option.empty() || (word[0] == '-' && std::isalpha(word[1]) != 0);
        EXPECT_EQ(options.get("reason"), isOption ? "x" : "x " + std::string(word));
    }
}

TEST(OptionValues, AreSplitIntoWords) {
    const struct {
        std::string text, separators;
        Words words;
    } cases[] = {
        {"", " ", {}},
        {" \t ", " ", {}},
        {" a  b\t c\r\n", " ", {"a", "b", "c"}},
        {"a b ", " ", {"a", "b", ""}},
        {"name|date", " ", {"name|date"}},
        {"trust|crl | cache", " |", {"trust", "crl", "cache"}},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(splitWords(test.text, test.separators), test.words) << test.text;
    }
    const struct {
        std::string text, word, rest;
    } leading[] = {
        {"", "", ""},
        {" secret ", "", "secret"},
        {"secret /a  b/c.p12", "secret", "/a  b/c.p12"},
        {" 0x3c  two  words ", "0x3c", "two  words "},
    };
    for (const auto& test : leading) {
        const LeadingWord parts = splitLeadingWord(test.text);
        EXPECT_EQ(parts.word, test.word);
        EXPECT_EQ(parts.rest, test.rest);
    }
}

TEST(OptionValues, AreNumbersInEveryLocale) {
    const GermanLocale locale;
    EXPECT_EQ(wholeNumber<float>(" +1.5"), 1.5F);
    EXPECT_EQ(wholeNumber<float>("-.25"), -0.25F);
    for (const char* text : {"1.5pt", "1,5", "nan", "inf", "1e99", "x", "", "+-3", "0x10"}) {
        EXPECT_EQ(wholeNumber<float>(text), std::nullopt) << text;
        EXPECT_EQ(wholeNumber(text), std::nullopt) << text;
    }
    EXPECT_EQ(wholeNumber("-3"), -3);
    EXPECT_EQ(wholeNumber("1.0"), std::nullopt);
    EXPECT_EQ(decimalNumber("12x"), 12);
    EXPECT_EQ(decimalNumber("-3"), -3);
    EXPECT_EQ(decimalNumber("+-3"), 0);
    EXPECT_EQ(decimalNumber("99999999999"), 2147483647);
    EXPECT_EQ(numberWithBase("0xFFFFFD45"), -699);
    EXPECT_EQ(numberWithBase("-699"), -699);
    EXPECT_EQ(numberWithBase("017"), 15);
    EXPECT_EQ(numberWithBase("pw"), std::nullopt);
    EXPECT_EQ(numberWithBase("0x3c,"), std::nullopt);
    EXPECT_EQ(numberWithBase(""), std::nullopt);
}
