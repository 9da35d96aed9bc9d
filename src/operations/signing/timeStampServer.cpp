#include "operations/signing/timeStampServer.h"

#include "digsign/timestamps/PDFAmanoTimeStamp.h"
#include "digsign/timestamps/PDFPfuTimeStamp.h"
#include "digsign/timestamps/PDFStdTimeStamp.h"

namespace QMPlexaCP {

std::shared_ptr<const PDF_Base::TimeStamp> connect(const qm_TimeStamp& server) {
    switch (server.type) {
        case TIMESTAMP_RFC3161_SHA1:
        case TIMESTAMP_RFC3161_SHA512:
            if (server.url.empty()) {
                return nullptr;
            }
            return std::make_shared<PDF_DigSign::PDFStdTimeStamp>(server.url, server.userId, server.password,
                                                                  server.type);
        case TIMESTAMP_PFU:
            return std::make_shared<PDF_DigSign::PDFPfuTimeStamp>(server.userId, server.password);
        case TIMESTAMP_AMANO:
            return std::make_shared<PDF_DigSign::PDFAmanoTimeStamp>(server.url, server.userId,
                                                                    server.password);
        default:
            return nullptr;
    }
}

}  // namespace QMPlexaCP
