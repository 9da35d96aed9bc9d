#include "pdfbase/io/heldOutput.h"

#include "pdfbase/io/copyStream.h"
#include "platform/fileReplacement.h"

namespace PDF_Base {

std::string obstacleBetween(const std::istream& input, const std::ostream& output) {
    return input.rdbuf() == output.rdbuf() ? "The output has to be another stream than the input." : "";
}

HeldOutput::HeldOutput(std::ostream& target) : target_(target), stream_(nullptr) {
    if (!quillmark::FileReplacement::isHidden(target) || target.seekp(0, std::ios::end).tellp() != 0) {
        waiting_.emplace();
    }
    stream_.rdbuf(waiting_ ? waiting_->rdbuf() : target.rdbuf());
}

HeldOutput::~HeldOutput() {
    if (!waiting_ && !isHandedOut_) {
        static_cast<void>(quillmark::FileReplacement::erase(target_));
    }
}

bool HeldOutput::handOut() {
    stream_.clear();  // the buffer remembers whether anything was lost
    isHandedOut_ = stream_.flush().good() && (!waiting_ || copyAll(stream_, target_));
    return isHandedOut_;
}

}  // namespace PDF_Base
