#pragma once

#include <sstream>

// A file in memory that counts the bytes that are read of it.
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
