#include "platform/fileShortage.h"

#include <cerrno>

namespace quillmark {

namespace {

thread_local unsigned failures = 0;

}  // namespace

void FileShortage::note() {
    if (errno == EMFILE || errno == ENFILE) {
        ++failures;
    }
}

unsigned FileShortage::count() {
    return failures;
}

}  // namespace quillmark
