#include <cstdlib>
#include <mutex>
#include <string>

#include "platform/paths.h"
#include "platform/runtimeLibrary.h"
#include "portability/charsetRegistry.h"

// Makes the registry of character sets that the whole process uses, and finds the folder with its tables.

namespace quillmark {

namespace {

std::mutex chosenFolderMutex;

std::string& chosenFolder() {
    static auto* folder = new std::string;  // never destroyed: threads may still convert texts at exit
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
    // The first folder is for tables that users have put there, the second has the tables that the build
    // makes.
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

// Does nothing: the registry is kept until the process ends.
void endProcess() {}

int cconvLoadRule() {
    return quillmark::processRegistry().loadRules() ? 1 : 0;
}
