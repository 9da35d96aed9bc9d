#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

#include "platform/export.h"

namespace quillmark {

// A file that can be read at any place. Folders, pipes and devices can't be opened.
class QUILLMARK_PLATFORM_EXPORT RegularFile {
public:
    explicit RegularFile(const char* path);  // null opens no file
    ~RegularFile();
    RegularFile(const RegularFile&) = delete;
    RegularFile& operator=(const RegularFile&) = delete;

    bool isOpen() const { return descriptor_ >= 0; }
    std::int64_t size() const { return size_; }
    // Returns the number of bytes that could be read.
    std::size_t read(std::int64_t offset, std::span<std::uint8_t> bytes) const;
    // Returns the whole content. The text is empty when the file isn't open, or has more than `longest`
    // bytes.
    std::string content(std::int64_t longest) const;

private:
    int descriptor_;
    std::int64_t size_ = 0;
};

}  // namespace quillmark
