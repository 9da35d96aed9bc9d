/*
 * Changes a variable for a scope: the constructor keeps the old state, where an empty optional
 * means "not set", and the destructor applies it again.
 */
#include "support/environmentVariable.h"

#include <cstdlib>

namespace {

void apply(const std::string& name, const std::optional<std::string>& value) {
    if (value) {
        setenv(name.c_str(), value->c_str(), 1);
    } else {
        unsetenv(name.c_str());
    }
}

}  // namespace

EnvironmentVariable::EnvironmentVariable(const std::string& name, const std::optional<std::string>& value)
    : name_(name) {
    // Copied first, because setenv() can invalidate this pointer.
    if (const char* old = std::getenv(name.c_str())) {
        old_ = old;
    }
    apply(name_, value);
}

EnvironmentVariable::~EnvironmentVariable() {
    apply(name_, old_);
}
