#pragma once

#include "operations/certificates/certLists.h"
#include "operations/settings/fileInfo.h"
#include "operations/signing/digsignInfo.h"
#include "operations/toolkit.h"

// Makes a certificate with its key.
inline QMPlexaCP::QmCertInfo newSigner(QMPlexaCP::CERT_KEY_TYPE key) {
    using namespace QMPlexaCP;
    QmCertNames name;
    name.setName(CERT_NAME_COMMON_NAME, "Somebody");
    QmCertInfo signer;
    signer.generate(1, 1, name, "", key, USAGE_SIGN);
    return signer;
}

// Signs the document that the toolkit holds. The digest is 0 for SHA-1 and 1 for SHA-256.
inline void signAs(const QMPlexaCP::QmCertInfo& signer, QMPlexaCP::QmToolkit& toolkit,
                   const std::string& target, int digest = 1) {
    using namespace QMPlexaCP;
    QmDigsignInfo info;
    toolkit.createDigsign(info);
    info.setCertInfo(signer, CERTADD_SIGNER);
    info.setDigestMethod(digest);
    QmFileInfo settings;
    settings.setEncryption(false);
    toolkit.outputSignDigsign(target.c_str(), info, settings, nullptr, SIGN_REAL);
}
