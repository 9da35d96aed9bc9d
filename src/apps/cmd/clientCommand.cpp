// The server's side of signing for a web page: reads a message from the user's computer, or makes the reply.
// When several sub-commands are given, such as -req-parse and -res-cert, only one runs: the one that
// clientCommand() looks for first.
#include <fstream>

#include "apps/cmd/command.h"
#include "apps/cmd/documents.h"
#include "apps/cmd/help.h"
#include "apps/cmd/messages.h"
#include "apps/cmd/optionValues.h"
#include "platform/fileReplacement.h"
#include "signmodule/browser/WynClientXml.h"

namespace quillmark::cmd {

using namespace PdfDigSigSub;

namespace {

bool writeText(const std::string& path, const WynWString& text) {
    FileReplacement file(path);
    file.stream() << toNarrow(text);
    return file.commit();
}

int parseRequest(const Task& task) {
    if (checkTerminals(task, true) != 0) {
        return -1;
    }
    const std::string sessionFile = task.options.get("req-parse");
    if (checkFileAccess(sessionFile, false)) {
        return moduleError(task.module, WYN_ERROR_OUTPUT_DATA);
    }
    if (checkInput(task) != 0) {
        return -1;
    }
    WynWString request;
    request.setUTF8(task.input);
    WynWString session;
    WynWString time;
    WynClientXml xml;
    const int type = xml.parseRequest(request, session, time, task.output);
    if (type < 0) {
        return moduleError(task.module, type);
    }
    const std::string timeFile = task.options.get("time-file");
    const bool wantsTime = task.options.has("time-file") && !time.empty();
    if (!writeText(sessionFile, session) || (wantsTime && !writeText(timeFile, time))) {
        return moduleError(task.module, WYN_ERROR_OUTPUT_DATA);
    }
    return type;
}

// The error code in a text such as "-178", "0xFFFFFF4E" or "FFFFFF4E". Error codes are negative numbers: a
// text without such a number gives WYN_ERROR_ARGUMENT.
WynErrCode errorNumber(const std::string& text) {
    const bool startsWithLetter = !text.empty() && text[0] > '@';
    const int number = numberWithBase(startsWithLetter ? "0x" + text : text).value_or(0);
    return number < 0 ? static_cast<WynErrCode>(number) : WYN_ERROR_ARGUMENT;
}

}  // namespace

int clientCommand(const Task& task) {
    const CommandLine& options = task.options;
    const WynClientXml xml;
    WynWString reply;
    std::string value;
    if (options.has("req-parse")) {
        return parseRequest(task);
    }
    if (options.get("res-cert", value)) {
        std::ifstream target;
        if (!checkFileAccess(value, true)) {
            target.open(value, std::ios_base::binary);
        }
        if (!target.is_open()) {
            constexpr Text noHash = {"-res-cert needs the file that -target has written.",
                                     "-res-cert には -target の出力ファイルを指定してください。"};
            task.reporter.printModuleError(task.module, moduleError(task.module, WYN_ERROR_INPUT_XML),
                                           textFor(noHash));
            return -1;
        }
        reply = xml.createCertResponse(target);
    } else if (options.get("res-sign", value)) {
        reply = xml.createSignResponse(toWynWString(value));
    } else if (options.get("res-errnum", value)) {
        reply = xml.createErrorResponse(errorNumber(value));
    } else if (options.get("res-errmsg", value)) {
        reply = xml.createErrorResponse(toWynWString(value));
    } else {
        printScreen(screens::client, task.reporter);
        return -1;
    }
    reply.getUTF8(task.output);
    return 0;
}

}  // namespace quillmark::cmd
