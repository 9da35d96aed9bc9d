#pragma once

#include <string_view>

// How well a sample fits each encoding: the number of good units in 10,000. The score 0 means that the sample
// can't be in this encoding. UTF-16 also gets this score when the sample has no visible ASCII character.

namespace quillmark {

struct Utf8Score {
    int score;
    int multibyte;  // the number of valid sequences
};
struct ShiftJisScore {
    int score;
    int doubleByte;  // the number of valid codes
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
