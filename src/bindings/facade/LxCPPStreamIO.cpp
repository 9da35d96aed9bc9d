#include "bindings/facade/LxCPPStreamIO.h"

#include <algorithm>
#include <istream>
#include <ostream>

namespace PdfDigSig {

// Returns more than `size` after a failure. It is also a failure when the stream gives fewer bytes than
// its length, because some streams report an error in the same way as their end.
int LxCPPStreamIO::read(char* buffer, int size) {
    const int broken = size + 1;
    try {
        if (left_ < 0) {
            input_->clear();
            left_ = input_->seekg(0, std::ios_base::end).tellg();
            input_->seekg(0);
        }
        const auto wanted = static_cast<int>(std::min<std::streamoff>(left_, size));
        if (left_ < 0 || (wanted > 0 && input_->read(buffer, wanted).gcount() != wanted)) {
            return broken;
        }
        left_ -= wanted;
        return wanted;
    } catch (...) {
        return broken;
    }
}

int LxCPPStreamIO::write(const char* data, int size) {
    try {
        return output_->write(data, size).good() ? size : 0;
    } catch (...) {
        return 0;
    }
}

bool LxCPPStreamIO::finish() {
    try {
        return output_->flush().good();
    } catch (...) {
        return false;
    }
}

}  // namespace PdfDigSig
