#pragma once

// For the library's own sources.

#include <mutex>
#include <string>
#include <vector>

#include "platform/cryptoObjects.h"

namespace quillmark {

// Keeps certificates as they are encoded, because decoding takes time. Usually, a certificate is decoded when
// somebody first asks for it.
class EncodedCertificates {
public:
    bool add(std::string encoding);  // in DER; false when not even the subject can be read

    std::vector<X509Owner> named(const X509_NAME& subject);  // those with this subject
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
