#pragma once

// The files of one store: <SHA1>.crt is a certificate in DER, <SHA1>.key its private key in PKCS#8. For
// the library's own sources.

#include <string>
#include <vector>

#include "platform/keystore/keyStore.h"

namespace quillmark {

std::string storeFolder(StoreKind kind);  // empty when the folder isn't known

bool isReadableFolder(const std::string& folder);  // also true when it doesn't exist
std::vector<Fingerprint> listCertificateFiles(const std::string& folder);
// Null when there is no such file.
X509Owner readCertificateFile(const std::string& folder, const Fingerprint& fingerprint);
// The same certificate in DER; it is decoded only when that is needed. Empty when there is no such file.
std::string readCertificateEncoding(const std::string& folder, const Fingerprint& fingerprint);
bool hasKeyFile(const std::string& folder, const Fingerprint& fingerprint);
KeyOwner readKeyFile(const std::string& folder, const Fingerprint& fingerprint);

// Writes the key, if any, before the certificate: a certificate is there only when its key is there, too.
[[nodiscard]] bool writeFiles(const std::string& folder, const X509& certificate, const EVP_PKEY* key);
[[nodiscard]] bool removeFiles(const std::string& folder, const Fingerprint& fingerprint);

}  // namespace quillmark
