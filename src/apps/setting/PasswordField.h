#pragma once

#include <QLineEdit>

namespace quillmark::setting {

// A field for a password. What somebody pastes loses its line ends and all other characters that nobody can
// type. A stored password is never visible, and can only be replaced as a whole.
class PasswordField : public QLineEdit {
public:
    PasswordField();
    // Whether a password that was just typed or pasted is visible.
    void showNew(bool isShown);

private:
    void focusInEvent(QFocusEvent* event) override;
    void selectStored();
    void takeEdited(QString text);
    void updateEcho();

    bool isStored_ = false;
    bool isShown_ = false;
};

}  // namespace quillmark::setting
