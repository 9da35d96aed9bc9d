#include "apps/certui/messages.h"

#include <QGuiApplication>
#include <QMessageBox>

namespace quillmark::certui {

namespace {

int show(QWidget* owner, QMessageBox::Icon icon, QString text, QString title,
         QMessageBox::StandardButtons buttons) {
    if (title.isEmpty()) {
        title = owner != nullptr ? owner->window()->windowTitle() : QGuiApplication::desktopFileName();
    }
    text.replace(QStringLiteral("\r\n"), QStringLiteral("\n"));
    QMessageBox box(icon, title, QString(), buttons, owner);
    box.setTextFormat(Qt::PlainText);
    box.setText(text);
    box.setDefaultButton(QMessageBox::Ok);
    return box.exec();
}

}  // namespace

void showMessage(QWidget* owner, const QString& text, const QString& title) {
    show(owner, QMessageBox::NoIcon, text, title, QMessageBox::Ok);
}

void warn(QWidget* owner, const QString& text, const QString& title) {
    show(owner, QMessageBox::Warning, text, title, QMessageBox::Ok);
}

bool askOkCancel(QWidget* owner, const QString& text, const QString& title) {
    return show(owner, QMessageBox::Question, text, title, QMessageBox::Ok | QMessageBox::Cancel) ==
           QMessageBox::Ok;
}

}  // namespace quillmark::certui
