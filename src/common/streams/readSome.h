#pragma once

#include <algorithm>
#include <istream>

namespace TrelCommon {

// Reads some bytes, at least one unless the stream has ended or failed. A long istream::read that ends in an
// exception gives no count, and its good bytes would be lost: so only what has already arrived is asked for.
inline std::streamsize readSome(std::istream& in, char* target, std::size_t size) {
    try {
        if (in.peek() != std::istream::traits_type::eof()) {
            const std::streamsize wanted = static_cast<std::streamsize>(size);
            const std::streamsize arrived = in.rdbuf()->in_avail();  // 0: unbuffered, as standard input
            in.read(target, arrived > 0 ? std::min(arrived, wanted) : wanted);
        }
    } catch (...) {
        // A stream told to throw. Its state says what happened.
    }
    return in.gcount();
}

}  // namespace TrelCommon
