#pragma once

#include <memory>
#include <string>
#include <vector>

#include "digsign/export.h"
#include "pdfbase/signature/timeStamp.h"

namespace PDF_DigSign {

class PDFPfuTimeStampImpl;

// Gets time stamps from the PFU service, through the service's own library, libtslib.so. The environment
// variable QUILLMARK_PFU_ENDPOINT must contain the address of the service. Without it, every request for a
// time stamp fails.
class PDFSIGNER_EXPORT PDFPfuTimeStamp : public PDF_Base::TimeStamp {
public:
    PDFPfuTimeStamp(const std::string& userId, const std::string& password);
    PDFPfuTimeStamp(const PDFPfuTimeStamp& other);  // copies share their settings
    PDFPfuTimeStamp& operator=(const PDFPfuTimeStamp& other);

    void OnImplementts() const override;  // no effect
    // Stamps `data`; `digest` and `nonce` are not used.
    bool LeImplementts(std::vector<unsigned char>& token, const std::vector<unsigned char>& data,
                       const std::vector<unsigned char>& digest,
                       const std::vector<unsigned char>& nonce) const override;
    std::string failure() const override;  // empty unless the library is missing
    virtual ~PDFPfuTimeStamp();

    PDFPfuTimeStampImpl* getPfuTimeStampImpl() const;

private:
    std::shared_ptr<PDFPfuTimeStampImpl> impl_;
};

}  // namespace PDF_DigSign
