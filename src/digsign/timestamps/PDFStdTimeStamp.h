#pragma once

#include <memory>
#include <string>
#include <vector>

#include "digsign/certificates/PDFCert.h"
#include "digsign/export.h"
#include "pdfbase/signature/timeStamp.h"

namespace PDF_DigSign {

class PDFStdTimeStampImpl;

// Time stamps of an RFC 3161 server, over http or https. LeImplementts() takes SHA-512 digests when the hash
// type is 2, otherwise SHA-1 digests; setDigestSize() chooses another algorithm. It sends the user id and the
// password by HTTP's Basic authentication when neither is empty.
//
// Several threads may use one object at the same time. failure(), warning() and certificates() then tell a
// thread about its own last request, or about the newest one when the thread has made none.
class PDFSIGNER_EXPORT PDFStdTimeStamp : public PDF_Base::TimeStamp {
public:
    PDFStdTimeStamp(const std::string& url, const std::string& userId, const std::string& password,
                    int hashType);
    PDFStdTimeStamp(const PDFStdTimeStamp& other);  // copies share the settings and the last token
    PDFStdTimeStamp& operator=(const PDFStdTimeStamp& other);

    // Tries the server: asks for a time stamp, without user id and password, and writes the token to the file
    // "response.tsr" in the current folder. When no token comes, a file of this name is removed.
    void OnImplementts() const override;
    // Asks the server for a time stamp for `digest`; `data` is not used. `digest` must have
    // digestSize() bytes, and `nonce` at least 8. Returns false when no valid time stamp came.
    bool LeImplementts(std::vector<unsigned char>& token, const std::vector<unsigned char>& data,
                       const std::vector<unsigned char>& digest,
                       const std::vector<unsigned char>& nonce) const override;
    std::string failure() const override;
    std::string warning() const override;  // about the last token; no server is asked
    virtual ~PDFStdTimeStamp();

    std::vector<PDFCert> certificates() const;  // the certificates in the last token, the authority's first

    PDFStdTimeStampImpl* getStdTimeStampImpl() const;

private:
    std::shared_ptr<PDFStdTimeStampImpl> impl_;
};

}  // namespace PDF_DigSign
