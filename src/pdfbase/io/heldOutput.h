#pragma once

#include <iostream>
#include <optional>

#include "pdfbase/export.h"
#include "platform/temporaryStream.h"

namespace PDF_Base {

// Returns why a result that is made of `input` can't go to `output`: both are one stream, so the result would
// mix with the input. This is an English sentence, or an empty text when they are two streams.
PDFCORE_EXPORT std::string obstacleBetween(const std::istream& input, const std::ostream& output);

// Holds the result of an operation until `target` may get it. When the operation fails, the target must not
// get a part of the result. So the result first goes to a temporary stream, and handOut() copies it to the
// target. Only a target that is still empty, and that nobody sees yet, is written directly; see
// FileReplacement::isHidden(). When handOut() isn't called or fails, the destructor erases such a target.
class PDFCORE_EXPORT HeldOutput {
public:
    explicit HeldOutput(std::ostream& target);
    ~HeldOutput();
    HeldOutput(const HeldOutput&) = delete;
    HeldOutput& operator=(const HeldOutput&) = delete;

    std::iostream& stream() { return stream_; }  // empty at first; for writing, reading and seeking
    bool hasFailed() const { return stream_.bad(); }
    // Gives the result to the target. Call this only when the operation has succeeded. Returns false when the
    // target didn't get the whole result, even if the state of stream() is good.
    [[nodiscard]] bool handOut();
    // Returns why the temporary stream failed. The text is empty when it didn't fail, or when there is no
    // temporary stream.
    std::string failure() const { return waiting_ ? waiting_->failure() : std::string(); }

private:
    std::ostream& target_;
    std::optional<quillmark::TemporaryStream> waiting_;
    std::iostream stream_;
    bool isHandedOut_ = false;
};

}  // namespace PDF_Base
