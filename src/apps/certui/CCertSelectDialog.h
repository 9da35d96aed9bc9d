#pragma once

#include <QDialog>
#include <functional>
#include <vector>

class QTreeWidget;

namespace quillmark::certui {

// One certificate in the list, as the user knows it.
struct CertificateRow {
    QString issuedTo;
    QString issuedBy;
    QString expires;  // see expirationDate()
};

// Lets the user choose a certificate. Where the certificates come from, and what there is to tell about one,
// is the caller's business. An empty list can only be cancelled.
class CCertSelectDialog : public QDialog {
public:
    // Gives the text of the view for the certificate at this position.
    using Details = std::function<QString(int position)>;

    CCertSelectDialog(const QString& prompt, const std::vector<CertificateRow>& rows, Details details,
                      QWidget* owner = nullptr);

    // After exec() gave Accepted: the position of the chosen row.
    int chosenPosition() const { return chosenPosition_; }

private:
    void accept() override;
    void showDetails();
    // False, after telling the user, when no row is selected.
    bool takeSelection();

    QTreeWidget* list_;
    Details details_;
    int chosenPosition_ = 0;
};

}  // namespace quillmark::certui
