#pragma once

#include <sstream>

// A file in memory that counts the bytes that are read from it in blocks. Bytes that are read one by one
// aren't counted.
class CountingFile : public std::stringbuf {
public:
    using std::stringbuf::stringbuf;
    std::streamsize count = 0;

protected:
    std::streamsize xsgetn(char* to, std::streamsize wanted) override {
        const std::streamsize got = std::stringbuf::xsgetn(to, wanted);
        count += got;
        return got;
    }
};
