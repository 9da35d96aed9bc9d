#include "platform/cryptoStartup.h"

#include <openssl/crypto.h>
#include <openssl/provider.h>

#include <cstdlib>

#include "platform/cryptoErrors.h"
#include "platform/lifelongMemory.h"

namespace quillmark {

namespace {

// When the process ends, libcrypto would free its memory while threads and static objects still use it. Only
// the first call of OPENSSL_init_crypto() can prevent that. So it is made as soon as this library is loaded,
// before a program can call libcrypto itself.
//
// A program may want to give libcrypto memory functions of its own. That is possible only until libcrypto has
// taken memory with its usual functions, so this call gets others.
bool keepCryptoUntilTheEnd() {
    CRYPTO_malloc_fn allocate = nullptr;
    CRYPTO_realloc_fn reallocate = nullptr;
    CRYPTO_free_fn release = nullptr;
    CRYPTO_get_mem_functions(&allocate, &reallocate, &release);
    const bool isReplaced =
        allocate == CRYPTO_malloc &&
        CRYPTO_set_mem_functions(
            [](std::size_t size, const char*, int) { return std::malloc(size); },
            [](void* memory, std::size_t size, const char*, int) { return std::realloc(memory, size); },
            [](void* memory, const char*, int) { std::free(memory); }) == 1;
    const bool isDone = OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr) == 1;
    if (isReplaced) {
        CRYPTO_set_mem_functions(allocate, reallocate, release);
    }
    return isDone;
}

[[maybe_unused]] const bool neverEnds = keepCryptoUntilTheEnd();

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
