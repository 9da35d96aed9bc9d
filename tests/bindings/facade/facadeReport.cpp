// Runs functions of the facade for two scripts. tests/bindings/agreementTest.py describes and uses the
// commands "report", "protect" and "open". scripts/benchmark-bindings uses "sign KEY.p12 PASSWORD IN OUT".
#include <fstream>
#include <iostream>
#include <string>
#include <vector>

#include "bindings/facade/WynModule.h"

using namespace PdfDigSig;

namespace {

// The same password twice: protect sets it as UTF-16, and "open" passes the bytes of the narrow
// literal. A document opens only if the module makes the same password of both.
constexpr const char16_t* password = u"契約書署名検証合格証";
constexpr const char* narrowPassword = "契約書署名検証合格証";

std::string utf8(const WynWString& text) {
    std::string bytes(text.getUTF8(nullptr, 0), '\0');
    text.getUTF8(bytes.data(), bytes.size());
    return bytes;
}

std::string message(const WynModule& module) {
    return utf8(module.getErrorMessage());
}

void report(const WynModule& module, const char* path) {
    std::ifstream input(path, std::ios::binary);
    std::cout << "== " << path << '\n';
    // An error gives a negative number, and then the loop doesn't run and only the heading is
    // printed.
    const int versions = module.getDocVersion(input, nullptr, nullptr);
    WynNamesSet names;
    module.getFieldNames(input, names, nullptr, nullptr);
    for (int version = 1; version <= versions; ++version) {
        const int field = module.getFieldNum(input, version, nullptr, nullptr);
        // Fields are numbered from 1, but the set of names is indexed from 0.
        std::cout << "  " << version << "  (" << field << ")  \"" << utf8(names[field - 1]) << "\"\n";
        // The result is dropped because the message tells the outcome. It must be printed before
        // the next call on the module replaces it.
        module.signatureVerify(input, version, nullptr, nullptr);
        std::cout << "Verify [" << version << "] : " << message(module) << '\n';
        module.signatureCertVerify(input, version, 0, nullptr, nullptr);
        std::cout << "Certificates [" << version << "] : " << message(module) << '\n';
        WynCertNames signer;
        module.signatureCertNames(input, version, signer, nullptr, nullptr);
        std::cout << "Finger Print = \"" << utf8(signer.fingerPrint) << "\"\nSubject = \""
                  << utf8(signer.subject) << "\"\n";
        WynWString profile;
        // Takes the number of the field, while the calls above take the version. The two can
        // differ.
        module.getDigSigProfile(input, field, &profile, nullptr, nullptr);
        std::cout << utf8(profile);
    }
}

// The four words are the key file, its password, the input and the output.
int sign(const WynModule& module, char** words) {
    const auto text = [](const std::string& bytes) {
        WynWString result;
        result.setUTF8(bytes.data(), bytes.size());
        return result;
    };
    WynCertInfo signer;
    signer.certDefine.filePath = text(words[0]);
    signer.certDefine.pkcs12Passwd = text(words[1]);
    WynSignInfo settings;
    settings.signType = 3;
    settings.appearanceType = 0;
    settings.sigField.name = u"Signature1";
    // Room for two buffers of 65536 bytes each, the first half for the input and the second for
    // the output. It is declared before the streams, so it outlives them: the output still flushes
    // from it when it is destroyed.
    std::vector<char> room(2 << 16);  // without it, libc++ reads and writes files in pieces of 4 kB
    std::ifstream input;
    std::ofstream output;
    // Must come before open, since libstdc++ ignores a buffer that is set on an open file.
    input.rdbuf()->pubsetbuf(room.data(), 1 << 16);
    output.rdbuf()->pubsetbuf(room.data() + (1 << 16), 1 << 16);
    input.open(words[2], std::ios::binary);
    output.open(words[3], std::ios::binary);
    return module.addDigSig(input, output, WynOutputInfo(), 0, nullptr, nullptr, &settings, &signer, 0);
}

int protect(const WynModule& module, const char* source, const char* target) {
    WynOutputInfo protection;
    protection.encryptionType = 1;
    protection.setUserPasswd(password);
    std::ifstream input(source, std::ios::binary);
    std::ofstream output(target, std::ios::binary);
    // Without settings and signer, the call has only the protection to apply.
    return module.addDigSig(input, output, protection, 0, nullptr, nullptr, nullptr, nullptr, 0);
}

}  // namespace

int main(int count, char** words) {
    const WynModule module;
    const std::string command = words[1];
    if (command == "protect") {
        return protect(module, words[2], words[3]);
    }
    if (command == "sign") {
        return sign(module, words + 2);
    }
    for (int index = 2; index < count; ++index) {
        if (command == "report") {
            report(module, words[index]);
        } else {
            std::ifstream input(words[index], std::ios::binary);
            // The result is the number of versions or a negative error. So "open" goes on only for
            // documents that open and have no signature, and the first other one ends the run with
            // 1.
            if (const int code = module.getDocVersion(input, narrowPassword, nullptr); code != 0) {
                std::cout << words[index] << ": " << code << ' ' << message(module) << '\n';
                return 1;
            }
        }
    }
}
