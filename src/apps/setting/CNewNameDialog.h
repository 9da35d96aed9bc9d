#pragma once

#include <QDialog>

class QLineEdit;

namespace quillmark::setting {

// Asks for the name of a new setting.
class CNewNameDialog : public QDialog {
public:
    explicit CNewNameDialog(QWidget* owner);
    QString name() const;  // never empty after OK

private:
    QLineEdit* name_;
};

}  // namespace quillmark::setting
