#pragma once

// For the library's own sources.

#include <mutex>
#include <string>
#include <vector>

#include "platform/cryptoObjects.h"

namespace quillmark {

// Keeps certificates as they are encoded, and decodes only those that somebody asks for, once each: reading a
// file is quick, decoding takes time.
class EncodedCertificates {
public:
    bool add(std::string encoding);  // in DER; false when it is damaged

    std::vector<X509Owner> named(const X509_NAME& subject);  // those with exactly this subject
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
