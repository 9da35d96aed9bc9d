#include <exception>
#include <sstream>

#include "pdfbase/signature/signatureContext.h"

// The input is a PKCS#7 signature over a fixed text.
extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, std::size_t size) {
    std::istringstream in(std::string(reinterpret_cast<const char*>(data), size));
    std::ostringstream report;
    try {
        (void)PDF_Base::SignatureContext().verify("hello\n", 6, in, nullptr, 0, report);
    } catch (const std::exception&) {
    }
    return 0;
}
