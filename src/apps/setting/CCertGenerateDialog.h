#pragma once

#include <QDialog>
#include <optional>

#include "operations/certificates/certInfo.h"

class QComboBox;
class QLineEdit;

namespace quillmark::setting {

// The numbers that the dialog proposes. WynSetting remembers these numbers for the next certificate until the
// program ends.
struct CertificateProposal {
    int serial = 1;
    int days = 365;
};

// Asks for the data of a new self-signed certificate.
class CCertGenerateDialog : public QDialog {
public:
    CCertGenerateDialog(const CertificateProposal& proposal, QWidget* owner);

    QMPlexaCP::QmCertNames names() const;
    CertificateProposal numbers() const;
    QMPlexaCP::CERT_KEY_TYPE keyType() const;
    QMPlexaCP::CERT_KEY_USAGE_TYPE keyUsage() const;

private:
    QLineEdit* field(const char* name) const;
    QString whatIsMissing() const;  // empty when a certificate can be made
    QComboBox* algorithm_;
    QComboBox* usage_;
};

// Lets the user describe a certificate, makes it with its key, and puts both into the personal store. Returns
// no value when the user cancels or when a step fails. After a failure, the user has already been warned.
std::optional<QMPlexaCP::QmCertInfo> generateCertificate(QWidget* owner, CertificateProposal& proposal);

}  // namespace quillmark::setting
