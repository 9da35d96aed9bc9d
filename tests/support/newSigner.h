#pragma once

#include "operations/certificates/certLists.h"
#include "operations/settings/fileInfo.h"
#include "operations/signing/digsignInfo.h"
#include "operations/toolkit.h"

// Signs the document that the toolkit holds, with a certificate that is made for it.
inline void signAsSomebodyNew(QMPlexaCP::QmToolkit& toolkit, const std::string& target,
                              QMPlexaCP::CERT_KEY_TYPE key) {
    using namespace QMPlexaCP;
    QmDigsignInfo info;
    toolkit.createDigsign(info);
    QmCertNames name;
    name.setName(CERT_NAME_COMMON_NAME, "Somebody");
    QmCertInfo signer;
    signer.generate(1, 1, name, "", key, USAGE_SIGN);
    info.setCertInfo(signer, CERTADD_SIGNER);
    info.setDigestMethod(1);
    QmFileInfo settings;
    settings.setEncryption(false);
    toolkit.outputSignDigsign(target.c_str(), info, settings, nullptr, SIGN_REAL);
}
