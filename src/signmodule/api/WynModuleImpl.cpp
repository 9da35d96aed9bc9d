#include "signmodule/api/WynModuleImpl.h"

#include <cstring>
#include <string_view>
#include <utility>

#include "platform/keystore/keyStore.h"
#include "signmodule/api/WynModule.h"
#include "signmodule/api/recordResult.h"
#include "signmodule/records/resultMessages.h"
#include "signmodule/settings/moduleSettings.h"

namespace PdfDigSigSub {

namespace {

constexpr std::string_view moduleName = "QuillMark WynModule 1.0 R1 for Windows (1,3,2011,0330)";

std::u16string versionText() {
    const std::string text = std::to_string(WYN_REVISION / 100) + "." + std::to_string(WYN_REVISION % 100);
    return {text.begin(), text.end()};
}

}  // namespace

WynModuleImpl::WynModuleImpl() : settings_(std::make_unique<ModuleSettings>()), version_(versionText()) {}

WynModuleImpl::WynModuleImpl(const WynModuleImpl& other) : WynModuleImpl() {
    *this = other;
}

WynModuleImpl& WynModuleImpl::operator=(const WynModuleImpl& other) {
    if (this != &other) {
        auto copy = std::make_unique<ModuleSettings>(*other.settings_);
        // save() also writes the directory servers, and an assignment doesn't change the file to which this
        // object saves. So the object keeps the servers of its file. An object that knows no file yet will
        // save to the user's own file. It takes the servers of `other` if `other` uses that file, too.
        if (knownFile_ || !other.settingPath_.empty()) {
            copy->dirServers = std::move(settings_->dirServers);
        }
        settings_ = std::move(copy);
        crlCacheFolder_ = other.crlCacheFolder_;
        loadedPath_ = other.loadedPath_;
        if (settingPath_ == other.settingPath_) {
            knownFile_ = other.knownFile_;
        }
        errorMessage_ = other.errorMessage_;
        errorReason_ = other.errorReason_;
        warning_ = other.warning_;
        settingsWarning_ = other.settingsWarning_;
        if (!other.expectedSigner_.x509Data.empty()) {
            expectedSigner_ = other.expectedSigner_;
        }
        whenOutputFails_ = other.whenOutputFails_;
    }
    return *this;
}

WynModuleImpl::~WynModuleImpl() = default;

WynModuleImpl* WynModuleImpl::getWynModuleImplPtr(const WynModule& module) {
    return module.impl;
}

char* WynModuleImpl::getModuleName(char* buffer, unsigned int size) const {
    if (moduleName.size() >= size) {
        return nullptr;
    }
    std::memcpy(buffer, moduleName.data(), moduleName.size() + 1);
    return buffer;
}

WynErrCode WynModuleImpl::setErrorMessage(WynErrCode code) {
    errorMessage_ = messageOf(code);
    if (errorReason_.empty()) {
        errorReason_ = usualReason(code);
    }
    return code;
}

WynVerifyResult WynModuleImpl::setErrorMessage(WynVerifyResult result) {
    errorMessage_ = messageOf(result);
    return result;
}

WynCertResult WynModuleImpl::setErrorMessage(WynCertResult result) {
    errorMessage_ = messageOf(result);
    if (lacksIssuer(result)) {
        errorReason_ = quillmark::keyStoreObstacle();
    }
    return result;
}

}  // namespace PdfDigSigSub
