#pragma once

#include <algorithm>
#include <istream>

namespace PDF_Base {

// Like source.read(), but keeps what arrived before the source broke off: read() loses these bytes when the
// source's buffer throws. Afterwards the source's state tells whether there may be more. Returns the number
// of bytes.
inline std::streamsize readUntilInterrupted(std::istream& source, char* to, std::streamsize count) {
    std::streamsize done = 0;
    try {
        while (done < count && source.peek() != std::istream::traits_type::eof()) {
            const std::streamsize ready = std::max<std::streamsize>(1, source.rdbuf()->in_avail());
            source.read(to + done, std::min(ready, count - done));
            done += source.gcount();
        }
    } catch (const std::exception&) {  // the source is set to throw; its state says the same
    }
    return done;
}

}  // namespace PDF_Base
