#pragma once

// For the library's own sources.

#include <mutex>
#include <string>
#include <vector>

#include "platform/cryptoObjects.h"

namespace quillmark {

// Certificates of which only those are decoded that somebody asks for, and only once: reading is quick,
// making certificates of it takes time.
class EncodedCertificates {
public:
    bool add(std::string encoding);  // in DER; false when it is damaged

    std::vector<X509Owner> named(const X509_NAME& subject);  // whose subject is exactly this
    std::vector<X509Owner> all();

private:
    struct Entry {
        std::string encoding;
        X509NameOwner subject;
        X509Owner certificate;
    };
    static void appendTo(std::vector<X509Owner>& found, Entry& entry);

    std::mutex mutex_;
    std::vector<Entry> entries_;
};

}  // namespace quillmark
