#pragma once

#include <sys/types.h>

#include <filesystem>
#include <iosfwd>
#include <memory>
#include <optional>
#include <string>

#include "platform/export.h"

namespace quillmark {

// The only way in which the project writes to a path that a user named. The new content goes to a temporary
// file beside the target, which takes the target's place in commit(). Until then, and after any failure, the
// old file is as it was. A target that is no regular file (a pipe, /dev/stdout) is written directly. In a
// folder with the sticky bit no link of another owner is followed.
class QUILLMARK_PLATFORM_EXPORT FileReplacement {
public:
    // `mode` is that of a new or replaced file; without it a replaced file keeps its mode and a new one gets
    // 0666 less the umask.
    explicit FileReplacement(const std::string& path, std::optional<mode_t> mode = std::nullopt);
    ~FileReplacement();
    FileReplacement(const FileReplacement&) = delete;
    FileReplacement& operator=(const FileReplacement&) = delete;

    // Where a new file for `path` would lie: also behind a link that leads to nothing yet.
    static std::filesystem::path placeOf(const std::string& path);

    // False when the target cannot be written; stream() is then bad from the start.
    bool isOpen() const;

    // Reads and writes the new content; can be sought when the target is a regular file.
    std::iostream& stream();

    // Whether this is such a stream, and nobody sees what it gets before a commit().
    static bool isHidden(const std::ostream& stream);
    // Takes back what such a stream got; false when that is impossible.
    [[nodiscard]] static bool erase(std::ostream& stream);

    // False when anything failed since the beginning, a full disk included. Ends the writing either way.
    [[nodiscard]] bool commit();

    // What the system said to the first write that failed, as in "No space left on device"; empty when none
    // did.
    std::string failure() const;

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace quillmark
