#include "pdfbase/io/heldOutput.h"

#include "pdfbase/io/copyStream.h"
#include "platform/fileReplacement.h"

namespace PDF_Base {

HeldOutput::HeldOutput(std::ostream& target) : target_(target), stream_(nullptr) {
    if (!quillmark::FileReplacement::isHidden(target) || target.seekp(0, std::ios::end).tellp() != 0) {
        waiting_.emplace();
    }
    stream_.rdbuf(waiting_ ? waiting_->rdbuf() : target.rdbuf());
}

bool HeldOutput::handOut() {
    stream_.clear();  // the buffer remembers whether anything was lost
    return stream_.flush().good() && (!waiting_ || copyAll(stream_, target_));
}

}  // namespace PDF_Base
