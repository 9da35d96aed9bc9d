#pragma once

#include "common/values/LxValue.h"

namespace TrelCommon {

// Divides an expression such as `page=2` into words, texts in quotes and single characters. Blanks separate
// them and are left out.
class TRELCOMMON_EXPORT LxTokenizer {
public:
    // The results of nextToken(). For a single character, the result is the code of the character.
    enum Token : int { end = 0, name = -1, number = -2, text = -3, color = -4 };

    explicit LxTokenizer(const char16_t* expression) : position_(expression) {}  // the text ends with a 0

    int nextToken();
    LxValue nextTokenValue();  // no value at the end; a single character becomes a name

private:
    const char16_t* position_;
    LxValue value_;
};

}  // namespace TrelCommon
