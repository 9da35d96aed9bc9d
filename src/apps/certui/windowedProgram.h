#pragma once

#include <QApplication>
#include <QTranslator>
#include <array>
#include <functional>
#include <optional>

namespace quillmark::certui {

// The first steps of a program with windows: encoding, language and icon. Its main() makes one and keeps it
// until it returns. Qt gets only the first of the words: it would take some of the others for its own.
class WindowedProgram {
public:
    // `words` are those of main(), `name` is that of the program in the desktop's menu. When the display
    // doesn't answer, `unreachable` tells the user so (without it, a line on the error output does), and the
    // process ends with exit code 1.
    WindowedProgram(char** words, const QString& name, std::function<void()> unreachable = {});

private:
    int count_ = 1;
    std::array<char*, 2> words_;
    QTranslator translator_;
    std::optional<QApplication> application_;
};

}  // namespace quillmark::certui
