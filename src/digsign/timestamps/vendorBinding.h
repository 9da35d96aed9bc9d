#pragma once

#include <cstring>
#include <string>

#include "platform/runtimeLibrary.h"

namespace PDF_DigSign {

constexpr std::size_t largestVendorToken = 12000;

template <typename Function>
bool findEntry(void* library, const char* name, Function*& entry) {
    entry = reinterpret_cast<Function*>(quillmark::findSymbol(library, name));
    return entry != nullptr;
}

// The text of a field that a foreign library may have filled without leaving room for the final zero
// character.
template <std::size_t size>
std::string textOf(const char (&field)[size]) {
    return std::string(field, strnlen(field, size));
}

}  // namespace PDF_DigSign
