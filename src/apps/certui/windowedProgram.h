#pragma once

#include <QApplication>
#include <QTranslator>
#include <array>
#include <optional>

namespace quillmark::certui {

// What a program with windows does first: encoding, language and icon. Its main() makes one and keeps it
// until it returns. Qt gets only the first of the words: it would take some of the others for its own.
class WindowedProgram {
public:
    // `words` is main()'s, `name` that of the program's menu entry.
    WindowedProgram(char** words, const QString& name);

private:
    int count_ = 1;
    std::array<char*, 2> words_;
    QTranslator translator_;
    std::optional<QApplication> application_;
};

}  // namespace quillmark::certui
