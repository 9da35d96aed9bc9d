/*
 * Keeps DER certificates in a list and reads just the subject of each when it is added, if that
 * works. A search compares these subjects and decodes the matches that aren't decoded yet. The
 * decoded certificate stays in its entry, guarded by the mutex, so that the next search reuses it.
 * add() takes no lock, so adding must be finished before other threads use the object.
 */
#include "platform/keystore/encodedCertificates.h"

#include "platform/cryptoErrors.h"

namespace quillmark {

namespace {

X509Owner parse(const std::string& encoding) {
    const CryptoErrorScope errors;
    const auto* start = reinterpret_cast<const unsigned char*>(encoding.data());
    return X509Owner(d2i_X509(nullptr, &start, static_cast<long>(encoding.size())));
}

// Finds the subject without decoding the whole certificate. The subject stands behind the version (which the
// oldest certificates lack), the serial number, the algorithm, the issuer and the dates. Returns null when no
// subject is found there.
X509NameOwner subjectIn(const std::string& encoding) {
    const CryptoErrorScope errors;
    const auto* at = reinterpret_cast<const unsigned char*>(encoding.data());
    const unsigned char* const end = at + encoding.size();
    long size = 0;
    int tag = 0, kind = 0;
    const auto open = [&] {
        return at < end && !(ASN1_get_object(&at, &size, &tag, &kind, end - at) & 0x80);
    };
    // Enters the certificate, then its signed part, then the first field there. ASN1_get_object()
    // moves `at` behind the header and reports a length that passes the end, so skipping by `size`
    // stays inside the text.
    if (!open() || !open() || !open()) {
        return nullptr;
    }
    // With a version, five fields are skipped, otherwise four. The last round opens nothing,
    // because d2i_X509_NAME() needs the subject's own header.
    for (int left = kind == V_ASN1_CONTEXT_SPECIFIC ? 5 : 4; left > 0; --left) {
        at += size;
        if (left > 1 && !open()) {
            return nullptr;
        }
    }
    return X509NameOwner(d2i_X509_NAME(nullptr, &at, end - at));
}

}  // namespace

bool EncodedCertificates::add(std::string encoding) {
    Entry entry{std::move(encoding), nullptr, nullptr};
    entry.subject = subjectIn(entry.encoding);
    if (!entry.subject) {  // the encoding is unusual, or damaged
        entry.certificate = parse(entry.encoding);
        if (!entry.certificate) {
            return false;
        }
        entry.subject.reset(X509_NAME_dup(X509_get_subject_name(entry.certificate.get())));
    }
    // A certificate with damage behind its subject gets in too; appendTo() leaves it out later.
    entries_.push_back(std::move(entry));
    return true;
}

void EncodedCertificates::appendTo(std::vector<X509Owner>& found, Entry& entry) {
    if (!entry.certificate) {
        entry.certificate = parse(entry.encoding);
    }
    if (entry.certificate) {
        found.push_back(shared(entry.certificate.get()));
    }
}

std::vector<X509Owner> EncodedCertificates::named(const X509_NAME& subject) {
    const std::lock_guard lock(mutex_);
    std::vector<X509Owner> found;
    for (Entry& entry : entries_) {
        if (X509_NAME_cmp(entry.subject.get(), &subject) == 0) {
            appendTo(found, entry);
        }
    }
    return found;
}

std::vector<X509Owner> EncodedCertificates::all() {
    const std::lock_guard lock(mutex_);
    std::vector<X509Owner> found;
    for (Entry& entry : entries_) {
        appendTo(found, entry);
    }
    return found;
}

}  // namespace quillmark
