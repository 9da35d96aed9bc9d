// ERR_set_mark() and ERR_pop_to_mark() aren't enough here: the queue has room for 16 errors, and a single
// search for a certificate's issuer may cause more. Besides, libraries for the network clear the queue.

#define OPENSSL_SUPPRESS_DEPRECATED  // only a deprecated function gives access to the whole queue

#include "platform/cryptoErrors.h"

#include <openssl/crypto.h>

#include <utility>

namespace quillmark {

CryptoErrorScope::CryptoErrorScope() : callers_() {
    if (ERR_STATE* const queue = ERR_get_state()) {
        std::swap(*queue, callers_);
    }
}

CryptoErrorScope::~CryptoErrorScope() {
    ERR_STATE* const queue = ERR_get_state();
    if (!queue) {
        return;
    }
    ERR_clear_error();
    for (int index = 0; index < ERR_NUM_ERRORS; ++index) {  // libcrypto keeps memory for the next errors
        if (queue->err_data_flags[index] & ERR_TXT_MALLOCED) {
            OPENSSL_free(queue->err_data[index]);
        }
    }
    *queue = callers_;
}

}  // namespace quillmark
