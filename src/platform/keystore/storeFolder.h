#pragma once

// The files of one store: <SHA1>.crt is a certificate in DER, and <SHA1>.key is its private key in PKCS#8.
// <SHA1> stands for the fingerprint of the certificate. For the library's own sources.

#include <string>
#include <vector>

#include "platform/keystore/keyStore.h"

namespace quillmark {

std::string storeFolder(StoreKind kind);  // empty when the folder isn't known

bool isReadableFolder(const std::string& folder);  // also true when it doesn't exist
std::vector<Fingerprint> listCertificateFiles(const std::string& folder);
// Returns null when there is no such file, and when the file doesn't hold the certificate with this
// fingerprint.
X509Owner readCertificateFile(const std::string& folder, const Fingerprint& fingerprint);
// Returns the certificate's DER. This usually takes less time than readCertificateFile(). Returns an empty
// text when there is no such certificate.
std::string readCertificateEncoding(const std::string& folder, const Fingerprint& fingerprint);
bool hasKeyFile(const std::string& folder, const Fingerprint& fingerprint);
KeyOwner readKeyFile(const std::string& folder, const Fingerprint& fingerprint);

// Writes the key first, if there is one. When the key can't be written, the certificate isn't written either.
[[nodiscard]] bool writeFiles(const std::string& folder, const X509& certificate, const EVP_PKEY* key);
[[nodiscard]] bool removeFiles(const std::string& folder, const Fingerprint& fingerprint);

}  // namespace quillmark
