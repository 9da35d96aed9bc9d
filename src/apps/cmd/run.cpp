// The steps of a run: parse the options, warn of unknown ones, load the settings, and run one command.
// The document that -sign, -verify or -client writes appears at its place only after the command has
// succeeded.
#include "apps/cmd/run.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string_view>
#include <vector>

#include "apps/cmd/command.h"
#include "apps/cmd/documents.h"
#include "apps/cmd/help.h"
#include "apps/cmd/messages.h"
#include "apps/cmd/optionValues.h"
#include "apps/cmd/signOptions.h"
#include "platform/fileReplacement.h"
#include "platform/keystore/keyStore.h"
#include "platform/paths.h"
#include "platform/textEncoding.h"
#include "signmodule/api/WynModuleImpl.h"

namespace quillmark::cmd {

using namespace PdfDigSigSub;

namespace {

constexpr Text sharedOutput = {"Each result needs a file of its own.",
                               "出力ごとに別のファイルを指定してください。"};
constexpr Text keyStoreAsOutput = {"The key store is there: write to another file.",
                                   "証明書ストアの場所です。別のファイルに出力してください。"};
constexpr Text inputAsOutput = {"The command reads this file: write to another one.",
                                "このコマンドが読み込むファイルです。別のファイルに出力してください。"};
constexpr Text noSuchFile = {"There is no such file: ", "次のファイルはありません: "};
constexpr Text noOrdinaryFile = {"This is no ordinary file. Without -in, documents come from standard input.",
                                 "通常のファイルではありません。-in を省略すると標準入力から読み込みます。"};
constexpr Text namelessInput = {
    "Standard input is read only without -in. In front of a name that begins with \"-\", write \"./\".",
    "標準入力は -in を省略したときだけ読み込みます。「-」で始まる名前には「./」を付けてください。"};
constexpr Text brokenInput = {"Reading the file failed. The document itself may be sound.",
                              "ファイルの読み込みに失敗しました。文書自体は壊れていないかもしれません。"};
constexpr Text lostOutput = {
    "Not everything could be written to standard output. Is the disk full?",
    "標準出力にすべてを書き込めませんでした。ディスクの空き容量を確認してください。"};

enum class Command { none, sinfo, cinfo, oinfo, vinfo, sign, verify, client };

// Returns the command to run. When the user gives several commands, the order of `names` decides.
Command commandOf(const CommandLine& options) {
    constexpr std::array names = {"sinfo", "cinfo", "oinfo", "vinfo", "sign", "verify", "client"};
    for (std::size_t index = 0; index < names.size(); ++index) {
        if (options.has(names[index])) {
            return static_cast<Command>(index + 1);
        }
    }
    return Command::none;
}

// Returns whether the arguments ask for help, and removes the word that asks: "-h", "-help" or "--help". What
// remains is the command alone, or nothing, and the program then shows the usage.
bool takesHelpFrom(std::span<const std::string>& arguments) {
    constexpr std::string_view questions[] = {"-h", "-help", "--help"};
    const bool asksForHelp = !arguments.empty() && arguments.size() <= 2 &&
                             std::ranges::find(questions, arguments.back()) != std::end(questions);
    if (asksForHelp) {
        arguments = arguments.first(arguments.size() - 1);
    }
    return asksForHelp;
}

// Call this when a command has only shown its usage. Returns true when the user didn't ask for the usage, but
// forgot to name an operation, such as -add for the command -sign. A command without options, or with -help,
// asks for its usage.
bool lacksOperation(Command command, const CommandLine& options) {
    return (command == Command::sign || command == Command::verify) && options.size() > 1 &&
           !options.has("help");
}

int exitCode(Command command, int result, const CommandLine& options, const Reporter& reporter) {
    // 1 and 2 are answers here, and any failure is 255. Callers rely on it.
    if (command == Command::client) {
        return result < 0 || reporter.hasFailed() ? 255 : result;
    }
    const bool showedOnlyUsage = result < 0 && !reporter.hasAnsweredNo();
    const bool isMistyped =
        showedOnlyUsage && (reporter.hasUnknownOption() || lacksOperation(command, options));
    return command == Command::none || reporter.hasFailed() || isMistyped ? 1 : 0;
}

int loadSettings(WynModule& module, const CommandLine& options) {
    std::string path;
    return options.get("set", path) ? module.loadSetting(anyPathToUtf16(path).c_str()) : module.load();
}

struct Streams {
    std::istream& input;
    std::ostream& output;
    Terminals terminals;
};

// Whether the command reads the file at `outputPath`. Such a file must not be replaced by the output, nor
// deleted after a failure: it may be somebody's only key.
bool isRead(const std::string& outputPath, const WynModule& module, const CommandLine& options) {
    const std::string input = options.get("in");
    std::vector<std::string> files = WynModuleImpl::getWynModuleImplPtr(module)->getUsedFiles();
    // Here the paths are compared, because the settings file may not exist yet. The files themselves are
    // compared below.
    if (std::ranges::find(files, FileReplacement::placeOf(outputPath), FileReplacement::placeOf) !=
        files.end()) {
        return true;
    }
    for (const char* option : {"embed", "x509-file", "file-path", "p12-file", "cert-file", "res-cert"}) {
        const std::vector<std::string> values = options.getAll(option);
        files.insert(files.end(), values.begin(), values.end());
    }
    // The value of an option may have another word in front of the path, such as a password. So each value is
    // compared twice: as a whole, and without its first word.
    return isSameFile(input.empty() ? "/dev/stdin" : input, outputPath) ||
           std::ranges::any_of(files, [&](const std::string& file) {
               return isSameFile(file, outputPath) || isSameFile(splitLeadingWord(file).rest, outputPath);
           });
}

// Refuses to write a result over another result, the key store or a file that the command reads. Call this
// before any file is opened. Returns -1 after it has printed an error, otherwise 0.
int checkOutputPaths(Command command, const WynModule& module, const CommandLine& options,
                     Reporter& reporter) {
    std::vector<std::string> paths = {options.get("out")};
    if (command == Command::client) {
        paths.insert(paths.end(), {options.get("req-parse"), options.get("time-file")});
    }
    std::erase(paths, std::string());
    for (const std::string& path : paths) {
        const bool isTwice =
            std::ranges::count(paths, FileReplacement::placeOf(path), FileReplacement::placeOf) > 1;
        const Text* const reason = isTwice                         ? &sharedOutput
                                   : belongsToKeyStore(path)       ? &keyStoreAsOutput
                                   : isRead(path, module, options) ? &inputAsOutput
                                                                   : nullptr;
        if (reason) {
            reporter.printToolError(outputDenied);
            reporter.printReason(*reason);
            return -1;
        }
    }
    return 0;
}

// Whether the file holds what an earlier verification has reported.
bool holdsVerdicts(const std::string& path) {
    std::array<char, 32> start{};
    if (!checkFileAccess(path, false)) {
        std::ifstream(path, std::ios_base::binary).read(start.data(), start.size());
    }
    const std::string_view text(start.data(), start.size());
    constexpr std::string_view beginnings[] = {
        "Verify [",
        "Certificates [",
        "Timestamp ",
        "Signature field Number",
        "Signature Certificate [",
        "Specific Certificate",
    };
    // Lists begin with the number and the name of a field: 1  "Signature1", or 1  (1)  "Signature1"
    const bool isList = text.starts_with("  1  ") && text.find("  \"") != text.npos;
    return isList ||
           std::ranges::any_of(beginnings, [&](std::string_view begin) { return text.starts_with(begin); });
}

// When an older file behind -out may have to go: the settings or the input can't be read, the input's name is
// empty, the command begins, or it has failed.
enum class Moment { unreadable, nameless, begun, failed };

// Deletes an older file behind -out if a script could take it for this run's result. Callers rely on it.
void removeOldOutput(Moment moment, Command command, const CommandLine& options, Terminals terminals) {
    const std::string path = options.get("out");
    // Somebody at the keyboard has only forgotten to name the document.
    const bool isForgotten = terminals.input && options.get("in").empty();
    // A result that tells about the input, like a report, must not be an older one, even when somebody ends
    // the program while it works. But a signed document stays until the new one is complete.
    const bool tellsAboutInput = command != Command::sign || options.has("target");
    const bool needsInput = command != Command::client || options.has("req-parse");
    const bool goes = moment == Moment::nameless ? !isForgotten
                      : moment == Moment::begun  ? !isForgotten && tellsAboutInput
                      : moment == Moment::failed ? !isForgotten || !needsInput
                                                 : false;
    // When -verify can't begin, a script would take older verdicts for those on this document. Any other file
    // stays, since somebody may have mixed up the names behind -in and -out.
    const bool verdictsGo = command == Command::verify && moment < Moment::begun;
    if (goes || (verdictsGo && holdsVerdicts(path))) {
        removeOldResult(path);
    }
}

// Returns 0 when the file can be read, or none is named and standard input counts, otherwise -1 after it has
// printed an error.
int checkInputPath(const CommandLine& options, Reporter& reporter) {
    const std::string path = options.get("in");
    if (path.empty()) {
        if (options.has("in")) {
            reporter.printToolError(wrongValue, "in");
            reporter.printReason(namelessInput);
            return -1;
        }
        return 0;
    }
    const ToolError* const error = checkFileAccess(path, true);
    if (!error) {
        return 0;
    }
    reporter.printToolError(*error);
    if (error == &inputMissing) {
        // The user may not know this path: when the shell turns "*.pdf" into several names, all of them
        // together are the path. A stranger's name must not control the terminal.
        const std::u16string name = quillmark::printableText(*quillmark::decodeText(path, "UTF-8"));
        reporter.printReason(textFor(noSuchFile) + *quillmark::encodeText(name, "UTF-8"));
    } else if (std::error_code failure; error == &inputNotOpened && std::filesystem::exists(path, failure)) {
        reporter.printReason(noOrdinaryFile);
    }
    return -1;
}

int runOnDocuments(Command command, const WynModule& module, const CommandLine& options, Reporter& reporter,
                   const Streams& standard) {
    const std::string inputPath = options.get("in");
    const std::string outputPath = options.get("out");
    if (checkOutputPaths(command, module, options, reporter) != 0) {
        return -1;
    }
    if (checkInputPath(options, reporter) != 0) {
        removeOldOutput(inputPath.empty() ? Moment::nameless : Moment::unreadable, command, options,
                        standard.terminals);
        return -1;
    }
    InputDocument input(inputPath, standard.input);
    if (!input.isOpen()) {
        return reporter.printToolError(inputNotOpened);
    }
    if (const ToolError* const error = outputPath.empty() ? nullptr : checkFileAccess(outputPath, false)) {
        return reporter.printToolError(*error);
    }
    OutputDocument output(outputPath, standard.output);
    if (!output.isOpen()) {
        return reporter.printToolError(outputNotOpened);
    }

    const Task task = {module,
                       options,
                       reporter,
                       input.stream(),
                       output.stream(),
                       {.input = inputPath.empty() && standard.terminals.input,
                        .output = outputPath.empty() && standard.terminals.output}};
    removeOldOutput(Moment::begun, command, options, standard.terminals);
    int result = -1;
    if (command == Command::sign) {
        result = signCommand(task);  // signCommand() calls checkRequests() itself
    } else if (command == Command::client) {
        result = checkRequests(options, "client", reporter) == 0 ? clientCommand(task) : -1;
    } else if (checkRequests(options, options.has("certnames") ? "certnames" : "verify", reporter) == 0) {
        result = verifyCommand(task);
    }
    if (WatchedFile::isBroken(input.stream())) {
        result = reporter.printToolError(inputNotOpened);
        reporter.printReason(brokenInput);
    }
    const bool isExplained = reporter.printModuleError(module, result, output.failure()) != 0;
    // No output is handed out after a command that has printed an error, even when the result isn't negative.
    if (result >= 0 && !reporter.hasFailed() && !(standard.output.flush() && output.commit())) {
        result = reporter.printToolError(outputNotOpened);
        if (output.failure().empty()) {
            reporter.printReason(lostOutput);
        }
    }
    if (result == 0 && command == Command::sign) {
        reporter.warnOfResult(module);
    }
    reporter.warnOfResult(command == Command::client ? "" : keyStoreObstacle());
    if (result < 0 || reporter.hasFailed()) {
        if (const std::string failure = output.failure(); !isExplained && !failure.empty()) {
            reporter.printReason(failure);
        }
        removeOldOutput(Moment::failed, command, options, standard.terminals);
    }
    return result;
}

int runCommand(Command command, const CommandLine& options, Reporter& reporter, const Streams& standard) {
    WynModule module;
    std::array<char, 1024> name{};
    if (const WynModuleImpl* impl = WynModuleImpl::getWynModuleImplPtr(module)) {
        reporter.setModuleNameText(impl->getModuleName(name.data(), name.size()) ? name.data() : "");
    }
    if (options.isEmpty()) {
        printScreen(screens::program, reporter);
        return -1;
    }
    int result = loadSettings(module, options);
    reporter.warnOfResult(WynModuleImpl::getWynModuleImplPtr(module)->getSettingsWarning());
    if (result == 0 && command == Command::none) {
        reporter.output() << "WynCmd Error: Unknown sub command.\n";
        printScreen(screens::program, reporter);
        return -1;
    }
    if (result == 0 && command >= Command::sign) {
        return runOnDocuments(command, module, options, reporter, standard);
    }
    if (result == 0) {
        const auto kind =
            static_cast<SettingKind>(static_cast<int>(command) - static_cast<int>(Command::sinfo));
        result =
            checkSpelling(options, reporter) == 0 ? settingsCommand(module, kind, options, reporter) : -1;
    } else {
        removeOldOutput(Moment::unreadable, command, options, standard.terminals);
    }
    reporter.printModuleError(module, result);
    return result;
}

}  // namespace

int run(std::span<const std::string> arguments, std::istream& input, std::ostream& output,
        std::ostream& error, Terminals terminals) {
    const bool hasAskedForHelp = takesHelpFrom(arguments);
    const std::vector<Option> rows = allOptions();
    std::vector<std::string_view> known;
    std::ranges::transform(rows, std::back_inserter(known), &Option::name);
    CommandLine options;
    options.parse(arguments, known);
    Reporter reporter(output, error);
    for (const std::string& name : options.findUnknown(known)) {
        reporter.warnUnknownOption(name);
    }
    for (const std::string& name : options.findRepeated()) {
        const auto row = std::ranges::find(rows, name, &Option::name);
        if (row != rows.end() && !row->repeats) {
            reporter.warnRepeatedOption(name);
        }
    }
    const Command command = commandOf(options);
    int result = -1;
    try {
        result = runCommand(command, options, reporter, {input, output, terminals});
    } catch (...) {  // most likely there is no memory left
        reporter.printToolError(unexpectedFailure);
    }
    if (!output.flush() && !reporter.hasFailed()) {
        result = reporter.printToolError(outputNotOpened);
        reporter.printReason(lostOutput);
    }
    return hasAskedForHelp && options.isEmpty() ? 0 : exitCode(command, result, options, reporter);
}

}  // namespace quillmark::cmd
