#pragma once

#include <sys/types.h>

#include <string>
#include <system_error>

#include "platform/export.h"

namespace quillmark {

// Makes a new file. If a file or link with this name exists already, that is an error. So a link that
// somebody else has put into the folder can't make this function open or empty another file. Returns a
// descriptor for reading and writing, or -1 with the reason in errno: EEXIST means that another name may
// work.
[[nodiscard]] QUILLMARK_PLATFORM_EXPORT int openNewFile(const std::string& path, mode_t mode = 0600);

// Like openNewFile(), but closes the empty file, so that the caller can open it later. When the result is
// std::errc::file_exists, another name may work.
[[nodiscard]] QUILLMARK_PLATFORM_EXPORT std::error_code createNewFile(const std::string& path);

}  // namespace quillmark
