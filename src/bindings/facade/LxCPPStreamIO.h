#pragma once

#include <iosfwd>

#include "signmodule/callback/LxNNStreamIO.h"

namespace PdfDigSig {

// The application's output for the module. Streams fail silently as a rule, and keep back what they are
// given: finish() tells whether everything arrived. No exception of the stream gets out.
class LxCPPStreamIO final : public PdfDigSigSub::LxNNStreamIO {
public:
    explicit LxCPPStreamIO(std::ostream& output) : output_(output) {}

    bool isReadable() override { return false; }
    bool isWritable() override { return true; }
    int read(char*, int) override { return -1; }
    int write(const char* data, int size) override;
    [[nodiscard]] bool finish();

private:
    std::ostream& output_;
};

}  // namespace PdfDigSig
