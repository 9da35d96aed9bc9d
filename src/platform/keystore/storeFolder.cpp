#include "platform/keystore/storeFolder.h"

#include <dirent.h>
#include <openssl/x509.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <iterator>

#include "platform/cryptoErrors.h"
#include "platform/decodingCost.h"
#include "platform/digest.h"
#include "platform/fileReplacement.h"
#include "platform/folderLock.h"
#include "platform/hexText.h"
#include "platform/keystore/systemRoots.h"
#include "platform/paths.h"
#include "platform/randomBytes.h"
#include "platform/regularFile.h"

namespace quillmark {

namespace {

constexpr StoreKind allStores[] = {StoreKind::personal, StoreKind::addressBook, StoreKind::trustedRoots};
constexpr const char* certificateEnding = ".crt";
constexpr const char* keyEnding = ".key";

using KeyInformationOwner = CryptoOwner<PKCS8_PRIV_KEY_INFO, PKCS8_PRIV_KEY_INFO_free>;
using EncryptedKeyOwner = CryptoOwner<X509_SIG, X509_SIG_free>;

std::string pathOf(const std::string& folder, const Fingerprint& fingerprint, const char* ending) {
    return folder + '/' + hexText(fingerprint, HexCase::upper) + ending;
}

std::string variable(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

std::string passphrase() {
    return variable("QUILLMARK_STORE_PASSPHRASE");
}

// Returns the content of a file of the store. Several users may share a store, so this neither waits for a
// pipe nor fills the memory.
std::string contentOf(const std::string& folder, const Fingerprint& fingerprint, const char* ending) {
    constexpr std::int64_t longest = 1 << 24;
    return folder.empty() ? std::string()
                          : RegularFile(pathOf(folder, fingerprint, ending).c_str()).content(longest);
}

// Memory that is wiped when it is released, for private keys.
BioOwner secretMemory() {
    return BioOwner(BIO_new(BIO_s_secmem()));
}

EncryptedKeyOwner encrypt(PKCS8_PRIV_KEY_INFO* key, const std::string& secret) {
    constexpr int iterations = 200000;
    std::array<unsigned char, 16> salt;
    if (!randomBytes(std::as_writable_bytes(std::span(salt)))) {
        return nullptr;
    }
    return EncryptedKeyOwner(PKCS8_encrypt(-1, EVP_aes_256_cbc(), secret.c_str(),
                                           static_cast<int>(secret.size()), salt.data(), salt.size(),
                                           iterations, key));
}

bool encodeKey(BIO* out, const EVP_PKEY& key) {
    const KeyInformationOwner information(EVP_PKEY2PKCS8(&key));
    const std::string secret = passphrase();
    if (!information || secret.empty()) {
        return information && i2d_PKCS8_PRIV_KEY_INFO_bio(out, information.get()) == 1;
    }
    const EncryptedKeyOwner encrypted = encrypt(information.get(), secret);
    return encrypted && i2d_PKCS8_bio(out, encrypted.get()) == 1;
}

// Whether the store has a key that only a pass phrase opens.
bool hasEncryptedKey(const std::string& folder, const Fingerprint& fingerprint) {
    const CryptoErrorScope errors;
    const std::string content = contentOf(folder, fingerprint, keyEnding);
    const auto* start = reinterpret_cast<const unsigned char*>(content.data());
    return EncryptedKeyOwner(d2i_X509_SIG(nullptr, &start, std::ssize(content))) != nullptr;
}

std::string_view contentOf(BIO* memory) {
    char* data = nullptr;
    const long size = BIO_get_mem_data(memory, &data);
    return {data, static_cast<std::size_t>(size)};
}

// Whether the store has this key already, just as it would be written again.
bool isKept(const std::string& folder, const Fingerprint& fingerprint, const EVP_PKEY& key) {
    struct stat status {};
    if (stat(pathOf(folder, fingerprint, keyEnding).c_str(), &status) != 0 || (status.st_mode & 077) != 0 ||
        hasEncryptedKey(folder, fingerprint) == passphrase().empty()) {
        return false;
    }
    const KeyOwner kept = readKeyFile(folder, fingerprint);
    const BioOwner one = secretMemory(), other = secretMemory();
    return kept && one && other && i2d_PKCS8PrivateKeyInfo_bio(one.get(), kept.get()) == 1 &&
           i2d_PKCS8PrivateKeyInfo_bio(other.get(), &key) == 1 &&
           contentOf(one.get()) == contentOf(other.get());
}

// Removes what a program has left that ended while it was writing a key, unless other programs are writing.
void removeUnfinishedFiles(const std::string& folder) {
    const FolderLock lock(folder, std::chrono::seconds(0));
    for (const std::string& name : lock.isHeld() ? namesIn(folder) : std::vector<std::string>()) {
        if (FileReplacement::isUnfinished(name)) {
            unlink((folder + '/' + name).c_str());
        }
    }
}

bool writeFile(const std::string& path, BIO* content) {
    FileReplacement file(path, 0600, FileReplacement::Owner::THIS_USER);
    file.stream() << contentOf(content);
    return file.commit();
}

}  // namespace

std::string storeFolder(StoreKind kind) {
    constexpr const char* names[] = {"/MY", "/ADDRESSBOOK", "/ROOT"};
    std::string folder = variable("QUILLMARK_STORE");
    if (folder.empty()) {
        folder = userDataFolder();
        if (folder.empty()) {
            return {};
        }
        folder += "/QuillMark/store";
    }
    return folder + names[static_cast<int>(kind)];
}

bool belongsToKeyStore(const std::string& path) {
    namespace fs = std::filesystem;
    std::error_code error;
    const fs::path place = FileReplacement::placeOf(path);
    for (const StoreKind kind : allStores) {
        const std::string own = storeFolder(kind);
        if (own.empty()) {
            continue;
        }
        // The store's folder may not exist yet, so only the paths are compared.
        const fs::path folder = FileReplacement::placeOf(own);
        if (!folder.empty() && std::ranges::mismatch(folder, place).in1 == folder.end()) {
            return true;
        }
        // The files of a store may be links to files elsewhere, such as on a USB stick.
        if (std::ranges::any_of(namesIn(own), [&](const std::string& name) {
                return fs::equivalent(fs::path(own) / name, path, error);
            })) {
            return true;
        }
    }
    return fs::equivalent(systemRootsFile(), path, error);
}

std::string keyStoreObstacle() {
    const auto sentenceOn = [](const std::string& path) {
        return "Certificates don't count, since this can't be read: " + path;
    };
    // The usual folder may not exist yet. But when QUILLMARK_STORE names a folder that doesn't exist, the
    // name is probably misspelt.
    if (const std::string named = variable("QUILLMARK_STORE");
        !named.empty() && access(named.c_str(), F_OK) != 0) {
        return sentenceOn(named);
    }
    for (const StoreKind kind : allStores) {
        const std::string folder = storeFolder(kind);
        if (folder.empty()) {
            continue;
        }
        if (!isReadableFolder(folder)) {
            return sentenceOn(folder);
        }
        for (const std::string& name : namesIn(folder)) {
            const std::string path = folder + '/' + name;
            if (access(path.c_str(), R_OK) != 0 && errno == EACCES) {
                return sentenceOn(path);
            }
        }
    }
    return {};
}

bool isReadableFolder(const std::string& folder) {
    DIR* const opened = opendir(folder.c_str());
    return opened ? closedir(opened) == 0 : errno == ENOENT;
}

std::vector<Fingerprint> listCertificateFiles(const std::string& folder) {
    std::vector<Fingerprint> found;
    for (const std::filesystem::path name : namesIn(folder)) {
        const auto fingerprint = fingerprintOfHex(name.stem().native());
        if (fingerprint && name.extension() == certificateEnding) {
            found.push_back(*fingerprint);
        }
    }
    std::sort(found.begin(), found.end());
    return found;
}

X509Owner readCertificateFile(const std::string& folder, const Fingerprint& fingerprint) {
    const CryptoErrorScope errors;
    const std::string content = contentOf(folder, fingerprint, certificateEnding);
    const auto* start = reinterpret_cast<const unsigned char*>(content.data());
    X509Owner certificate(d2i_X509(nullptr, &start, std::ssize(content)));
    // The file's name must be the fingerprint of the certificate in it. Otherwise the certificate would be
    // listed, but nobody could find it by its fingerprint.
    return certificate && fingerprintOf(*certificate) == fingerprint ? std::move(certificate) : nullptr;
}

std::string readCertificateEncoding(const std::string& folder, const Fingerprint& fingerprint) {
    std::string encoding = contentOf(folder, fingerprint, certificateEnding);
    const auto digest =
        digestOf(EVP_sha1(), {reinterpret_cast<const unsigned char*>(encoding.data()), encoding.size()});
    if (std::ranges::equal(digest, fingerprint)) {
        return encoding;
    }
    // The file may hold more than the certificate.
    const X509Owner certificate = readCertificateFile(folder, fingerprint);
    encoding.resize(certificate ? static_cast<std::size_t>(i2d_X509(certificate.get(), nullptr)) : 0);
    auto* at = reinterpret_cast<unsigned char*>(encoding.data());
    return certificate && i2d_X509(certificate.get(), &at) > 0 ? encoding : std::string();
}

bool hasKeyFile(const std::string& folder, const Fingerprint& fingerprint) {
    return access(pathOf(folder, fingerprint, keyEnding).c_str(), F_OK) == 0;
}

KeyOwner readKeyFile(const std::string& folder, const Fingerprint& fingerprint) {
    const CryptoErrorScope errors;
    std::string content = contentOf(folder, fingerprint, keyEnding);
    const auto* start = reinterpret_cast<const unsigned char*>(content.data());
    KeyInformationOwner information(d2i_PKCS8_PRIV_KEY_INFO(nullptr, &start, std::ssize(content)));
    if (!information) {
        start = reinterpret_cast<const unsigned char*>(content.data());
        const EncryptedKeyOwner encrypted(d2i_X509_SIG(nullptr, &start, std::ssize(content)));
        const std::string secret = passphrase();
        if (encrypted && !secret.empty()) {
            information.reset(
                PKCS8_decrypt(encrypted.get(), secret.c_str(), static_cast<int>(secret.size())));
        }
    }
    OPENSSL_cleanse(content.data(), content.size());
    return KeyOwner(information && decodingCost(*information) <= mostDecodingCost
                        ? EVP_PKCS82PKEY(information.get())
                        : nullptr);
}

bool writeFiles(const std::string& folder, const X509& certificate, const EVP_PKEY* key) {
    const Fingerprint fingerprint = fingerprintOf(certificate);
    const BioOwner encodedCertificate(BIO_new(BIO_s_mem()));
    const BioOwner encodedKey = secretMemory();
    if (!encodedCertificate || !encodedKey || i2d_X509_bio(encodedCertificate.get(), &certificate) != 1 ||
        (key && !encodeKey(encodedKey.get(), *key)) || !createFolders(folder, 0700)) {
        return false;
    }
    removeUnfinishedFiles(folder);
    const FolderLock lock(folder, std::chrono::seconds(1), FolderLock::Kind::SHARED);
    // Without the pass phrase, the key would lose its encryption.
    if (key && passphrase().empty() && hasEncryptedKey(folder, fingerprint)) {
        return false;
    }
    // What the store has already keeps its owner: root may import for another user, and several users may
    // have certificates of the same authority.
    return (!key || isKept(folder, fingerprint, *key) ||
            writeFile(pathOf(folder, fingerprint, keyEnding), encodedKey.get())) &&
           (readCertificateFile(folder, fingerprint) ||
            writeFile(pathOf(folder, fingerprint, certificateEnding), encodedCertificate.get()));
}

bool removeFiles(const std::string& folder, const Fingerprint& fingerprint) {
    const std::string certificate = pathOf(folder, fingerprint, certificateEnding);
    if (access(certificate.c_str(), F_OK) != 0) {
        return false;
    }
    // The key is deleted first, so that no secret is left when the second step fails.
    if (unlink(pathOf(folder, fingerprint, keyEnding).c_str()) != 0 && errno != ENOENT) {
        return false;
    }
    return unlink(certificate.c_str()) == 0;
}

}  // namespace quillmark
