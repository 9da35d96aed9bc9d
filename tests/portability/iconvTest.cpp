// Compares our conversions with those of the C library's iconv, code by code and character by character.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <iconv.h>

#include <map>
#include <stdexcept>

#include "conversion.h"
#include "platform/hexText.h"

namespace {

// Holds one descriptor of the C library. The destructor closes it, so copying is forbidden: a
// second owner would close the same descriptor twice.
class Iconv {
public:
    Iconv(const char* from, const char* to) : handle_(iconv_open(to, from)) {
        // iconv_open() reports failure with -1 and not with null. Because the constructor throws,
        // the destructor doesn't run, and iconv_close() never sees the invalid handle.
        if (handle_ == reinterpret_cast<iconv_t>(-1)) {
            throw std::runtime_error(std::string("iconv knows no ") + from + " or " + to);
        }
    }
    ~Iconv() { iconv_close(handle_); }
    Iconv(const Iconv&) = delete;
    Iconv& operator=(const Iconv&) = delete;

    // The converted text, or an empty one when some of it can't be converted.
    std::string convert(std::string text) {
        // Leaves room for four bytes per byte of input, and 16 more for escape sequences. A text
        // of one byte gets 20.
        std::string result(4 * text.size() + 16, '\0');
        char* in = text.data();
        char* out = result.data();
        std::size_t inLeft = text.size(), outLeft = result.size();
        // Puts the descriptor back into its initial state. The same object converts many texts,
        // and one that failed halfway may have left another character set selected.
        iconv(handle_, nullptr, nullptr, nullptr, nullptr);
        // Invalid and incomplete input both end here, and the part already converted is dropped.
        // Other return values count irreversible conversions, and pass as success.
        if (iconv(handle_, &in, &inLeft, &out, &outLeft) == static_cast<std::size_t>(-1)) {
            return {};
        }
        // Without input, iconv() writes what brings the output back to its initial state, such as
        // ESC ( B after kanji in ISO-2022-JP. This must precede the resize, because it still
        // lowers outLeft.
        iconv(handle_, nullptr, nullptr, &out, &outLeft);
        result.resize(result.size() - outLeft);
        return result;
    }

private:
    iconv_t handle_;
};

// Our conversion without substitutes. The result is empty when a part of the text can't be converted.
class Ours {
public:
    Ours(const char* from, const char* to) : fresh_(from, to, {{1, 0, 0, 0, 0, {}, 0, 0, 0}, {1, 0, 0}}) {
        EXPECT_EQ(fresh_.setUp, CCONV_DONE) << from << " to " << to;
    }
    std::string convert(const std::string& text) const {
        // Works on a copy, so that the state and status left by one text can't affect the next,
        // and the setup is done only once per charset pair.
        Conversion conversion = fresh_;
        const std::string result = conversion.convert(text, text.size(), 64);
        // A status other than CCONV_DONE discards the partial result, so that a failure looks the
        // same as one of Iconv::convert().
        return conversion.status == CCONV_DONE ? result : std::string();
    }

private:
    Conversion fresh_;
};

// Writes four bytes, highest first, as UTF-32BE has them: 0x3042 becomes 00 00 30 42.
std::string ucs4(char32_t codePoint) {
    std::string result;
    for (int shift = 24; shift >= 0; shift -= 8) {
        result += static_cast<char>(codePoint >> shift);
    }
    return result;
}

// The reverse of ucs4(). An empty text gives 0, which AgreesOnEveryCode takes as "no such code".
// Of a text longer than four bytes only the last four count, so callers must check the size.
char32_t codePointOf(const std::string& ucs4Text) {
    char32_t codePoint = 0;
    for (char byte : ucs4Text) {
        // Without the cast, a byte such as 0x82 would be negative where char is signed, and would
        // set all higher bits of the result.
        codePoint = codePoint << 8 | static_cast<unsigned char>(byte);
    }
    return codePoint;
}

bool isPrivate(char32_t codePoint) {
    return codePoint >= 0xE000 && codePoint <= 0xF8FF;
}

// Shift Out, Shift In and Escape switch character sets in ISO-2022 texts. They don't stand for
// characters there, so both comparisons pass over them.
bool isShift(char32_t code) {
    return code == 0x0E || code == 0x0F || code == 0x1B;
}

std::string toHex(const std::string& bytes) {
    std::string result;
    for (unsigned char byte : bytes) {
        quillmark::appendHex(result, byte, quillmark::HexCase::upper);
    }
    return result.empty() ? "nothing" : result;
}

// Describes where our charset is expected to differ from iconv's. The tests apply missingLeads
// first, and then decodes or encodes, so an entry for a single code or character wins.
struct Charset {
    const char* name;
    const char* iconvName;
    std::string missingLeads;  // iconv has codes that begin with these bytes, but our charset has none
    // Other differences: what our charset makes of single codes and characters. The character 0 means that
    // our charset lacks the code. An empty code means that it lacks the character.
    std::map<std::string, char32_t> decodes = {};
    std::map<char32_t, std::string> encodes = {};
};

// Declares the single bytes from first to last as missing. With encodesToo, the characters with
// the same numbers are expected to have no code either.
void addRange(Charset& charset, int first, int last, bool encodesToo) {
    for (int code = first; code <= last; ++code) {
        charset.decodes[std::string(1, static_cast<char>(code))] = 0;
        if (encodesToo) {
            charset.encodes[static_cast<char32_t>(code)] = "";
        }
    }
}

// Each of these codes stands for one character in some tables, and for another character in others. Our
// conversions read the code as the first of the two characters, and write both characters as this code.
const std::map<std::string, std::pair<char32_t, char32_t>> twoReadings = {
    {"\x21\x41", {0xFF5E, 0x301C}}, {"\x21\x42", {0x2225, 0x2016}}, {"\x21\x5D", {0xFF0D, 0x2212}},
    {"\x21\x71", {0xFFE0, 0xA2}},   {"\x21\x72", {0xFFE1, 0xA3}},   {"\x22\x4C", {0xFFE2, 0xAC}},
};

std::vector<Charset> charsets() {
    Charset eucJp = {"EUC-JP", "EUC-JP", ""};
    addRange(eucJp, 0x7F, 0x7F, false);
    // The ranges leave out 0x8E and 0x8F, because these bytes begin longer codes in EUC-JP.
    addRange(eucJp, 0x80, 0x8D, true);
    addRange(eucJp, 0x90, 0x9F, true);
    eucJp.encodes[0xA5] = eucJp.encodes[0x203E] = "";
    // The same cell as 21 3D in the ISO-2022-JP entry below, with the high bit set in both bytes.
    eucJp.encodes[0x2014] = "\xA1\xBD";
    Charset iso2022Jp = {"ISO-2022-JP", "ISO-2022-JP", ""};
    // ESC ( J selects the Roman set of JIS X 0201, which has a yen sign and an overline in these
    // two places. Our charset is expected to read them as in ASCII.
    iso2022Jp.decodes["\x1B(J\\\x1B(B"] = '\\';
    iso2022Jp.decodes["\x1B(J~\x1B(B"] = '~';
    iso2022Jp.encodes[0x2014] = "\x1B$B\x21\x3D\x1B(B";
    for (const auto& [jis, readings] : twoReadings) {
        // EUC-JP is the JIS code with both high bits set: 21 41 becomes A1 C1.
        const std::string euc = {static_cast<char>(jis[0] | 0x80), static_cast<char>(jis[1] | 0x80)};
        eucJp.decodes[euc] = readings.first;
        // Only the first reading needs an entry. For the second one, the test expects what iconv
        // itself writes.
        eucJp.encodes[readings.first] = euc;
        iso2022Jp.decodes["\x1B$B" + jis + "\x1B(B"] = readings.first;
        // Both escape sequences for kanji, ESC $ @ and ESC $ B, must be understood, but only ESC $
        // B is expected in our output.
        iso2022Jp.decodes["\x1B$@" + jis + "\x1B(B"] = readings.first;
        iso2022Jp.encodes[readings.first] = "\x1B$B" + jis + "\x1B(B";
    }
    return {
        {"WINDOWS31J", "CP932", ""},
        {"Shift_JIS", "CP932", "\x87\xED\xEE\xFA\xFB\xFC"},
        eucJp,
        iso2022Jp,
        {"ChineseGBK", "GBK", ""},
        {"ChineseBIG5",
         "CP950",
         "",
         {},
         {{0x2550, "\xF9\xF9"}, {0x255E, "\xF9\xE9"}, {0x2561, "\xF9\xEB"}, {0x256A, "\xF9\xEA"}}},
        {"KoreanKSC", "UHC", "", {{"\x80", 0x80}}, {{0x80, "\x80"}}},
        {"ISO8859-1", "ISO-8859-1", "", {}, {{0x3013, "?"}}},
    };
}

// Calls `visit` with each code that the charset could have, as a complete text. `visit` returns whether the
// code exists. A code that exists isn't the beginning of a longer code.
template <typename Visit>
void forEachCode(const std::string& charset, const Visit& visit) {
    // ISO-2022-JP uses seven bits, so its lead bytes end at 0x7F, and each code is wrapped in
    // escape sequences that select its set and return to ASCII.
    const bool isEscaped = charset == "ISO-2022-JP";
    for (int lead = 1; lead < (isEscaped ? 0x80 : 0x100); ++lead) {
        const std::string first(1, static_cast<char>(lead));
        if (isShift(static_cast<char32_t>(lead))) {
            continue;
        }
        if (isEscaped) {
            visit(first);
            visit("\x1B(J" + first + "\x1B(B");
            // The two-byte sets have 94 rows of 94 cells, 0x21 to 0x7E. For a lead byte outside
            // this range the loop doesn't run at all.
            for (char trail = 0x21; lead >= 0x21 && lead < 0x7F && trail < 0x7F; ++trail) {
                visit("\x1B$B" + first + trail + "\x1B(B");
                visit("\x1B$@" + first + trail + "\x1B(B");
            }
        } else if (!visit(first) && lead >= 0x80) {
            // Reached only when the lead byte alone isn't a code. That is why the result of
            // `visit` matters: a wrong true would hide all longer codes behind this byte.
            for (int trail = 1; trail < 0x100; ++trail) {
                const std::string two = first + static_cast<char>(trail);
                visit(two);
                // Only EUC-JP has codes of three bytes, and they begin with 0x8F, as in 8F B0 A1.
                for (int third = 0xA0; charset == "EUC-JP" && lead == 0x8F && third < 0x100; ++third) {
                    visit(two + static_cast<char>(third));
                }
            }
        }
    }
}

}  // namespace

TEST(Iconv, AgreesOnEveryCode) {
    for (const Charset& charset : charsets()) {
        SCOPED_TRACE(charset.name);
        const Ours ours(charset.name, "ISO-10646-UCS-4");
        Iconv iconv(charset.iconvName, "UTF-32BE");
        // Counts the codes that our charset has. Without this count, a charset that converts
        // nothing could agree with an iconv that fails as well.
        int existing = 0;
        std::vector<std::string> differences;
        forEachCode(charset.name, [&](const std::string& code) {
            const std::string theirs = iconv.convert(code);
            char32_t expected = codePointOf(theirs);
            if (theirs.size() > 4) {
                return true;  // a code for several characters isn't compared
            }
            if (isPrivate(expected)) {
                if (std::string(charset.name) != "WINDOWS31J") {
                    return true;
                }
                // WINDOWS31J is expected to give the substitute U+3013 for codes that iconv maps
                // to private characters. For the other charsets such codes aren't compared.
                expected = 0x3013;
            }
            // Applies to longer codes only. A single byte with the same value keeps the
            // expectation taken from iconv.
            if (code.size() > 1 && charset.missingLeads.find(code[0]) != std::string::npos) {
                expected = 0;
            }
            if (const auto known = charset.decodes.find(code); known != charset.decodes.end()) {
                expected = known->second;
            }
            const std::string result = ours.convert(code);
            existing += result.empty() ? 0 : 1;
            if (result != (expected ? ucs4(expected) : "")) {
                differences.push_back(toHex(code) + " gives " + toHex(result));
            }
            // Our own result decides whether forEachCode() tries longer codes, not that of iconv.
            return !result.empty();
        });
        EXPECT_THAT(differences, testing::IsEmpty());
        EXPECT_GT(existing, 120);
    }
}

TEST(Iconv, AgreesOnEveryCharacter) {
    for (const Charset& charset : charsets()) {
        SCOPED_TRACE(charset.name);
        const Ours ours("ISO-10646-UCS-4", charset.name);
        Iconv iconv("UTF-32BE", charset.iconvName);
        std::vector<std::string> differences;
        // Covers the first three planes. Surrogates are skipped below because they aren't
        // characters.
        for (char32_t codePoint = 1; codePoint < 0x30000; ++codePoint) {
            if ((codePoint >= 0xD800 && codePoint <= 0xDFFF) || isPrivate(codePoint) || isShift(codePoint)) {
                continue;
            }
            std::string expected = iconv.convert(ucs4(codePoint));
            if (expected.size() > 1 && charset.missingLeads.find(expected[0]) != std::string::npos) {
                expected = "";
            }
            if (const auto known = charset.encodes.find(codePoint); known != charset.encodes.end()) {
                expected = known->second;
            }
            std::string result = ours.convert(ucs4(codePoint));
            // Our texts may begin with the escape sequence for ASCII, which iconv leaves out.
            if (result.starts_with("\x1B(B") && !expected.starts_with("\x1B(B")) {
                // Removes the three bytes of ESC ( B. A sequence that iconv writes too is kept,
                // and takes part in the comparison.
                result.erase(0, 3);
            }
            if (result != expected) {
                differences.push_back(toHex(ucs4(codePoint)) + " gives " + toHex(result));
            }
        }
        EXPECT_THAT(differences, testing::IsEmpty());
    }
}

TEST(Iconv, AgreesOnTheUnicodeForms) {
    const struct {
        const char *name, *iconvName;
        char32_t last;
    } forms[] = {{"UTF-8", "UTF-8", 0x10FFFF},
                 {"UTF-16", "UTF-16BE", 0x10FFFF},
                 {"ISO-10646-UCS-4", "UTF-32BE", 0x10FFFF},
                 {"ISO-10646-UCS-2", "UCS-2BE", 0xFFFD}};
    for (const auto& from : forms) {
        for (const auto& to : forms) {
            SCOPED_TRACE(std::string(from.name) + " to " + to.name);
            std::string text, expected;
            // The smaller limit applies, so that both forms can hold each character. UCS-2 stops
            // at 0xFFFD.
            for (char32_t codePoint = 1; codePoint <= std::min(from.last, to.last); ++codePoint) {
                if (codePoint >= 0xD800 && codePoint <= 0xDFFF) {
                    continue;
                }
                // Most control characters of a UCS-2 text become question marks.
                const bool isReplaced = from.last == 0xFFFD && codePoint < 0x20 && codePoint != '\t' &&
                                        codePoint != '\n' && codePoint != '\r';
                // Both texts are collected in UCS-4. Then iconv turns one into the source form and
                // the other into the expected target form, so one call of ours converts the whole
                // range.
                text += ucs4(codePoint);
                expected += ucs4(isReplaced ? U'?' : codePoint);
            }
            text = Iconv("UTF-32BE", from.iconvName).convert(text);
            expected = Iconv("UTF-32BE", to.iconvName).convert(expected);
            // iconv.convert() returns an empty text on failure, and two empty texts would compare
            // as equal.
            ASSERT_FALSE(text.empty() || expected.empty());
            Conversion conversion(from.name, to.name);
            // Compares inside EXPECT_TRUE, so that a failure doesn't print texts of several
            // million bytes.
            EXPECT_TRUE(conversion.convert(text) == expected);
            EXPECT_EQ(conversion.status, CCONV_DONE);
        }
    }
}
