#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace quillmark::setting {

// What the command line asks for. The three positions tell which setting of a list to show, from 0. The
// position -1 stands for the setting that is selected in the settings file.
struct StartOptions {
    std::uint32_t owner = 0;        // a window of another program; 0 is none
    std::string settingsFile = {};  // empty: the user's own
    int page = 0;
    int signPosition = -1;
    int certPosition = -1;
    int outputPosition = -1;
    bool isSecurityOff = false;  // hides the page for the security settings
    bool isImport = false;       // shows CImportDialog in place of the settings
};

// Takes the words behind the program's name. Unknown options are ignored.
StartOptions readStartOptions(std::span<const std::string> words);

}  // namespace quillmark::setting
