// The least that a program with a window does, to compare others with: ends when the window is painted.
#include <QApplication>
#include <QDialog>
#include <QTimer>

int main(int count, char** words) {
    const QApplication application(count, words);
    QDialog dialog;
    QTimer::singleShot(0, &dialog, [&] {
        dialog.grab();
        dialog.accept();
    });
    dialog.exec();
    return 0;
}
