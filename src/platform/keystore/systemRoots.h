#pragma once

// The certificates that this computer trusts. For the library's own sources.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/keystore/keyStore.h"

namespace quillmark {

using CertificateMap = std::map<Fingerprint, X509Owner>;

std::string systemRootsFile();  // $SSL_CERT_FILE, else the system's own

// Read again only when the file has changed.
std::shared_ptr<const CertificateMap> systemRoots();

// Those with this subject, without making certificates of all the others.
std::vector<X509Owner> systemRootsNamed(const X509_NAME& subject);

}  // namespace quillmark
