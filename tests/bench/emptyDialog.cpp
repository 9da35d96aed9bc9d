// Shows an empty dialog, and ends when the dialog is painted. scripts/benchmark-windows compares the settings
// program with this one.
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
