#pragma once

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <string>

#include "common/export.h"

namespace quillmark {
class FileReplacement;
}

namespace TrelCommon {

// Something that is read and written like a file in C. The code for compound files reads from such objects.
// Functions report failures as -1 or false. After SetMACBinary() the data begins behind a header of 128
// bytes, and positions count from there.
class TRELCOMMON_EXPORT JZIOobj {
public:
    JZIOobj() = default;
    virtual ~JZIOobj();

    virtual bool Open() = 0;
    virtual bool Close() = 0;
    virtual int Read(char* /*buffer*/, int /*size*/) { return -1; }
    virtual int Write(const char* /*data*/, int /*size*/) { return -1; }
    // Changes the position. `offset` counts from the start when `whence` is 0, from the present position when
    // `whence` is 1, and from the end when `whence` is 2.
    virtual bool Seek(std::int64_t /*offset*/, int /*whence*/) { return false; }
    virtual std::int64_t Tell() { return -1; }

    int Read(unsigned char* buffer, int size) { return Read(reinterpret_cast<char*>(buffer), size); }
    int Write(const unsigned char* data, int size) {
        return Write(reinterpret_cast<const char*>(data), size);
    }

    bool IsOpened() const { return (flags_ & opened) != 0; }
    bool IsMACBinary() const { return (flags_ & macBinary) != 0; }
    bool IsBinary() const { return (flags_ & binary) != 0; }
    bool IsWritable() const { return (flags_ & writable) != 0; }
    void SetOpened() { flags_ |= opened; }
    void SetMACBinary() { flags_ |= macBinary; }
    void SetBinary() { flags_ |= binary; }
    void SetWritable() { flags_ |= writable; }

protected:
    enum Flag : unsigned { opened = 1, macBinary = 2, binary = 4, writable = 8 };

    JZIOobj(const JZIOobj&) = default;
    JZIOobj& operator=(const JZIOobj&) = delete;

    std::int64_t dataStart() const { return IsMACBinary() ? 128 : 0; }

    unsigned flags_ = 0;
};

// A file that is opened by its path in UTF-8. In `mode`, "w" means that a new file is written, which can also
// be read back, and "r" means that a file is read. "b" and "t" only change what IsBinary() returns. Close()
// puts the written file in the place of the old file; the destructor calls Close(), too. When anything
// failed, Close() returns false and the old file stays.
class TRELCOMMON_EXPORT JZFileIOobj : public JZIOobj {
public:
    JZFileIOobj(const char* path, const char* mode);
    JZFileIOobj(const JZFileIOobj& other);  // has the same path and mode, but isn't opened
    ~JZFileIOobj() override;

    using JZIOobj::Read;
    using JZIOobj::Write;
    bool Open() override;
    bool Close() override;
    int Read(char* buffer, int size) override;
    int Write(const char* data, int size) override;
    bool Seek(std::int64_t offset, int whence) override;
    std::int64_t Tell() override;

private:
    std::string path_;
    int descriptor_ = -1;                                  // for reading
    std::unique_ptr<quillmark::FileReplacement> newFile_;  // for writing
};

// Reads a stream of the caller, which has to outlive this object. Read() returns the number of bytes that
// arrived. This number is 0 at the end, and -1 when the stream has failed.
class TRELCOMMON_EXPORT JZStreamIOobj : public JZIOobj {
public:
    explicit JZStreamIOobj(std::istream* source) : source_(source) { SetBinary(); }
    JZStreamIOobj(const JZStreamIOobj&) = default;
    ~JZStreamIOobj() override;

    using JZIOobj::Read;
    bool Open() override;
    bool Close() override { return true; }
    int Read(char* buffer, int size) override;
    bool Seek(std::int64_t offset, int whence) override;
    std::int64_t Tell() override;

private:
    std::istream* source_;
};

}  // namespace TrelCommon
