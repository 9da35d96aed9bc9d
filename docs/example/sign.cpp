// Signs a PDF file and verifies the result: sign KEY.p12 PASSWORD IN.pdf OUT.pdf
// The signer's authority must be trusted; docs/certificate-stores.md tells how.
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <sstream>

#include "signmodule/api/WynModule.h"

using namespace PdfDigSigSub;

namespace {

WynWString fromUtf8(const char* text) {
    WynWString result;
    result.setUTF8(text, std::strlen(text));
    return result;
}

int fail(const WynModule& module) {
    module.getErrorMessage().getUTF8(std::cerr);
    std::cerr << '\n';
    return 1;
}

}  // namespace

int main(int count, char** words) {
    if (count != 5) {
        std::cerr << "usage: sign KEY.p12 PASSWORD IN.pdf OUT.pdf\n";
        return 2;
    }
    // Texts such as passwords are in UTF-8, unless the user has chosen another encoding.
    setenv("PLX_MBCS_ENCODING", "UTF-8", 0);

    WynSignInfo sign;
    sign.signType = 3;  // with SHA-256
    sign.addCert = 1;   // the signer's chain goes into the signature
    sign.reason = u"I agree";
    // A name that the document doesn't have yet.
    sign.sigField.name = fromUtf8(("Signature" + std::to_string(std::time(nullptr))).c_str());
    sign.sigField.ax = 300;
    sign.sigField.ay = 60;
    sign.sigField.bx = 540;
    sign.sigField.by = 130;
    WynCertInfo signer;
    signer.certDefine.filePath = fromUtf8(words[1]);
    signer.certDefine.pkcs12Passwd = fromUtf8(words[2]);

    const WynModule module;
    std::ifstream input(words[3], std::ios::binary);
    std::stringstream document;  // written to a file only when all went well
    if (module.addDigSig(input, document, WynOutputInfo(), 0, nullptr, nullptr, &sign, &signer,
                         WYN_VERIFY_TRUST) != WYN_SUCCESS) {
        return fail(module);
    }

    // The oldest signature has the number 1, so the number of signatures is also the number of the newest
    // one. After each call, getErrorMessage() has the text for its result.
    const int newest = module.getDocVersion(document, nullptr, nullptr);
    if (module.signatureVerify(document, newest, nullptr, nullptr) != WYN_VERIFY_VALID ||
        module.signatureCertVerify(document, newest, WYN_VERIFY_TRUST, nullptr, nullptr) != WYN_CERT_VALID) {
        return fail(module);
    }

    // An older file stays until all of the new one has arrived: it may be the document that was signed. Only
    // a device, such as /dev/null, is written directly.
    const std::string file = document.str(), path = words[4];
    std::error_code error;
    const std::string place = path + (std::filesystem::is_other(path, error) ? "" : ".new");
    std::ofstream output(place, std::ios::binary);
    output.write(file.data(), static_cast<std::streamsize>(file.size()));
    output.close();
    if (!output || (place != path && std::rename(place.c_str(), path.c_str()) != 0)) {
        std::cerr << "cannot write " << path << '\n';  // the disk is full, for example
        if (place != path) {
            std::filesystem::remove(place, error);
        }
        return 1;
    }
    std::cout << "signed and valid\n";
}
