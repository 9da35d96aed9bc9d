#pragma once

// The file that keeps the settings. Passwords in it are scrambled, which keeps them from a passing glance and
// no more: what protects them is that only the user can read the file. For the library's own sources.

#include <string>

#include "signmodule/settings/moduleSettings.h"

namespace PdfDigSigSub {

// Where the user's settings live. The cache keeps revocation lists. Both are empty when the system doesn't
// tell the user's folder.
struct SettingsPaths {
    std::string file;
    std::string cacheFolder;
};

// Makes the folders.
SettingsPaths findSettingsPaths();

enum class SettingsFile { read, missing, unusable };

// Adds what the file has to the settings; the list of directory servers is replaced in any case. An unusable
// file adds nothing, and the reason tells what is wrong with it. The warning names what doesn't count because
// it isn't understood, or is empty.
SettingsFile readSettings(const std::string& path, ModuleSettings& settings, std::string& reason,
                          std::string& warning);
// Replaces the file as a whole; false leaves the old one. What readSettings() doesn't know in the `present`
// content of the file stays.
[[nodiscard]] bool writeSettings(const std::string& path, const ModuleSettings& settings,
                                 const std::string& present);

}  // namespace PdfDigSigSub
