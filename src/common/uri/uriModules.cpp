#include <cstdlib>
#include <string>

#include "common/base/LxMutex.h"
#include "common/uri/LxUri.h"
#include "common/uri/uriText.h"
#include "platform/runtimeLibrary.h"

namespace TrelCommon {

namespace {

LxUri folderFromEnvironment(const char* variable) {
    if (!variable || !*variable) {
        return {};
    }
    const LxMutex lock;
    const char* value = std::getenv(variable);
    const LxUri folder(value ? UnicodeString::fromUTF8(value) : UnicodeString());
    return folder.isFileExists() ? folder : LxUri();
}

LxUri folderOfModule(const char* name) {
    std::string folder;
    if (name && *name) {
        folder = quillmark::folderOfLoadedLibrary(name);
    }
    return LxUri::fromPath(folder.empty() ? quillmark::folderOfModule(nullptr) : folder);
}

}  // namespace

LxUri LxUri::getModuleUri(const char* moduleName, const char* fileName, const char* envVariable) {
    const bool hasFileName = fileName && *fileName;
    LxUri folder = folderFromEnvironment(envVariable);
    if (folder.isEmpty()) {
        folder = folderOfModule(moduleName);
    }
    if (folder.isEmpty()) {
        // A library needs no folder: the system finds it.
        if (hasFileName && std::string_view(fileName).ends_with(".so")) {
            return LxUri(UnicodeString::fromUTF8(fileName));
        }
        folder = LxUri(u".");
    }
    if (hasFileName) {
        folder.toDirectory();
        return LxUri(folder, UnicodeString::fromUTF8(fileName));
    }
    const UnicodeString& text = folder.toString();
    const bool isRoot = text == u"/" || text.endsWith(u":/");
    return text.endsWith(u"/") && !isRoot ? LxUri(UnicodeString(text, 0, text.length() - 1)) : folder;
}

void* LxUri::loadLibrary() const {
    const std::optional<std::string> path = uriText::openablePath(text_);
    return path ? quillmark::openRuntimeLibrary(*path) : nullptr;
}

void* LxUri::getProcAddress(void* module, const char* name) {
    return quillmark::findSymbol(module, name);
}

void LxUri::freeLibrary(void* module) {
    quillmark::closeRuntimeLibrary(module);
}

}  // namespace TrelCommon
