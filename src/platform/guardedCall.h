#pragma once

#include <csetjmp>
#include <type_traits>

namespace quillmark {

// Runs `work`, which calls a C library. When the library fails, its error handler must call longjmp() with
// `failed`; the result is then false. Nothing that needs a destructor may be made in `work`: the destructor
// would not be called.
template <typename Work>
[[gnu::noinline]] bool runGuarded(std::jmp_buf& failed, const Work& work) {
    static_assert(std::is_trivially_destructible_v<Work>);
    if (setjmp(failed) != 0) {
        return false;
    }
    work();
    return true;
}

}  // namespace quillmark
