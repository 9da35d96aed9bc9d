// The sub-commands are the rows of a table. The first row whose option is given runs. A verification that
// finds a bad signature has succeeded: the report tells what is wrong, and the exit code is 0. Callers rely
// on it.
#include <algorithm>
#include <optional>

#include "apps/cmd/command.h"
#include "apps/cmd/documents.h"
#include "apps/cmd/help.h"
#include "apps/cmd/messages.h"
#include "apps/cmd/optionValues.h"
#include "platform/fileReplacement.h"

namespace quillmark::cmd {

using namespace PdfDigSigSub;

namespace {

// The two wordings for a result that has no text of its own. printVerdict() picks one of them by
// its ofTimeStamp argument.
struct SignatureText {
    Text signature;
    Text timeStamp;
};

// Don't change these texts, not even misspellings: scripts compare them.
// clang-format off
constexpr SignatureText noSignature = {{"Not signed ", "未署名です。"},
                                       {"Not signed or there are no timestamps.", "未署名かタイムスタンプがありません。"}};
constexpr SignatureText noCertificate = {{"Not signed (Cannot find signature sertificates.)", "未署名です(署名証明書が見つかりません)。"},
                                         {"Not signed or there are no timestamps. (Cannot find timestamp sertificates.)", "未署名かタイムスタンプがありません(タイムスタンプ証明書が見つかりません)。"}};
constexpr Text signedField = {"Signed", "署名済み"}, unsignedField = {"Unsigned", "未署名"};
constexpr Text changedAfterSigning = {"Modifications after signing", "署名後修正あり"}, unchangedAfterSigning = {"No modifications after signing", "署名後修正無し"};
constexpr Text changedAfterCertifying = {"Modifications after certified", "証明後修正あり"}, unchangedAfterCertifying = {"No modifications after certified", "証明後修正無し"};
// clang-format on

struct Name {
    const char* label;
    // The values are spread over two structs, so a row of certNames sets one of these pointers and
    // leaves the other null. printCertNames() uses altName whenever name is null, so a row with
    // neither would read through a null pointer.
    WynWString WynCertNames::*name;
    WynWString WynCertAltNames::*altName;
};

// The rows are printed in this order. Some labels end in a blank, which makes them as long as
// their neighbours: "Issuer O " lines up with "Issuer OU".
constexpr Name certNames[] = {
    {"Finger Print", &WynCertNames::fingerPrint, nullptr},
    {"Serial Number", &WynCertNames::serial, nullptr},
    {"Issuer O ", &WynCertNames::issuerO, nullptr},
    {"Issuer OU", &WynCertNames::issuerOU, nullptr},
    {"Issuer CN", &WynCertNames::issuerCN, nullptr},
    {"Issuer", &WynCertNames::issuer, nullptr},
    {"Issuer Alt email", nullptr, &WynCertAltNames::issuerAltEmail},
    {"Issuer Alt O ", nullptr, &WynCertAltNames::issuerAltO},
    {"Issuer Alt OU", nullptr, &WynCertAltNames::issuerAltOU},
    {"Issuer Alt CN", nullptr, &WynCertAltNames::issuerAltCN},
    {"Issuer Alt", nullptr, &WynCertAltNames::issuerAlt},
    {"Subject O ", &WynCertNames::subjectO, nullptr},
    {"Subject OU", &WynCertNames::subjectOU, nullptr},
    {"Subject CN", &WynCertNames::subjectCN, nullptr},
    {"Subject", &WynCertNames::subject, nullptr},
    {"Subject Alt email", nullptr, &WynCertAltNames::subjectAltEmail},
    {"Subject Alt O ", nullptr, &WynCertAltNames::subjectAltO},
    {"Subject Alt OU", nullptr, &WynCertAltNames::subjectAltOU},
    {"Subject Alt CN", nullptr, &WynCertAltNames::subjectAltCN},
    {"Subject Alt", nullptr, &WynCertAltNames::subjectAlt},
    {"Not Before", &WynCertNames::notBefore, nullptr},
    {"Not After ", &WynCertNames::notAfter, nullptr},
    {"Option", &WynCertNames::option, nullptr},
    {"Option Alt", nullptr, &WynCertAltNames::optionAlt},
};

// Runs one sub-command for one task. run() finds the row, stores its number in number_ and calls
// the row's method, which asks the module and sends its report through print(). The methods that
// judge or name a single signature first call signedVersions(), which explains an unsigned
// document to the user.
class Verification {
public:
    // The object keeps references to the task and its parts, so the task must outlive it.
    explicit Verification(const Task& task)
        : task_(task), module_(task.module), input_(task.input), keys_(task) {}

    int run();

private:
    struct SubCommand;
    // SubCommand is still incomplete here. That is allowed for a declaration, but the definition
    // of the array has to follow that of the struct.
    static const SubCommand subCommands[];

    using Extraction = WynErrCode (WynModule::*)(std::istream&, std::ostream&, int, const char*,
                                                 const WynCertInfo*) const;

    template <Extraction operation>
    int extract() {
        // number_ is 0 when no number was given, and the user may also write 0. Both become 1
        // here: -getpdf and -getpdf 0 ask for number 1, while -getpdf 3 asks for number 3.
        return (module_.*operation)(input_, task_.output, std::max(number_, 1), keys_.password(),
                                    keys_.certificate());
    }

    int listFields();
    int listVersions();
    int printProfile();
    int clearSignature();
    int verifyAll();
    int printNamesOfFile();

    // In this template and the next two, true selects the module's functions for time stamps and
    // false those for signatures. As a template parameter, the choice is part of the method
    // pointer, so a table row needs no extra argument.
    template <bool ofTimeStamp>
    int verifyValue();
    template <bool ofTimeStamp>
    int verifyCertificate();
    template <bool ofTimeStamp>
    int printNames();

    int listFieldsInto(DocumentReport& report);
    int signedVersions();
    unsigned int flags();
    void printChange(const SignatureFieldReport& field);
    void printVerifyResult(WynVerifyResult result, int version, bool ofTimeStamp);
    void printCertResult(WynCertResult result, int version, bool ofTimeStamp);
    void printVerdict(const char* kind, const std::string& text, int version, bool ofTimeStamp,
                      const SignatureText& none);
    void printCertNames(const std::string& title, const WynCertNames& names, const WynCertAltNames& altNames);
    void print(const std::string& text);

    const Task& task_;
    const WynModule& module_;
    std::istream& input_;
    InputKeys keys_;
    int number_ = 0;  // the sub-command's value
};

// The rows of subCommands fill these fields by position, so a new field belongs at the end, with a
// default.
struct Verification::SubCommand {
    const char* option;
    int (Verification::*run)();
    // When this is false, a given value causes a warning, and the sub-command runs all the same.
    bool takesValue = true;
    bool writesFile = false;
};

// The order decides which sub-command wins when several options are given. With both -all and
// -signature, -signature runs, because its row comes first.
const Verification::SubCommand Verification::subCommands[] = {
    {"sigfldlist", &Verification::listFields, false},
    {"profile", &Verification::printProfile},
    {"verlist", &Verification::listVersions, false},
    {"getpdf", &Verification::extract<&WynModule::getDocVersionPdf>, true, true},
    {"get-signdata", &Verification::extract<&WynModule::getSignData>, true, true},
    {"get-signcert", &Verification::extract<&WynModule::getSignCert>, true, true},
    {"get-tstoken", &Verification::extract<&WynModule::getTimeStampToken>, true, true},
    {"get-timecert", &Verification::extract<&WynModule::getTimeStampCert>, true, true},
    {"signature", &Verification::verifyValue<false>},
    {"signcert", &Verification::verifyCertificate<false>},
    {"signcertnames", &Verification::printNames<false>},
    {"timestamp", &Verification::verifyValue<true>},
    {"timecert", &Verification::verifyCertificate<true>},
    {"timecertnames", &Verification::printNames<true>},
    {"certnames", &Verification::printNamesOfFile, false},
    {"all", &Verification::verifyAll, false},
    {"clear", &Verification::clearSignature, true, true},
};

// Writes a part of the report to standard output, which scripts read. When -out names a regular file, the
// report is also written there, because an empty file would look as if nothing were wrong.
void Verification::print(const std::string& text) {
    if (WatchedFile::isBroken(input_)) {
        return;  // a report would blame the document for a broken disk
    }
    task_.reporter.output() << text;
    if (!task_.options.get("out").empty() && FileReplacement::isHidden(task_.output)) {
        task_.output << text;
    }
}

int Verification::run() {
    for (const SubCommand& subCommand : subCommands) {
        std::string value;
        if (task_.options.get(subCommand.option, value)) {
            if (!value.empty()) {
                // Three cases follow for a row that takes a value: "3" is stored as 3, "-2"
                // becomes 1, and "abc" ends the run with an error. For a row that takes none,
                // "abc" is only warned about, and number_ becomes 0.
                const std::optional<int> number = wholeNumber(value);
                if (!subCommand.takesValue) {
                    task_.reporter.warnUnknownValue(subCommand.option, value);
                } else if (!number) {  // the default number would give a report on another signature
                    return task_.reporter.printToolError(wrongValue,
                                                         std::string(subCommand.option) + " " + value);
                }
                // Without a number, the oldest signature is meant. Callers rely on it.
                number_ = number.value_or(0) < 0 ? 1 : number.value_or(0);
            }
            // The checks come before the sub-command, and the first one that fails ends the run
            // with -1. So no method of the table starts with an input or output that was refused.
            return checkTerminals(task_, subCommand.writesFile) == 0 && checkInput(task_) == 0
                       ? (this->*subCommand.run)()
                       : -1;
        }
    }
    printScreen(screens::verify, task_.reporter);
    return -1;
}

// Returns the number of fields, -1 when there are no fields, or another negative code after a failure.
int Verification::listFieldsInto(DocumentReport& report) {
    // The report is stored in the caller's object, because the callers go on to read its fields,
    // and listVersions() also works with pointers to them.
    report = module_.listSignatures(input_, keys_.password(), keys_.certificate());
    // The error code is tested before the number of fields. Otherwise a document that couldn't be
    // read, and so has an empty list, would be reported as not signed.
    return report.code < 0         ? report.code
           : report.fields.empty() ? task_.reporter.printToolError(notSigned)
                                   : static_cast<int>(report.fields.size());
}

// Prints whether the document was changed after the field was signed or certified. When the signature is
// invalid, or can't be judged or read, prints that instead.
void Verification::printChange(const SignatureFieldReport& field) {
    // Only the state SIGNED counts as unchanged. The states that allow no such statement are
    // sorted out first below, so what remains is a signature with later changes. A permission
    // above 0 selects the wording for a certified document.
    const bool isUnchanged = field.state == SignatureFieldReport::SIGNED;
    print("  " + (field.state == SignatureFieldReport::UNREADABLE ? "[ERROR]"
                  : field.state == SignatureFieldReport::INVALID  ? toNarrow(textOf(WYN_VERIFY_INVALID))
                  : field.state == SignatureFieldReport::UNJUDGED ? toNarrow(textOf(WYN_VERIFY_ERROR))
                  : field.permission > 0
                      ? textFor(isUnchanged ? unchangedAfterCertifying : changedAfterCertifying)
                      : textFor(isUnchanged ? unchangedAfterSigning : changedAfterSigning)));
}

int Verification::listFields() {
    DocumentReport report;
    const int result = listFieldsInto(report);
    int number = 0;
    // The numbers count all fields from 1, signed or not. listVersions() prints the same numbers
    // in parentheses, so the two lists can be matched.
    for (const SignatureFieldReport& field : report.fields) {
        print("  " + std::to_string(++number) + "  " + quoted(field.name));
        if (field.state == SignatureFieldReport::UNSIGNED) {
            print("  " + textFor(unsignedField));
        } else {
            // An unreadable field gets neither "Signed" nor "Unsigned", just the [ERROR] that
            // printChange() adds.
            if (field.state != SignatureFieldReport::UNREADABLE) {
                print("  " + textFor(signedField));
            }
            printChange(field);
        }
        print("\n");
    }
    return result;
}

int Verification::listVersions() {
    DocumentReport report;
    const int result = listFieldsInto(report);
    for (const SignatureFieldReport* field : report.signatures()) {
        // The pointers from signatures() point into report.fields, so the subtraction gives the
        // index of the field. A signature in the third field has index 2 and is shown as (3). The
        // report must stay unchanged during the loop.
        print("  " + std::to_string(field->version) + "  (" +
              std::to_string(field - report.fields.data() + 1) + ")  " + quoted(field->name));
        printChange(*field);
        print("\n");
    }
    return result;
}

int Verification::printProfile() {
    WynWString profile;
    const int result =
        module_.getDigSigProfile(input_, number_, &profile, keys_.password(), keys_.certificate());
    // After a failure `profile` isn't printed, and the caller gets the negative code.
    if (result >= 0) {
        print(toNarrow(profile));
    }
    return result;
}

int Verification::clearSignature() {
    // number_ goes on as it is, so the module receives 0 when no number was given. extract()
    // raises that to 1 instead.
    return module_.clearDigSig(input_, task_.output, number_, keys_.password(), keys_.certificate());
}

// Returns the number of signed versions. When there are none, prints the reason and returns 0.
int Verification::signedVersions() {
    const int versions = module_.getDocVersion(input_, keys_.password(), keys_.certificate());
    if (versions == 0) {
        // signatureVerify() finds out whether there is no signature, or only one that can't be read.
        printVerifyResult(module_.signatureVerify(input_, 1, keys_.password(), keys_.certificate()), 0,
                          false);
    }
    // A negative result is handed to the reporter here and then becomes 0 below. Callers therefore
    // need just one test: with 0 versions, they have nothing more to do.
    task_.reporter.printModuleError(module_, versions);
    return std::max(versions, 0);
}

unsigned int Verification::flags() {
    // has() is also true for an option without a value, so an empty -vrfy-flag is left to
    // flagsOf() and doesn't select the default.
    return task_.options.has("vrfy-flag")
               ? flagsOf(task_.options, "vrfy-flag", blanksAndBars, certificateChecks, task_.reporter)
               : static_cast<unsigned int>(WYN_VERIFY_STORED);
}

template <bool ofTimeStamp>
int Verification::verifyValue() {
    if (signedVersions() > 0) {
        // The two functions have the same parameters and result type, so one pointer can hold
        // either, and the call below is written once.
        constexpr auto operation = ofTimeStamp ? &WynModule::timestampVerify : &WynModule::signatureVerify;
        printVerifyResult((module_.*operation)(input_, number_, keys_.password(), keys_.certificate()),
                          number_, ofTimeStamp);
    }
    return 0;
}

template <bool ofTimeStamp>
int Verification::verifyCertificate() {
    if (signedVersions() > 0) {
        constexpr auto operation =
            ofTimeStamp ? &WynModule::timestampCertVerify : &WynModule::signatureCertVerify;
        // The flags are read only after a signed version was found, so an unsigned document gets
        // its own message and none about -vrfy-flag.
        const unsigned int checks = flags();
        printCertResult((module_.*operation)(input_, number_, checks, keys_.password(), keys_.certificate()),
                        number_, ofTimeStamp);
    }
    return 0;
}

template <bool ofTimeStamp>
int Verification::printNames() {
    // signedVersions() has already dealt with the reason, so this counts as a finished report.
    if (signedVersions() == 0) {
        return 0;
    }
    constexpr auto getNames = ofTimeStamp ? &WynModule::timestampCertNames : &WynModule::signatureCertNames;
    constexpr auto getAltNames =
        ofTimeStamp ? &WynModule::timestampCertAltNames : &WynModule::signatureCertAltNames;
    WynCertNames names;
    WynCertAltNames altNames;
    // Both sets of names are fetched before the first line is printed. If either call fails, the
    // user sees no half-finished list, and the negative code goes back to the caller.
    int result = (module_.*getNames)(input_, number_, names, keys_.password(), keys_.certificate());
    if (result >= 0) {
        result = (module_.*getAltNames)(input_, number_, altNames, keys_.password(), keys_.certificate());
    }
    if (result < 0) {
        return result;
    }
    const std::string kind = ofTimeStamp ? "Timestamp" : "Signature";
    printCertNames(kind + " Certificate [" + std::to_string(number_) + "] : ", names, altNames);
    return 0;
}

int Verification::printNamesOfFile() {
    WynCertNames names;
    WynCertAltNames altNames;
    const int result = module_.getCertImageNames(input_, names, altNames);
    if (result < 0) {
        return result;
    }
    // This certificate comes from the input itself and not from a signature, so the title has no
    // number and signedVersions() isn't asked.
    printCertNames("Specific Certificate : ", names, altNames);
    return 0;
}

int Verification::verifyAll() {
    // Gets the verdicts on all signatures with one call, where the other sub-commands ask the
    // module about one signature at a time.
    const DocumentReport report = module_.examine(input_, flags(), keys_.password(), keys_.certificate());
    if (task_.reporter.printModuleError(module_, report.code)) {
        return 0;
    }
    // These pointers refer to fields of `report`, which has to live until the loop ends.
    const auto signatures = report.signatures();
    for (const SignatureFieldReport* signature : signatures) {
        printVerifyResult(signature->signature, signature->version, false);
        printCertResult(signature->certificate, signature->version, false);
        // A signature without a time stamp gets no lines about one here. Otherwise each such
        // signature would add two lines that only say that something is absent.
        if (signature->timeStamp != WYN_VERIFY_NONE) {
            printVerifyResult(signature->timeStamp, signature->version, true);
            printCertResult(signature->timeStampCertificate, signature->version, true);
        }
    }
    // report.signatures() leaves out a signature that can't be read. Such a signature is reported here, even
    // when the document also has good ones.
    if (report.hasUnreadableSignature || signatures.empty()) {
        // The number follows those of the readable signatures: with two of them, the extra line is
        // labelled [3]. In a document without signatures it is [1].
        printVerifyResult(report.hasUnreadableSignature ? WYN_VERIFY_ERROR : WYN_VERIFY_NONE,
                          static_cast<int>(signatures.size()) + 1, false);
    }
    return 0;
}

void Verification::printVerifyResult(WynVerifyResult result, int version, bool ofTimeStamp) {
    // An empty text tells printVerdict() to use the wording for a missing signature or time stamp.
    // The result 0 is mapped to it here, so textOf() is asked only about other results.
    printVerdict("Verify", result == 0 ? std::string() : toNarrow(textOf(result)), version, ofTimeStamp,
                 noSignature);
}

void Verification::printCertResult(WynCertResult result, int version, bool ofTimeStamp) {
    // Works like printVerifyResult(), but falls back on the texts for a missing certificate.
    printVerdict("Certificates", result == 0 ? std::string() : toNarrow(textOf(result)), version, ofTimeStamp,
                 noCertificate);
}

void Verification::printVerdict(const char* kind, const std::string& text, int version, bool ofTimeStamp,
                                const SignatureText& none) {
    const std::string verdict = text.empty() ? textFor(ofTimeStamp ? none.timeStamp : none.signature) : text;
    // For version 2 of a time stamp's certificate, the line starts with "Timestamp Certificates
    // [2] : ". signedVersions() passes version 0 for an unsigned document, which is raised to 1 so
    // that the label stays [1]. Scripts compare this output, so the blanks and brackets matter
    // too.
    print((ofTimeStamp ? "Timestamp " : "") + std::string(kind) + " [" +
          std::to_string(std::max(version, 1)) + "] : " + verdict + "\n");
}

void Verification::printCertNames(const std::string& title, const WynCertNames& names,
                                  const WynCertAltNames& altNames) {
    print(title + "\n");
    for (const Name& row : certNames) {
        const WynWString& value = row.name ? names.*row.name : altNames.*row.altName;
        // A certificate seldom has all of these names. Rows without a value are left out, so a
        // reader of the report must go by the labels and not count lines.
        if (!value.empty()) {
            print(std::string(row.label) + " = " + quoted(value) + "\n");
        }
    }
}

}  // namespace

// The Verification lives until run() has returned, which keeps the keys available for every call
// to the module.
int verifyCommand(const Task& task) {
    return Verification(task).run();
}

}  // namespace quillmark::cmd
