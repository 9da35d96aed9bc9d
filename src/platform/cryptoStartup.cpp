#include "platform/cryptoStartup.h"

#include <openssl/provider.h>

#include "platform/cryptoObjects.h"

namespace quillmark {

void startCrypto() {
    // Loading any provider by name switches off the automatic loading of the default one, so both are named.
    using Provider = CryptoOwner<OSSL_PROVIDER, OSSL_PROVIDER_unload>;
    static const Provider standard(OSSL_PROVIDER_load(nullptr, "default"));
    static const Provider legacy(OSSL_PROVIDER_load(nullptr, "legacy"));
}

}  // namespace quillmark
