#pragma once

#include <memory>
#include <string>
#include <vector>

#include "digsign/export.h"
#include "pdfbase/signature/timeStamp.h"

namespace PDF_DigSign {

class PDFAmanoTimeStampImpl;

// Time stamps of the Amano service, through its operator's library "asdtst" (libasdtst.so). User id and
// password are kept, but not used: the service needs only the address.
class PDFSIGNER_EXPORT PDFAmanoTimeStamp : public PDF_Base::TimeStamp {
public:
    PDFAmanoTimeStamp(const std::string& address, const std::string& userId, const std::string& password);
    PDFAmanoTimeStamp(const PDFAmanoTimeStamp& other);  // copies share their settings
    PDFAmanoTimeStamp& operator=(const PDFAmanoTimeStamp& other);

    void OnImplementts() const override;  // no effect
    // Stamps `data`; `digest` and `nonce` are not used.
    bool LeImplementts(std::vector<unsigned char>& token, const std::vector<unsigned char>& data,
                       const std::vector<unsigned char>& digest,
                       const std::vector<unsigned char>& nonce) const override;
    std::string failure() const override;  // empty unless the library is missing
    virtual ~PDFAmanoTimeStamp();

    PDFAmanoTimeStampImpl* getAmanoTimeStampImpl() const;

private:
    std::shared_ptr<PDFAmanoTimeStampImpl> impl_;
};

}  // namespace PDF_DigSign
