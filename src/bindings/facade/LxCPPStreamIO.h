#pragma once

#include <ios>
#include <iosfwd>

#include "signmodule/callback/LxNNStreamIO.h"

namespace PdfDigSig {

// Lets the module use a stream of the application: an input, which is read from its beginning to its end, or
// an output. Exceptions of the stream are caught here. Call finish() after the last write. It writes the
// bytes that the output stream still has in its buffer, and returns false when any byte couldn't be written.
class LxCPPStreamIO final : public PdfDigSigSub::LxNNStreamIO {
public:
    explicit LxCPPStreamIO(std::istream& input) : input_(&input) {}
    explicit LxCPPStreamIO(std::ostream& output) : output_(&output) {}

    bool isReadable() override { return input_ != nullptr; }
    bool isWritable() override { return output_ != nullptr; }
    int read(char* buffer, int size) override;
    int write(const char* data, int size) override;
    [[nodiscard]] bool finish();

private:
    std::istream* input_ = nullptr;
    std::ostream* output_ = nullptr;
    std::streamoff left_ = -1;  // how much of the input is left; below 0 until the reading has begun
};

}  // namespace PdfDigSig
