#include "platform/cryptoStartup.h"

#include <openssl/provider.h>

#include "platform/cryptoErrors.h"
#include "platform/lifelongMemory.h"

namespace quillmark {

void startCrypto() {
    // Both providers are named, since loading any provider by name switches off the automatic loading of the
    // default one. They are never unloaded: threads and static objects may use libcrypto until the process
    // has ended.
    static const bool started = [] {
        const LifelongMemory forProviders;
        const CryptoErrorScope errors;  // one of the providers may not be installed
        OSSL_PROVIDER_load(nullptr, "default");
        OSSL_PROVIDER_load(nullptr, "legacy");
        return true;
    }();
    (void)started;
}

}  // namespace quillmark
