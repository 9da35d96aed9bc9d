#pragma once

#include <iostream>
#include <optional>

#include "pdfbase/export.h"
#include "platform/temporaryStream.h"

namespace PDF_Base {

// What an operation makes for a stream. It is written there at once when nobody sees it before its end, as in
// a new file, and waits elsewhere otherwise: those streams get all of it or nothing.
class PDFCORE_EXPORT HeldOutput {
public:
    explicit HeldOutput(std::ostream& target);

    std::iostream& stream() { return stream_; }  // empty; can be read and sought
    bool hasFailed() const { return stream_.bad(); }
    // False when the whole didn't arrive, whatever was the state of the streams.
    [[nodiscard]] bool handOut();
    // Why the waiting result couldn't be kept, as TemporaryStream tells it.
    std::string failure() const { return waiting_ ? waiting_->failure() : std::string(); }

private:
    std::ostream& target_;
    std::optional<quillmark::TemporaryStream> waiting_;
    std::iostream stream_;
};

}  // namespace PDF_Base
