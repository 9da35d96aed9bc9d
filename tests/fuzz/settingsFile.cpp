#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "signmodule/api/WynModuleImpl.h"

namespace {

// A folder for this run. The module looks here for the user's settings, so that the real ones stay as they
// are.
struct Folder {
    Folder() { setenv("XDG_CONFIG_HOME", path.c_str(), 1); }
    ~Folder() { std::filesystem::remove_all(path); }
    std::string path = std::filesystem::temp_directory_path() / ("settings" + std::to_string(getpid()));
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* input, std::size_t size) {
    static const Folder folder;
    PdfDigSigSub::WynModuleImpl module;
    module.load();
    const std::string file = folder.path + "/settings.xml";
    std::ofstream(file).write(reinterpret_cast<const char*>(input), static_cast<std::streamsize>(size));
    // Settings that could be read must be written without an error, and then be read again.
    if (module.loadSetting(file.c_str()) == PdfDigSigSub::WYN_SUCCESS &&
        (module.save() == PdfDigSigSub::WYN_ERROR_SAVE_SETTINGS ||
         module.loadSetting(file.c_str()) != PdfDigSigSub::WYN_SUCCESS)) {
        std::abort();
    }
    return 0;
}
