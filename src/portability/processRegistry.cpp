#include <cstdlib>
#include <mutex>
#include <string>

#include "platform/paths.h"
#include "platform/runtimeLibrary.h"
#include "portability/charsetRegistry.h"

// The one registry of the process and the folder that it is made from.

namespace quillmark {

namespace {

std::mutex chosenFolderMutex;

std::string& chosenFolder() {
    static auto* folder = new std::string;  // outlives threads that are still converting at exit
    return *folder;
}

std::string findTableFolder() {
    {
        const std::lock_guard lock(chosenFolderMutex);
        if (isFolder(chosenFolder())) {
            return chosenFolder();
        }
    }
    static const char address = 0;
    // The first is for tables that somebody put there himself, the second is what the build makes.
    for (const char* name : {"/base2", "/QuillMark/charsets"}) {
        const std::string beside = folderOfModule(&address) + name;
        if (isFolder(beside)) {
            return beside;
        }
    }
    if (const char* first = std::getenv("PLX2_KVL_TBLPATH"); first && isFolder(first)) {
        const std::string value = first;
        return value.substr(0, value.find(';'));
    }
    const char* second = std::getenv("PLX_KVL_TBLPATH");
    return second ? second : "";
}

}  // namespace

CharsetRegistry& processRegistry() {
    static auto* registry = [] {
        const std::string folder = findTableFolder();
        return new CharsetRegistry(folder.empty() || folder.back() == '/' ? folder : folder + "/");
    }();
    return *registry;
}

}  // namespace quillmark

void KVL_setCharsetPath(const char* folder) {
    const std::lock_guard lock(quillmark::chosenFolderMutex);
    quillmark::chosenFolder() = folder ? folder : "";
}

int startProcess() {
    quillmark::processRegistry();
    return 1;
}

// The registry's own start is never taken back, so there is nothing to release.
void endProcess() {}

int cconvLoadRule() {
    return quillmark::processRegistry().loadRules() ? 1 : 0;
}
