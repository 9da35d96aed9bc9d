#pragma once

#include "apps/axclient/ClientUi.h"
#include "platform/cryptoObjects.h"

namespace quillmark::client {

// What a chooser shows of a certificate.
OfferedCertificate certificateText(const X509& certificate);

}  // namespace quillmark::client
