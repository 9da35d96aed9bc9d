#pragma once

// For the project's own sources; not installed.

#include <openssl/sha.h>

#include <array>
#include <condition_variable>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>

#include "platform/export.h"

namespace quillmark {

// Finds data that was made to have the same SHA-1 digest as other data. A signature for such data would also
// fit the other data.
class QUILLMARK_PLATFORM_EXPORT Sha1Collisions {
public:
    Sha1Collisions();
    ~Sha1Collisions();
    Sha1Collisions(const Sha1Collisions&) = delete;
    Sha1Collisions& operator=(const Sha1Collisions&) = delete;

    void add(std::string_view data);
    bool found();  // whether such data was among all that was added

private:
    void search(std::string_view blocks);
    void searchPieces();
    void finishPiece();
    void finishThread();

    SHA_CTX digest_;
    bool isFound_ = false;
    std::array<std::string, 3> pieces_;  // used in turn
    std::size_t filled_ = 0, searched_ = 0;
    bool isComplete_ = false;
    std::mutex mutex_;
    std::condition_variable changed_;
    std::thread thread_;
};

}  // namespace quillmark
