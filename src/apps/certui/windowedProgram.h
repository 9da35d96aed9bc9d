#pragma once

#include <QApplication>
#include <QTranslator>
#include <array>
#include <functional>
#include <optional>

namespace quillmark::certui {

// The first steps of a program with windows: encoding, language and icon. The program's main() makes this
// object and keeps it until the end. Qt gets only the first word of the command line, because Qt would take
// some of the other words for its own options.
class WindowedProgram {
public:
    // `words` are the arguments of main(), and `name` is the program's name in the desktop's menu. When the
    // display can't be reached, `unreachable` is called to tell the user. Without this function, a line is
    // printed to the error output. The process then ends with exit code 1.
    WindowedProgram(char** words, const QString& name, std::function<void()> unreachable = {});

private:
    int count_ = 1;
    std::array<char*, 2> words_;
    QTranslator translator_;
    std::optional<QApplication> application_;
};

}  // namespace quillmark::certui
