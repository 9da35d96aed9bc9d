#pragma once

// For the library's own sources.

#include <cstddef>
#include <string>
#include <string_view>

namespace PDF_Base {

// Goes through the commands in the contents of a page or form, and finds out whether readers agree on what
// they are. Readers differ on brackets left open, on numbers such as "5-3", on words that some divide or stop
// at, and on words that begin in one part of the contents and end in the next: a command has another value
// for some, others leave it out. That matters only if something is drawn afterwards.
//
// What honest programs write by mistake passes, although readers may differ: numbers such as "3e-05" or
// "1,5", too few operands, a last "Q" without "q", unknown words.
class ContentReading {
public:
    // The contents, or their next part. In pieces, if need be, that end behind words.
    void read(std::string_view piece);

    // What comes next is in another stream: some put a blank or a line end between the two.
    void beginPart() { isAtStart_ = true; }

    // Behind a part that was lost.
    void startAnew();

    // How many bytes will be read again with the next part.
    std::size_t unfinished() const { return begun_.size(); }

    bool isDifferent() const { return isDifferent_; }
    // Whether the next part will be read like a first one.
    bool isFresh() const;

private:
    void readWords(std::string_view contents);
    bool isJoinedAlike(std::string_view next) const;
    void addOperand(char kind);
    void joinWords(const std::string& last, std::string_view next);
    void takeOperator(std::string_view word);

    std::string open_;      // one character for each bracket
    std::string begun_;     // a text, picture or comment that goes on in the next part
    std::string lastWord_;  // one that may go on there
    std::string operands_;  // one character for each
    int savedStates_ = 0;
    bool isAtStart_ = false;  // of a part
    bool hasPath_ = false;
    bool isPicture_ = false;  // its entries
    bool isBehindPicture_ = false;
    bool hasDrawn_ = false;  // since the last picture
    bool isOdd_ = false;     // something was, which matters only if something is drawn afterwards
    bool isDifferent_ = false;
};

}  // namespace PDF_Base
