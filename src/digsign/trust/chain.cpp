#include "digsign/certificates/PDFCert.h"

namespace PDF_DigSign {

// Chains are not built yet: there is none.
int PDFCert::getChain(std::vector<PDFCert>& chain, std::vector<PDFCert>&, bool, const char*, const char*,
                      const char*, int, int) const {
    chain.clear();
    return 0;
}

}  // namespace PDF_DigSign
