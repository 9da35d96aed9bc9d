#pragma once

#include <QString>

class QWidget;

// Message boxes. Texts are shown as they are, never as markup. Both "\r\n" and "\n" end a line. When `title`
// is empty, the box has the title of the owner's window, or the program's name when there is no owner.
namespace quillmark::certui {

void showMessage(QWidget* owner, const QString& text, const QString& title = {});
void warn(QWidget* owner, const QString& text, const QString& title = {});
// True when the user pressed OK.
bool askOkCancel(QWidget* owner, const QString& text, const QString& title = {});

}  // namespace quillmark::certui
