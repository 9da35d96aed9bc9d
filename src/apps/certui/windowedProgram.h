#pragma once

#include <QApplication>
#include <QTranslator>
#include <array>
#include <functional>
#include <optional>

namespace quillmark::certui {

// Starts Qt, and sets the encoding, the language and the icon of a program with windows. The object must live
// as long as the program has windows. Qt gets only the first word of the command line, because Qt would take
// some of the other words for its own options.
class WindowedProgram {
public:
    // `words` are the arguments of main(). The program and its .desktop file are called `name`. When the
    // display can't be reached, `unreachable` is called to tell the user. When `unreachable` is empty, a line
    // is printed to the error output. In both cases, the process ends with exit code 1.
    WindowedProgram(char** words, const QString& name, std::function<void()> unreachable = {});

private:
    int count_ = 1;
    std::array<char*, 2> words_;
    QTranslator translator_;
    std::optional<QApplication> application_;
};

}  // namespace quillmark::certui
