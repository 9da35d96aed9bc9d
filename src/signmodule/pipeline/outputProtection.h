#pragma once

// For the library's own sources.

#include <string>

#include "operations/certificates/certLists.h"
#include "operations/settings/fileInfo.h"
#include "signmodule/records/resultCodes.h"
#include "signmodule/records/settingValues.h"

namespace PdfDigSigSub {

// An output setting, converted to the classes of src/operations/. The same setting also opens a protected
// input: with password(), or with `key`.
struct OutputProtection {
    explicit OutputProtection(const WynOutputInfo& info);

    const QMPlexaCP::QmCertInfos* recipientsOrNull() const {
        return recipients.empty() ? nullptr : &recipients;
    }
    const char* password() const { return isForOwner ? ownerPassword : userPassword; }  // may be empty
    // After this call the output needs password() for opening, and whoever has it may do everything.
    void useOnePassword();

    bool isForCertificates = false;
    QMPlexaCP::QmFileInfo settings;
    QMPlexaCP::QmCertInfos recipients;
    // Set when the protection is for certificates but there is no recipient, when a recipient has no valid
    // certificate, or when the setting's kind of protection isn't known.
    WynErrCode failure = WYN_SUCCESS;
    std::string reason;  // the reason for the failure, or empty
    // The first certificate in `recipients` that came from the user's stores with its private key. Empty when
    // there is none.
    QMPlexaCP::QmCertInfo key;
    const char* ownerPassword = "";
    const char* userPassword = "";
    bool isForOwner = false;  // whether password() is the owner's password
};

}  // namespace PdfDigSigSub
