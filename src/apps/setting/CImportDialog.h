#pragma once

#include <QDialog>

class QLineEdit;

namespace quillmark::setting {

// Puts the key and the certificates of a PKCS#12 file into the user's certificate stores. The dialog closes
// with Accepted only when the key is there.
class CImportDialog : public QDialog {
public:
    explicit CImportDialog(QWidget* owner = nullptr);

private:
    void accept() override;
    // Returns an empty text, or tells why nothing was imported.
    QString importFile() const;

    QLineEdit* file_;
    QLineEdit* password_;
};

}  // namespace quillmark::setting
