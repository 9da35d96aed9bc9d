#pragma once

// For the project's own sources; not installed.

#include <openssl/err.h>

#include "platform/export.h"

namespace quillmark {

// Code that only tries something out with libcrypto makes this object first. libcrypto notes errors in a
// queue of the thread, and the program may use the same thread for a TLS connection of its own: an error that
// we leave there looks like a failure of that connection. While this object exists, the queue holds only the
// errors since its start. Afterwards the queue is as it was before, and no error of the program is lost.
class QUILLMARK_PLATFORM_EXPORT CryptoErrorScope {
public:
    CryptoErrorScope();
    ~CryptoErrorScope();
    CryptoErrorScope(const CryptoErrorScope&) = delete;
    CryptoErrorScope& operator=(const CryptoErrorScope&) = delete;

private:
    err_state_st callers_;
};

}  // namespace quillmark
