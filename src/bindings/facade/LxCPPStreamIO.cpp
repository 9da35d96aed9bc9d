#include "bindings/facade/LxCPPStreamIO.h"

#include <ostream>

namespace PdfDigSig {

int LxCPPStreamIO::write(const char* data, int size) {
    try {
        return output_.write(data, size).good() ? size : 0;
    } catch (...) {
        return 0;
    }
}

bool LxCPPStreamIO::finish() {
    try {
        return output_.flush().good();
    } catch (...) {
        return false;
    }
}

}  // namespace PdfDigSig
