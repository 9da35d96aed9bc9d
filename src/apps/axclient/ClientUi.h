#pragma once

#include <functional>
#include <string>
#include <vector>

namespace quillmark::client {

// A certificate as the user sees it. The names in it were written by strangers, and may hold anything.
struct OfferedCertificate {
    std::string issuedTo{};
    std::string issuedBy{};
    std::string notAfter{};  // YYYYMMDDHHMMSSZ, or empty when the certificate has no valid date
    bool hasKey = false;
    std::string line{};  // all of the above, for a plain list
    std::string details{};
};

struct CertificateQuestion {
    std::string prompt{};
    std::vector<OfferedCertificate> offered{};
    bool wantsPlainList = false;  // shows the `line` of each certificate instead of a table
};

// The interface through which WynAxClient and WynClientCmd talk to the user. Tests implement this interface
// to give the user's answers. Texts are UTF-8, "\r\n" ends a line, and nothing in the texts is markup.
class ClientUi {
public:
    virtual ~ClientUi() = default;

    // Returns when the user has closed the message.
    virtual void showMessage(const std::string& text, const std::string& title) = 0;

    // chooseCertificate() returns the position of the chosen certificate, or an Answer. After hasImported,
    // the store has new certificates, and the caller asks again. A list is forgotten when the user does
    // nothing for three minutes.
    enum Answer { cancelled = -1, nothingToChoose = -2, noWindow = -3, hasImported = -4, forgotten = -5 };
    virtual int chooseCertificate(const CertificateQuestion& question) = 0;

    // Does some work that may take minutes. Shows the text when it does take a while. When the user closes
    // the text, calls `whenClosed` at once. The work goes on to its end all the same.
    virtual void wait(const std::string& text, const std::function<void()>& work,
                      const std::function<void()>& whenClosed) = 0;

    // Shows a web page. Returns false when the desktop has no program that shows web pages.
    virtual bool openAddress(const std::string& address) = 0;
};

}  // namespace quillmark::client
