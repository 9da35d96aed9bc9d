#include "platform/cryptoStartup.h"

#include <openssl/crypto.h>
#include <openssl/provider.h>

#include "platform/cryptoErrors.h"
#include "platform/lifelongMemory.h"

namespace quillmark {

namespace {

// When the process ends, libcrypto would free its memory while threads and static objects still use it. Only
// the first call of OPENSSL_init_crypto() can prevent that. So it is made as soon as this library is loaded,
// before a program can call libcrypto itself.
[[maybe_unused]] const int neverEnds = OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);

}  // namespace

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
