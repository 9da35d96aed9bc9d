#pragma once

// The files of one store: <SHA1>.crt is a certificate in DER, <SHA1>.key its private key in PKCS#8. For
// the library's own sources.

#include <string>
#include <vector>

#include "platform/keystore/keyStore.h"

namespace quillmark {

std::string storeFolder(StoreKind kind);  // empty when nobody says where

bool isReadableFolder(const std::string& folder);  // also true when there is none
std::vector<Fingerprint> listCertificateFiles(const std::string& folder);
// Null without a folder.
X509Owner readCertificateFile(const std::string& folder, const Fingerprint& fingerprint);
// The same in DER, without decoding it where that isn't needed. Empty without one.
std::string readCertificateEncoding(const std::string& folder, const Fingerprint& fingerprint);
bool hasKeyFile(const std::string& folder, const Fingerprint& fingerprint);
KeyOwner readKeyFile(const std::string& folder, const Fingerprint& fingerprint);

// The key, if any, is written first: a certificate never waits for a key that fails to come.
[[nodiscard]] bool writeFiles(const std::string& folder, const X509& certificate, const EVP_PKEY* key);
[[nodiscard]] bool removeFiles(const std::string& folder, const Fingerprint& fingerprint);

}  // namespace quillmark
