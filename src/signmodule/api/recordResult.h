#pragma once

// Functions that run an operation of the module. They return the operation's result, and keep
// the text of this result for getErrorMessage().
// For the library's own sources.

#include <algorithm>
#include <istream>
#include <ostream>

#include "pdfbase/io/heldOutput.h"
#include "platform/silentStream.h"
#include "signmodule/api/WynModuleImpl.h"
#include "signmodule/settings/moduleSettings.h"

namespace PdfDigSigSub {

// Whether the result may mean that no trusted root was found. The reason for that may be a certificate store
// that can't be read.
inline bool lacksIssuer(WynCertResult result) {
    return result == WYN_CERT_NO_CHAIN || result == WYN_CERT_UNTRUSTED;
}

template <typename Result, typename Work>
Result WynModuleImpl::run(Result whenOutOfMemory, Work&& work) {
    // The work turns its failures into results. The only exception that can still arrive here is a lack of
    // memory.
    errorReason_.clear();
    warning_.clear();
    try {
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
    whenOutputFails_ = whenOutputFails;
    return run([&] {
        if (settings_->obstacle) {
            errorReason_ = *settings_->obstacle;
            return WYN_ERROR_LOAD_SETTINGS;
        }
        errorReason_ = PDF_Base::obstacleBetween(input, output);
        if (!errorReason_.empty()) {
            return whenOutputFails;
        }
        const quillmark::SilentStream silent(output);
        const WynErrCode result = work();
        return result == WYN_SUCCESS && !output.flush() ? outputFailed() : result;
    });
}

}  // namespace PdfDigSigSub
