#include "platform/keystore/systemRoots.h"

#include <openssl/err.h>
#include <openssl/pem.h>
#include <sys/stat.h>

#include <cstdlib>
#include <mutex>
#include <string>
#include <tuple>

namespace quillmark {

namespace {

// What tells one state of a file from another.
using FileState = std::tuple<std::string, dev_t, ino_t, off_t, std::int64_t, std::int64_t>;

FileState stateOf(const std::string& path) {
    struct stat status {};
    if (stat(path.c_str(), &status) != 0) {
        return {path, 0, 0, 0, 0, 0};
    }
    return {path,           status.st_dev,         status.st_ino,
            status.st_size, status.st_mtim.tv_sec, status.st_mtim.tv_nsec};
}

CertificateMap readRoots(const std::string& path) {
    CertificateMap roots;
    const BioOwner file(BIO_new_file(path.c_str(), "rb"));
    const auto noPassword = [](char*, int, int, void*) { return -1; };
    ERR_set_mark();
    while (file) {
        if (X509Owner certificate{PEM_read_bio_X509(file.get(), nullptr, noPassword, nullptr)}) {
            const Fingerprint fingerprint = fingerprintOf(*certificate);
            roots.emplace(fingerprint, std::move(certificate));
        } else if (ERR_GET_REASON(ERR_peek_last_error()) == PEM_R_NO_START_LINE || BIO_eof(file.get())) {
            break;  // the end; after any other error the next certificate may be sound
        }
    }
    ERR_pop_to_mark();
    return roots;
}

}  // namespace

std::shared_ptr<const CertificateMap> systemRoots() {
    static std::mutex mutex;
    static FileState known;
    static std::shared_ptr<const CertificateMap> roots;

    const char* named = std::getenv("SSL_CERT_FILE");
    const std::string path = named && *named ? named : "/etc/ssl/certs/ca-certificates.crt";
    const std::lock_guard lock(mutex);
    if (FileState state = stateOf(path); !roots || state != known) {
        roots = std::make_shared<const CertificateMap>(readRoots(path));
        known = std::move(state);
    }
    return roots;
}

}  // namespace quillmark
