#pragma once

#include <QString>

class QWidget;

// Message boxes. Texts are shown as they are, never as markup; "\r\n" ends a line as "\n" does. A box without
// a title of its own has the title of its owner's window.
namespace quillmark::certui {

void showMessage(QWidget* owner, const QString& text, const QString& title = {});
void warn(QWidget* owner, const QString& text, const QString& title = {});
// True when the user pressed OK.
bool askOkCancel(QWidget* owner, const QString& text, const QString& title = {});

}  // namespace quillmark::certui
