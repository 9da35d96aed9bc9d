#pragma once

// For the project's own sources; not installed.

#include <cerrno>
#include <new>

namespace quillmark {

// Tells whether a failure of libcrypto was a lack of memory. libcrypto gives the same answer for wrong data,
// a wrong password and a lack of memory, and its list of errors often doesn't name a lack of memory. Make the
// object before you call libcrypto, and call throwIfShort() when libcrypto has failed.
class CryptoMemory {
public:
    CryptoMemory() { errno = 0; }

    void throwIfShort() const {
        if (errno == ENOMEM) {
            throw std::bad_alloc();
        }
    }
};

}  // namespace quillmark
