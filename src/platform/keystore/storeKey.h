#pragma once

#include "platform/keystore/keyStore.h"

namespace quillmark {

// A libcrypto key for a certificate of the personal store: it has only the public part, and signs and
// decrypts through the store. Everything in libcrypto takes it as it takes a private key, but it cannot be
// saved. Null when the store cannot open the certificate's key.
KeyOwner makeStoreKey(const X509& certificate);

}  // namespace quillmark
