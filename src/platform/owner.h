#pragma once

// Owners of the objects of C libraries, for the project's own sources; not installed.

#include <memory>

namespace quillmark {

template <auto release>
struct Release {
    template <typename T>
    void operator()(T* object) const {
        release(object);
    }
};

// For example Owner<CURL, curl_easy_cleanup>.
template <typename T, auto release>
using Owner = std::unique_ptr<T, Release<release>>;

}  // namespace quillmark
