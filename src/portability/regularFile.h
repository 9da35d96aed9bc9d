#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace quillmark {

// A file that can be read at any place. Folders, pipes and devices can't be opened.
class RegularFile {
public:
    explicit RegularFile(const char* path);  // null opens no file
    ~RegularFile();
    RegularFile(const RegularFile&) = delete;
    RegularFile& operator=(const RegularFile&) = delete;

    bool isOpen() const { return descriptor_ >= 0; }
    std::int64_t size() const { return size_; }
    // Returns the number of bytes that could be read.
    std::size_t read(std::int64_t offset, std::span<std::uint8_t> bytes) const;

private:
    int descriptor_;
    std::int64_t size_ = 0;
};

}  // namespace quillmark
