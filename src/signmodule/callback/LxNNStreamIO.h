#pragma once

namespace PdfDigSigSub {

// A stream of bytes that the caller implements: the way in and out for callers whose standard streams aren't
// this library's. The order of the four members is part of the interface.
class LxNNStreamIO {
public:
    virtual bool isReadable() = 0;
    virtual bool isWritable() = 0;
    // Reads up to `size` bytes and returns their number, below 1 at the end. An exception or a larger number
    // says that data is missing: the operation fails, and the exception goes no further.
    virtual int read(char* buffer, int size) = 0;
    // Writes all `size` bytes and returns `size`; anything else is a failure.
    virtual int write(const char* data, int size) = 0;

protected:
    ~LxNNStreamIO() = default;  // the caller destroys its own type
};

}  // namespace PdfDigSigSub
