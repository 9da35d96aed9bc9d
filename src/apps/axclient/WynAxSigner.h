#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "apps/axclient/ClientCore.h"
#include "apps/axclient/signingLink.h"

namespace quillmark::client {

// Makes one signature for a web page. The user chooses a certificate. The page's link or the server tells
// what to sign, and the server gets the signature. A message tells the user whether this worked. The browser
// then shows the page that the server names, if any.
class WynAxSigner {
public:
    WynAxSigner(ClientUi& ui, SigningLink link);

    // Call this once only.
    void runSigning();

private:
    struct Exchange;

    void showMessage(const std::string& text, const std::string& title = "シールライトクライアント");
    void showError(const std::string& step, int code);
    void showRefusal(const Exchange& exchange, int code, std::string_view reply);

    // The steps of a signature. Each step shows the user why it failed.
    int chooseCertificate(std::span<unsigned char> der);
    bool fetchTarget(std::span<const unsigned char> certificate);
    std::optional<std::string> sendSignature(
        std::span<const unsigned char> signedData);  // returns the next page's address, which may be empty
    std::optional<std::string> post(const Exchange& exchange, std::string_view request);
    void openPage(const std::string& address);

    ClientUi& ui_;
    SigningLink link_;
    ClientCore core_;
};

// Sends the body and returns the length of the reply. A redirect to another server is a failure. Failures
// return a negative number: -1 when the address is empty, -2 when the reply is too long, otherwise a code of
// HttpWinInet in digsign/http/httpTransports.h.
int postXml(const std::string& address, std::string_view body, std::span<char> reply);

}  // namespace quillmark::client
