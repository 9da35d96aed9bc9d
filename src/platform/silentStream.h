#pragma once

// For the project's own sources.

#include <ios>

namespace quillmark {

// As long as this object lives, a stream of the caller throws no exceptions: whatever happens only sets the
// state of the stream. Many programs have their streams throw. Then the end of a file would look like a
// failure, and a failure of the output like one of the input. Code that keeps the stream for longer than one
// call reads std::istream(stream.rdbuf()) instead.
class SilentStream {
public:
    explicit SilentStream(std::ios& stream) : stream_(stream), exceptions_(stream.exceptions()) {
        stream.exceptions(std::ios::goodbit);
    }
    ~SilentStream() {
        try {
            stream_.exceptions(exceptions_);
        } catch (const std::ios::failure&) {
            // exceptions() has done its work. It only reports once more what the state tells.
        }
    }
    SilentStream(const SilentStream&) = delete;
    SilentStream& operator=(const SilentStream&) = delete;

private:
    std::ios& stream_;
    std::ios::iostate exceptions_;
};

}  // namespace quillmark
