#pragma once

#include <QDialog>
#include <vector>

#include "signmodule/records/settingValues.h"

class QLineEdit;

namespace quillmark::setting {

// Asks for the name and the place of the signature field. OK stores them in the field that the dialog was
// given.
class CSigFieldDialog : public QDialog {
public:
    // `hasPlace` says whether the signature has a place on the page. Only then can the user change the place.
    CSigFieldDialog(PdfDigSigSub::WynSigField& field, bool hasPlace, QWidget* owner);

private:
    void accept() override;

    PdfDigSigSub::WynSigField& field_;
    QLineEdit* name_;
    QLineEdit* page_;
    std::vector<QLineEdit*> corners_;
};

}  // namespace quillmark::setting
