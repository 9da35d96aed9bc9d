#pragma once

#include <fstream>
#include <optional>
#include <string>

#include "pdfbase/io/heldOutput.h"
#include "platform/fileReplacement.h"
#include "platform/temporaryStream.h"

namespace quillmark::cmd {

struct ToolError;

// Checks whether `path` can be the input or, when `forInput` is false, the output. Returns null when it can,
// otherwise the error that tells why not. The check doesn't make or change any file.
const ToolError* checkFileAccess(const std::string& path, bool forInput);

// True when both paths lead to the same regular file.
bool isSameFile(const std::string& path, const std::string& other);

// Deletes an older regular file at the path, so that nobody takes it for the result. An OutputDocument that
// is open for the path still gives its file the permissions of the old one.
void removeOldResult(const std::string& path);

// A file that remembers whether the system failed to read it, even after the stream's state has been cleared.
class WatchedFile : public std::filebuf {
public:
    // Whether the stream reads a WatchedFile and the system couldn't read that file. Any result about the
    // document may then be wrong.
    static bool isBroken(const std::istream& stream);

protected:
    int_type underflow() override;
    std::streamsize xsgetn(char* bytes, std::streamsize count) override;

private:
    bool isBroken_ = false;
};

// The document to work on: a file, or standard input, which is read when somebody first asks for its bytes.
class InputDocument {
public:
    InputDocument(const std::string& path, std::istream& standardInput);  // an empty path: standard input

    bool isOpen() const { return standardInput_ || file_.is_open(); }
    std::istream& stream() { return standardInput_ ? *standardInput_ : fileStream_; }

private:
    WatchedFile file_;
    std::istream fileStream_{&file_};
    std::optional<TemporaryStream> standardInput_;
};

// The document to make: a file, or standard output. Standard output gets nothing before commit().
class OutputDocument {
public:
    OutputDocument(const std::string& path, std::ostream& standardOutput);  // an empty path: standard output

    bool isOpen() const { return !file_ || file_->isOpen(); }
    std::ostream& stream() { return file_ ? file_->stream() : standardOutput_->stream(); }
    [[nodiscard]] bool commit();
    // Why the system couldn't write the document, such as "No space left on device". Empty when the system
    // gave no reason.
    std::string failure() const { return file_ ? file_->failure() : standardOutput_->failure(); }

private:
    std::optional<FileReplacement> file_;
    std::optional<PDF_Base::HeldOutput> standardOutput_;  // only used when there is no `file_`
};

}  // namespace quillmark::cmd
