#pragma once

#include <QDialog>
#include <optional>

class QCheckBox;
class QComboBox;

namespace quillmark::setting {

// What the people who open a document may do with it.
struct Permissions {
    // A document that is protected with certificates has permissions for each recipient. This value is false
    // when the recipient may do everything, whatever `bits` says. When the document is protected with
    // passwords, there is no value here, and `bits` always counts.
    std::optional<bool> isRestricted;
    int bits;  // PdfDigSigSub::WynPermissions
};

class CPermissionDialog : public QDialog {
public:
    // `recipients` are the names of the people whose permissions these are. Empty when they count for
    // everybody.
    CPermissionDialog(const Permissions& permissions, const QString& recipients, QWidget* owner);
    Permissions permissions() const;

private:
    void updateControls();

    const Permissions old_;
    QCheckBox* restrict_;
    QComboBox* printing_;
    QComboBox* changes_;
    QCheckBox* copying_;
    QCheckBox* accessibility_;
};

}  // namespace quillmark::setting
