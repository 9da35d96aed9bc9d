#pragma once

#include <QDialog>

namespace quillmark::certui {

// Shows a certificate, or any other long text, in a window that scrolls.
class CCertViewDialog : public QDialog {
public:
    explicit CCertViewDialog(const QString& text, QWidget* owner = nullptr);
};

}  // namespace quillmark::certui
