// When the library is loaded, it installs a handler for lack of memory: a failing operator new then throws a
// std::bad_alloc with the text "bad allocation", in the whole process. Callers rely on it.

#include <new>

namespace TrelCommon {

namespace {

class BadAllocation : public std::bad_alloc {
public:
    const char* what() const noexcept override { return "bad allocation"; }
};

[[noreturn]] void throwBadAlloc() {
    throw BadAllocation();
}

struct NewHandlerInstallation {
    std::new_handler previous = std::set_new_handler(throwBadAlloc);

    ~NewHandlerInstallation() {
        // A handler that somebody has installed later stays.
        if (std::get_new_handler() == throwBadAlloc) {
            std::set_new_handler(previous);
        }
    }
} const installation;

}  // namespace

}  // namespace TrelCommon
