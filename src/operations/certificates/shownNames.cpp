#include "operations/certificates/shownNames.h"

#include "operations/certificates/certRecords.h"
#include "platform/asn1Values.h"
#include "platform/textEncoding.h"

namespace QMPlexaCP {

namespace {

std::string nameOf(const QmCertInfo& info, std::u16string (*get)(const X509&)) {
    const auto* const certificate = reinterpret_cast<const X509*>(info.getCertInfo()->certificate.getX509());
    return certificate ? *quillmark::encodeText(quillmark::printableText(get(*certificate)),
                                                quillmark::narrowEncoding())
                       : std::string();
}

}  // namespace

std::string ownerName(const QmCertInfo& certificate) {
    return nameOf(certificate, quillmark::ownerName);
}
std::string issuerName(const QmCertInfo& certificate) {
    return nameOf(certificate, quillmark::issuerName);
}

}  // namespace QMPlexaCP
