#pragma once

#include <QDialog>
#include <functional>
#include <vector>

class QBoxLayout;
class QDialogButtonBox;
class QTreeWidget;

namespace quillmark::certui {

// The texts that the list shows for one certificate.
struct CertificateRow {
    QString issuedTo;
    QString issuedBy;
    QString expires;      // the date, such as "2030-12-31", so that a later one is also the greater text
    bool hasKey = false;  // then it stands above those without a key
};

// Lets the user put certificates from a file into the list. Returns whether there are new ones.
using ImportCertificates = std::function<bool(QWidget& dialog)>;
// What the exec() of a dialog returns after that: the caller has to make a new dialog with the new list.
constexpr int hasImported = QDialog::Accepted + 1;
// Adds a button for importing to a dialog with certificates. Below an empty list, the user also reads what
// the button is for.
void addImport(QDialog& dialog, QBoxLayout& layout, QDialogButtonBox& buttons, ImportCertificates import,
               bool isEmpty);

// Lets the user choose a certificate from a list, which is sorted by name. Of certificates with the same
// name, the one that expires last stands first. The caller passes the certificates, and a function that
// returns the details of one of them. When the list is empty, the user can't press OK.
class CCertSelectDialog : public QDialog {
public:
    // Returns the details of the certificate at this position in the list, as a text to show.
    using Details = std::function<QString(int position)>;

    CCertSelectDialog(const QString& prompt, const std::vector<CertificateRow>& rows, Details details,
                      QWidget* owner = nullptr, ImportCertificates import = {});

    // The position of the chosen certificate among `rows`, after exec() gave Accepted.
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
