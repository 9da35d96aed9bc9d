#pragma once

#include <fstream>
#include <istream>
#include <ostream>
#include <string>

#include "common/export.h"

namespace TrelCommon {

// A file buffer that is opened by its path in UTF-8, whatever the locale. When the file is opened for both
// reading and writing, reading begins at the start, and writing adds to the end. With `trunc`, the old
// content is deleted instead. Directories can't be opened.
class TRELCOMMON_EXPORT LxFileStreamBuf : public std::filebuf {
public:
    // Both functions return null on failure. When a file is already open, open() fails and that file stays
    // open.
    LxFileStreamBuf* open(const std::string& path, std::ios_base::openmode mode);
    LxFileStreamBuf* close();  // also fails when the last bytes couldn't be written
};

// The common part of the input and the output stream; `direction` is always added to the mode.
template <typename Stream, std::ios_base::openmode direction>
class LxFileStream : public Stream {
public:
    LxFileStream() : Stream(nullptr) { this->std::ios::rdbuf(&buffer_); }
    explicit LxFileStream(const std::string& path, std::ios_base::openmode mode = std::ios_base::binary)
        : LxFileStream() {
        open(path, mode);
    }

    // A failure sets failbit.
    void open(const std::string& path, std::ios_base::openmode mode = std::ios_base::binary) {
        if (!buffer_.open(path, mode | direction)) {
            this->setstate(std::ios_base::failbit);
        }
    }
    void close() {
        if (!buffer_.close()) {
            this->setstate(std::ios_base::failbit);
        }
    }

    bool is_open() const { return buffer_.is_open(); }
    LxFileStreamBuf* rdbuf() const { return const_cast<LxFileStreamBuf*>(&buffer_); }

private:
    LxFileStreamBuf buffer_;
};

class TRELCOMMON_EXPORT LxIFileStream : public LxFileStream<std::istream, std::ios_base::in> {
public:
    using LxFileStream::LxFileStream;
};

class TRELCOMMON_EXPORT LxOFileStream : public LxFileStream<std::ostream, std::ios_base::out> {
public:
    using LxFileStream::LxFileStream;
};

}  // namespace TrelCommon
