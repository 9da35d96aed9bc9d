#pragma once

// For the project's own sources; not installed.

#include <openssl/sha.h>

#include <string>
#include <string_view>

#include "platform/export.h"

namespace quillmark {

// Finds data that were made to have the SHA-1 digest of others: who has the one signed can show the other.
class QUILLMARK_PLATFORM_EXPORT Sha1Collisions {
public:
    Sha1Collisions();
    void add(std::string_view data);
    bool found();  // in everything that was added

private:
    void examine(std::string_view blocks);

    SHA_CTX digest_;
    std::string waiting_;
    bool isFound_ = false;
};

}  // namespace quillmark
