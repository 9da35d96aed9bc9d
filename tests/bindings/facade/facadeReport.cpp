// The facade's side of tests/bindings/agreementTest.py, which tells what the commands print.
#include <fstream>
#include <iostream>
#include <string>

#include "bindings/facade/WynModule.h"

using namespace PdfDigSig;

namespace {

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
    const int versions = module.getDocVersion(input, nullptr, nullptr);
    WynNamesSet names;
    module.getFieldNames(input, names, nullptr, nullptr);
    for (int version = 1; version <= versions; ++version) {
        const int field = module.getFieldNum(input, version, nullptr, nullptr);
        std::cout << "  " << version << "  (" << field << ")  \"" << utf8(names[field - 1]) << "\"\n";
        module.signatureVerify(input, version, nullptr, nullptr);
        std::cout << "Verify [" << version << "] : " << message(module) << '\n';
        module.signatureCertVerify(input, version, 0, nullptr, nullptr);
        std::cout << "Certificates [" << version << "] : " << message(module) << '\n';
        WynCertNames signer;
        module.signatureCertNames(input, version, signer, nullptr, nullptr);
        std::cout << "Finger Print = \"" << utf8(signer.fingerPrint) << "\"\nSubject = \""
                  << utf8(signer.subject) << "\"\n";
        WynWString profile;
        module.getDigSigProfile(input, field, &profile, nullptr, nullptr);
        std::cout << utf8(profile);
    }
}

int protect(const WynModule& module, const char* source, const char* target) {
    WynOutputInfo protection;
    protection.encryptionType = 1;
    protection.setUserPasswd(password);
    std::ifstream input(source, std::ios::binary);
    std::ofstream output(target, std::ios::binary);
    return module.addDigSig(input, output, protection, 0, nullptr, nullptr, nullptr, nullptr, 0);
}

}  // namespace

int main(int count, char** words) {
    const WynModule module;
    const std::string command = words[1];
    if (command == "protect") {
        return protect(module, words[2], words[3]);
    }
    for (int index = 2; index < count; ++index) {
        if (command == "report") {
            report(module, words[index]);
        } else {
            std::ifstream input(words[index], std::ios::binary);
            if (const int code = module.getDocVersion(input, narrowPassword, nullptr); code != 0) {
                std::cout << words[index] << ": " << code << ' ' << message(module) << '\n';
                return 1;
            }
        }
    }
}
