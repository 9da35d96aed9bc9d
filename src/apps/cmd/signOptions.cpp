#include "apps/cmd/signOptions.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <optional>
#include <set>

#include "apps/cmd/documents.h"
#include "apps/cmd/messages.h"
#include "apps/cmd/optionValues.h"
#include "apps/cmd/options.h"
#include "pdfbase/security/passwordBytes.h"
#include "platform/hexText.h"
#include "platform/passwordText.h"
#include "platform/paths.h"
#include "platform/textEncoding.h"

namespace quillmark::cmd {

using namespace PdfDigSigSub;

namespace {

// The value "none" asks for nothing when it is one of the words that the option offers. For other options, it
// can be a password or the name of a file.
bool asksForNothing(const Option& option, std::string_view value) {
    return value == "none" && (!option.choices.empty() || option.syntax.starts_with(" <none/"));
}

// The numbers that the settings store for graphics from a file.
enum Graphic { imageGraphic = 3, pdfGraphic = 4 };

bool isOneOf(std::string_view operation, std::string_view operations) {
    return operations.find(" " + std::string(operation) + " ") != std::string_view::npos;
}

template <typename Info>
void applyChoice(Info& info, const Option& option, const CommandLine& options, Reporter& reporter) {
    if (const auto* const number = std::get_if<int Info::*>(&option.target)) {
        choose(options, option.name, option.choices, info.*(*number), reporter);
    }
}

void applyGraphicOption(WynCertInfo& info, const CommandLine& options, Reporter& reporter) {
    int type = info.graphicType;
    choose(options, "graphic-type", graphicTypes, type, reporter);
    if (options.get("graphic-type") != "file") {
        info.graphicType = type;
        return;
    }
    const std::string path = options.get("file-path");
    if (path.empty()) {
        if (info.graphicType != imageGraphic && info.graphicType != pdfGraphic) {
            reporter.warn({"No picture is shown: -graphic-type file needs -file-path.",
                           "画像は表示されません。-graphic-type file には -file-path が必要です。"});
        }
        return;
    }
    info.graphicType =
        toLowerCase(std::filesystem::path(path).extension()) == ".pdf" ? pdfGraphic : imageGraphic;
    info.filePath = anyPathToUtf16(path).c_str();
}

// Splits "[permissions] <fingerprint>". A fingerprint may itself have blanks or colons between its bytes.
LeadingWord splitFingerPrint(const std::string& value) {
    const auto isDigit = [](char character) {
        return hexDigitValue(static_cast<unsigned char>(character)) >= 0;
    };
    const bool isWhole =
        std::ranges::count_if(value, isDigit) == 40 && std::ranges::all_of(value, [&](char character) {
            return isDigit(character) || character == ' ' || character == ':';
        });
    return isWhole ? LeadingWord{"", value} : splitLeadingWord(value);
}

// The digits of a fingerprint alone, so that two ways to write it compare equal.
std::string digitsOf(std::string fingerPrint) {
    std::erase_if(fingerPrint, [](char character) { return character == ' ' || character == ':'; });
    return toLowerCase(std::move(fingerPrint));
}

// Reads permissions from a number with the bits of WynPermissions. All other bits of the number are ignored.
// When the text is no number, the error message doesn't show the text, because it may be the start of a
// password.
int takePermissions(const std::string& text, int& permissions, const char* option, Reporter& reporter) {
    const std::optional<int> number = numberWithBase(text);
    if (!number) {
        return reporter.printToolError(wrongValue, option);
    }
    permissions = (*number & ~3) | WYN_PERMIT_NOTHING;
    return 0;
}

// Refuses a text that isn't valid in the user's encoding, since it would be signed as another text. Returns
// -1 after it has printed an error, otherwise 0.
int checkText(std::string_view option, std::string_view value, Reporter& reporter) {
    const std::string encoding = narrowEncoding();
    if (decodeText(value, encoding, Unmappable::refuse)) {
        return 0;
    }
    constexpr Text reason = {"The text isn't valid in the encoding that PLX_MBCS_ENCODING or LANG chooses: ",
                             "PLX_MBCS_ENCODING か LANG で決まる文字コードの文字列ではありません: "};
    reporter.printToolError(wrongValue, option);
    reporter.printReason(textFor(reason) + encoding);
    return -1;
}

// The same for all texts of the command line.
int checkTexts(const CommandLine& options, Reporter& reporter) {
    // Paths may have any bytes, and passwords for documents are kept as they were typed.
    constexpr std::string_view otherValues =
        " set in out embed p12-file x509-file file-path cert-file user-passwd owner-passwd passwd req-parse "
        "res-cert time-file ";
    for (const Option& option : allOptions()) {
        for (const std::string& value : options.getAll(std::string(option.name))) {
            if (!isOneOf(option.name, otherValues) && checkText(option.name, value, reporter) != 0) {
                return -1;
            }
        }
    }
    return 0;
}

// Refuses an option that lacks its password. Returns -1.
int refuseWithoutPassword(std::string_view option, Reporter& reporter) {
    constexpr Text reason = {
        "The password is missing. One that begins with \"-\" and a letter can't be given here, "
        "only in the settings.",
        "パスワードがありません。「-」と英字で始まるものは、ここではなく設定で指定してください。"};
    reporter.printToolError(wrongValue, option);
    reporter.printReason(reason);
    return -1;
}

// Takes the signer that the options name. An option without a value is an error: otherwise the signer of the
// settings would sign.
int takeSigner(WynCertDefine& signer, const CommandLine& options, Reporter& reporter) {
    std::string value;
    const bool namesFile = options.has("p12-file");
    if (options.get("finger-print", value)) {
        const std::string fingerPrint = splitFingerPrint(value).rest;
        if (fingerPrint.empty()) {
            return reporter.printToolError(wrongValue, "finger-print");
        }
        signer.fingerPrint = toWynWString(fingerPrint);
        if (!namesFile) {
            signer.filePath.clear();
        }
    }
    if (!namesFile) {
        return 0;
    }
    // One word alone is the password, not the file. Callers rely on it.
    const LeadingWord file = splitLeadingWord(options.get("p12-file"));
    if (file.rest.empty()) {
        return reporter.printToolError(wrongValue, "p12-file");
    }
    if (file.word.empty() && signer.filePath.empty()) {
        return reporter.printToolError(noPkcs12Path);
    }
    if (!file.word.empty()) {
        signer.filePath = anyPathToUtf16(file.rest).c_str();
    }
    const std::string& password = file.word.empty() ? file.rest : file.word;
    signer.pkcs12Passwd = toWynWString(password);
    return checkText("p12-file", password, reporter);
}

// Splits "[permissions] <path>". A path may itself have blanks, so a file with the whole name counts first.
LeadingWord splitPath(const std::string& value) {
    std::error_code error;
    return std::filesystem::exists(value, error) ? LeadingWord{"", value} : splitLeadingWord(value);
}

// `value` is "[permissions] <fingerprint or path>".
int addRecipient(WynEncryptionCert& recipient, const std::string& value, bool isPath, Reporter& reporter) {
    const LeadingWord parts = isPath ? splitPath(value) : splitFingerPrint(value);
    if (!parts.word.empty()) {
        recipient.uapUse = 1;
        if (takePermissions(parts.word, recipient.userAccessPermissions,
                            isPath ? "cert-file" : "finger-print", reporter) != 0) {
            return -1;
        }
    }
    if (isPath) {
        recipient.certDefine.filePath = anyPathToUtf16(parts.rest).c_str();
    } else {
        recipient.certDefine.fingerPrint = toWynWString(parts.rest);
    }
    return 0;
}

// Whether a password has a line end, as when it was copied out of a list, or another control character.
// `field` is the password in the form in which settings keep it.
bool hasControl(std::string_view field) {
    constexpr char escape = '\x1B';  // stands in front of kanji in ISO-2022-JP
    return std::ranges::any_of(field.substr(0, field.find(passwordMark)), [](char byte) {
        return (static_cast<unsigned char>(byte) < ' ' && byte != escape) || byte == '\x7F';
    });
}

// Replaces the password in the field by the typed bytes when the two differ. They differ when the typed bytes
// are no valid text in the user's encoding: the conversion to UTF-16 and back has then changed them, and the
// typed password wouldn't open the document.
void keepTypedBytes(WynOutputInfo::PasswordField& field, const std::string& typed) {
    if (PDF_Base::passwordBytes(field) != PDF_Base::passwordBytes(typed)) {
        field[typed.copy(field, std::size(field) - 1)] = '\0';
    }
}

}  // namespace

int loadSignSettings(const WynModule& module, const CommandLine& options, SignSettings& settings,
                     Reporter& reporter) {
    const auto load = [&](const std::string& option, const WynWString& selected, auto get, auto& info) {
        const std::string name = options.get(option);
        const WynErrCode result = (module.*get)(name.empty() ? selected : toWynWString(name), info);
        constexpr Text noDefault = {
            "The settings have no default. Name one with -",
            "デフォルト設定がありません。次のオプションで設定名を指定してください: -"};
        constexpr Text noSuchName = {"There is no setting with the name that follows -",
                                     "次のオプションの名前の設定がありません: -"};
        return reporter.printModuleError(module, result,
                                         textFor(name.empty() ? noDefault : noSuchName) + option) == 0;
    };
    settings.flags = module.getDefaultCertFlag(false);
    return load("si", module.getSignSelectName(), &WynModule::getSignInfo, settings.sign) &&
                   load("ci", module.getCertSelectName(), &WynModule::getCertInfo, settings.certificate) &&
                   load("oi", module.getOutputSelectName(), &WynModule::getOutputInfo, settings.output)
               ? 0
               : -1;
}

bool removesUserPassword(const CommandLine& options) {
    return options.get("security") == "no-user-passwd";
}

int checkSpelling(const CommandLine& options, Reporter& reporter) {
    const std::string& name = options.findMistyped();
    // Other programs take the password of the signer's key behind "-password".
    const bool isForKey =
        name == "passwd" && options.has("p12-file") && splitLeadingWord(options.get("p12-file")).word.empty();
    return name.empty() ? 0
           : isForKey   ? reporter.printToolError(noPkcs12Path)
                        : reporter.printToolError(wrongSpelling, name);
}

int checkRequests(const CommandLine& options, std::string_view operation, Reporter& reporter) {
    if (checkSpelling(options, reporter) != 0 || checkTexts(options, reporter) != 0) {
        return -1;
    }
    const std::vector<Option> known = allOptions();
    std::string value;
    for (const Option& option : known) {
        if (!options.get(std::string(option.name), value) || asksForNothing(option, value)) {
            continue;
        }
        if (!option.operations.empty() && !isOneOf(operation, option.operations)) {
            return reporter.printToolError(optionNotTaken, option.name);
        }
        if (!option.users.empty() && !isOneOf(operation, option.users)) {
            reporter.warnUnusedOption(option.name);
        }
    }
    if (removesUserPassword(options) && options.has("user-passwd")) {
        return reporter.printToolError(optionNotTaken, "user-passwd");
    }
    // An empty value is an error: a script's variable may be empty, and a password that begins with "-" and a
    // letter counts as the next option.
    for (const char* const name : {"si", "oi", "user-passwd", "owner-passwd"}) {
        if (options.get(name, value) && value.empty()) {
            return std::string_view(name).ends_with("passwd") ? refuseWithoutPassword(name, reporter)
                                                              : reporter.printToolError(wrongValue, name);
        }
    }
    for (const Option& option : known) {
        if (!option.isStrict || !options.get(std::string(option.name), value)) {
            continue;
        }
        // Among the strict options, only -sign-flag and -vrfy-flag take several words. Each word names a
        // check of a certificate. -sign-flag doesn't have the check "date", but this word only causes a
        // warning later.
        const auto words = option.takesSeveral ? splitWords(value, blanksAndBars) : std::vector{value};
        const auto choices =
            option.takesSeveral ? std::span<const Choice>(certificateChecks) : option.choices;
        for (const std::string& word : words) {
            if (!(option.takesSeveral && word.empty()) &&
                std::ranges::find(choices, std::string_view(word), &Choice::word) == choices.end()) {
                return reporter.printToolError(wrongValue, std::string(option.name) + " " + word);
            }
        }
    }
    return 0;
}

int checkSigner(const CommandLine& options, bool areRecipientsNamed, Reporter& reporter) {
    std::set<std::pair<std::string, std::string>> named;
    for (const std::string& value : options.getAll("p12-file")) {
        named.emplace("p12-file", value);
    }
    // When the document is protected for recipients, -finger-print also names the recipients, so several
    // fingerprints are no mistake.
    for (const std::string& value : options.getAll("finger-print")) {
        if (!areRecipientsNamed) {
            named.emplace("finger-print", digitsOf(splitFingerPrint(value).rest));
        }
    }
    if (named.size() > 1) {
        return reporter.printToolError(severalSigners);
    }
    const bool isEmptySetting = options.has("ci") && options.get("ci").empty();
    return isEmptySetting && named.empty() ? reporter.printToolError(wrongValue, "ci") : 0;
}

int checkSettings(const SignSettings& settings, const CommandLine& options, std::string_view operation,
                  Reporter& reporter) {
    const WynOutputInfo& output = settings.output;
    // An unknown number in the settings is an error. Otherwise the document would be left unprotected, or
    // would be signed where the user wants to certify it.
    const struct {
        const char* option;
        int chosen;
        std::span<const Choice> known;
    } kinds[] = {{"encrypt-type", output.encryptionType, encryptionTypes},
                 {"sign-type", settings.sign.signType, signatureTypes}};
    for (const auto& [option, chosen, known] : kinds) {
        if (isOneOf(operation, writingOperations) &&
            std::ranges::find(known, chosen, &Choice::number) == known.end()) {
            return reporter.printToolError(wrongValue, option);
        }
    }
    const bool isForPasswords = output.encryptionType == 1;
    if (!isForPasswords && (options.has("user-passwd") || options.has("owner-passwd"))) {
        return reporter.printToolError(noPasswordType);
    }
    if (output.encryptionType != 2 && options.has("cert-file")) {
        return reporter.printToolError(noCertificateType);
    }
    if (isForPasswords && isOneOf(operation, writingOperations) && *output.userPassword == '\0' &&
        *output.ownerPassword == '\0') {
        return reporter.printToolError(noPassword);
    }
    if (isForPasswords && isOneOf(operation, writingOperations)) {
        for (const auto& [option, password] :
             {std::pair("user-passwd", output.userPassword), {"owner-passwd", output.ownerPassword}}) {
            if (hasControl(password)) {  // nobody could type it, and the document would be lost
                return reporter.printToolError(untypeablePassword, option);
            }
        }
    }
    // -ts-url asks for a time stamp, and so does -add-ts beside another operation. The operation -add-ts
    // itself needs no check here: the module refuses it when no type of time stamp is chosen.
    const bool wantsStamp = options.has("ts-url") || (options.has("add-ts") && operation != "add-ts");
    return wantsStamp && settings.sign.timestampType == 0 ? reporter.printToolError(noTimeStampType) : 0;
}

void applySignOptions(WynSignInfo& info, const CommandLine& options, Reporter& reporter) {
    for (const Option& option : allOptions()) {
        applyChoice(info, option, options, reporter);
        const std::string value = options.get(std::string(option.name));
        const auto* const text = std::get_if<WynWString WynSignInfo::*>(&option.target);
        if (text && !value.empty()) {
            info.*(*text) = toWynWString(value);
        }
    }
}

std::vector<WynSigField> buildSigFields(const WynSignInfo& info, const CommandLine& options) {
    const std::vector<std::string> values = options.getAll("sf");
    if (values.empty()) {
        return info.sigField.name.empty() ? std::vector<WynSigField>() : std::vector{info.sigField};
    }
    constexpr float WynSigField::*corners[] = {&WynSigField::ax, &WynSigField::ay, &WynSigField::bx,
                                               &WynSigField::by};
    std::vector<WynSigField> fields;
    for (const std::string& value : values) {
        const std::vector<std::string> words = splitWords(value);
        if (words.size() != 1 && words.size() != 6) {
            return {};
        }
        WynSigField& field = fields.emplace_back();
        field.name = toWynWString(words[0]);
        if (words.size() == 6) {
            const std::optional<int> page = wholeNumber(words[1]);
            if (!page) {
                return {};
            }
            field.page = *page;
            for (std::size_t index = 0; index < std::size(corners); ++index) {
                const std::optional<float> place = wholeNumber<float>(words[index + 2]);
                if (!place) {
                    return {};
                }
                field.*corners[index] = *place;
            }
        }
    }
    return fields;
}

int takeCertificate(WynCertDefine& certificate, const CommandLine& options, Reporter& reporter) {
    const std::string path = options.get("x509-file");
    const ToolError* fault = path.empty() ? &wrongValue : checkFileAccess(path, true);
    if (!fault) {
        std::ifstream file(path, std::ios_base::binary);
        fault = certificate.setX509Data(file) != WYN_SUCCESS ? &inputNotOpened
                : certificate.x509Data.empty()               ? &wrongValue
                                                             : nullptr;
    }
    return fault ? reporter.printToolError(*fault, "x509-file " + path) : 0;
}

int applyCertOptions(WynCertInfo& info, const CommandLine& options, Reporter& reporter) {
    if (takeSigner(info.certDefine, options, reporter) != 0) {
        return -1;
    }
    if (options.has("x509-file") && takeCertificate(info.certDefine, options, reporter) != 0) {
        return -1;
    }
    if (!options.get("text-flag").empty()) {
        info.textFlag = flagsOf(options, "text-flag", " ", shownTexts, reporter);
    }
    applyGraphicOption(info, options, reporter);
    return 0;
}

int applyOutputOptions(WynOutputInfo& info, const CommandLine& options, Reporter& reporter) {
    for (const Option& option : allOptions()) {
        applyChoice(info, option, options, reporter);
    }
    if (removesUserPassword(options)) {
        info.setUserPasswd(WynWString());
    }
    if (const std::string password = options.get("user-passwd"); !password.empty()) {
        info.setUserPasswd(toWynWString(password));
        keepTypedBytes(info.userPassword, password);
    }
    if (const LeadingWord value = splitLeadingWord(options.get("owner-passwd")); !value.rest.empty()) {
        // A hexadecimal number alone is an error: the number stands for the permissions, and the password is
        // missing.
        if (value.word.empty() && value.rest.starts_with("0x") && numberWithBase(value.rest)) {
            return refuseWithoutPassword("owner-passwd", reporter);
        }
        info.userAccessFlag = WYN_PERMIT_NOTHING;
        if (!value.word.empty() &&
            takePermissions(value.word, info.userAccessFlag, "owner-passwd", reporter) != 0) {
            return -1;
        }
        info.setOwnerPasswd(toWynWString(value.rest));
        keepTypedBytes(info.ownerPassword, value.rest);
    }

    const std::vector<std::string> fingerPrints = options.getAll("finger-print");
    const std::vector<std::string> files = options.getAll("cert-file");
    if (fingerPrints.empty() && files.empty()) {
        return 0;
    }
    info.allocCerts(static_cast<int>(fingerPrints.size() + files.size()));
    WynEncryptionCert* recipient = info.certs;
    for (const std::string& value : fingerPrints) {
        if (addRecipient(*recipient++, value, false, reporter) != 0) {
            return -1;
        }
    }
    for (const std::string& value : files) {
        if (addRecipient(*recipient++, value, true, reporter) != 0) {
            return -1;
        }
    }
    return 0;
}

void applySignFlag(unsigned int& flags, const CommandLine& options, Reporter& reporter) {
    if (options.has("sign-flag")) {
        flags = flagsOf(options, "sign-flag", blanksAndBars, signerChecks, reporter);
    }
}

}  // namespace quillmark::cmd
