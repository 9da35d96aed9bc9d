#pragma once

#include <string>

#include "platform/export.h"

namespace quillmark {

// The address of a library's function. The library is loaded on first use and stays. Throws a
// std::runtime_error when the library or the function is missing.
QUILLMARK_PLATFORM_EXPORT void* lateSymbol(const std::string& library, const char* name);

// The libraries for which lateSymbol() has failed so far, as "libone.so.1, libtwo.so.2".
QUILLMARK_PLATFORM_EXPORT std::string missingLibraries();

}  // namespace quillmark

// Declares a function object `name` that calls the function `name` of a C library. The library isn't linked,
// but loaded at the first call. The libraries for the network need thirty other libraries. Loading all of
// them takes longer than signing a small document.
#define QUILLMARK_LATE_FUNCTION(library, name)                                              \
    inline constexpr struct {                                                               \
        template <typename... Arguments>                                                    \
        auto operator()(Arguments... arguments) const {                                     \
            static const auto function =                                                    \
                reinterpret_cast<decltype(&::name)>(quillmark::lateSymbol(library, #name)); \
            return function(arguments...);                                                  \
        }                                                                                   \
    } name
