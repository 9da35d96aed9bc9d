#pragma once

// For the project's own sources; not installed.

// __lsan_disable() and __lsan_enable() exist only in a process that looks for lost memory.
extern "C" __attribute__((weak)) void __lsan_disable();  // NOLINT(bugprone-reserved-identifier)
extern "C" __attribute__((weak)) void __lsan_enable();   // NOLINT(bugprone-reserved-identifier)

namespace quillmark {

// While a LifelongMemory exists, all memory that its thread allocates is meant to live until the process has
// ended. The sanitizer that looks for lost memory doesn't report this memory.
class LifelongMemory {
public:
    LifelongMemory() {
        if (__lsan_disable) {
            __lsan_disable();
        }
    }
    ~LifelongMemory() {
        if (__lsan_enable) {
            __lsan_enable();
        }
    }
    LifelongMemory(const LifelongMemory&) = delete;
    LifelongMemory& operator=(const LifelongMemory&) = delete;
};

}  // namespace quillmark
