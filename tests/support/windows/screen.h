#pragma once

#include <QProcess>
#include <string>

#include "support/environmentVariable.h"

// A screen that nobody sees, for programs that a test starts. A dialog takes the focus when it opens. When it
// closes, no window manager gives the focus back to another window. Call focus() for that.
class Screen {
public:
    Screen();  // throws when no screen can be started
    ~Screen();
    Screen(const Screen&) = delete;
    Screen& operator=(const Screen&) = delete;

    // Waits for a window with this title, and returns its number.
    static std::string window(const std::string& title);
    // Waits until no other window is left, and then gives the focus to this window.
    static void focus(const std::string& window);
    // press() presses the keys one after the other. An element can also be a combination such as "alt+a".
    // type() types a text. The window that has the focus gets the keys and the text.
    static void press(const std::vector<std::string>& keys);
    static void type(const std::string& text);

private:
    static QProcess& start(QProcess& server);

    QProcess server_;
    EnvironmentVariable display_;
    EnvironmentVariable platform_{"QT_QPA_PLATFORM", "xcb"};
};
