#include "apps/cmd/command.h"

#include "apps/cmd/messages.h"
#include "signmodule/api/WynModuleImpl.h"

namespace quillmark::cmd {

using namespace PdfDigSigSub;

int moduleError(const WynModule& module, int code) {
    return WynModuleImpl::getWynModuleImplPtr(module)->setErrorMessage(static_cast<WynErrCode>(code));
}

int checkTerminals(const Task& task, bool writesFile) {
    if (writesFile && task.terminals.output) {
        return task.reporter.printToolError(noOutputName);
    }
    return task.terminals.input ? task.reporter.printToolError(noInputName) : 0;
}

int checkInput(const Task& task) {
    if (!task.options.get("in").empty() || task.input.peek() != std::istream::traits_type::eof() ||
        task.input.bad()) {
        return 0;
    }
    task.reporter.printToolError(noInputName);
    task.reporter.printReason(Text{"Standard input is empty.", "標準入力が空です。"});
    return -1;
}

InputKeys::InputKeys(const Task& task) {
    if (task.options.has("passwd")) {
        password_ = task.options.get("passwd");
    }
    const std::string name = task.options.get("mycert");
    if (!name.empty() && task.module.getCertInfo(toWynWString(name), certificate_.emplace()) != WYN_SUCCESS) {
        certificate_.reset();
        task.reporter.warnOfResult("-mycert names a setting for certificates, and none is called \"" + name +
                                   "\".");
    }
}

}  // namespace quillmark::cmd
