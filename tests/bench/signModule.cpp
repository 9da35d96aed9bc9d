// What SignInJava.java does, from C++: KEY.p12 PASSWORD IN OUT ROUNDS. Prints the median in milliseconds.
#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <vector>

#include "signmodule/api/WynModule.h"

using namespace PdfDigSigSub;

int main(int, char** words) {
    const auto text = [](const std::string& bytes) {
        return WynWString(std::u16string(bytes.begin(), bytes.end()).c_str());
    };
    std::vector<double> times(std::strtoul(words[5], nullptr, 10));
    for (double& time : times) {
        const auto start = std::chrono::steady_clock::now();
        WynCertInfo signer;
        signer.certDefine.filePath = text(words[1]);
        signer.certDefine.pkcs12Passwd = text(words[2]);
        WynSignInfo sign;
        sign.signType = 3;
        sign.appearanceType = 0;
        sign.sigField.name = u"Signature1";
        const WynModule module;
        std::ifstream input(words[3], std::ios::binary);
        std::ofstream output(words[4], std::ios::binary);
        if (module.addDigSig(input, output, WynOutputInfo(), 0, nullptr, nullptr, &sign, &signer, 0) != 0) {
            module.getErrorMessage().getUTF8(std::cerr);
            return 1;
        }
        time = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
    }
    std::nth_element(times.begin(), times.begin() + static_cast<std::ptrdiff_t>(times.size() / 2),
                     times.end());
    std::cout << times[times.size() / 2] << '\n';
}
