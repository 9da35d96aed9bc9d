// While the library is loaded, a failing operator new throws a std::bad_alloc with a text of its own.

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
        // Somebody who installed theirs after ours keeps it.
        if (std::get_new_handler() == throwBadAlloc) {
            std::set_new_handler(previous);
        }
    }
} const installation;

}  // namespace

}  // namespace TrelCommon
