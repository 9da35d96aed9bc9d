#include "apps/setting/PasswordField.h"

#include <algorithm>

namespace quillmark::setting {

PasswordField::PasswordField() {
    setEchoMode(Password);
    connect(this, &QLineEdit::textEdited, this, [this](const QString& text) { takeEdited(text); });
    connect(this, &QLineEdit::textChanged, this, [this](const QString& text) {
        if (!isModified()) {  // the program has set the text
            isStored_ = !text.isEmpty();
            updateEcho();
        }
    });
    connect(this, &QLineEdit::selectionChanged, this, [this] { selectStored(); });
    connect(this, &QLineEdit::cursorPositionChanged, this, [this] { selectStored(); });
}

void PasswordField::showNew(bool isShown) {
    isShown_ = isShown;
    updateEcho();
}

void PasswordField::focusInEvent(QFocusEvent* event) {
    QLineEdit::focusInEvent(event);
    selectStored();
}

// Whatever the user types then replaces the stored password.
void PasswordField::selectStored() {
    if (isStored_ && hasFocus() && selectionLength() != text().size()) {
        selectAll();
    }
}

void PasswordField::takeEdited(QString text) {
    const auto isUntypeable = [](QChar letter) {
        const QChar::Category category = letter.category();
        return category == QChar::Other_Control || category == QChar::Separator_Line ||
               category == QChar::Separator_Paragraph;
    };
    const auto end = std::remove_if(text.begin(), text.end(), isUntypeable);
    if (isStored_ || end != text.end()) {
        text.erase(end, text.end());
        setText(text);  // also prevents that undoing shows the stored password
        setModified(true);
    }
    isStored_ = false;
    updateEcho();
}

void PasswordField::updateEcho() {
    const EchoMode mode = isShown_ && !isStored_ ? Normal : Password;
    if (mode != echoMode()) {
        setEchoMode(mode);
    }
}

}  // namespace quillmark::setting
