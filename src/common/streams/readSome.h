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

// For a buffer whose source failed in the middle of a long read. istream::read() would forget the good bytes
// if an exception left the buffer, and take a short count alone for the end.
inline void noteBrokenRead(std::ios& stream) {
    try {
        stream.setstate(std::ios_base::badbit);
    } catch (const std::ios_base::failure&) {
        // The stream throws by itself when it notes the short read.
    }
}

}  // namespace TrelCommon
