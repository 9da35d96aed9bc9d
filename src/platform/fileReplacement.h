#pragma once

#include <sys/types.h>

#include <filesystem>
#include <iosfwd>
#include <memory>
#include <optional>
#include <string>

#include "platform/export.h"

namespace quillmark {

// Writes a file to a path that a user named. The new content goes to a temporary file beside the target. In
// commit(), the temporary file takes the target's place. Until then, and after any failure, the old file is
// as it was. A target that is no regular file (a pipe, /dev/stdout) is written directly. In a folder with the
// sticky bit no link of another owner is followed.
class QUILLMARK_PLATFORM_EXPORT FileReplacement {
public:
    // With THIS_USER, whatever has the name gives way to a new file of this user's own, for data that nobody
    // else may read: a file of somebody else, a pipe, and also a link, unless this user has made it. Only a
    // file of somebody else that this user may not change stays, and nothing is written.
    enum class Owner { AS_BEFORE, THIS_USER };

    // `mode` is the mode of the written file. Without `mode`, a new file gets 0666 less the umask, and a
    // replaced file keeps its mode and its access control list. When the replaced file can't keep its owner,
    // its group or this list, some users may lose their rights. Nobody gets more rights.
    explicit FileReplacement(const std::string& path, std::optional<mode_t> mode = std::nullopt,
                             Owner owner = Owner::AS_BEFORE);
    ~FileReplacement();
    FileReplacement(const FileReplacement&) = delete;
    FileReplacement& operator=(const FileReplacement&) = delete;

    // The place where a new file for `path` would be made. `path` may be a link to a file that doesn't exist
    // yet.
    static std::filesystem::path placeOf(const std::string& path);

    // False when the target cannot be written; stream() then fails from the start. Also false after commit().
    bool isOpen() const;

    // The stream for writing the new content. Reading and changing the position don't work when the target is
    // written directly.
    std::iostream& stream();

    // Whether a file of this name is one that a FileReplacement has not finished writing.
    static bool isUnfinished(const std::string& name);

    // Whether nobody sees what is written to the stream until the writing has ended. This is true for a
    // FileReplacement that doesn't write the target directly, and for a TemporaryStream.
    static bool isHidden(const std::ostream& stream);
    // Deletes everything that was written to the stream. Returns false when isHidden() is false for the
    // stream, or when deleting fails. After erase(), commit() fails unless something new was written.
    [[nodiscard]] static bool erase(std::ostream& stream);

    // Ends the writing, and puts the new file in place. False when anything has failed since the beginning,
    // such as a full disk.
    [[nodiscard]] bool commit();

    // The system's message for the first failure of the stream or of commit(), such as "No space left on
    // device". Empty when nothing failed, or when the reason isn't known.
    std::string failure() const;

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace quillmark
