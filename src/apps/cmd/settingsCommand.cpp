// Shows the user's settings. Only -select writes to the settings file: it makes a named setting the default.
#include <algorithm>
#include <array>
#include <charconv>
#include <span>

#include "apps/cmd/command.h"
#include "apps/cmd/help.h"
#include "apps/cmd/messages.h"
#include "signmodule/api/WynModuleImpl.h"

namespace quillmark::cmd {

using namespace PdfDigSigSub;

namespace {

std::string hexFlagText(int value) {
    std::array<char, 16> digits;
    const auto end =
        std::to_chars(digits.data(), digits.data() + digits.size(), static_cast<unsigned int>(value), 16);
    return "0x" + std::string(digits.data(), end.ptr);
}

std::string coordinateText(float value) {
    std::array<char, 32> digits;
    return {digits.data(),
            std::to_chars(digits.data(), digits.data() + digits.size(), value, std::chars_format::general, 6)
                .ptr};
}

using Choices = std::span<const Choice>;

std::string shownIn(Choices choices, int number) {
    const auto found = std::ranges::find(choices, number, &Choice::number);
    return found == choices.end() ? std::string() : textFor(found->shown);
}

std::string described(int number, Choices choices) {
    return std::to_string(number) + " " + shownIn(choices, number);
}

// Users' scripts look for these texts, so the texts must not change.
// clang-format off
constexpr Text signTitle = {"Basic setting info of the signature.", "署名基本設定情報"}, certificateTitle = {"Appearance/Certificate setting info", "外観/証明書設定情報"};
constexpr Text outputTitle = {"Security/Output setting info", "セキュリティ/出力設定情報"}, verifyTitle = {"Verify setting info", "検証設定情報"};
constexpr Text noCertificate = {"Certificates has not been set.", "証明書が未設定です"}, noRecipients = {"Certificates for encryption has not been set.", "暗号化用の証明書が未設定です"};
constexpr Text automaticLength = {"(0 = Adjust automatically according to the input file.)", "(0 = 入力ファイルに従い自動調整)"};
constexpr Text lengthBefore = {"(key length= ", "(鍵長 = "}, lengthBehind = {" bit)", " ビット)"};
constexpr Text noChecks = {"All off", "全てオフ"};
// clang-format on

class Lines {
public:
    explicit Lines(Reporter& reporter) : output_(reporter.output()) {}
    void add(const std::string& line) { output_ << line << '\n'; }
    void add(const char* label, const std::string& value) { add("  " + std::string(label) + " = " + value); }
    void addUnlessEmpty(const char* label, const WynWString& value) {
        if (!value.empty()) {
            add(label, toNarrow(value));
        }
    }
    void addTitle(const char* kind, const Text& title) { add(kind + (" [" + textFor(title)) + "]"); }
    void addPassword(const char* label, bool isSet) { add(label, isSet ? "****" : ""); }

private:
    std::ostream& output_;
};

void printSignSetting(const WynSignInfo& info, Lines lines) {
    lines.addTitle("sign-setting", signTitle);
    lines.add("name", toNarrow(info.name));
    lines.add("sign-type", described(info.signType, signatureTypes));
    const bool certifies = signatureType(info.signType).certifies;
    lines.add("mdp-type", certifies ? described(info.mdpPermissionType, permissions) : "");
    lines.add("sig-name", toNarrow(info.sigField.name));
    lines.add("sig-page", std::to_string(info.sigField.page));
    lines.add("sig-ax", coordinateText(info.sigField.ax));
    lines.add("sig-ay", coordinateText(info.sigField.ay));
    lines.add("sig-bx", coordinateText(info.sigField.bx));
    lines.add("sig-by", coordinateText(info.sigField.by));
    lines.add("ap-type", described(info.appearanceType, appearanceTypes));
    lines.add("add-flag", hexFlagText(info.addCert) + " " + shownIn(chainFlags, info.addCert & 1));
    lines.addUnlessEmpty("reason", info.reason);
    lines.addUnlessEmpty("location", info.location);
    lines.addUnlessEmpty("contact", info.contactInfo);
    lines.add("ts-type", described(info.timestampType, timeStampTypes));
    lines.add("ts-url", toNarrow(info.timestampUrl));
    lines.add("ts-userid", toNarrow(info.timestampUserId));
    lines.addPassword("ts-passwd", !info.timestampPasswd.empty());
}

// The texts of the flags, three on each line.
std::string shownTextsOf(unsigned int flags) {
    if (flags == 0) {
        return shownIn(shownTexts, 0);
    }
    std::string text = " (";
    int count = 0;
    for (const Choice& row : shownTexts) {
        if (flags & static_cast<unsigned int>(row.number)) {
            text += count == 0 ? "" : " | ";
            text += count == 3 || count == 6 ? "\n" + std::string(20, ' ') : "";
            text += textFor(row.shown);
            ++count;
        }
    }
    return text + ")";
}

void printCertSetting(const WynCertInfo& info, Lines lines) {
    lines.addTitle("cert-setting", certificateTitle);
    lines.add("name", toNarrow(info.name));
    if (!info.certDefine.fingerPrint.empty()) {
        lines.add("finger-print", toNarrow(info.certDefine.fingerPrint));
    } else if (!info.certDefine.filePath.empty()) {
        lines.add("p12-file", toNarrow(info.certDefine.filePath));
    } else {
        lines.add("finger-print", "[ERROR] : " + textFor(noCertificate));
    }
    lines.add("graphic-type", described(info.graphicType, graphicTypes));
    lines.add("file-path", toNarrow(info.filePath));
    lines.add("text-flag", hexFlagText(static_cast<int>(info.textFlag)) + shownTextsOf(info.textFlag));
}

void printOutputSetting(const WynOutputInfo& info, Lines lines) {
    lines.addTitle("output-setting", outputTitle);
    lines.add("name", toNarrow(info.name));
    lines.add("output-flag",
              hexFlagText(info.linearizeFlags) + " " + shownIn(linearizations, info.linearizeFlags & 1));
    lines.add("encrypt-type", described(info.encryptionType, encryptionTypes));
    const std::string length = std::to_string(info.encryptionLength);
    lines.add("encrypt-len",
              length + " " +
                  (info.encryptionLength == 0 ? textFor(automaticLength)
                                              : textFor(lengthBefore) + length + textFor(lengthBehind)));
    lines.add("encrypt-rev", described(info.revision, encryptionRevisions));
    lines.addPassword("user-passwd", info.userPassword[0] != '\0');
    lines.addPassword("owner-passwd", info.ownerPassword[0] != '\0');
    lines.add("perm-flag", hexFlagText(info.userAccessFlag));
    if (info.encryptionType == 2 && info.certsNum == 0) {
        lines.add("  [ERROR] : " + textFor(noRecipients));
    }
    for (int index = 0; index < info.certsNum; ++index) {
        const WynEncryptionCert& recipient = info.certs[index];
        lines.add("  encrypt-cert [" + std::to_string(index) + "]");
        lines.add("  finger-print", toNarrow(recipient.certDefine.fingerPrint));
        lines.add("  cert-file", toNarrow(recipient.certDefine.filePath));
        lines.add("  perm-use", recipient.uapUse ? "1" : "0");
        lines.add("  perm-flag", hexFlagText(recipient.userAccessPermissions));
    }
}

std::string checksOf(unsigned int flags, Choices checks) {
    std::string text = hexFlagText(static_cast<int>(flags)) + " (" + (flags == 0 ? textFor(noChecks) : "");
    for (const Choice& row : checks) {
        if (flags & static_cast<unsigned int>(row.number) && !row.shown.english.empty()) {
            text += "\n    " + textFor(row.shown);
        }
    }
    return text + ")";
}

void printVerifySetting(unsigned int signFlag, unsigned int vrfyFlag, Lines lines) {
    lines.addTitle("vrfy-setting", verifyTitle);
    lines.add("sign-flag", checksOf(signFlag, signerChecks));
    lines.add("vrfy-flag", checksOf(vrfyFlag, certificateChecks));
}

// One kind of named settings: the command that shows them, and the functions that list, choose, read and
// print them.
template <typename Info>
struct Operations {
    const char* command;
    WynErrCode (WynModuleImpl::*getNames)(WynNamesSet&);
    WynWString (WynModuleImpl::*getSelectName)() const;
    WynErrCode (WynModuleImpl::*setSelectName)(const char16_t*);
    WynErrCode (WynModuleImpl::*getInfo)(const WynWString&, Info&);
    void (*print)(const Info&, Lines);
};

constexpr Operations<WynSignInfo> signOperations = {"-sinfo",
                                                    &WynModuleImpl::getSignNames,
                                                    &WynModuleImpl::getSignSelectName,
                                                    &WynModuleImpl::setSignSelectName,
                                                    &WynModuleImpl::getSignInfo,
                                                    printSignSetting};
constexpr Operations<WynCertInfo> certOperations = {"-cinfo",
                                                    &WynModuleImpl::getCertNames,
                                                    &WynModuleImpl::getCertSelectName,
                                                    &WynModuleImpl::setCertSelectName,
                                                    &WynModuleImpl::getCertInfo,
                                                    printCertSetting};
constexpr Operations<WynOutputInfo> outputOperations = {"-oinfo",
                                                        &WynModuleImpl::getOutputNames,
                                                        &WynModuleImpl::getOutputSelectName,
                                                        &WynModuleImpl::setOutputSelectName,
                                                        &WynModuleImpl::getOutputInfo,
                                                        printOutputSetting};

template <typename Info>
class NamedSettings {
public:
    NamedSettings(const Operations<Info>& operations, WynModuleImpl& module, Reporter& reporter)
        : operations_(operations), module_(module), reporter_(reporter) {}

    int run(const CommandLine& options) {
        std::string value;
        if (options.get("list", value)) {
            warnOfValue("list", value);
            return listNames();
        }
        if (options.get("default", value)) {
            warnOfValue("default", value);
            return showDefault();
        }
        if (options.get("select", value)) {
            return selectName(value);
        }
        if (options.get("show", value)) {
            return showSetting(value);
        }
        printScreen(screens::namedSettings, reporter_, operations_.command);
        return -1;
    }

private:
    void warnOfValue(const char* option, const std::string& value) {
        if (!value.empty()) {
            reporter_.warnUnknownValue(option, value);
        }
    }

    int listNames() {
        WynNamesSet names;
        if (const int result = (module_.*operations_.getNames)(names); result != 0) {
            return result;
        }
        const int selected = names.find((module_.*operations_.getSelectName)());
        for (int index = 0; index < names.size(); ++index) {
            const bool isSelected = index == selected;
            reporter_.output() << (isSelected ? "* " : "  ") << toNarrow(names[index])
                               << (isSelected ? " [default]\n" : "\n");
        }
        return 0;
    }

    int showDefault() {
        const WynWString name = (module_.*operations_.getSelectName)();
        if (name.empty()) {
            return reporter_.printToolError(noDefaultSetting);
        }
        reporter_.output() << "  " << toNarrow(name) << '\n';
        return 0;
    }

    int selectName(const std::string& name) {
        if (name.empty()) {
            return reporter_.printToolError(noSettingName);
        }
        if (const int result = (module_.*operations_.setSelectName)(toWide(name).c_str()); result != 0) {
            return result;
        }
        // save() also writes incomplete settings, such as new ones, but then returns an error above
        // WYN_ERROR_SAVE_SETTINGS. Such an error doesn't matter here.
        const int result = module_.save();
        return result <= WYN_ERROR_SAVE_SETTINGS ? result : 0;
    }

    int showSetting(const std::string& name) {
        const WynWString wanted = name.empty() ? (module_.*operations_.getSelectName)() : toWynWString(name);
        Info info;
        const int result = (module_.*operations_.getInfo)(wanted, info);
        if (result == 0) {
            operations_.print(info, Lines(reporter_));
        }
        return result;
    }

    const Operations<Info>& operations_;
    WynModuleImpl& module_;
    Reporter& reporter_;
};

}  // namespace

int settingsCommand(WynModule& module, SettingKind kind, const CommandLine& options, Reporter& reporter) {
    WynModuleImpl& impl = *WynModuleImpl::getWynModuleImplPtr(module);
    switch (kind) {
        case SettingKind::sign:
            return NamedSettings(signOperations, impl, reporter).run(options);
        case SettingKind::certificate:
            return NamedSettings(certOperations, impl, reporter).run(options);
        case SettingKind::output:
            return NamedSettings(outputOperations, impl, reporter).run(options);
        case SettingKind::verify:
            break;
    }
    if (!options.has("show")) {
        printScreen(screens::verifySettings, reporter);
        return -1;
    }
    printVerifySetting(impl.getDefaultCertFlag(false), impl.getDefaultCertFlag(true), Lines(reporter));
    return 0;
}

}  // namespace quillmark::cmd
