#pragma once

#include <QString>
#include <chrono>
#include <functional>
#include <memory>
#include <string>

#include "apps/axclient/ClientUi.h"

class QWidget;

namespace quillmark::certui {
class WindowedProgram;
}

namespace quillmark::client {

// Shows messages and dialogs on the user's screen. Qt is started when the first window is needed, because the
// console program WynClientCmd usually needs no window.
class ClientWindows : public ClientUi {
public:
    // Takes the same arguments as WindowedProgram.
    ClientWindows(char** words, QString name, std::function<void()> unreachable = {});
    ~ClientWindows() override;

    void showMessage(const std::string& text, const std::string& title) override;
    int chooseCertificate(const CertificateQuestion& question) override;
    void wait(const std::string& text, const std::function<void()>& work,
              const std::function<void()>& whenClosed) override;
    bool openAddress(const std::string& address) override;

    // The list of certificates closes when the user does nothing for this time.
    std::chrono::milliseconds patience = std::chrono::minutes(3);

private:
    void start();

    char** words_;
    QString name_;
    std::function<void()> unreachable_;
    std::unique_ptr<certui::WindowedProgram> program_;
};

// Shows a short text in a message box, and a long text in a window that scrolls. The text may come from a
// stranger, so nothing in it counts as markup.
void showText(QWidget* owner, const std::string& text, const QString& title);

// Returns the text with invisible characters inside long words, for example inside the name of a host. A
// window can break a line at these characters.
QString wrappable(const std::string& text);

}  // namespace quillmark::client
