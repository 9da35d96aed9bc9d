#pragma once

#include <istream>
#include <memory>
#include <string>

#include "platform/export.h"

namespace quillmark {

// For data that nobody may see yet, or that can't be had twice. The first bytes are in memory, so that small
// documents stay quick; the others are in a file without a name in the folder for temporary files, or in
// memory, too, where none can be made. A full disk is an error. Reading and writing share one position, as in
// a file.
class QUILLMARK_PLATFORM_EXPORT TemporaryStream : public std::iostream {
public:
    TemporaryStream() : TemporaryStream(nullptr) {}
    // Holds what the source delivers, which is read when somebody first asks for a byte or the length. When
    // it breaks off, there is nothing: neither can be had.
    explicit TemporaryStream(std::unique_ptr<std::istream> source);
    ~TemporaryStream() override;

    // What the system said to the first failure, as a sentence; empty without one.
    std::string failure() const;

private:
    class Buffer;
    std::unique_ptr<Buffer> buffer_;
};

}  // namespace quillmark
