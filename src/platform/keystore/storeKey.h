#pragma once

#include "platform/keystore/keyStore.h"

namespace quillmark {

// Returns a libcrypto key for a certificate of the personal store. The key signs and decrypts through the
// store, and only with PKCS#1 v1.5 padding. The key can't be saved, because it holds only the public part.
// Returns null when the store can't open the certificate's private key.
KeyOwner makeStoreKey(const X509& certificate);

}  // namespace quillmark
