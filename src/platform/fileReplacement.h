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
    // `mode` is the mode of the written file. Without `mode`, a replaced file keeps its mode, and a new file
    // gets 0666 less the umask.
    explicit FileReplacement(const std::string& path, std::optional<mode_t> mode = std::nullopt);
    ~FileReplacement();
    FileReplacement(const FileReplacement&) = delete;
    FileReplacement& operator=(const FileReplacement&) = delete;

    // The place where a new file for `path` would be made. `path` may be a link to a file that doesn't exist
    // yet.
    static std::filesystem::path placeOf(const std::string& path);

    // False when the target cannot be written; stream() then fails from the start.
    bool isOpen() const;

    // The stream for writing the new content. Reading and changing the position work only when the target is
    // a regular file.
    std::iostream& stream();

    // True when the stream belongs to a FileReplacement, and its new content stays hidden until commit().
    static bool isHidden(const std::ostream& stream);
    // Deletes what was written to such a stream; false when that is impossible.
    [[nodiscard]] static bool erase(std::ostream& stream);

    // Ends the writing, and puts the new file in place. False when anything has failed since the beginning,
    // such as a full disk.
    [[nodiscard]] bool commit();

    // The system's message for the first failure of the stream or of commit(), such as "No space left on
    // device". Empty when there was none.
    std::string failure() const;

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace quillmark
