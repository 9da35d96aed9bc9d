#pragma once

// For the library's own sources.

#include <string_view>

namespace PDF_Base {

// Goes through the contents of a page or form word by word.
class ContentWords {
public:
    enum Kind {
        END,
        NUMBER,
        REGULAR,  // an operator, or what begins as a number and is none
        NAME,
        TEXT,
        HEX_TEXT,
        ARRAY,
        ARRAY_END,
        DICTIONARY,
        DICTIONARY_END,
        STRAY,  // a delimiter that begins nothing
        BROKEN  // a text or comment that doesn't end
    };

    explicit ContentWords(std::string_view contents)
        : next_(contents.data()), end_(next_ + contents.size()), start_(next_) {}

    Kind next();
    // The last one, with its delimiters.
    std::string_view text() const { return {start_, next_}; }
    std::string_view rest() const { return {next_, end_}; }

    // Behind "ID": to "EI". The data may hold these letters, too, but hardly between white space and text.
    // False, and at the end, when there is none.
    bool skipPicture();

private:
    int current() const { return next_ != end_ ? static_cast<unsigned char>(*next_) : -1; }
    bool skip(char delimiter) {
        const bool isThere = current() == delimiter;
        next_ += isThere ? 1 : 0;
        return isThere;
    }
    void skipRegular();
    bool skipNumber();
    Kind skipText();
    bool isTextNext() const;

    const char* next_;
    const char* end_;
    const char* start_;  // of the last one
};

}  // namespace PDF_Base
