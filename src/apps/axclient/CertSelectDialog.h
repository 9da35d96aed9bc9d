#pragma once

#include <QDialog>

#include "apps/certui/CCertSelectDialog.h"

class QListWidget;

namespace quillmark::client {

struct CertificateQuestion;

// A plain list of certificates, from which the user of WynAxClient or WynClientCmd chooses the one that
// signs. OK also closes the dialog when the list is empty.
class CertSelectDialog : public QDialog {
public:
    // `question` has to live as long as the dialog.
    explicit CertSelectDialog(const CertificateQuestion& question, certui::ImportCertificates import = {});

    int chosenPosition() const;  // -1 on an empty list

private:
    void showDetails();

    const CertificateQuestion& question_;
    QListWidget* list_;
};

}  // namespace quillmark::client
