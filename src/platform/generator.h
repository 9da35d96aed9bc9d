#pragma once

// Functions for the programs that make sources and tables at build time. These functions need no library.

#include <exception>
#include <fstream>
#include <iostream>
#include <stdexcept>
#include <string>
#include <string_view>

namespace quillmark {

inline void writeGenerated(const std::string& path, std::string_view content) {
    std::ofstream file(path, std::ios::binary);
    file << content;
    file.close();
    if (!file) {
        throw std::runtime_error("cannot write " + path);
    }
}

// Does the work of main() in a program that makes sources or tables, and returns the exit code. `usage`
// begins with the program's name. `work` may throw a std::exception.
template <typename Work>
int generate(int argumentCount, int wantedCount, const char* usage, Work work) {
    if (argumentCount != wantedCount) {
        std::cerr << "usage: " << usage << '\n';
        return 2;
    }
    try {
        work();
        return 0;
    } catch (const std::exception& error) {
        std::cerr << std::string_view(usage).substr(0, std::string_view(usage).find(' ')) << ": "
                  << error.what() << '\n';
        return 1;
    }
}

}  // namespace quillmark
