#pragma once

namespace PdfDigSigSub {

// A stream of bytes that the caller implements. It is for callers that can't pass a std::istream or
// std::ostream to this library, because they were built with another C++ standard library. The order of the
// four members is part of the interface.
class LxNNStreamIO {
public:
    virtual bool isReadable() = 0;
    virtual bool isWritable() = 0;
    // Reads up to `size` bytes and returns their number; 0 or less means the end. When reading fails, throw
    // an exception or return more than `size`. The operation then fails, but doesn't pass the exception on.
    virtual int read(char* buffer, int size) = 0;
    // Writes all `size` bytes and returns `size`. When writing fails, throw an exception or return any other
    // number. The operation then fails, but doesn't pass the exception on.
    virtual int write(const char* data, int size) = 0;

protected:
    ~LxNNStreamIO() = default;  // protected, because only the caller destroys the object
};

}  // namespace PdfDigSigSub
