#pragma once

#include "apps/setting/CCertGenerateDialog.h"
#include "apps/setting/settingPage.h"

class QRadioButton;

namespace quillmark::setting {

class ImprintView;
class LineLabel;

// The page on which the user chooses the certificate to sign with, and what a visible signature looks like.
class CCertInfoPage : public NamedPage<PdfDigSigSub::WynCertInfo> {
public:
    CCertInfoPage(PdfDigSigSub::WynModuleImpl& module, int position);

private:
    void showInfo() override;
    void takeInfo() override;
    void updateControls() override;
    void afterAdding() override { chooseFromStore(); }

    QWidget* makeCertificateGroup();
    QWidget* makeAppearanceGroup();

    void showCertificateLabel();
    void setCertificate(const QMPlexaCP::QmCertInfo& certificate);
    void chooseFromStore();
    void choosePkcs12File();
    void generate();

    bool isFileShown() const;
    void showGraphic();
    void chooseGraphicFile();
    // Called when the user has clicked one of the three radio buttons.
    void changeGraphic();

    // The setting's certificate, as found in the personal store. The certificate may lack a key. Empty when
    // the store doesn't have the certificate, or when the setting names a file.
    QMPlexaCP::QmCertInfo certificate_;
    CertificateProposal proposal_;

    LineLabel* line_;
    LineLabel* commonName_;
    QRadioButton* file_;
    QRadioButton* name_;
    QRadioButton* none_;
    ImprintView* imprint_;
};

}  // namespace quillmark::setting
