#pragma once

// The certificates that this computer trusts. For the library's own sources.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/keystore/keyStore.h"

namespace quillmark {

using CertificateMap = std::map<Fingerprint, X509Owner>;

std::string systemRootsFile();  // $SSL_CERT_FILE, else the file of the system

// The certificates are read again only when the file has changed.
std::shared_ptr<const CertificateMap> systemRoots();

// Returns the certificates with this subject. Only these certificates are decoded, which saves time.
std::vector<X509Owner> systemRootsNamed(const X509_NAME& subject);

}  // namespace quillmark
