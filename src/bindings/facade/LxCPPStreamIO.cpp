#include "bindings/facade/LxCPPStreamIO.h"

#include <ostream>

namespace PdfDigSig {

int LxCPPStreamIO::write(const char* data, int size) {
    try {
        return output_.write(data, size).flush().good() ? size : 0;
    } catch (...) {
        return 0;
    }
}

}  // namespace PdfDigSig
