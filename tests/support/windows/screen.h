#pragma once

#include <QProcess>
#include <string>

#include "support/environmentVariable.h"

// A screen that nobody sees, for programs that a test starts. It has no window manager: dialogs take the
// focus by themselves.
class Screen {
public:
    Screen();  // throws when no screen can be started
    ~Screen();
    Screen(const Screen&) = delete;
    Screen& operator=(const Screen&) = delete;

    // Waits for a window with this title, and returns its number.
    static std::string window(const std::string& title);
    // Gives the focus to a window, as a window manager does when a dialog has closed. Waits until no other
    // window is left.
    static void focus(const std::string& window);
    // Presses keys one after the other, as in "alt+a", or types a text into whatever has the focus.
    static void press(const std::vector<std::string>& keys);
    static void type(const std::string& text);

private:
    static QProcess& start(QProcess& server);

    QProcess server_;
    EnvironmentVariable display_;
    EnvironmentVariable platform_{"QT_QPA_PLATFORM", "xcb"};
};
