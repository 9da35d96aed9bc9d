#pragma once

#include <istream>
#include <ostream>
#include <span>
#include <string>

namespace quillmark::cmd {

// Which standard streams are a terminal, with a person in front of it.
struct Terminals {
    bool input = false;
    bool output = false;
};

// Runs the whole program. `arguments` is the command line without the program's name. Returns the exit code.
int run(std::span<const std::string> arguments, std::istream& input, std::ostream& output,
        std::ostream& error, Terminals terminals = {});

}  // namespace quillmark::cmd
