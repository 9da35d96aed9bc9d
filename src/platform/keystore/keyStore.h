#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/cryptoObjects.h"

namespace quillmark {

// The SHA-1 digest of a certificate's DER.
using Fingerprint = std::array<unsigned char, 20>;

Fingerprint fingerprintOf(const X509& certificate);
std::optional<Fingerprint> fingerprintOfHex(std::string_view digits);  // 40 digits, in upper or lower case

enum class StoreKind {
    personal,     // "MY": the user's own certificates, with their keys
    addressBook,  // "ADDRESSBOOK": the certificates of other people
    trustedRoots  // "ROOT": certificates that the user trusts, and those that the system trusts
};

// Whether a file that is written to this path would get into a store, or replace a file that a store reads.
bool belongsToKeyStore(const std::string& path);

// An English sentence that tells why certificates can't be used. Empty when there is no obstacle. If
// QUILLMARK_STORE names a folder that doesn't exist, the sentence names this folder. Otherwise it names a
// folder of the stores that can't be opened, or a file there that this user has no right to read.
std::string keyStoreObstacle();

// One of the user's three certificate stores. Each store is a folder of files. Private keys never leave the
// store: this class itself signs and decrypts with them.
//
// The folders stand in $QUILLMARK_STORE, else in QuillMark/store of the user's data folder. When neither is
// known, nothing can be added, and the only certificates are those that the system trusts. With
// QUILLMARK_STORE_PASSPHRASE set, keys are written encrypted; without it only the files' mode protects them.
class KeyStore {
public:
    explicit KeyStore(StoreKind kind);

    // False when the store's folder exists but cannot be read: list() then gives the same as for an empty
    // store.
    bool isReadable() const;

    // All certificates. In the personal store, those with a key come first: users choose from this list the
    // certificate to sign with.
    std::vector<X509Owner> list() const;
    X509Owner find(const Fingerprint& fingerprint) const;
    bool contains(const X509& certificate) const;  // compares the whole certificate, not only its fingerprint

    // The certificates that the system trusts and whose subject is this name. Only the store
    // `trustedRoots` has such certificates.
    std::vector<X509Owner> findSystemRoots(const X509_NAME& subject) const;

    // The certificates whose subject contains the text. Upper and lower case count as the same. The values in
    // the subject are joined by ", " before the search. An empty text finds all certificates.
    std::vector<X509Owner> findBySubject(std::u16string_view text) const;

    // Adds a certificate, and its key if one is given. When none is given, a key that the store already has
    // stays. A given key must be an RSA key that belongs to the certificate, otherwise nothing is added.
    // Returns true only when everything was written.
    [[nodiscard]] bool add(const X509& certificate, const EVP_PKEY* key = nullptr) const;
    bool remove(const Fingerprint& fingerprint) const;  // false when it was not there or can't be removed

    // Whether the store has the key and can open it.
    bool hasKey(const Fingerprint& fingerprint) const;

    // Returns a PKCS#1 v1.5 signature of a digest. The signature has the length of the key's modulus.
    // `digestType` is libcrypto's NID; an unknown one means SHA-1. Returns no value when there is no key, or
    // when the digest doesn't have the length of its type.
    std::optional<std::vector<unsigned char>> sign(const Fingerprint& fingerprint, int digestType,
                                                   std::span<const unsigned char> digest) const;

    // The content of a PKCS#1 v1.5 block that was encrypted for the certificate.
    std::optional<std::vector<unsigned char>> decrypt(const Fingerprint& fingerprint,
                                                      std::span<const unsigned char> block) const;

private:
    KeyOwner openKey(const Fingerprint& fingerprint) const;

    StoreKind kind_;
    std::string folder_;
};

}  // namespace quillmark
