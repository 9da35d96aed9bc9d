#pragma once

#include <sys/mman.h>

#include <cstddef>
#include <cstdint>

namespace quillmark {

// Prepares new memory that is going to be filled to its end: the system then provides it in pages of 2 MB
// where it can, which takes less time than thousands of small pages. Has no effect on blocks of less than
// 2 MB.
inline void preferLargePages(void* memory, std::size_t size) {
    constexpr std::uintptr_t largePage = std::uintptr_t{1} << 21;
    const auto start = reinterpret_cast<std::uintptr_t>(memory);
    const std::uintptr_t first = (start + largePage - 1) / largePage * largePage;
    const std::uintptr_t end = (start + size) / largePage * largePage;
    if (first < end) {
        madvise(reinterpret_cast<void*>(first), end - first, MADV_HUGEPAGE);
    }
}

}  // namespace quillmark
