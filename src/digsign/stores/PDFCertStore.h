#pragma once

#include <memory>

#include "digsign/export.h"

namespace PDF_DigSign {

class PDFCertStoreImpl;

// A certificate store that is always empty. Use PDFCertWinStore for the user's certificates.
class PDFSIGNER_EXPORT PDFCertStore {
public:
    PDFCertStore();
    PDFCertStore(const PDFCertStore&);
    PDFCertStore& operator=(const PDFCertStore&);
    virtual ~PDFCertStore();

    void clear();  // no effect
    PDFCertStoreImpl* getCertStoreImpl() const;

private:
    std::unique_ptr<PDFCertStoreImpl> impl_;
};

}  // namespace PDF_DigSign
