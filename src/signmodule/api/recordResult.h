#pragma once

// Functions that run an operation of the module. They return the operation's result, and keep
// the text of this result for getErrorMessage().
// For the library's own sources.

#include <algorithm>
#include <istream>
#include <map>
#include <memory>
#include <mutex>
#include <ostream>

#include "pdfbase/io/heldOutput.h"
#include "platform/silentStream.h"
#include "platform/threadObject.h"
#include "signmodule/api/WynModuleImpl.h"
#include "signmodule/settings/moduleSettings.h"

namespace PdfDigSigSub {

struct WynModuleImpl::Outcome {
    std::u16string errorMessage;
    std::string errorReason;
    std::string warning;
    Topic topic = Topic::OTHER;
    // Whether these four count. Otherwise the thread reads those of the module.
    bool isOwn = false;
    // Whether the thread has read these texts since its operation.
    bool isMessageRead = false, isReasonRead = false, isWarningRead = false;
    WynErrCode whenOutputFails = WYN_SUCCESS;  // WYN_SUCCESS until the thread has written a document
    WynCertDefine expectedSigner;              // without x509Data when the thread expects none
    bool removesUserPassword = false;
};

// The outcomes of all threads. The mutex also guards what operations change in the module itself.
struct WynModuleImpl::ThreadOutcomes {
    // Each thread owns an object of this type for as long as it lives. So threads that have ended are known.
    struct Mark {};
    std::mutex mutex;
    std::map<std::weak_ptr<Mark>, Outcome, std::owner_less<>> outcomes;
    const std::weak_ptr<Mark> maker = keyOfThisThread();  // the thread that has made the module
    bool isServer = false;  // whether another thread has read a text of its own operation

    static const std::shared_ptr<Mark>& keyOfThisThread() {
        return quillmark::threadObject([] { return std::make_shared<Mark>(); });
    }
};

// Whether the result may mean that no trusted root was found. The reason for that may be a certificate store
// that can't be read.
inline bool lacksIssuer(WynCertResult result) {
    return result == WYN_CERT_NO_CHAIN || result == WYN_CERT_UNTRUSTED;
}

template <typename Result, typename Work>
Result WynModuleImpl::run(Result whenOutOfMemory, Work&& work) {
    // The work turns its failures into results. The only exception that can still arrive here is a lack of
    // memory.
    try {
        errorReason().clear();
        warning().clear();
        ownOutcome().topic = Topic::OTHER;
        return setErrorMessage(work());
    } catch (...) {
        return setErrorMessage(whenOutOfMemory);
    }
}

// A result above 0 is a number that was asked for, and counts as a success.
template <typename Work>
WynErrCode WynModuleImpl::run(Work&& work) {
    WynErrCode result = WYN_ERROR_MEMORY;
    const WynErrCode failure = run(WYN_ERROR_MEMORY, [&] {
        result = work();
        return std::min(result, WYN_SUCCESS);
    });
    return failure == WYN_SUCCESS ? result : failure;
}

template <typename Work>
WynErrCode WynModuleImpl::write(WynErrCode whenOutputFails, const std::istream& input, std::ostream& output,
                                Work&& work) {
    return run([&] {
        ownOutcome().whenOutputFails = whenOutputFails;
        // What a document already holds is written without the help of settings. But a damaged file is a
        // fault that somebody should see at once.
        if (settings_->obstacle && (!areSettingsClosed() || whenOutputFails == WYN_ERROR_SIGN_OUTPUT)) {
            errorReason() = *settings_->obstacle;
            ownOutcome().topic = settings_->obstacleTopic;
            return WYN_ERROR_LOAD_SETTINGS;
        }
        errorReason() = PDF_Base::obstacleBetween(input, output);
        if (!errorReason().empty()) {
            return whenOutputFails;
        }
        const quillmark::SilentStream silent(output);
        const WynErrCode result = work();
        return result == WYN_SUCCESS && !output.flush() ? outputFailed() : result;
    });
}

}  // namespace PdfDigSigSub
