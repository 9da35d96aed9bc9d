#pragma once

#include <set>

#include "apps/setting/certificates.h"
#include "apps/setting/settingPage.h"

class QCheckBox;
class QListWidget;
class QRadioButton;

namespace quillmark::setting {

class PasswordField;

// The page for how a document is written: whether passwords or certificates protect it, and whether it is
// optimised for the web.
class COutputInfoPage : public NamedPage<PdfDigSigSub::WynOutputInfo> {
public:
    COutputInfoPage(PdfDigSigSub::WynModuleImpl& module, int position);

    QString forgotten() const override;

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

    static QString nameOf(const Recipient& recipient);
    // Both functions select the recipient at this position, or the last one when there is none.
    void fillRecipientList(std::size_t selected = 0);
    std::vector<int> selectedRecipients() const;
    void addRecipient(const QMPlexaCP::QmCertInfo& certificate, const QString& path = {});
    void recipientsChanged(std::size_t selected);
    void addFromStore(Sentence prompt, QMPlexaCP::CERT_STORE_TYPE from);
    void addFromFiles();
    void deleteRecipients();
    void showRecipient();
    void editPermissions();
    void editRecipientPermissions();

    PdfDigSigSub::WynModuleImpl& module_;
    std::vector<Recipient> recipients_;
    // The names of settings that lack one of the two passwords that the user wanted.
    std::set<std::u16string> halfProtected_;

    QRadioButton* none_;
    QRadioButton* passwords_;
    QRadioButton* certificates_;
    QCheckBox* hasUserPassword_;
    PasswordField* userPassword_;
    QCheckBox* hasOwnerPassword_;
    PasswordField* ownerPassword_;
    QCheckBox* showPasswords_;
    QListWidget* list_;
    QCheckBox* linearize_;
};

}  // namespace quillmark::setting
