#pragma once

#include "apps/setting/CCertGenerateDialog.h"
#include "apps/setting/settingPage.h"

class QRadioButton;

namespace quillmark::setting {

class ImprintView;
class LineLabel;

// The page for who signs, and for what a visible signature looks like.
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
    // Called when the user pressed one of the three buttons.
    void changeGraphic();

    // The setting's certificate from the store; empty when the store doesn't have it with a key that can
    // sign.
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
