#include "signmodule/settings/moduleSettings.h"

namespace PdfDigSigSub {

std::vector<WynErrCode> ModuleSettings::findIncomplete() const {
    std::vector<WynErrCode> faults;
    for (const auto& [name, value] : cert.values) {
        if (value.certDefine.fingerPrint.empty()) {
            faults.push_back(WYN_ERROR_SETTING_WITHOUT_CERTIFICATE);
        }
    }
    for (const auto& [name, value] : output.values) {
        if (value.encryptionType == 1 && !*value.userPassword && !*value.ownerPassword) {
            faults.push_back(WYN_ERROR_SECURITY_WITHOUT_PASSWORD);
        } else if (value.encryptionType == 2 && value.certsNum < 1) {
            faults.push_back(WYN_ERROR_SECURITY_WITHOUT_CERTIFICATES);
        }
    }
    return faults;
}

}  // namespace PdfDigSigSub
