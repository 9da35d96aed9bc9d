#pragma once

#include <sys/types.h>

#include <string>
#include <system_error>

#include "platform/export.h"

namespace quillmark {

// Makes a file that nobody else can have put there before: an existing name is an error, a link too, so in a
// folder that others may write to nothing of somebody else is opened or emptied. Gives a descriptor for
// reading and writing, or -1 with the reason in errno: EEXIST means that another name may work.
[[nodiscard]] QUILLMARK_PLATFORM_EXPORT int openNewFile(const std::string& path, mode_t mode = 0600);

// The same for an empty file that is opened later. std::errc::file_exists is the one error to try again for.
[[nodiscard]] QUILLMARK_PLATFORM_EXPORT std::error_code createNewFile(const std::string& path);

}  // namespace quillmark
