#pragma once

#include <string>

#include "platform/export.h"

namespace quillmark {

// The address of a library's function. The library is loaded on first use and stays. Throws a
// std::runtime_error when there is none.
QUILLMARK_PLATFORM_EXPORT void* lateSymbol(const std::string& library, const char* name);

// Those that were wanted so far and aren't installed, as "libone.so.1, libtwo.so.2".
QUILLMARK_PLATFORM_EXPORT std::string missingLibraries();

}  // namespace quillmark

// Declares an object to be called like the function `name` of a C library that isn't linked. The libraries
// for the network bring thirty more along, and loading those takes longer than signing a small document.
#define QUILLMARK_LATE_FUNCTION(library, name)                                              \
    inline constexpr struct {                                                               \
        template <typename... Arguments>                                                    \
        auto operator()(Arguments... arguments) const {                                     \
            static const auto function =                                                    \
                reinterpret_cast<decltype(&::name)>(quillmark::lateSymbol(library, #name)); \
            return function(arguments...);                                                  \
        }                                                                                   \
    } name
