// signCommand() loads the settings, finds the sub-command to run, changes the settings as the options say,
// and then runs the sub-command.
#include <algorithm>
#include <fstream>

#include "apps/cmd/command.h"
#include "apps/cmd/documents.h"
#include "apps/cmd/help.h"
#include "apps/cmd/messages.h"
#include "apps/cmd/optionValues.h"
#include "apps/cmd/signOptions.h"
#include "apps/cmd/signWarnings.h"
#include "signmodule/api/WynModuleImpl.h"

namespace quillmark::cmd {

using namespace PdfDigSigSub;

namespace {

constexpr Choice dataTypes[] = {
    {WYN_DATA_PKCS7, "7d"}, {WYN_DATA_PKCS7_SHA1, "7s"}, {WYN_DATA_CADES, "cd"}, {WYN_DATA_TIME_STAMP, "dt"}};
// The sub-commands. When several are given, the first of this list runs.
constexpr std::string_view operations[] = {"security", "field",  "add",   "addnew", "make",
                                           "makenew",  "target", "embed", "add-ts"};
constexpr Choice hashTypes[] = {{WYN_HASH_SHA1, "sha1"}, {WYN_HASH_SHA512, "sha2"}};

void warnOfValue(const Task& task, const char* subCommand) {
    if (const std::string value = task.options.get(subCommand); !value.empty()) {
        task.reporter.warnUnknownValue(subCommand, value);
    }
}

// Prints why the fields that -sf describes can't be used: there is no usable field, there are several, or the
// field isn't the one that the command names.
int refuseFields(const Task& task, std::size_t count) {
    constexpr Text unclear = {
        "-sf takes a name without blanks, for a visible field with its page and two corners: "
        "-sf Signature1 1 300 60 540 130",
        "-sf には空白のない名前を、見える署名ではページと2つの角の座標も指定してください: "
        "-sf Signature1 1 300 60 540 130"};
    constexpr Text other = {"-sf describes another field than the one to sign.",
                            "-sf の署名フィールドは署名対象と異なります。"};
    constexpr Text several = {"This command takes one field: give -sf once.",
                              "署名フィールドは1つです。-sf を1回だけ指定してください。"};
    task.reporter.printToolError(wrongFieldOption);
    task.reporter.printReason(count == 0 ? unclear : count == 1 ? other : several);
    return -1;
}

// When `result` says that the document lacks the field to sign, prints what the user can do, and returns -1.
// Otherwise returns `result`.
int explainField(const Task& task, int result) {
    constexpr Text missing = {
        "The document has no such field. -verify -sigfldlist lists those that it has. -addnew and -makenew "
        "make the one that -sf describes.",
        "文書にこの名前のフィールドはありません。-verify -sigfldlist で一覧を表示できます。"
        "-addnew と -makenew は -sf のフィールドを作成します。"};
    return result == WYN_ERROR_FIELD_NOT_FOUND &&
                   task.reporter.printModuleError(task.module, result, textFor(missing)) != 0
               ? -1
               : result;
}

// When a signed document can't get what a stored setting asks for, prints how to leave that out, and returns
// -1. Otherwise returns `result`.
int explainStoredOutput(const Task& task, const WynOutputInfo& output, int result) {
    constexpr Text stored = {" Leave out what a stored setting asks for:",
                             "保存された設定が求める処理は、次のオプションで省けます:"};
    const WynModuleImpl& module = *WynModuleImpl::getWynModuleImplPtr(task.module);
    const Topic topic = module.getTopic();
    const bool isProtection = topic == Topic::FIXED_PROTECTION;
    const bool isArrangement =
        topic == Topic::FIXED_ARRANGEMENT || (isProtection && output.linearizeFlags & 1);
    const auto isStored = [&](std::initializer_list<const char*> options) {
        return std::ranges::none_of(options, [&](const char* name) { return task.options.has(name); });
    };
    std::string remedy;
    if (isProtection && isStored({"security", "encrypt-type", "user-passwd", "owner-passwd", "cert-file"})) {
        remedy += " -encrypt-type none";
    }
    if (isArrangement && isStored({"output-flag"})) {
        remedy += " -output-flag none";
    }
    return !remedy.empty() &&
                   task.reporter.printModuleError(task.module, result,
                                                  module.getErrorReason() + textFor(stored) + remedy) != 0
               ? -1
               : result;
}

int protect(const Task& task, const SignSettings& settings) {
    constexpr Text bothPasswords = {
        "The document has a password for opening and another one for its owner: give both. To take the first "
        "one away, write -security no-user-passwd.",
        "文書には閲覧用と所有者用のパスワードがあります。両方を指定してください。閲覧用を取り除くには "
        "-security no-user-passwd と指定してください。"};
    WynModuleImpl& module = *WynModuleImpl::getWynModuleImplPtr(task.module);
    if (removesUserPassword(task.options)) {
        module.removeUserPassword();
    } else {
        warnOfValue(task, "security");
    }
    const int result = task.module.addDigSig(task.input, task.output, settings.output, 0, nullptr, nullptr,
                                             nullptr, nullptr, WYN_VERIFY_STORED);
    return module.getTopic() == Topic::BOTH_PASSWORDS &&
                   task.reporter.printModuleError(task.module, result, textFor(bothPasswords)) != 0
               ? -1
               : result;
}

int createFields(const Task& task, SignSettings& settings) {
    warnOfValue(task, "field");
    const std::vector<WynSigField> fields = buildSigFields(settings.sign, task.options);
    if (fields.empty()) {
        return refuseFields(task, 0);
    }
    settings.sign.signType = 0;
    return task.module.addDigSig(task.input, task.output, settings.output, static_cast<int>(fields.size()),
                                 fields.data(), nullptr, &settings.sign, nullptr, WYN_VERIFY_STORED);
}

int signExistingField(const Task& task, SignSettings& settings) {
    WynWString name = toWynWString(task.options.get("add"));
    if (name.empty()) {
        name = settings.sign.sigField.name;
    }
    if (name.empty()) {
        return task.reporter.printToolError(noFieldToSign);
    }
    settings.sign.sigField.name.clear();  // otherwise the module would make a field with this name
    return explainField(task,
                        task.module.addDigSig(task.input, task.output, settings.output, 0, nullptr, &name,
                                              &settings.sign, &settings.certificate, settings.flags));
}

int signNewField(const Task& task, const SignSettings& settings) {
    const std::vector<WynSigField> fields = buildSigFields(settings.sign, task.options);
    if (fields.size() != 1) {
        return refuseFields(task, fields.size());
    }
    const std::string value = task.options.get("addnew");
    const WynWString name = value.empty() ? fields.front().name : toWynWString(value);
    return explainField(
        task, task.module.addDigSig(task.input, task.output, settings.output, 1, fields.data(), &name,
                                    &settings.sign, &settings.certificate, settings.flags));
}

// Runs -make and -makenew. The option's value is "[type] [field]". A single word that is no type is the name
// of the field. The type is then "7s", a signature over a SHA-1 digest. Callers rely on it. When the first of
// two words is no type, the user is warned.
int makeDummySignature(const Task& task, SignSettings& settings, bool isNewField) {
    const char* option = isNewField ? "makenew" : "make";
    std::vector<std::string> words = splitWords(task.options.get(option));
    words.resize(std::max<std::size_t>(words.size(), 2));
    if (words[0] == "ts" && !words[1].empty()) {
        words[0] = "dt";  // the usage calls this type "ts"
    }
    auto type = WYN_DATA_PKCS7_SHA1;
    WynWString field = toWynWString(words[1]);
    const auto* found = std::find_if(std::begin(dataTypes), std::end(dataTypes),
                                     [&](const Choice& row) { return row.word == words[0]; });
    if (found != std::end(dataTypes)) {
        type = static_cast<WynSignDataType>(found->number);
    } else if (field.empty()) {
        field = toWynWString(words[0]);
    } else {
        task.reporter.warnUnknownValue(option, words[0]);
    }
    if (field.empty()) {
        const std::vector<WynSigField> fields = buildSigFields(settings.sign, task.options);
        field = isNewField && fields.size() == 1 ? fields.front().name : settings.sign.sigField.name;
    }
    if (field.empty()) {
        return task.reporter.printToolError(noFieldToSign);
    }
    if (isNewField) {
        // The module makes the field that `settings` describes, so the field of -sf is stored there.
        if (task.options.has("sf")) {
            const std::vector<WynSigField> fields = buildSigFields(settings.sign, task.options);
            if (fields.size() != 1 || !(fields.front().name == field)) {
                return refuseFields(task, fields.size());
            }
            settings.sign.sigField = fields.front();
        }
        settings.sign.sigField.name = field;
    }
    const WynWString time = toWynWString(task.options.get("sign-time"));
    return explainField(task,
                        task.module.makeDigSig(task.input, task.output, settings.output, isNewField, field,
                                               settings.sign, settings.certificate, type, &time));
}

int getTarget(const Task& task) {
    int hash = WYN_HASH_SHA1;
    choose(task.options, "target", hashTypes, hash, task.reporter);
    const InputKeys keys(task);
    return task.module.getTarget(task.input, task.output, static_cast<WynHashType>(hash), -1, keys.password(),
                                 keys.certificate());
}

int embedSignature(const Task& task) {
    const std::string path = task.options.get("embed");
    std::ifstream signature;
    if (!checkFileAccess(path, true)) {
        signature.open(path, std::ios_base::binary);
    }
    if (!signature.is_open()) {
        return moduleError(task.module, WYN_ERROR_SIGN_DATA_FILE);
    }
    if (task.options.has("x509-file")) {
        WynCertDefine signer;
        if (takeCertificate(signer, task.options, task.reporter) != 0) {
            return -1;
        }
        WynModuleImpl::getWynModuleImplPtr(task.module)->expectSigner(signer);
    }
    const InputKeys keys(task);
    return task.module.makeEmbed(task.input, task.output, signature, keys.password(), keys.certificate());
}

int addTimeStamp(const Task& task, const SignSettings& settings) {
    const InputKeys keys(task);
    return task.module.addTimeStamp(task.input, task.output, settings.sign, keys.password(),
                                    keys.certificate());
}

// Runs -add, -addnew, -make and -makenew.
int makeSignature(const Task& task, SignSettings& settings, std::string_view operation) {
    const CommandLine& options = task.options;
    Reporter& reporter = task.reporter;
    applySignFlag(settings.flags, options, reporter);
    const bool signsHere = operation == "add" || operation == "addnew";
    if (signsHere && checkSigner(options, settings.output.encryptionType == 2, reporter) != 0) {
        return -1;
    }
    if (signsHere && options.has("x509-file") && !options.has("p12-file") && !options.has("finger-print")) {
        // The file of -x509-file has no key, so nobody can sign with it.
        return reporter.printToolError(optionNotTaken, "x509-file");
    }
    if (applyCertOptions(settings.certificate, options, reporter) != 0) {
        return -1;
    }
    return operation == "add"      ? signExistingField(task, settings)
           : operation == "addnew" ? signNewField(task, settings)
                                   : makeDummySignature(task, settings, operation == "makenew");
}

}  // namespace

int signCommand(const Task& task) {
    const CommandLine& options = task.options;
    Reporter& reporter = task.reporter;
    if (options.has("help") && signHelp(options.get("help"), reporter)) {
        return 0;
    }
    SignSettings settings;
    if (loadSignSettings(task.module, options, settings, reporter) != 0) {
        return -1;
    }
    const auto* const found = std::ranges::find_if(
        operations, [&](std::string_view name) { return options.has(std::string(name)); });
    if (found == std::end(operations)) {
        signHelp("", reporter);
        return -1;
    }
    const std::string_view operation = *found;
    if (checkTerminals(task, true) != 0 || checkRequests(options, operation, reporter) != 0 ||
        applyOutputOptions(settings.output, options, reporter) != 0) {
        return -1;
    }
    if (operation != "security") {
        applySignOptions(settings.sign, options, reporter);
    }
    if (checkSettings(settings, options, operation, reporter) != 0 || checkInput(task) != 0) {
        return -1;
    }
    if (options.has("encrypt-type")) {
        WynModuleImpl::getWynModuleImplPtr(task.module)->writeWithoutClosedSettings();
    }
    const int result =
        explainStoredOutput(task, settings.output,
                            operation == "security" ? protect(task, settings)
                            : operation == "field"  ? createFields(task, settings)
                            : operation == "target" ? getTarget(task)
                            : operation == "embed"  ? embedSignature(task)
                            : operation == "add-ts" ? addTimeStamp(task, settings)
                                                    : makeSignature(task, settings, operation));
    if (result == 0) {
        warnOfLosses(settings, options, operation, reporter);
    }
    return result;
}

}  // namespace quillmark::cmd
