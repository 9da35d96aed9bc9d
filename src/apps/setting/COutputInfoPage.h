#pragma once

#include "apps/setting/certificates.h"
#include "apps/setting/settingPage.h"

class QCheckBox;
class QLineEdit;
class QListWidget;
class QRadioButton;

namespace quillmark::setting {

// The page for how a document is written: whether passwords or certificates protect it, and whether it is
// optimised for the web.
class COutputInfoPage : public NamedPage<PdfDigSigSub::WynOutputInfo> {
public:
    COutputInfoPage(PdfDigSigSub::WynModuleImpl& module, int position);

private:
    // One of the setting's recipients. The stored values are kept even when the recipient's certificate can't
    // be found.
    struct Recipient {
        PdfDigSigSub::WynEncryptionCert stored;
        QMPlexaCP::QmCertInfo certificate;
    };

    void showInfo() override;
    void takeInfo() override;
    void updateControls() override;

    QWidget* makeSecurityGroup();
    void connectButtons();

    void fillRecipientList();
    std::vector<int> selectedRecipients() const;
    void addRecipient(const QMPlexaCP::QmCertInfo& certificate, const QString& path = {});
    void recipientsChanged();
    void addFromStore(Sentence prompt, QMPlexaCP::CERT_STORE_TYPE from);
    void addFromFiles();
    void deleteRecipients();
    void showRecipient();
    void editPermissions();
    void editRecipientPermissions();

    std::vector<Recipient> recipients_;

    QRadioButton* none_;
    QRadioButton* passwords_;
    QRadioButton* certificates_;
    QCheckBox* hasUserPassword_;
    QLineEdit* userPassword_;
    QCheckBox* hasOwnerPassword_;
    QLineEdit* ownerPassword_;
    QListWidget* list_;
    QCheckBox* linearize_;
};

}  // namespace quillmark::setting
