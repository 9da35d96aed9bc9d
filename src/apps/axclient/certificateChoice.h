#pragma once

#include "apps/axclient/ClientUi.h"
#include "platform/cryptoObjects.h"

namespace quillmark::client {

// The texts of a certificate that a dialog shows.
OfferedCertificate certificateText(const X509& certificate);

}  // namespace quillmark::client
