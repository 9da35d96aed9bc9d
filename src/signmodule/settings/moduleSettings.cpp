#include "signmodule/settings/moduleSettings.h"

#include <algorithm>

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

std::vector<WynErrCode> ModuleSettings::findForgotten() const {
    std::vector<WynErrCode> faults = findIncomplete();
    const auto used = cert.values.find(cert.selectName);
    const bool lacksSigner = cert.values.size() > 1 && used != cert.values.end() &&
                             used->second.certDefine.fingerPrint.empty() &&
                             used->second.certDefine.filePath.empty();
    if (!lacksSigner) {
        std::erase(faults, WYN_ERROR_SETTING_WITHOUT_CERTIFICATE);
    }
    std::ranges::sort(faults);
    faults.erase(std::unique(faults.begin(), faults.end()), faults.end());
    return faults;
}

}  // namespace PdfDigSigSub
