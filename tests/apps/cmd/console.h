#pragma once

#include <sstream>
#include <string>
#include <vector>

#include "apps/cmd/run.h"
#include "support/environmentVariable.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"
#include "support/userStores.h"

// Runs the program for a user who has no settings and no certificates. The user's folder is empty at first.
struct Console {
    TemporaryFolder folder;
    UserStores stores;
    EnvironmentVariable config{"XDG_CONFIG_HOME", folder.file("config")};
    EnvironmentVariable data{"XDG_DATA_HOME", folder.file("data")};
    EnvironmentVariable encoding{"PLX_MBCS_ENCODING", "UTF-8"};
    EnvironmentVariable all{"LC_ALL", std::nullopt};
    EnvironmentVariable messages{"LC_MESSAGES", std::nullopt};
    EnvironmentVariable language{"LANG", "en_US.UTF-8"};
    std::string pdf = PdfBuilder::withPages(1).build();

    std::string file(const std::string& name) const { return folder.file(name); }

    // Runs a command in this process.
    static ToolResult run(const std::vector<std::string>& words, const std::string& input = {}) {
        std::istringstream in(input);
        std::ostringstream out;
        std::ostringstream errors;
        const int code = quillmark::cmd::run(words, in, out, errors);
        return {code, out.str(), errors.str()};
    }
    // Runs a command in a new process, for tests of pipes and of the environment at the program's start.
    static ToolResult runProgram(std::vector<std::string> words, const std::string& input = {}) {
        words.insert(words.begin(), WYNCMD);
        return runTool(words, input);
    }
};
