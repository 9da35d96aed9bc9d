#pragma once

#include "apps/setting/settingPage.h"

namespace quillmark::setting {

// The page for the kind of signature, for what is written into it, and for the source of its time stamp.
class CSignInfoPage : public NamedPage<PdfDigSigSub::WynSignInfo> {
public:
    CSignInfoPage(PdfDigSigSub::WynModuleImpl& module, int position);

private:
    void showInfo() override;
    void takeInfo() override;
    void updateControls() override;

    void takeTypes();
    void editField();
    int timeStampType() const { return takeChoice(*timeStamp_, info_.timestampType); }

    QComboBox* type_;
    QComboBox* digest_;
    QComboBox* appearance_;
    QCheckBox* chain_;
    QLineEdit* reason_;
    QLineEdit* location_;
    QLineEdit* contact_;
    QComboBox* timeStamp_;
    QLineEdit* url_;
    QLabel* userLabel_;
    QLineEdit* user_;
    QLineEdit* password_;
};

}  // namespace quillmark::setting
