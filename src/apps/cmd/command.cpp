#include "apps/cmd/command.h"

#include "apps/cmd/messages.h"
#include "signmodule/api/WynModuleImpl.h"

namespace quillmark::cmd {

using namespace PdfDigSigSub;

int moduleError(const WynModule& module, int code) {
    return WynModuleImpl::getWynModuleImplPtr(module)->setErrorMessage(static_cast<WynErrCode>(code));
}

InputKeys::InputKeys(const WynModule& module, const CommandLine& options) {
    if (options.has("passwd")) {
        password_ = options.get("passwd");
    }
    const std::string name = options.get("mycert");
    if (!name.empty() && module.getCertInfo(toWynWString(name), certificate_.emplace()) != WYN_SUCCESS) {
        certificate_.reset();
    }
}

}  // namespace quillmark::cmd
