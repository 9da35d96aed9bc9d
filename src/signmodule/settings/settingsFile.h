#pragma once

// The file that keeps the settings. Passwords in the file are scrambled, not encrypted. They are safe only as
// long as nobody but the user can read the file. For the library's own sources.

#include <string>

#include "signmodule/settings/moduleSettings.h"

namespace PdfDigSigSub {

// The places of the user's settings, and of the cache, which keeps revocation lists. Both are empty when the
// system doesn't tell the user's folder.
struct SettingsPaths {
    std::string file;
    std::string cacheFolder;
};

// Finds the places. Creates their folders, unless the folder above the user's configuration folder (mostly
// the home folder) is missing.
SettingsPaths findSettingsPaths();

enum class SettingsFile { read, missing, unusable };

// Adds the settings in the file to `settings`. The list of directory servers is replaced in any case. An
// unusable file adds nothing, and `reason` tells what is wrong with the file, without a full stop: its name
// may follow. `warning` names the parts of the file that aren't understood and were ignored; mostly it is
// empty.
SettingsFile readSettings(const std::string& path, ModuleSettings& settings, std::string& reason,
                          std::string& warning);
// Replaces the file as a whole. Returns false on failure, and the old file then stays. `present` is the
// file's present content. Its attributes and elements that readSettings() doesn't know are written again,
// unless they belong to a deleted setting or to an XML namespace.
[[nodiscard]] bool writeSettings(const std::string& path, const ModuleSettings& settings,
                                 const std::string& present);

}  // namespace PdfDigSigSub
