#include "platform/keystore/systemRoots.h"

#include <openssl/pem.h>

#include <cstdlib>
#include <mutex>
#include <string_view>

#include "platform/cryptoErrors.h"
#include "platform/fileShortage.h"
#include "platform/keystore/encodedCertificates.h"
#include "platform/keystore/fileState.h"

namespace quillmark {

namespace {

struct RootsFile {
    FileState state;  // the file's state when it was read; empty when it couldn't be opened
    EncodedCertificates certificates;
    std::shared_ptr<const CertificateMap> all = nullptr;  // null until somebody has asked for all of them
};

// Adds each certificate of a PEM file; false when the file can't be opened.
bool read(const std::string& path, EncodedCertificates& certificates) {
    const CryptoErrorScope errors;
    const BioOwner file(BIO_new_file(path.c_str(), "rb"));
    if (!file) {
        FileShortage::note();
    }
    while (file) {
        char *name = nullptr, *header = nullptr;
        unsigned char* data = nullptr;
        long size = 0;
        if (PEM_read_bio(file.get(), &name, &header, &data, &size) == 1) {
            const std::string_view kind = name;
            if (kind == PEM_STRING_X509 || kind == PEM_STRING_X509_OLD) {
                certificates.add({reinterpret_cast<const char*>(data), static_cast<std::size_t>(size)});
            }
            OPENSSL_free(name);
            OPENSSL_free(header);
            OPENSSL_free(data);
        } else if (ERR_GET_REASON(ERR_peek_last_error()) == PEM_R_NO_START_LINE || BIO_eof(file.get())) {
            break;  // the end of the file; after any other error the next certificate may be good
        }
    }
    return file != nullptr;
}

// Calls `ask(RootsFile&)` with the certificates that the file has now. Other threads wait until the call is
// done.
template <typename Ask>
auto withRoots(Ask&& ask) {
    static std::mutex mutex;
    static auto& roots = *new std::unique_ptr<RootsFile>;

    const std::lock_guard lock(mutex);
    FileState state = stateOf(systemRootsFile());
    if (!roots || state != roots->state) {
        roots = std::make_unique<RootsFile>();
        if (read(systemRootsFile(), roots->certificates)) {
            roots->state = std::move(state);
        }
    }
    return ask(*roots);
}

}  // namespace

std::string systemRootsFile() {
    const char* const named = std::getenv("SSL_CERT_FILE");
    return named && *named ? named : "/etc/ssl/certs/ca-certificates.crt";
}

std::shared_ptr<const CertificateMap> systemRoots() {
    return withRoots([](RootsFile& roots) {
        if (!roots.all) {
            CertificateMap all;
            for (X509Owner& certificate : roots.certificates.all()) {
                const Fingerprint fingerprint = fingerprintOf(*certificate);
                all.emplace(fingerprint, std::move(certificate));
            }
            roots.all = std::make_shared<const CertificateMap>(std::move(all));
        }
        return roots.all;
    });
}

std::vector<X509Owner> systemRootsNamed(const X509_NAME& subject) {
    return withRoots([&](RootsFile& roots) { return roots.certificates.named(subject); });
}

}  // namespace quillmark
