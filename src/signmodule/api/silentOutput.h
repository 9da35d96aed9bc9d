#pragma once

// For the library's own sources.

#include <ostream>

namespace PdfDigSigSub {

// As long as this object lives, the output stream throws no exceptions: a failure only sets the state of the
// stream. An exception could be taken for a failure of the input.
class SilentOutput {
public:
    explicit SilentOutput(std::ostream& output) : output_(output), exceptions_(output.exceptions()) {
        output.exceptions(std::ios::goodbit);
    }
    ~SilentOutput() {
        try {
            output_.exceptions(exceptions_);
        } catch (const std::ios::failure&) {
            // exceptions() has done its work. It only reports once more that the output failed before.
        }
    }
    SilentOutput(const SilentOutput&) = delete;
    SilentOutput& operator=(const SilentOutput&) = delete;

private:
    std::ostream& output_;
    std::ios::iostate exceptions_;
};

}  // namespace PdfDigSigSub
