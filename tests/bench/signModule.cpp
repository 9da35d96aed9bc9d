// Signs as SignInJava.java does, but from C++. The arguments are KEY.p12 PASSWORD IN OUT ROUNDS [THREADS].
// Prints the median time of a signature in milliseconds. With THREADS, each thread signs ROUNDS times into a
// file of its own, and the program prints the signatures per second. With THREADS, the root of the signer's
// certificate must also be trusted. The environment variable QUILLMARK_STORE names the folder of the user's
// certificates, which has the roots that the user trusts.
#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <thread>
#include <vector>

#include "signmodule/api/WynModule.h"

using namespace PdfDigSigSub;

namespace {

using Clock = std::chrono::steady_clock;

WynWString text(const std::string& bytes) {
    return std::u16string(bytes.begin(), bytes.end()).c_str();
}

double millisecondsSince(Clock::time_point start) {
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

void sign(char** words, const std::string& target, unsigned int flags) {
    WynCertInfo signer;
    signer.certDefine.filePath = text(words[1]);
    signer.certDefine.pkcs12Passwd = text(words[2]);
    WynSignInfo sign;
    sign.signType = 3;
    sign.appearanceType = 0;
    sign.sigField.name = u"Signature1";
    const WynModule module;
    std::ifstream input(words[3], std::ios::binary);
    std::ofstream output(target, std::ios::binary);
    if (module.addDigSig(input, output, WynOutputInfo(), 0, nullptr, nullptr, &sign, &signer, flags) != 0) {
        module.getErrorMessage().getUTF8(std::cerr);
        std::exit(1);
    }
}

}  // namespace

int main(int count, char** words) {
    std::vector<double> times(std::strtoul(words[5], nullptr, 10));
    if (count > 6) {
        std::vector<std::jthread> threads(std::strtoul(words[6], nullptr, 10));
        const auto start = Clock::now();
        for (std::size_t index = 0; index < threads.size(); ++index) {
            threads[index] = std::jthread([&, target = words[4] + std::to_string(index)] {
                std::ranges::for_each(times, [&](double) { sign(words, target, WYN_VERIFY_TRUST); });
            });
        }
        const auto signatures = static_cast<double>(threads.size() * times.size());
        threads.clear();
        std::cout << 1000 * signatures / millisecondsSince(start) << '\n';
        return 0;
    }
    for (double& time : times) {
        const auto start = Clock::now();
        sign(words, words[4], 0);
        time = millisecondsSince(start);
    }
    std::nth_element(times.begin(), times.begin() + static_cast<std::ptrdiff_t>(times.size() / 2),
                     times.end());
    std::cout << times[times.size() / 2] << '\n';
}
