#include "platform/cryptoStartup.h"

#include <openssl/provider.h>

// There only in a process that looks for leaks.
extern "C" __attribute__((weak)) void __lsan_disable();
extern "C" __attribute__((weak)) void __lsan_enable();

namespace quillmark {

void startCrypto() {
    // Loading any provider by name switches off the automatic loading of the default one, so both are named.
    // They are never unloaded: threads and static objects may use libcrypto until the process has ended.
    static const bool started = [] {
        const bool looksForLeaks = __lsan_disable && __lsan_enable;
        if (looksForLeaks) {
            __lsan_disable();
        }
        OSSL_PROVIDER_load(nullptr, "default");
        OSSL_PROVIDER_load(nullptr, "legacy");
        if (looksForLeaks) {
            __lsan_enable();
        }
        return true;
    }();
    (void)started;
}

}  // namespace quillmark
