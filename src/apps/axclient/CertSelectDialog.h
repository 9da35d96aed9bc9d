#pragma once

#include <QDialog>

class QListWidget;

namespace quillmark::client {

struct CertificateQuestion;

// The clients' own chooser: a plain list with one line for each certificate. It can be closed with OK when
// the list is empty.
class CertSelectDialog : public QDialog {
public:
    // `question` has to live as long as the dialog.
    explicit CertSelectDialog(const CertificateQuestion& question);

    int chosenPosition() const;  // -1 on an empty list

private:
    void showDetails();

    const CertificateQuestion& question_;
    QListWidget* list_;
};

}  // namespace quillmark::client
