#pragma once

#include <istream>
#include <memory>
#include <string>

#include "platform/export.h"

namespace quillmark {

// Keeps data that nobody may see yet, or whose source can be read only once. The first bytes are in memory,
// so that small documents stay quick. The other bytes are in a file without a name in the folder for
// temporary files. When no such file can be made, they are in memory, too. A full disk is an error. Reading
// and writing share one position, as in a file.
class QUILLMARK_PLATFORM_EXPORT TemporaryStream : public std::iostream {
public:
    TemporaryStream() : TemporaryStream(nullptr) {}
    // Holds the data of the source, which is read when somebody first asks for a byte or the length. When the
    // source breaks off, reading fails, and so does asking for the length.
    explicit TemporaryStream(std::unique_ptr<std::istream> source);
    ~TemporaryStream() override;

    // Returns a sentence that gives the system's reason when the data couldn't be stored or read again.
    // Otherwise the text is empty, also when the source broke off.
    std::string failure() const;

private:
    class Buffer;
    std::unique_ptr<Buffer> buffer_;
};

}  // namespace quillmark
