// picture_settings <folder> <points>: writes a picture of each window into the folder. The font of the
// windows has the size <points>.
#include <gtest/gtest.h>

#include <QFont>
#include <QWidget>

#include "apps/certui/windowedProgram.h"
#include "everyWindow.h"

int main(int, char** words) {
    const quillmark::certui::WindowedProgram program(words, QStringLiteral("WynSetting"));
    QFont font = QApplication::font();
    font.setPointSize(QByteArray(words[2]).toInt());
    QApplication::setFont(font);
    bool isWritten = true;
    visitEveryWindow([&](const std::string& name, QWidget& window) {
        QApplication::processEvents();
        isWritten = window.grab().save(QString::fromStdString(words[1] + ("/" + name) + ".png")) && isWritten;
    });
    return isWritten && !testing::Test::HasFailure() ? 0 : 1;
}
