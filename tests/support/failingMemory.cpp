/*
 * Replaces the global operator new, with malloc() underneath, so that a chosen allocation can
 * fail.
 */
#include "support/failingMemory.h"

#include <cstdlib>
#include <new>

thread_local long allocationsUntilFailure = -1;

void* operator new(std::size_t size) {
    const bool isRefused = allocationsUntilFailure == 0;
    // With 2, two allocations succeed; the third throws and leaves -1, where the countdown stops.
    allocationsUntilFailure -= allocationsUntilFailure >= 0 ? 1 : 0;
    void* const memory = isRefused ? nullptr : std::malloc(size == 0 ? 1 : size);
    if (!memory) {
        throw std::bad_alloc();
    }
    return memory;
}

void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    // This form neither counts nor fails on purpose.
    return std::malloc(size == 0 ? 1 : size);
}

void operator delete(void* memory) noexcept {
    std::free(memory);
}

void operator delete(void* memory, std::size_t) noexcept {
    std::free(memory);
}
