#include "platform/keystore/systemRoots.h"

#include <openssl/err.h>
#include <openssl/pem.h>
#include <sys/stat.h>

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <mutex>
#include <string>
#include <string_view>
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

// The DER of each certificate in a PEM file. Reading is quick, only making certificates of it takes time.
std::vector<std::string> readEncodings(const std::string& path) {
    std::vector<std::string> encodings;
    const BioOwner file(BIO_new_file(path.c_str(), "rb"));
    ERR_set_mark();
    while (file) {
        char *name = nullptr, *header = nullptr;
        unsigned char* data = nullptr;
        long size = 0;
        if (PEM_read_bio(file.get(), &name, &header, &data, &size) == 1) {
            const std::string_view kind = name;
            if (kind == PEM_STRING_X509 || kind == PEM_STRING_X509_OLD) {
                encodings.emplace_back(reinterpret_cast<const char*>(data), static_cast<std::size_t>(size));
            }
            OPENSSL_free(name);
            OPENSSL_free(header);
            OPENSSL_free(data);
        } else if (ERR_GET_REASON(ERR_peek_last_error()) == PEM_R_NO_START_LINE || BIO_eof(file.get())) {
            break;  // the end; after any other error the next certificate may be sound
        }
    }
    ERR_pop_to_mark();
    return encodings;
}

X509Owner parse(const std::string& encoding) {
    const auto* start = reinterpret_cast<const unsigned char*>(encoding.data());
    return X509Owner(d2i_X509(nullptr, &start, static_cast<long>(encoding.size())));
}

// The sixth element of what an authority signs, which stands behind the version, the serial number, the
// algorithm, the issuer and the dates. Null when the encoding isn't that of such a certificate.
X509NameOwner subjectIn(const std::string& encoding) {
    const auto* at = reinterpret_cast<const unsigned char*>(encoding.data());
    const unsigned char* const end = at + encoding.size();
    const auto open = [&](long& size) {
        int tag = 0, kind = 0;
        return at < end && !(ASN1_get_object(&at, &size, &tag, &kind, end - at) & 0x80);
    };
    long size = 0;
    if (!open(size) || !open(size)) {
        return nullptr;
    }
    for (int passed = 0; passed < 5; ++passed) {
        if (!open(size)) {
            return nullptr;
        }
        at += size;
    }
    return X509NameOwner(d2i_X509_NAME(nullptr, &at, end - at));
}

class RootsFile {
public:
    explicit RootsFile(const std::string& path) : encodings_(readEncodings(path)) {}

    std::shared_ptr<const CertificateMap> all() {
        if (!all_) {
            CertificateMap roots;
            for (const std::string& encoding : encodings_) {
                if (X509Owner certificate = parse(encoding)) {
                    const Fingerprint fingerprint = fingerprintOf(*certificate);
                    roots.emplace(fingerprint, std::move(certificate));
                }
            }
            all_ = std::make_shared<const CertificateMap>(std::move(roots));
        }
        return all_;
    }

    std::vector<X509Owner> named(const X509_NAME& subject) {
        if (names_.empty()) {
            std::ranges::transform(encodings_, std::back_inserter(names_), subjectIn);
        }
        std::vector<X509Owner> found;
        for (std::size_t index = 0; index < encodings_.size(); ++index) {
            const X509_NAME* const name = names_[index].get();
            if (!name || X509_NAME_cmp(name, &subject) == 0) {
                if (X509Owner root = parse(encodings_[index]);
                    root && X509_NAME_cmp(X509_get_subject_name(root.get()), &subject) == 0) {
                    found.push_back(std::move(root));
                }
            }
        }
        return found;
    }

private:
    std::vector<std::string> encodings_;
    std::vector<X509NameOwner> names_;  // of their subjects, once somebody has asked by name
    std::shared_ptr<const CertificateMap> all_;
};

// `ask(RootsFile&)`, one thread at a time.
template <typename Ask>
auto withRoots(Ask&& ask) {
    static std::mutex mutex;
    static FileState known;
    static std::unique_ptr<RootsFile> roots;

    const std::string path = systemRootsFile();
    const std::lock_guard lock(mutex);
    if (FileState state = stateOf(path); !roots || state != known) {
        roots = std::make_unique<RootsFile>(path);
        known = std::move(state);
    }
    return ask(*roots);
}

}  // namespace

std::string systemRootsFile() {
    const char* const named = std::getenv("SSL_CERT_FILE");
    return named && *named ? named : "/etc/ssl/certs/ca-certificates.crt";
}

std::shared_ptr<const CertificateMap> systemRoots() {
    return withRoots([](RootsFile& roots) { return roots.all(); });
}

std::vector<X509Owner> systemRootsNamed(const X509_NAME& subject) {
    return withRoots([&](RootsFile& roots) { return roots.named(subject); });
}

}  // namespace quillmark
