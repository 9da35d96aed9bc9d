#pragma once

#include <string>

#include "platform/export.h"

namespace quillmark {

// Functions for libraries that are loaded at run time. A name without "/" and ".so", such as "X", means
// libX.so. An empty name is an error. Functions that return a pointer return null on failure.
QUILLMARK_PLATFORM_EXPORT void* openRuntimeLibrary(const std::string& name);
QUILLMARK_PLATFORM_EXPORT void* findSymbol(void* library, const char* name);
QUILLMARK_PLATFORM_EXPORT void closeRuntimeLibrary(void* library);

// Returns the folder, without a final slash, of a library that the process has loaded. `name` must not
// contain a folder. The text is empty when no such library is loaded.
QUILLMARK_PLATFORM_EXPORT std::string folderOfLoadedLibrary(const std::string& name);

// Returns the folder, without a final slash, of the library that holds the address. When no library holds it,
// returns the folder of the program. The text is empty when the folder isn't known.
QUILLMARK_PLATFORM_EXPORT std::string folderOfModule(const void* address);

}  // namespace quillmark
