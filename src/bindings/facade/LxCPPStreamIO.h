#pragma once

#include <ios>
#include <iosfwd>

#include "signmodule/callback/LxNNStreamIO.h"

namespace PdfDigSig {

// A stream of the application for the module: an input from its beginning to its end, or an output. Streams
// usually fail silently, and keep back what they are given: finish() tells whether everything arrived. No
// exception of the stream gets out.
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
