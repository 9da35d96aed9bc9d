#pragma once

#include <algorithm>
#include <istream>

namespace TrelCommon {

// Reads some bytes, at least one unless the stream has ended or failed. It asks only for bytes that have
// already arrived: a long istream::read() that ends in an exception gives no count, and its good bytes would
// be lost.
inline std::streamsize readSome(std::istream& in, char* target, std::size_t size) {
    try {
        if (in.peek() != std::istream::traits_type::eof()) {
            const std::streamsize wanted = static_cast<std::streamsize>(size);
            const std::streamsize arrived = in.rdbuf()->in_avail();  // 0: unbuffered, such as standard input
            in.read(target, arrived > 0 ? std::min(arrived, wanted) : wanted);
        }
    } catch (...) {
        // The stream throws exceptions. Its state says what happened.
    }
    return in.gcount();
}

// The xsgetn() of a buffer for `stream`. Each `step(done)` gives some more bytes and returns their number, 0
// at the end. If a step throws, the bytes of the steps before it are kept and the stream gets badbit:
// istream::read() would forget them, and would take a short count alone for the end.
template <typename Step>
std::streamsize readUpToFailure(std::ios* stream, std::streamsize size, Step step) {
    std::streamsize done = 0;
    try {
        for (std::streamsize more = 1; more > 0 && done < size; done += more) {
            more = step(done);
        }
    } catch (...) {
        if (done == 0 || !stream) {
            throw;
        }
        try {
            stream->setstate(std::ios_base::badbit);
        } catch (const std::ios_base::failure&) {
            // The stream throws this exception itself when it notices the short read.
        }
    }
    return done;
}

}  // namespace TrelCommon
