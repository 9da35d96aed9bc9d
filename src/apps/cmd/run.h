#pragma once

#include <istream>
#include <ostream>
#include <span>
#include <string>

namespace quillmark::cmd {

// Which streams end at a person.
struct Terminals {
    bool input = false;
    bool output = false;
};

// The whole program: one command with these words of the command line, without the program's name. Gives the
// exit code.
int run(std::span<const std::string> arguments, std::istream& input, std::ostream& output,
        std::ostream& error, Terminals terminals = {});

}  // namespace quillmark::cmd
