#include "platform/lateFunction.h"

#include <mutex>
#include <set>
#include <stdexcept>

#include "platform/runtimeLibrary.h"

namespace quillmark {

namespace {

struct Missing {
    std::mutex mutex;
    std::set<std::string> libraries;
};

Missing& missing() {
    static Missing& found = *new Missing;
    return found;
}

}  // namespace

void* lateSymbol(const std::string& library, const char* name) {
    if (void* const symbol = findSymbol(openRuntimeLibrary(library), name)) {
        return symbol;
    }
    const std::lock_guard lock(missing().mutex);
    missing().libraries.insert(library);
    throw std::runtime_error(library + " with " + name + " is not installed");
}

std::string missingLibraries() {
    const std::lock_guard lock(missing().mutex);
    std::string names;
    for (const std::string& library : missing().libraries) {
        names += (names.empty() ? "" : ", ") + library;
    }
    return names;
}

}  // namespace quillmark
