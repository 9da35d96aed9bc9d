#pragma once

#include <istream>
#include <string>

namespace PdfDigSigSub {

// Reads the stream from its beginning to its end, whatever its present position. Returns false when the
// position of the stream can't be changed, or when the stream gives fewer bytes than its length.
inline bool readWhole(std::istream& input, std::string& bytes) {
    const std::streamoff length = input.seekg(0, std::ios_base::end).tellg();
    if (length < 0 || !input.seekg(0)) {
        return false;
    }
    bytes.resize(static_cast<std::size_t>(length));
    return length == 0 || input.read(bytes.data(), length).gcount() == length;
}

}  // namespace PdfDigSigSub
