#include "signmodule/inspect/certificateNames.h"

#include "signmodule/records/textConversion.h"

namespace PdfDigSigSub {

using namespace QMPlexaCP;

namespace {

void readAttributes(const QmCertNames& source, WynWString& commonName, WynWString& unit,
                    WynWString& organization, WynWString& all) {
    commonName = wideOf(source.getLastName(CERT_NAME_COMMON_NAME));
    unit = wideOf(source.getName(CERT_NAME_ORGANIZATIONAL_UNIT));
    organization = wideOf(source.getName(CERT_NAME_ORGANIZATION));
    all = wideOf(source.getAllNames());
}

}  // namespace

WynErrCode readNames(const QmCertInfo& certificate, WynCertNames& names) {
    names = WynCertNames();
    names.fingerPrint = wideOf(certificate.getHash());
    names.serial = wideOf(certificate.getSerialNumber());
    readAttributes(certificate.getIssuer(), names.issuerCN, names.issuerOU, names.issuerO, names.issuer);
    readAttributes(certificate.getSubject(), names.subjectCN, names.subjectOU, names.subjectO, names.subject);
    names.notBefore = wideOf(certificate.getNotBefore(true));
    names.notAfter = wideOf(certificate.getNotAfter(true));
    return names.fingerPrint.empty() || names.serial.empty() ? WYN_ERROR_GET_INFO : WYN_SUCCESS;
}

WynErrCode readNames(const QmCertInfo& certificate, WynCertAltNames& names) {
    names = WynCertAltNames();
    const QmCertNames issuer = certificate.getIssuerAlt();
    const QmCertNames subject = certificate.getSubjectAlt();
    names.issuerAltEmail = wideOf(issuer.getNameByOID("email"));
    readAttributes(issuer, names.issuerAltCN, names.issuerAltOU, names.issuerAltO, names.issuerAlt);
    names.subjectAltEmail = wideOf(subject.getNameByOID("email"));
    readAttributes(subject, names.subjectAltCN, names.subjectAltOU, names.subjectAltO, names.subjectAlt);
    return WYN_SUCCESS;
}

}  // namespace PdfDigSigSub
