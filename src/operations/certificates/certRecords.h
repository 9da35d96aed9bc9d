#pragma once

// What the certificate values hold; for the library's own sources.

#include <string>
#include <utility>
#include <vector>

#include "digsign/certificates/PDFCert.h"
#include "operations/certificates/certLists.h"

namespace QMPlexaCP {

struct qm_CertNames {
    std::vector<std::pair<std::string, std::string>> attributes;  // OID or kind, and value
};

// Loading goes into a new PDFCert that then takes this one's place: copies of it are aliases.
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
