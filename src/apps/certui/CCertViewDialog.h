#pragma once

#include <QDialog>

namespace quillmark::certui {

// Shows a certificate, or any other long text, in lines that scroll.
class CCertViewDialog : public QDialog {
public:
    explicit CCertViewDialog(const QString& text, QWidget* owner = nullptr);
};

}  // namespace quillmark::certui
