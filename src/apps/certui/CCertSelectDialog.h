#pragma once

#include <QDialog>
#include <functional>
#include <vector>

class QTreeWidget;

namespace quillmark::certui {

// The texts that the list shows for one certificate.
struct CertificateRow {
    QString issuedTo;
    QString issuedBy;
    QString expires;  // the date, such as "12/31/2030Z"
};

// Lets the user choose a certificate. The caller passes the list of certificates, and a function that returns
// the details of one certificate. When the list is empty, the user can only cancel the dialog.
class CCertSelectDialog : public QDialog {
public:
    // Returns the details of the certificate at this position in the list, as a text to show.
    using Details = std::function<QString(int position)>;

    CCertSelectDialog(const QString& prompt, const std::vector<CertificateRow>& rows, Details details,
                      QWidget* owner = nullptr);

    // The position of the chosen row, after exec() gave Accepted.
    int chosenPosition() const { return chosenPosition_; }

private:
    void accept() override;
    void showDetails();
    // Remembers the selected row. When no row is selected, tells the user and returns false.
    bool takeSelection();

    QTreeWidget* list_;
    Details details_;
    int chosenPosition_ = 0;
};

}  // namespace quillmark::certui
