#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace quillmark {

// A file to read at any place. Folders, pipes and devices don't open.
class RegularFile {
public:
    explicit RegularFile(const char* path);  // null: nothing opens
    ~RegularFile();
    RegularFile(const RegularFile&) = delete;
    RegularFile& operator=(const RegularFile&) = delete;

    bool isOpen() const { return descriptor_ >= 0; }
    std::int64_t size() const { return size_; }
    // Gives how many bytes there were.
    std::size_t read(std::int64_t offset, std::span<std::uint8_t> bytes) const;

private:
    int descriptor_;
    std::int64_t size_ = 0;
};

}  // namespace quillmark
