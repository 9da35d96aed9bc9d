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

WynModuleImpl::WynModuleImpl()
    : settings_(std::make_unique<ModuleSettings>()),
      version_(versionText()),
      threads_(std::make_unique<ThreadOutcomes>()) {}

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
        crlCacheFolder_ = other.crlCacheFolder();
        loadedPath_ = other.loadedPath_;
        if (settingPath_ == other.settingPath_) {
            knownFile_ = other.knownFile_;
        }
        settingsWarning_ = other.settingsWarning_;
        const Outcome copied = other.outcome();
        if (!copied.expectedSigner.x509Data.empty()) {
            expectSigner(copied.expectedSigner);
        }
        errorReason() = copied.errorReason;
        warning() = copied.warning;
        ownOutcome().topic = copied.topic;
        ownOutcome().whenOutputFails = copied.whenOutputFails;
        keepOutcome(copied.errorMessage);
        shareOutcome();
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

std::u16string WynModuleImpl::getErrorMessage() const {
    return outcomeFor(&Outcome::isMessageRead).errorMessage;
}

std::string WynModuleImpl::getErrorReason() const {
    return outcomeFor(&Outcome::isReasonRead).errorReason;
}

std::string WynModuleImpl::getWarning() const {
    return outcomeFor(&Outcome::isWarningRead).warning;
}

Topic WynModuleImpl::getTopic() const {
    return outcome().topic;
}

void WynModuleImpl::expectSigner(const WynCertDefine& signer) {
    ownOutcome().expectedSigner = signer;
    const std::lock_guard lock(threads_->mutex);
    expectedSigner_ = signer;
}

void WynModuleImpl::removeUserPassword() {
    ownOutcome().removesUserPassword = true;
}

WynErrCode WynModuleImpl::setErrorMessage(WynErrCode code) {
    if (errorReason().empty()) {
        errorReason() = usualReason(code);
    }
    keepOutcome(messageOf(code));
    return code;
}

WynVerifyResult WynModuleImpl::setErrorMessage(WynVerifyResult result) {
    keepOutcome(messageOf(result));
    return result;
}

WynCertResult WynModuleImpl::setErrorMessage(WynCertResult result) {
    if (lacksIssuer(result)) {
        errorReason() = quillmark::keyStoreObstacle();
    }
    keepOutcome(messageOf(result));
    return result;
}

WynErrCode WynModuleImpl::outputFailed() {
    errorReason() = "The output can't be written.";
    return setErrorMessage(outcome().whenOutputFails);
}

WynModuleImpl::Outcome& WynModuleImpl::ownOutcome() {
    const auto& thread = ThreadOutcomes::keyOfThisThread();
    const std::lock_guard lock(threads_->mutex);
    auto found = threads_->outcomes.find(thread);
    if (found == threads_->outcomes.end()) {
        std::erase_if(threads_->outcomes, [](const auto& outcome) { return outcome.first.expired(); });
        found = threads_->outcomes.try_emplace(thread).first;
    }
    return found->second;
}

std::string& WynModuleImpl::errorReason() {
    return ownOutcome().errorReason;
}

std::string& WynModuleImpl::warning() {
    return ownOutcome().warning;
}

WynModuleImpl::Outcome WynModuleImpl::outcome() const {
    const auto& thread = ThreadOutcomes::keyOfThisThread();
    const std::lock_guard lock(threads_->mutex);
    const auto own = threads_->outcomes.find(thread);
    Outcome result = own == threads_->outcomes.end() ? Outcome() : own->second;
    if (!result.isOwn) {
        result.errorMessage = errorMessage_;
        result.errorReason = errorReason_;
        result.warning = warning_;
        result.topic = topic_;
    }
    if (result.whenOutputFails == WYN_SUCCESS) {
        result.whenOutputFails = whenOutputFails_;
    }
    if (result.expectedSigner.x509Data.empty()) {
        result.expectedSigner = expectedSigner_;
    }
    return result;
}

// The thread that has made the module reads each text of its own operation once. If it asks again, it reads
// that of the last operation, as a window does that shows what its workers have found. The threads of a
// server always read their own texts: they may write a verdict into a log first, and then into the answer.
// A server is known by that: the workers of a window leave their texts to it.
WynModuleImpl::Outcome WynModuleImpl::outcomeFor(bool Outcome::*isRead) const {
    const auto& thread = ThreadOutcomes::keyOfThisThread();
    {
        const std::lock_guard lock(threads_->mutex);
        const auto own = threads_->outcomes.find(thread);
        if (own != threads_->outcomes.end()) {
            const bool isMaker = threads_->maker.lock() == thread;
            threads_->isServer |= !isMaker && own->second.isOwn;
            if (std::exchange(own->second.*isRead, true) && isMaker && !threads_->isServer) {
                own->second.isOwn = false;
            }
        }
    }
    return outcome();
}

void WynModuleImpl::keepOutcome(std::u16string message) {
    Outcome& own = ownOutcome();
    own.errorMessage = std::move(message);
    own.isOwn = true;
    own.isMessageRead = own.isReasonRead = own.isWarningRead = false;
    const std::lock_guard lock(threads_->mutex);
    errorMessage_ = own.errorMessage;
    errorReason_ = own.errorReason;
    warning_ = own.warning;
    topic_ = own.topic;
    whenOutputFails_ = own.whenOutputFails == WYN_SUCCESS ? whenOutputFails_ : own.whenOutputFails;
}

void WynModuleImpl::shareOutcome() {
    const auto& thread = ThreadOutcomes::keyOfThisThread();
    const std::lock_guard lock(threads_->mutex);
    if (const auto own = threads_->outcomes.find(thread); own != threads_->outcomes.end()) {
        own->second.isOwn = false;
    }
}

std::string WynModuleImpl::crlCacheFolder() const {
    const std::lock_guard lock(threads_->mutex);
    return crlCacheFolder_;
}

}  // namespace PdfDigSigSub
