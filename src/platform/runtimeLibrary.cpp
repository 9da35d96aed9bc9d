/*
 * Loads shared libraries through dlopen() and finds the folders of those already loaded. Loading
 * and searching by name expand a short name in the same way, so both mean the same file. The
 * folder functions resolve links with canonical() and turn its errors into an empty text.
 */
#include "platform/runtimeLibrary.h"

#include <dlfcn.h>
#include <link.h>

#include <filesystem>

namespace quillmark {

namespace {

std::string fileNameOf(const std::string& name) {
    // "X" becomes libX.so, while libX.so.3 and ./X stay as they are.
    const bool bare = name.find('/') == std::string::npos && !name.ends_with(".so") &&
                      name.find(".so.") == std::string::npos;
    return bare ? "lib" + name + ".so" : name;
}

}  // namespace

void* openRuntimeLibrary(const std::string& name) {
    if (name.empty()) {  // with an empty name, dlopen() would return the program itself
        return nullptr;
    }
    // RTLD_NOW makes a library with unresolved functions fail here instead of at a later call.
    return dlopen(fileNameOf(name).c_str(), RTLD_NOW | RTLD_LOCAL);
}

void* findSymbol(void* library, const char* name) {
    return library ? dlsym(library, name) : nullptr;
}

void closeRuntimeLibrary(void* library) {
    if (library) {
        dlclose(library);
    }
}

std::string folderOfLoadedLibrary(const std::string& name) {
    struct Search {
        std::string fileName;
        std::filesystem::path found;
    } search{fileNameOf(name), {}};
    dl_iterate_phdr(
        [](dl_phdr_info* info, std::size_t, void* data) {
            auto& wanted = *static_cast<Search*>(data);
            const std::filesystem::path path = info->dlpi_name;
            // Returning 0 goes on to the next library, and 1 ends the search. A name without a
            // folder is skipped, since canonical() would look for it in the current folder.
            if (path.filename() != wanted.fileName || !path.has_parent_path()) {
                return 0;
            }
            wanted.found = path;
            return 1;
        },
        &search);
    std::error_code error;
    // Without a match the path is empty, which canonical() reports as an error.
    const std::filesystem::path file = std::filesystem::canonical(search.found, error);
    return error ? std::string() : file.parent_path().string();
}

std::string folderOfModule(const void* address) {
    std::filesystem::path file = "/proc/self/exe";
    Dl_info info{};
    link_map* module = nullptr;
    // When the address is in the program itself, the name is empty, and `file` stays as it is.
    if (address && dladdr1(address, &info, reinterpret_cast<void**>(&module), RTLD_DL_LINKMAP) && module &&
        *module->l_name) {
        file = module->l_name;
    }
    std::error_code error;
    file = std::filesystem::canonical(file, error);
    return error ? std::string() : file.parent_path().string();
}

}  // namespace quillmark
