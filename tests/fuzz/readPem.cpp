#include <openssl/crypto.h>

#include <sstream>

#include "pdfbase/security/pkcsio.h"

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* input, std::size_t size) {
    std::istringstream in(std::string(reinterpret_cast<const char*>(input), size));
    char *name, *header;
    unsigned char* data;
    long length;
    while (PDF_Base::PKCSIO::readPem(in, &name, &header, &data, &length)) {
        OPENSSL_free(name);
        OPENSSL_free(header);
        OPENSSL_free(data);
    }
    return 0;
}
