#include "platform/runtimeLibrary.h"

#include <dlfcn.h>

#include <filesystem>

namespace quillmark {

void* openRuntimeLibrary(const std::string& name) {
    if (name.empty()) {  // dlopen would give the program itself
        return nullptr;
    }
    const bool bare = name.find('/') == std::string::npos && name.find(".so") == std::string::npos;
    return dlopen((bare ? "lib" + name + ".so" : name).c_str(), RTLD_NOW | RTLD_LOCAL);
}

void* findSymbol(void* library, const char* name) {
    return library ? dlsym(library, name) : nullptr;
}

void closeRuntimeLibrary(void* library) {
    if (library) {
        dlclose(library);
    }
}

std::string folderOfModule(const void* address) {
    std::error_code error;
    std::filesystem::path file = "/proc/self/exe";
    Dl_info info{};
    // The main program's own name may be relative to a folder that is no longer the current one.
    if (address && dladdr(address, &info) && info.dli_fname && info.dli_fname[0] == '/') {
        file = info.dli_fname;
    }
    file = std::filesystem::canonical(file, error);
    return error ? std::string() : file.parent_path().string();
}

}  // namespace quillmark
