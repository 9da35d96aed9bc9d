#pragma once

#include <string_view>

// How well a sample fits each encoding, from 0 (no character fits) to 10,000 (all characters fit). A sample
// that can't be in the encoding gets 0. For UTF-16, a sample without visible ASCII characters gets 0, too.

namespace quillmark {

struct Utf8Score {
    int score;
    int multibyte;  // how many characters of several bytes fit
};
struct ShiftJisScore {
    int score;
    int doubleByte;  // how many characters of two bytes fit
    int high;        // the number of single bytes from A0 on
};

int scoreIso2022Jp(std::string_view sample);
Utf8Score scoreUtf8(std::string_view sample);
int scoreEucJp(std::string_view sample);
int scoreEucJpFix(std::string_view sample);
ShiftJisScore scoreShiftJis(std::string_view sample);
int scoreUtf16(std::string_view sample, bool bigEndian);
int scoreUcs4(std::string_view sample, bool bigEndian);

}  // namespace quillmark
