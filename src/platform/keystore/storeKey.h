#pragma once

#include "platform/keystore/keyStore.h"

namespace quillmark {

// A libcrypto key for a certificate of the personal store. It holds only the public part, and signs and
// decrypts through the store. All functions of libcrypto accept it as a private key, but it cannot be saved.
// Null when the store cannot open the certificate's key.
KeyOwner makeStoreKey(const X509& certificate);

}  // namespace quillmark
