#pragma once

#include <ios>
#include <istream>
#include <ostream>

namespace PDF_Base {

// Copies the whole source. Returns false when not everything was copied. When a stream is set to throw
// exceptions, a failure still gives false.
[[nodiscard]] inline bool copyAll(std::istream& source, std::ostream& output) {
    constexpr auto end = std::istream::traits_type::eof();
    try {
        source.clear();
        source.seekg(0);
        if (source.rdbuf()->sgetc() != end) {  // copying nothing would count as a failure
            output << source.rdbuf();
        }
        output.flush();
        // A copy that fails halfway reports no error, so the source must also be at its end.
        return !source.bad() && output.good() && source.rdbuf()->sgetc() == end;
    } catch (const std::ios_base::failure&) {
        return false;
    }
}

}  // namespace PDF_Base
