/*
 * Starts an Xvfb server and operates the windows on it, with one xdotool process for each command.
 * The constructor sets DISPLAY, by which xdotool finds the server, so the static methods need a
 * living Screen. A command that fails throws with its error output.
 */
#include "support/windows/screen.h"

#include <stdexcept>

#include "support/runTool.h"

static std::string run(std::vector<std::string> words) {
    words.insert(words.begin(), "xdotool");
    const ToolResult result = runTool(words);
    if (result.exitCode != 0) {
        throw std::runtime_error(words[1] + ": " + result.errors);
    }
    return result.output;
}

QProcess& Screen::start(QProcess& server) {
    server.start(QStringLiteral("Xvfb"),
                 {QStringLiteral("-displayfd"), QStringLiteral("1"), QStringLiteral("-screen"),
                  QStringLiteral("0"), QStringLiteral("1280x800x24"), QStringLiteral("-nolisten"),
                  QStringLiteral("tcp"), QStringLiteral("-noreset")});
    // With -displayfd 1, Xvfb picks a free display and writes its number to standard output once
    // it is ready.
    while (!server.canReadLine()) {
        if (!server.waitForReadyRead(20'000)) {
            throw std::runtime_error("no screen");
        }
    }
    return server;
}

// The number 99 becomes ":99".
Screen::Screen() : display_("DISPLAY", ":" + start(server_).readLine().trimmed().toStdString()) {}

Screen::~Screen() {
    server_.terminate();
    server_.waitForFinished();
}

std::string Screen::window(const std::string& title) {
    const std::string found = run({"search", "--sync", "--onlyvisible", "--name", title});
    return found.substr(0, found.find('\n'));
}

void Screen::focus(const std::string& window) {
    // The pattern "." matches any title that isn't empty, so the output equals this one number
    // only when no other such window is visible.
    while (run({"search", "--onlyvisible", "--name", "."}) != window + "\n") {
    }
    run({"windowfocus", "--sync", window});
}

void Screen::press(const std::vector<std::string>& keys) {
    std::vector<std::string> words = {"key", "--delay", "50"};
    words.insert(words.end(), keys.begin(), keys.end());
    run(words);
}

void Screen::type(const std::string& text) {
    run({"type", "--delay", "20", text});
}
