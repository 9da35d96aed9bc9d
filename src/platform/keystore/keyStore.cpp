/*
 * Answers queries about one store from the files in its folder and, for trusted roots, also from
 * the system's list. Certificates are found by fingerprint, and the file in the folder is tried
 * before the system's list. Signing and decrypting both go through openKey(), which reads the key
 * from its file each time and refuses one that doesn't fit the certificate. The object itself
 * keeps only the kind and the folder, so changes to the files show at the next call.
 */
#include "platform/keystore/keyStore.h"

#include <openssl/rsa.h>
#include <unicode/unistr.h>

#include <algorithm>

#include "platform/asn1Values.h"
#include "platform/cryptoErrors.h"
#include "platform/cryptoStartup.h"
#include "platform/hexText.h"
#include "platform/keystore/storeFolder.h"
#include "platform/keystore/systemRoots.h"

namespace quillmark {

namespace {

using KeyContextOwner = CryptoOwner<EVP_PKEY_CTX, EVP_PKEY_CTX_free>;

// Joins the values in the order of the certificate, without their types: the values "Ann" and
// "Paris" give "ann, paris". The case is folded here and in findBySubject(), so both sides compare
// alike.
icu::UnicodeString foldedSubject(const X509& certificate) {
    const X509_NAME* name = X509_get_subject_name(&certificate);
    std::u16string text;
    for (int index = 0; index < X509_NAME_entry_count(name); ++index) {
        text += index > 0 ? u", " : u"";
        text += textOfAsn1(X509_NAME_ENTRY_get_data(X509_NAME_get_entry(name, index)));
    }
    return icu::UnicodeString(text.data(), static_cast<int32_t>(text.size())).foldCase();
}

const EVP_MD* digestOfType(int digestType) {
    const EVP_MD* digest = EVP_get_digestbynid(digestType);
    return digest ? digest : EVP_sha1();
}

// Calls EVP_PKEY_sign() or EVP_PKEY_decrypt() twice: the first call tells the largest size of the result, the
// second makes it.
template <auto operation>
std::optional<std::vector<unsigned char>> resultOf(EVP_PKEY_CTX* context,
                                                   std::span<const unsigned char> input) {
    std::size_t size = 0;
    if (operation(context, nullptr, &size, input.data(), input.size()) != 1) {
        return std::nullopt;
    }
    std::vector<unsigned char> result(size);
    if (operation(context, result.data(), &size, input.data(), input.size()) != 1) {
        return std::nullopt;
    }
    // The first size is only an upper limit. With a 2048-bit key it is 256 bytes, but a decrypted
    // PKCS#1 v1.5 block holds at most 245, so the rest is cut off.
    result.resize(size);
    return result;
}

}  // namespace

Fingerprint fingerprintOf(const X509& certificate) {
    Fingerprint fingerprint{};
    X509_digest(&certificate, EVP_sha1(), fingerprint.data(), nullptr);
    return fingerprint;
}

std::optional<Fingerprint> fingerprintOfHex(std::string_view digits) {
    Fingerprint fingerprint;
    const auto bytes = bytesOfHex(digits);
    // 40 digits make 20 bytes. Any other length is refused, so the copy below exactly fills the
    // array.
    if (!bytes || bytes->size() != fingerprint.size()) {
        return std::nullopt;
    }
    std::copy(bytes->begin(), bytes->end(), fingerprint.begin());
    return fingerprint;
}

// The folder is chosen once. A later change of QUILLMARK_STORE doesn't move this object, whereas
// the pass phrase is looked up whenever a key file needs it.
KeyStore::KeyStore(StoreKind kind) : kind_(kind), folder_(storeFolder(kind)) {
    startCrypto();
}

bool KeyStore::isReadable() const {
    return folder_.empty() || isReadableFolder(folder_);
}

std::vector<X509Owner> KeyStore::list() const {
    std::vector<X509Owner> found;
    std::vector<Fingerprint> own = listCertificateFiles(folder_);
    if (kind_ == StoreKind::personal) {
        // Only the key file's existence counts here; the key may still fail to open. Within both
        // groups the order by fingerprint stays.
        std::stable_partition(  // clang 14 can't compile std::ranges::stable_partition
            own.begin(), own.end(),
            [this](const Fingerprint& fingerprint) { return hasKeyFile(folder_, fingerprint); });
    }
    for (const Fingerprint& fingerprint : own) {
        // A file that has vanished or holds another certificate is passed over, unless the
        // system's list has that fingerprint.
        if (X509Owner certificate = find(fingerprint)) {
            found.push_back(std::move(certificate));
        }
    }
    if (kind_ == StoreKind::trustedRoots) {
        for (const auto& [fingerprint, certificate] : *systemRoots()) {
            // Skips roots that the loop above has handled. The search needs `own` sorted, as
            // listCertificateFiles() returns it; the partition above disturbs that order only in
            // the personal store, which doesn't get here.
            if (!std::binary_search(own.begin(), own.end(), fingerprint)) {
                found.push_back(shared(certificate.get()));
            }
        }
    }
    return found;
}

X509Owner KeyStore::find(const Fingerprint& fingerprint) const {
    X509Owner certificate = readCertificateFile(folder_, fingerprint);
    if (!certificate && kind_ == StoreKind::trustedRoots) {
        const auto roots = systemRoots();
        if (const auto found = roots->find(fingerprint); found != roots->end()) {
            return shared(found->second.get());
        }
    }
    return certificate;
}

// Two certificates could share a SHA-1 fingerprint, so the fingerprint only picks the file and
// X509_cmp() decides. System roots are looked up by subject instead, and one match among them is
// enough.
bool KeyStore::contains(const X509& certificate) const {
    const auto isSame = [&](const X509Owner& other) {
        return other && X509_cmp(other.get(), &certificate) == 0;
    };
    return isSame(readCertificateFile(folder_, fingerprintOf(certificate))) ||
           (kind_ == StoreKind::trustedRoots &&
            std::ranges::any_of(systemRootsNamed(*X509_get_subject_name(&certificate)), isSame));
}

std::vector<X509Owner> KeyStore::findSystemRoots(const X509_NAME& subject) const {
    return kind_ == StoreKind::trustedRoots ? systemRootsNamed(subject) : std::vector<X509Owner>();
}

std::vector<X509Owner> KeyStore::findBySubject(std::u16string_view text) const {
    const icu::UnicodeString wanted =
        icu::UnicodeString(text.data(), static_cast<int32_t>(text.size())).foldCase();
    std::vector<X509Owner> found = list();
    std::erase_if(found, [&wanted](const X509Owner& certificate) {
        // The empty text needs its own test, because indexOf() returns -1 for it and would drop
        // every certificate.
        return !wanted.isEmpty() && foldedSubject(*certificate).indexOf(wanted) < 0;
    });
    return found;
}

bool KeyStore::add(const X509& certificate, const EVP_PKEY* key) const {
    // Everything is checked before the first write. Keys other than RSA are refused because
    // openKey() wouldn't return them.
    if (folder_.empty() || (key && (EVP_PKEY_get_base_id(key) != EVP_PKEY_RSA ||
                                    X509_check_private_key(&certificate, key) != 1))) {
        return false;
    }
    return writeFiles(folder_, certificate, key);
}

bool KeyStore::remove(const Fingerprint& fingerprint) const {
    // With an empty folder the paths would start at the root of the file system. A certificate
    // that the system trusts as well can still be found after its file is gone.
    return !folder_.empty() && removeFiles(folder_, fingerprint);
}

KeyOwner KeyStore::openKey(const Fingerprint& fingerprint) const {
    const CryptoErrorScope errors;
    const X509Owner certificate = find(fingerprint);
    KeyOwner key = certificate ? readKeyFile(folder_, fingerprint) : nullptr;
    // The key file is named after the certificate but may hold another key, so the two are
    // compared before the key is used.
    const bool usable = key && EVP_PKEY_get_base_id(key.get()) == EVP_PKEY_RSA &&
                        X509_check_private_key(certificate.get(), key.get()) == 1;
    return usable ? std::move(key) : nullptr;
}

bool KeyStore::hasKey(const Fingerprint& fingerprint) const {
    // Reads, and if necessary decrypts, the whole key, so this costs more than the hasKeyFile()
    // that list() uses.
    return openKey(fingerprint) != nullptr;
}

std::optional<std::vector<unsigned char>> KeyStore::sign(const Fingerprint& fingerprint, int digestType,
                                                         std::span<const unsigned char> digest) const {
    const KeyOwner key = openKey(fingerprint);
    const KeyContextOwner context(key ? EVP_PKEY_CTX_new(key.get(), nullptr) : nullptr);
    // Without a key the context is null and the calls end here. The init call comes first, because
    // padding and digest can only be set for a chosen operation. The digest type makes libcrypto
    // put the algorithm's identifier into the signature and refuse a digest of the wrong length:
    // SHA-256 needs 32 bytes.
    if (!context || EVP_PKEY_sign_init(context.get()) != 1 ||
        EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING) != 1 ||
        EVP_PKEY_CTX_set_signature_md(context.get(), digestOfType(digestType)) != 1) {
        return std::nullopt;
    }
    auto signature = resultOf<EVP_PKEY_sign>(context.get(), digest);
    const auto modulusSize = static_cast<std::size_t>(EVP_PKEY_get_size(key.get()));
    // A 2048-bit key must give exactly 256 bytes; a signature of another size counts as a failure.
    return signature && signature->size() == modulusSize ? std::move(signature) : std::nullopt;
}

std::optional<std::vector<unsigned char>> KeyStore::decrypt(const Fingerprint& fingerprint,
                                                            std::span<const unsigned char> block) const {
    const KeyOwner key = openKey(fingerprint);
    const KeyContextOwner context(key ? EVP_PKEY_CTX_new(key.get(), nullptr) : nullptr);
    // The same order as in sign(): the null check covers a missing key, and the operation is
    // chosen before its padding.
    if (!context || EVP_PKEY_decrypt_init(context.get()) != 1 ||
        EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING) != 1) {
        return std::nullopt;
    }
    return resultOf<EVP_PKEY_decrypt>(context.get(), block);
}

}  // namespace quillmark
