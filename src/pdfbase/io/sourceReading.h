#pragma once

#include <algorithm>
#include <istream>

namespace PDF_Base {

// Like source.read(), but keeps the bytes that arrived before an error: read() loses them when the source's
// buffer throws an exception. Returns the number of bytes. Afterwards the state of the source tells whether
// the source has ended or failed.
inline std::streamsize readUntilInterrupted(std::istream& source, char* to, std::streamsize count) {
    std::streamsize done = 0;
    try {
        while (done < count && source.peek() != std::istream::traits_type::eof()) {
            const std::streamsize ready = std::max<std::streamsize>(1, source.rdbuf()->in_avail());
            source.read(to + done, std::min(ready, count - done));
            done += source.gcount();
        }
    } catch (const std::exception&) {  // the state of the source tells of the error, too
    }
    return done;
}

}  // namespace PDF_Base
