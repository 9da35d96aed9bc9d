#pragma once

#include "common/values/LxValue.h"

namespace TrelCommon {

// Divides an expression such as `page=2` into words, texts in quotes and single characters between them.
// Blanks only separate.
class TRELCOMMON_EXPORT LxTokenizer {
public:
    // What nextToken() gives besides the codes of single characters.
    enum Token : int { end = 0, name = -1, number = -2, text = -3, color = -4 };

    explicit LxTokenizer(const char16_t* expression) : position_(expression) {}  // ends with a 0

    int nextToken();
    LxValue nextTokenValue();  // no value at the end; a single character is a name

private:
    const char16_t* position_;
    LxValue value_;
};

}  // namespace TrelCommon
