#pragma once

#include <algorithm>
#include <istream>

namespace TrelCommon {

// Reads some bytes and returns their number. Returns 0 only when the stream has ended or failed. When bytes
// wait in the buffer of the stream, only these bytes are read: a longer read could end in an exception, which
// hides how many good bytes came before it.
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

// Does the work of xsgetn() for the buffer of `stream`. After `done` bytes have been read, `step(done)` reads
// some more bytes and returns their number, or 0 at the end. When a step throws after other steps have read
// bytes, this function returns the number of these bytes. It also sets badbit in the stream, because the
// short result would otherwise look like the end of the data. The exception goes on to the caller when there
// are no such bytes, or when `stream` is null.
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
