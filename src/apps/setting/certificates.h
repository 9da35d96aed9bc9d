#pragma once

#include <QString>
#include <optional>
#include <string>

#include "operations/certificates/windowsStore.h"

class QWidget;

// How the program shows certificates to the user, and how the user chooses one.
namespace quillmark::setting {

// Converts a text of the certificate classes, whose encoding is narrowEncoding().
QString fromNarrow(const std::string& text);

// "Owner: ... / Issuer: ..."
QString certificateLine(const QMPlexaCP::QmCertInfo& certificate);

// Lets the user choose a certificate of the store. No value when the user cancels.
std::optional<QMPlexaCP::QmCertInfo> chooseCertificate(QWidget* owner, const QString& prompt,
                                                       QMPlexaCP::CERT_STORE_TYPE store);
void showCertificate(QWidget* owner, const QMPlexaCP::QmCertInfo& certificate);

}  // namespace quillmark::setting
