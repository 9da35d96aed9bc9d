#pragma once

#include <iostream>
#include <optional>

#include "pdfbase/export.h"
#include "platform/temporaryStream.h"

namespace PDF_Base {

// The result of an operation, on its way to a stream. When nobody sees the stream before the end, as with a
// new file, the result is written to the stream at once. Otherwise the result first goes to a temporary
// stream, so that the target gets the whole result or nothing.
class PDFCORE_EXPORT HeldOutput {
public:
    explicit HeldOutput(std::ostream& target);

    std::iostream& stream() { return stream_; }  // empty at first; for writing, reading and seeking
    bool hasFailed() const { return stream_.bad(); }
    // Copies the result to the target if it is still in the temporary stream. Returns false when the target
    // didn't get the whole result, even if the state of stream() is good.
    [[nodiscard]] bool handOut();
    // Returns why the temporary stream failed; an empty text when nothing failed.
    std::string failure() const { return waiting_ ? waiting_->failure() : std::string(); }

private:
    std::ostream& target_;
    std::optional<quillmark::TemporaryStream> waiting_;
    std::iostream stream_;
};

}  // namespace PDF_Base
