// WynClientCmd: runs a single step of signing for a web page, with files in place of the server's messages.
#include <iostream>

#include "apps/axclient/ClientWindows.h"
#include "apps/axclient/clientCommand.h"
#include "platform/textEncoding.h"

using namespace quillmark;

int main(int count, char** words) {
    useUtf8WhenUnset();
    client::ClientWindows windows(words, QStringLiteral("WynClientCmd"), [] {
        client::printLine(std::cout, client::noCertificateText);
        std::cout.flush();
    });
    const std::vector<std::string> arguments(words + (count > 0 ? 1 : 0), words + count);
    return client::runClientCommand(arguments, std::cout, windows);
}
