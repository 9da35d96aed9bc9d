#pragma once

#include <istream>
#include <string>

namespace PdfDigSigSub {

// Everything from the stream's beginning to its end, wherever it stands. False when it cannot be sought or
// gives fewer bytes than it has.
inline bool readWhole(std::istream& input, std::string& bytes) {
    const std::streamoff length = input.seekg(0, std::ios_base::end).tellg();
    if (length < 0 || !input.seekg(0)) {
        return false;
    }
    bytes.resize(static_cast<std::size_t>(length));
    return length == 0 || input.read(bytes.data(), length).gcount() == length;
}

}  // namespace PdfDigSigSub
