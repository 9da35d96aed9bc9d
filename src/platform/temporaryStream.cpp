/*
 * Splits one run of bytes at a limit: positions below it go to a vector, those from it on to a
 * file, counted there from 0 and made at the first write that needs it. Reading and asking for the
 * length first copy the whole source in. When that copy fails, both fail from then on.
 */
#include "platform/temporaryStream.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <exception>
#include <limits>
#include <system_error>
#include <utility>
#include <vector>

#include "platform/fileBuffer.h"
#include "platform/paths.h"

namespace quillmark {

class TemporaryStream::Buffer : public FileBuffer {
public:
    explicit Buffer(std::unique_ptr<std::istream> source)
        : FileBuffer(-1, true), source_(std::move(source)) {}
    ~Buffer() override { closeFile(); }

protected:
    ssize_t writeAt(const char* bytes, std::size_t count, std::int64_t position) override {
        const auto start = static_cast<std::size_t>(position);
        try {
            if (start >= inMemory_ && (descriptor_ >= 0 || openFile())) {
                return FileBuffer::writeAt(bytes, count, static_cast<std::int64_t>(start - inMemory_));
            }
            // A write across the limit stores only the part before it and returns that count. With
            // the limit at 4194304, 100 bytes at position 4194300 store 4.
            count = std::min(count, inMemory_ - start);
            memory_.resize(std::max(memory_.size(), start + count));
        } catch (const std::exception&) {
            errno = ENOMEM;
            return -1;
        }
        std::copy_n(bytes, count, memory_.data() + start);
        return static_cast<ssize_t>(count);
    }

    ssize_t readAt(char* bytes, std::size_t count, std::int64_t position) override {
        if (!takeSource()) {
            throw std::ios_base::failure("the source broke off");
        }
        const auto start = static_cast<std::size_t>(position);
        if (start >= inMemory_ && descriptor_ >= 0) {
            return FileBuffer::readAt(bytes, count, static_cast<std::int64_t>(start - inMemory_));
        }
        count = std::min(count, memory_.size() - std::min(memory_.size(), start));
        std::copy_n(memory_.data() + start, count, bytes);
        return static_cast<ssize_t>(count);
    }

    std::int64_t length() override {
        const std::int64_t inFile = takeSource() ? descriptor_ >= 0 ? FileBuffer::length() : 0 : -1;
        return inFile < 0 ? -1 : std::ssize(memory_) + inFile;
    }

    bool cutOff() override {
        memory_.clear();
        closeFile();
        return true;
    }

private:
    // Opens the file for the bytes that don't fit into the part in memory. Returns false when no file can be
    // made: then everything has to stay in memory.
    bool openFile() {
        // length() adds the file's size to that of memory_, so memory_ must be filled up with
        // zeros before a file exists.
        memory_.resize(inMemory_);
        std::string path = temporaryFolder() + "qm-XXXXXX";
        descriptor_ = mkostemp(path.data(), O_CLOEXEC);
        if (descriptor_ < 0) {
            // With this limit writeAt() goes on in memory and doesn't try to make a file again.
            inMemory_ = std::numeric_limits<std::size_t>::max();
            return false;
        }
        // The open descriptor keeps the data. The space is freed when it is closed, even if the
        // process crashes.
        unlink(path.c_str());
        return true;
    }

    void closeFile() {
        if (descriptor_ >= 0) {
            close(descriptor_);
            descriptor_ = -1;
        }
    }

    bool takeSource() {
        if (const std::unique_ptr<std::istream> source = std::move(source_)) {
            std::vector<char> block(65536);
            // The source's bytes belong at position 0, wherever the stream stands. Its place is
            // put back after the copy.
            const std::int64_t place = std::exchange(start_, 0);
            while (*source && !isBroken_) {
                source->read(block.data(), std::ssize(block));
                // The last, short read sets the end and fail bits, but its bytes still have to be
                // stored. So only bad() counts as a broken source.
                isBroken_ =
                    source->bad() || !writeAll(block.data(), static_cast<std::size_t>(source->gcount()));
            }
            start_ = place;
        }
        return !isBroken_;
    }

    std::size_t inMemory_ = 4 * 1024 * 1024;
    std::vector<char> memory_;
    std::unique_ptr<std::istream> source_;
    bool isBroken_ = false;
};

TemporaryStream::TemporaryStream(std::unique_ptr<std::istream> source)
    : std::iostream(nullptr), buffer_(std::make_unique<Buffer>(std::move(source))) {
    // The base class is constructed before buffer_ exists, so it starts with a null buffer and the
    // bad bit set. This call also clears that bit.
    rdbuf(buffer_.get());
}

TemporaryStream::~TemporaryStream() = default;

std::string TemporaryStream::failure() const {
    const int error = buffer_->error();
    return error == 0 ? std::string()
                      : "Temporary files in " + temporaryFolder() +
                            " can't be written: " + std::generic_category().message(error) + ".";
}

}  // namespace quillmark
