#pragma once

#include <QApplication>
#include <QTranslator>
#include <array>
#include <functional>
#include <optional>

namespace quillmark::certui {

// What a program with windows does first: encoding, language and icon. Its main() makes one and keeps it
// until it returns. Qt gets only the first of the words: it would take some of the others for its own.
class WindowedProgram {
public:
    // `words` is main()'s, `name` that of the program's menu entry. When the display doesn't answer,
    // `unreachable` tells so, or a line on the error output, and the process ends with exit code 1.
    WindowedProgram(char** words, const QString& name, std::function<void()> unreachable = {});

private:
    int count_ = 1;
    std::array<char*, 2> words_;
    QTranslator translator_;
    std::optional<QApplication> application_;
};

}  // namespace quillmark::certui
