#include "operations/certificates/shownNames.h"

#include "operations/certificates/certRecords.h"
#include "operations/signing/digsignRecord.h"
#include "platform/asn1Values.h"
#include "platform/textEncoding.h"

namespace QMPlexaCP {

namespace {

std::u16string textOf(const QmCertInfo& info, std::u16string (*get)(const X509&)) {
    const auto* const certificate = reinterpret_cast<const X509*>(info.getCertInfo()->certificate.getX509());
    return certificate ? quillmark::printableText(get(*certificate)) : std::u16string();
}

std::string nameOf(const QmCertInfo& info, std::u16string (*get)(const X509&)) {
    return *quillmark::encodeText(textOf(info, get), quillmark::narrowEncoding());
}

}  // namespace

std::string ownerName(const QmCertInfo& certificate) {
    return nameOf(certificate, quillmark::ownerName);
}
std::string issuerName(const QmCertInfo& certificate) {
    return nameOf(certificate, quillmark::issuerName);
}

bool namesAnotherOwner(const QmDigsignInfo& signature, const QmCertInfo& certificate) {
    const std::u16string& named = signature.getDigsignInfo()->signerText;
    return !named.empty() && quillmark::printableText(named) != textOf(certificate, quillmark::ownerName);
}

}  // namespace QMPlexaCP
