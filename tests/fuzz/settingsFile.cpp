#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "signmodule/api/WynModuleImpl.h"

namespace {

// A folder for this run, which also keeps it away from the user's own settings.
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
    // What was read can be written, and is then read again.
    if (module.loadSetting(file.c_str()) == PdfDigSigSub::WYN_SUCCESS &&
        (module.save() == PdfDigSigSub::WYN_ERROR_SAVE_SETTINGS ||
         module.loadSetting(file.c_str()) != PdfDigSigSub::WYN_SUCCESS)) {
        std::abort();
    }
    return 0;
}
