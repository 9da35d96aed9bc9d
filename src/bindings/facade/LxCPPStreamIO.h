#pragma once

#include <iosfwd>

#include "signmodule/callback/LxNNStreamIO.h"

namespace PdfDigSig {

// The application's output for the module. Every block is flushed: streams fail silently as a rule, and the
// last block must not be found missing after the operation has ended. No exception of the stream gets out.
class LxCPPStreamIO final : public PdfDigSigSub::LxNNStreamIO {
public:
    explicit LxCPPStreamIO(std::ostream& output) : output_(output) {}

    bool isReadable() override { return false; }
    bool isWritable() override { return true; }
    int read(char*, int) override { return -1; }
    int write(const char* data, int size) override;

private:
    std::ostream& output_;
};

}  // namespace PdfDigSig
