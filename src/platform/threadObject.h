#pragma once

// For the project's own sources; not installed.

namespace quillmark {

// Returns an object that each thread has for itself, and that `make` makes at the first call on a thread.
// Each `make` stands for another object. Unlike a thread_local object, it can be used until the process has
// ended: static objects may still sign in their destructors, when the main thread has destroyed its
// thread_local objects.
template <typename Make>
auto& threadObject(Make make) {
    using Object = decltype(make());
    thread_local Object* object = nullptr;
    struct Cleaner {
        ~Cleaner() {
            delete object;
            object = nullptr;
        }
    };
    if (!object) {
        [[maybe_unused]] thread_local Cleaner atEnd;
        object = new Object(make());
    }
    return *object;
}

}  // namespace quillmark
