// WynAxClient: the program that a browser starts for a link that asks for a signature.
#include <climits>
#include <cstdlib>
#include <iostream>

#include "apps/axclient/ClientWindows.h"
#include "apps/axclient/WynAxSigner.h"
#include "apps/axclient/registration.h"
#include "platform/textEncoding.h"

using namespace quillmark;

namespace {

// The registration functions return a text that says what failed. An empty text means success and
// exit code 0.
int report(const std::string& failure) {
    if (!failure.empty()) {
        std::cerr << failure << '\n';
    }
    return failure.empty() ? 0 : 1;
}

// realpath() allocates its result with malloc() when it gets no buffer, so free() must release it.
// A failure gives an empty path, which main() reports instead of registering it.
std::string ownPath() {
    const std::unique_ptr<char, decltype(&std::free)> path(realpath("/proc/self/exe", nullptr), std::free);
    return path ? path.get() : "";
}

}  // namespace

int main(int count, char** words) {
    useUtf8WhenUnset();
    const std::string argument = count > 1 ? words[1] : "";
    if (argument == "-register") {
        const std::string program = ownPath();
        return report(program.empty() ? "The program's own path is unknown."
                                      : client::registerProgram(program));
    }
    if (argument == "-unregister") {
        return report(client::unregisterProgram());
    }
    // The signer keeps a reference to the windows, so they must exist first. Its outcome doesn't
    // change the exit code.
    client::ClientWindows windows(words, QStringLiteral("WynAxClient"));
    client::WynAxSigner(windows, client::readSigningLink(argument)).runSigning();
    return 0;
}
