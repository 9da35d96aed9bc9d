#pragma once

#include <string>
#include <vector>

namespace quillmark::client {

// A certificate as the user sees it. The names in it were written by strangers, and may hold anything.
struct OfferedCertificate {
    std::string issuedTo{};
    std::string issuedBy{};
    std::string notAfter{};  // YYYYMMDDHHMMSSZ
    std::string line{};      // all of the above, for a plain list
    std::string details{};
};

struct CertificateQuestion {
    std::string prompt{};
    std::vector<OfferedCertificate> offered{};
    bool wantsPlainList = false;  // the clients' own dialog in place of the one that all programs share
};

// All that the clients need of the user's screen, so that tests can play the user. Texts are UTF-8, "\r\n"
// ends a line, and nothing in them is markup.
class ClientUi {
public:
    virtual ~ClientUi() = default;

    // Returns when the user has closed the message.
    virtual void showMessage(const std::string& text, const std::string& title) = 0;

    // chooseCertificate() returns the position of the chosen certificate, or one of these.
    enum Answer { cancelled = -1, nothingToChoose = -2, noWindow = -3 };
    virtual int chooseCertificate(const CertificateQuestion& question) = 0;

    // Shows a web page. Returns false when the desktop has no program that shows web pages.
    virtual bool openAddress(const std::string& address) = 0;
};

}  // namespace quillmark::client
