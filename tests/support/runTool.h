#pragma once

#include <chrono>
#include <string>
#include <vector>

struct ToolResult {
    int exitCode = -1;  // -1 when the program could not be started, was ended by a signal or timed out
    std::string output;
    std::string errors;
};

// Runs a program found on PATH with these arguments, without a shell. `arguments[0]` is its name.
ToolResult runTool(const std::vector<std::string>& arguments, const std::string& input = {},
                   std::chrono::seconds limit = std::chrono::seconds(60));

// A program that runs beside the test, typically a server on 127.0.0.1. The constructor waits until `port`
// accepts a connection. It throws when the program ends or the time limit passes before that. When `port` is
// 0, the constructor doesn't wait. The destructor ends exactly this process.
class BackgroundTool {
public:
    BackgroundTool(const std::vector<std::string>& arguments, int port,
                   std::chrono::seconds limit = std::chrono::seconds(20));
    ~BackgroundTool();
    BackgroundTool(const BackgroundTool&) = delete;
    BackgroundTool& operator=(const BackgroundTool&) = delete;

private:
    int process_ = -1;
};

// A port of 127.0.0.1 that was free a moment ago.
int freePort();
