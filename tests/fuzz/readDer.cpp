#include <openssl/pkcs7.h>

#include <sstream>

#include "pdfbase/security/pkcsio.h"

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, std::size_t size) {
    std::istringstream in(std::string(reinterpret_cast<const char*>(data), size));
    while (PKCS7* object = PDF_Base::PKCSIO::readDer<PKCS7>(d2i_PKCS7, in, nullptr)) {
        std::ostringstream out;
        PDF_Base::PKCSIO::writeDer<PKCS7>(i2d_PKCS7, out, object);
        PKCS7_free(object);
    }
    return 0;
}
