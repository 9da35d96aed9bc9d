#include "platform/lateFunction.h"

#include <stdexcept>

#include "platform/runtimeLibrary.h"

namespace quillmark {

void* lateSymbol(const std::string& library, const char* name) {
    void* const symbol = findSymbol(openRuntimeLibrary(library), name);
    return symbol ? symbol : throw std::runtime_error(library + " with " + name + " is not installed");
}

}  // namespace quillmark
