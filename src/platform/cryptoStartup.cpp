#include "platform/cryptoStartup.h"

#include <openssl/provider.h>

namespace quillmark {

void startCrypto() {
    // Loading any provider by name switches off the automatic loading of the default one, so both are named.
    static const bool started = [] {
        OSSL_PROVIDER_load(nullptr, "default");
        OSSL_PROVIDER_load(nullptr, "legacy");
        return true;
    }();
    (void)started;
}

}  // namespace quillmark
