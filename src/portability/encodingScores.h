#pragma once

#include <string_view>

// How well a sample fits each encoding: good units of 10,000. A zero means that nothing was good, or that a
// byte or unit rules the encoding out.

namespace quillmark {

struct Utf8Score {
    int score;
    int multibyte;  // accepted sequences
};
struct ShiftJisScore {
    int score;
    int doubleByte;  // accepted codes
    int high;        // single bytes from A0 on
};

int scoreIso2022Jp(std::string_view sample);
Utf8Score scoreUtf8(std::string_view sample);
int scoreEucJp(std::string_view sample);
int scoreEucJpFix(std::string_view sample);
ShiftJisScore scoreShiftJis(std::string_view sample);
int scoreUtf16(std::string_view sample, bool bigEndian);
int scoreUcs4(std::string_view sample, bool bigEndian);

}  // namespace quillmark
