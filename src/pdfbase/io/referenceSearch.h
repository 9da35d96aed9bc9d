#pragma once

// For the library's own sources.

#include <array>
#include <string_view>
#include <vector>

namespace PDF_Base {

// Finds the object numbers in the references of a text, such as 12 in "12 0 R". The objects in the text
// aren't parsed. So the search may also find numbers that no reference has, for example in compressed data or
// in strings.
class ReferenceSearch {
public:
    // Sets `named[number]` to true for each number that is found. The list grows when it is too short.
    explicit ReferenceSearch(std::vector<bool>& named) : named_(named) {}

    // Takes the next piece of the text, which may end anywhere.
    void take(std::string_view piece);

private:
    // The last two numbers in front of an "R" or a "%", such as 12 and 0 in "12 0 R". Only white space may
    // stand behind each number. A missing number is 0.
    struct Numbers {
        std::array<unsigned, 2> values{};
        bool isOpen = false;  // whether more digits of the last number may follow

        void read(std::string_view text);
    };

    void add(unsigned number);

    std::vector<bool>& named_;
    Numbers beforeSign_;     // in front of the next "R"
    Numbers beforeComment_;  // in front of the next "%"
};

}  // namespace PDF_Base
