#pragma once

// The records behind the certificate classes; for the library's own sources.

#include <string>
#include <vector>

#include "digsign/certificates/PDFCert.h"
#include "operations/certificates/certLists.h"

namespace QMPlexaCP {

struct qm_CertName {
    std::string type;
    std::string value;  // in the narrow encoding, which may lack letters of `text`
    std::u16string text;
};

struct qm_CertNames {
    std::vector<qm_CertName> attributes;  // see QmCertNames
};

// Copies of a PDFCert share its contents. So loading fills a new PDFCert, which then takes the place of
// `certificate`.
struct qm_CertInfo {
    PDF_DigSign::PDFCert certificate;
    DOC_PRINT_TYPE print = PRINT_ALL;
    DOC_EDIT_TYPE edit = EDIT_ALL;
    bool canCopy = true;
    bool canAccess = true;
};

QmCertInfo certInfoOf(const PDF_DigSign::PDFCert& certificate);
void appendAll(QmCertInfos& target, const std::vector<PDF_DigSign::PDFCert>& certificates);

}  // namespace QMPlexaCP
