/*
 * Checks the store in which quillmark keeps certificates and private keys as files. The tests work
 * through KeyStore, OwnCertificates and makeStoreKey, and also read, replace or damage the files
 * directly to see how the store reacts. Each kind of store has a folder, such as MY for the
 * personal one, with files named by the certificate's fingerprint. Environment variables give the
 * pass phrase and the system's roots, and tests set them for a limited scope. Where lookups may be
 * answered from memory, a test first waits until the folder counts as settled.
 */
#include "platform/keystore/keyStore.h"

#include <gmock/gmock.h>
#include <openssl/rsa.h>
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <functional>

#include "platform/folderLock.h"
#include "platform/hexText.h"
#include "platform/keystore/fileState.h"
#include "platform/keystore/ownCertificates.h"
#include "platform/keystore/storeKey.h"
#include "support/faults.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"
#include "support/testPki.h"
#include "support/userStores.h"

using namespace quillmark;

namespace {

// googletest builds a new fixture for each test, so no test sees the files of another one.
class KeyStoreTest : public testing::Test {
protected:
    // Gives the path of a certificate's file in a store's folder; the ending is .crt for the
    // certificate and .key for its key. The inner parentheses make a std::string first, because
    // two plain character pointers can't be added.
    std::string file(const char* store, const X509& owner, const char* ending) const {
        return folder.file(store + ("/" + hexText(fingerprintOf(owner), HexCase::upper)) + ending);
    }

    // Members are initialised in this order: folder refers to stores, and fingerprint is computed
    // from certificate. Keep each one below what it uses.
    UserStores stores;
    const TemporaryFolder& folder = stores.folder;
    const X509& certificate = *TestPki::signer().certificate;
    const EVP_PKEY* key = TestPki::signer().key.get();
    const Fingerprint fingerprint = fingerprintOf(certificate);
};

// Used directly as bytes(text).data() in calls: the temporary vector lives until the whole call is
// over, but not longer.
std::vector<unsigned char> bytes(const std::string& text) {
    return {text.begin(), text.end()};
}

}  // namespace

TEST_F(KeyStoreTest, KeepsKeysForTheUserAlone) {
    const KeyStore store(StoreKind::personal);
    // This key belongs to another certificate. The store must refuse both, and not keep the
    // certificate alone.
    EXPECT_FALSE(store.add(certificate, TestPki::secondSigner().key.get()));
    EXPECT_TRUE(store.list().empty());
    ASSERT_TRUE(store.add(certificate, key));
    // The folder didn't exist before; adding creates it, open to the user only.
    EXPECT_EQ(modeOf(folder.file("MY")), 0700u);
    EXPECT_EQ(modeOf(file("MY", certificate, ".crt")), 0600u);
    EXPECT_EQ(modeOf(file("MY", certificate, ".key")), 0600u);
    EXPECT_EQ(readFile(file("MY", certificate, ".crt")), TestPki::signer().certificateDer());

    ASSERT_TRUE(store.add(certificate));  // without a key: the stored key stays
    EXPECT_TRUE(store.hasKey(fingerprint));
    EXPECT_TRUE(store.remove(fingerprint));
    EXPECT_FALSE(store.remove(fingerprint));
    // Removing a certificate takes its key along, and no temporary file stays behind either.
    EXPECT_TRUE(std::filesystem::is_empty(folder.file("MY")));
}

TEST_F(KeyStoreTest, EncryptsKeysWithAPassphrase) {
    // Made before the pass phrase is set: the store has to look at the variable at each call, not
    // once at the start.
    const KeyStore store(StoreKind::personal);
    {
        const EnvironmentVariable secret("QUILLMARK_STORE_PASSPHRASE", "open sesame");
        ASSERT_TRUE(store.add(certificate, key));
        EXPECT_TRUE(store.hasKey(fingerprint));
        // The openssl tool decrypts the file, which shows that it is standard PKCS #8 and that the
        // pass phrase really opens it.
        const std::vector<std::string> decrypt = {
            "openssl", "pkcs8",           "-inform", "DER", "-in", file("MY", certificate, ".key"),
            "-passin", "pass:open sesame"};
        EXPECT_EQ(runTool(decrypt).output, TestPki::signer().keyPem());
    }
    // The key file is still there, but a key that can't be decrypted counts as none. The
    // certificate itself can still be found.
    EXPECT_FALSE(store.hasKey(fingerprint));
    EXPECT_NE(store.find(fingerprint), nullptr);
    EXPECT_EQ(makeStoreKey(certificate), nullptr);
    const std::string encrypted = readFile(file("MY", certificate, ".key"));
    EXPECT_FALSE(store.add(certificate, key));  // without the pass phrase, the key would lose its encryption
    // The refused call must leave the encrypted file exactly as it was.
    EXPECT_EQ(readFile(file("MY", certificate, ".key")), encrypted);
    const EnvironmentVariable wrong("QUILLMARK_STORE_PASSPHRASE", "wrong");
    EXPECT_FALSE(store.hasKey(fingerprint));
}

// Several users may write to a store. Nobody can read the key of another one by putting something in its
// place, nor keep others from reading the store.
TEST_F(KeyStoreTest, StaysSafeWhereOthersWrite) {
    const KeyStore store(StoreKind::personal);
    const std::string keyFile = file("MY", certificate, ".key");
    // Has the form of the temporary files that the store writes. It stands for one left behind by
    // an import that broke off.
    const std::string elsewhere = folder.file("elsewhere"),
                      unfinished = folder.file("MY/.qm-0123456789abcdef");
    constexpr uid_t somebody = 12345;
    std::filesystem::create_directory(folder.file("MY"));
    writeFile(elsewhere, "notes");
    writeFile(unfinished, "an unencrypted key");
    // Each function puts something in the key's place and returns 0 if that worked: a pipe, at
    // which a reader could wait forever, a file that belongs to somebody else, or somebody else's
    // link to another file.
    const std::function<int()> traps[] = {
        [&] { return mkfifo(keyFile.c_str(), 0666); },
        [&] {
            writeFile(keyFile, "");
            return chown(keyFile.c_str(), somebody, somebody);
        },
        [&] {
            // lchown changes the owner of the link and not of the file it leads to. The sum is 0
            // only when both calls succeed.
            return symlink(elsewhere.c_str(), keyFile.c_str()) + lchown(keyFile.c_str(), somebody, somebody);
        },
    };
    for (const auto& set : traps) {
        // Removes a link itself, not its target, so the next trap finds the name free.
        std::filesystem::remove(keyFile);
        if (set() != 0) {
            continue;  // only root can give files to somebody else
        }
        EXPECT_FALSE(store.hasKey(fingerprint));
        ASSERT_TRUE(store.add(certificate, key));
        struct stat status {};
        // lstat doesn't follow links, so a link left in place would fail the check for a regular
        // file below.
        ASSERT_EQ(lstat(keyFile.c_str(), &status), 0);
        EXPECT_EQ(status.st_mode, S_IFREG | 0600u);
        EXPECT_EQ(status.st_uid, geteuid());
        EXPECT_TRUE(store.hasKey(fingerprint));
        // The key must not have been written through the link.
        EXPECT_EQ(readFile(elsewhere), "notes");
        EXPECT_FALSE(std::filesystem::exists(unfinished));
    }
    std::filesystem::create_directory(folder.file("ROOT"));
    // A pipe in the place of a certificate: opening it for reading in the usual way would wait for
    // a writer that never comes.
    ASSERT_EQ(mkfifo(file("ROOT", certificate, ".crt").c_str(), 0666), 0);
    // The search still gets past the pipe and finds the one copy in MY.
    EXPECT_TRUE(OwnCertificates().named(*X509_get_subject_name(&certificate)).size() == 1);
    EXPECT_EQ(KeyStore(StoreKind::trustedRoots).find(fingerprint), nullptr);
}

// Root may import for another user, who has to read the files afterwards.
TEST_F(KeyStoreTest, KeepsTheOwnerOfWhatItHasAlready) {
    const std::string files[] = {file("MY", certificate, ".key"), file("MY", certificate, ".crt")};
    for (const char* const secret : {"", "a secret"}) {
        const EnvironmentVariable passphrase("QUILLMARK_STORE_PASSPHRASE", secret);
        ASSERT_TRUE(KeyStore(StoreKind::personal).add(certificate, key));
        // Only root can give files away. For other users the owner stays the same, and the test
        // shows merely that adding again works.
        const uid_t owner = geteuid() == 0 ? 12345 : geteuid();
        for (const std::string& path : files) {
            // A group of -1 leaves the group unchanged.
            ASSERT_EQ(chown(path.c_str(), owner, gid_t(-1)), 0);
        }
        ASSERT_TRUE(KeyStore(StoreKind::personal).add(certificate, key));
        for (const std::string& path : files) {
            struct stat status {};
            ASSERT_EQ(stat(path.c_str(), &status), 0);
            EXPECT_EQ(status.st_uid, owner);
        }
    }
    // A damaged key is written again.
    ASSERT_TRUE(KeyStore(StoreKind::personal).remove(fingerprint));
    // Written outside the loop and so without its pass phrases. Encryption takes a new random salt
    // each time, and the files compared below would differ even for the same key.
    ASSERT_TRUE(KeyStore(StoreKind::personal).add(certificate, key));
    const std::string sound = readFile(files[0]);
    std::string damaged = sound;
    // One flipped bit in the last byte is enough to make the stored key differ from the given one.
    damaged.back() ^= 1;
    writeFile(files[0], damaged);
    ASSERT_TRUE(KeyStore(StoreKind::personal).add(certificate, key));
    EXPECT_EQ(readFile(files[0]), sound);
}

// Several programs may import at the same time. None waits for the others, nor removes what another one is
// still writing.
TEST_F(KeyStoreTest, TakesKeysOfSeveralProgramsAtATime) {
    const std::string unfinished = folder.file("MY/.qm-0123456789abcdef");
    std::filesystem::create_directory(folder.file("MY"));
    writeFile(unfinished, "half a key");
    {
        // Stands for another program that is importing. The lock is shared, so the imports below
        // can work beside it.
        const FolderLock other(folder.file("MY"), std::chrono::seconds(0), FolderLock::Kind::SHARED);
        const auto start = std::chrono::steady_clock::now();
        for (int import = 0; import < 5; ++import) {
            ASSERT_TRUE(KeyStore(StoreKind::personal).add(certificate, key));
        }
        // Five imports in less than 4 seconds leave under 0.8 seconds for each, so waiting a
        // second for the lock every time would show.
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(4));
        // While another program holds the lock, the file may be its work in progress and has to
        // stay.
        EXPECT_TRUE(std::filesystem::exists(unfinished));
    }
    // The lock is free now, so nobody can still be writing the old file, and this import clears it
    // away.
    ASSERT_TRUE(KeyStore(StoreKind::personal).add(certificate, key));
    EXPECT_FALSE(std::filesystem::exists(unfinished));
}

// A link that the user has made leads to the place where he wants the key, such as a USB stick.
TEST_F(KeyStoreTest, FollowsTheUsersOwnLinks) {
    const KeyStore store(StoreKind::personal);
    std::filesystem::create_directory(folder.file("MY"));
    // The target doesn't exist yet, so adding has to create it at the far end of the link.
    // Contrast the link owned by somebody else above, which is replaced.
    std::filesystem::create_symlink(folder.file("stick.key"), file("MY", certificate, ".key"));
    ASSERT_TRUE(store.add(certificate, key));
    EXPECT_TRUE(std::filesystem::is_regular_file(folder.file("stick.key")));
    EXPECT_TRUE(store.hasKey(fingerprint));
}

TEST_F(KeyStoreTest, FindsBySubject) {
    const KeyStore store(StoreKind::addressBook);
    for (const TestIdentity* identity :
         {&TestPki::signer(), &TestPki::secondSigner(), &TestPki::japaneseName()}) {
        ASSERT_TRUE(store.add(*identity->certificate));
    }
    // The text may stand anywhere in the subject, and case doesn't matter. Empty text matches all
    // three certificates, "signer" two of them, and "Root" none, since the root isn't in this
    // store.
    const std::pair<const char16_t*, std::size_t> cases[] = {
        {u"", 3}, {u"jp, quillmark tests, TEST sIGNER", 1}, {u"signer", 2}, {u"山田", 1}, {u"Root", 0}};
    for (const auto& [text, count] : cases) {
        EXPECT_EQ(store.findBySubject(text).size(), count);
    }
}

TEST_F(KeyStoreTest, TrustsTheSystemsRoots) {
    const KeyStore store(StoreKind::trustedRoots);
    const X509& systemRoot = *TestPki::root().certificate;
    const std::string path = folder.file("system.pem");
    // The comment and the block that holds no certificate come first, so a reader that gave up at
    // them would miss the real root.
    writeFile(path, "# a comment\n-----BEGIN CERTIFICATE-----\nAAAA\n-----END CERTIFICATE-----\n" +
                        TestPki::root().certificatePem());
    const EnvironmentVariable system("SSL_CERT_FILE", path);
    ASSERT_TRUE(store.add(certificate));
    // The certificate just added and the one from the system's file.
    EXPECT_EQ(store.list().size(), 2u);
    EXPECT_TRUE(store.contains(systemRoot));
    EXPECT_FALSE(KeyStore(StoreKind::personal).contains(systemRoot));
    // The store can remove only what lies in its own folder, not the system's roots.
    EXPECT_FALSE(store.remove(fingerprintOf(systemRoot)));

    // The new content must count at the next call, without a new KeyStore.
    writeFile(path, TestPki::secondSigner().certificatePem());
    EXPECT_FALSE(store.contains(systemRoot));
    // A file in the store has the fingerprint of a certificate as its name. When the file doesn't hold this
    // certificate, it neither gives trust to the certificate nor takes trust away from it.
    writeFile(file("ROOT", *TestPki::secondSigner().certificate, ".crt"), "damaged");
    writeFile(file("ROOT", systemRoot, ".crt"), TestPki::intermediate().certificateDer());
    EXPECT_TRUE(store.contains(*TestPki::secondSigner().certificate));
    EXPECT_FALSE(store.contains(systemRoot));
    // The added certificate and the system's new one. The intermediate lies under the fingerprint
    // of another certificate and isn't listed.
    EXPECT_EQ(store.list().size(), 2u);
}

// A server runs for months, while its administrator adds and removes certificates.
TEST_F(KeyStoreTest, KeepsDecodedCertificatesUntilAFolderChanges) {
    // Looks the certificate up by its subject and gives nullptr when there is none. Each call
    // makes a new OwnCertificates, so whatever is kept between calls lives outside that object.
    const auto found = [&] {
        std::vector<X509Owner> named = OwnCertificates().named(*X509_get_subject_name(&certificate));
        return named.empty() ? nullptr : std::move(named.front());
    };
    stores.put("ROOT", TestPki::root());
    EXPECT_EQ(found(), nullptr);
    // The folder's date doesn't change when an existing file gets its content. The certificate must still be
    // found.
    const std::string path = file("ROOT", certificate, ".crt");
    writeFile(path, "");
    // Looks every 0.1 seconds until isSettled accepts the folder's state. Otherwise the next
    // lookup might read the files again just because the folder changed a moment ago.
    const auto settle = [&] {
        while (!isSettled(stateOf(folder.file("ROOT")))) {
            usleep(100'000);
        }
    };
    settle();
    EXPECT_EQ(found(), nullptr);
    writeFile(path, TestPki::signer().certificateDer());
    // Held until the end of the test, so a certificate decoded later can't get the same address
    // and pass for this one.
    const X509Owner first = found();
    ASSERT_NE(first, nullptr);
    EXPECT_EQ(found(), first);  // not read again
    stores.put("ROOT", TestPki::secondSigner());
    // The new file changed the folder, so its certificates are decoded again. A null result would
    // pass here too; the check after settle() rules that out.
    EXPECT_NE(found(), first);
    settle();
    EXPECT_NE(found(), nullptr);
    std::filesystem::remove(path);
    EXPECT_EQ(found(), nullptr);
}

// A busy server may have no file descriptor left when it first looks for certificates.
TEST_F(KeyStoreTest, ReadsCertificatesAgainThatCouldNotBeReadBefore) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizer can't look at memory without file descriptors";
#endif
    const std::string path = folder.file("system.pem");
    writeFile(path, TestPki::root().certificatePem());
    const EnvironmentVariable system("SSL_CERT_FILE", path);
    stores.put("ADDRESSBOOK", TestPki::signer());
    // In a settled folder an answer may be kept for later calls. That is the case in which a
    // failed read must not be remembered as "nothing there".
    while (!isSettled(stateOf(folder.file("ADDRESSBOOK")))) {
        usleep(100'000);
    }
    // Counts matches in the user's own stores and among the system's roots, since both have to
    // recover.
    const auto countFound = [&] {
        const X509_NAME* const root = X509_get_subject_name(TestPki::root().certificate.get());
        return std::pair(OwnCertificates().named(*X509_get_subject_name(&certificate)).size(),
                         KeyStore(StoreKind::trustedRoots).findSystemRoots(*root).size());
    };
    {
        const NoFileDescriptors none;
        // Without descriptors both lookups find nothing, but they must return normally.
        EXPECT_EQ(countFound(), std::pair(std::size_t{0}, std::size_t{0}));
    }
    // Neither the folder nor the file has changed since, so only a store that didn't keep the
    // failed result finds them now.
    EXPECT_EQ(countFound(), std::pair(std::size_t{1}, std::size_t{1}));
}

TEST_F(KeyStoreTest, IsEmptyWithoutAPlace) {
    // With none of these variables set, the store has no folder to work in. Its calls then report
    // failure or an empty list.
    const EnvironmentVariable none("QUILLMARK_STORE", std::nullopt), data("XDG_DATA_HOME", std::nullopt),
        home("HOME", std::nullopt);
    const KeyStore store(StoreKind::personal);
    EXPECT_FALSE(store.add(certificate, key));
    EXPECT_TRUE(store.list().empty());
    EXPECT_FALSE(store.remove(fingerprint));

    const std::string path = folder.file("system.pem");
    writeFile(path, TestPki::root().certificatePem());
    const EnvironmentVariable system("SSL_CERT_FILE", path);
    // The system's roots don't depend on the user's folder and stay available.
    EXPECT_TRUE(KeyStore(StoreKind::trustedRoots).contains(*TestPki::root().certificate));
}

TEST_F(KeyStoreTest, ListsThoseWithAKeyFirst) {
    const KeyStore store(StoreKind::personal);
    ASSERT_TRUE(store.add(certificate, key));
    // Four certificates without a key, added after the one with a key, so that a place at the
    // front hardly comes about by chance.
    for (const TestIdentity* other :
         {&TestPki::root(), &TestPki::intermediate(), &TestPki::japaneseName(), &TestPki::expired()}) {
        ASSERT_TRUE(store.add(*other->certificate));
    }
    EXPECT_EQ(X509_cmp(store.list().front().get(), &certificate), 0);
}

TEST_F(KeyStoreTest, StoreKeyActsForThePrivateKey) {
    const KeyStore store(StoreKind::personal);
    ASSERT_TRUE(store.add(certificate, key));
    const KeyOwner storeKey = makeStoreKey(certificate);
    ASSERT_TRUE(storeKey);
    // OpenSSL compares only the public parts here, so this passes without the private key leaving
    // the store.
    EXPECT_EQ(X509_check_private_key(&certificate, storeKey.get()), 1);

    // Borrowed from the certificate: it must not be freed and lives as long as the certificate
    // does.
    EVP_PKEY* publicKey = X509_get0_pubkey(&certificate);
    const std::string content = "signed with a key that stays where it is";
    for (const EVP_MD* digest : {EVP_sha1(), EVP_sha256(), EVP_sha384(), EVP_sha512()}) {
        const DigestContextOwner signing(EVP_MD_CTX_new()), checking(EVP_MD_CTX_new());
        std::vector<unsigned char> signature(1024);
        // Holds the room in the buffer before the call and the length of the signature after it.
        std::size_t size = signature.size();
        ASSERT_EQ(EVP_DigestSignInit(signing.get(), nullptr, digest, nullptr, storeKey.get()), 1);
        ASSERT_EQ(
            EVP_DigestSign(signing.get(), signature.data(), &size, bytes(content).data(), content.size()), 1);
        // An RSA signature is as long as the modulus: 2048 bits, or 256 bytes.
        EXPECT_EQ(size, 256u);
        // Checked with the plain public key, so the signature has to be valid for any OpenSSL
        // program and not just for the store.
        ASSERT_EQ(EVP_DigestVerifyInit(checking.get(), nullptr, digest, nullptr, publicKey), 1);
        EXPECT_EQ(
            EVP_DigestVerify(checking.get(), signature.data(), size, bytes(content).data(), content.size()),
            1);
    }

    const CryptoOwner<EVP_PKEY_CTX, EVP_PKEY_CTX_free> encrypting(EVP_PKEY_CTX_new(publicKey, nullptr));
    std::vector<unsigned char> block(256);
    std::size_t size = block.size();
    ASSERT_EQ(EVP_PKEY_encrypt_init(encrypting.get()), 1);
    ASSERT_EQ(EVP_PKEY_encrypt(encrypting.get(), block.data(), &size, bytes("secret").data(), 6), 1);
    EXPECT_EQ(store.decrypt(fingerprint, block), bytes("secret"));

    // Signing fails when the digest doesn't have the length of its type, and when the key was removed.
    EXPECT_FALSE(store.sign(fingerprint, NID_sha256, bytes("twenty bytes of text")));
    // The text has exactly 20 characters, the length of a SHA-1 digest. SHA-256 needs 32 bytes, so
    // the same text fails above.
    EXPECT_TRUE(store.sign(fingerprint, 9999, bytes("twenty bytes of text")));  // unknown types mean SHA-1
    ASSERT_TRUE(store.remove(fingerprint));
    const DigestContextOwner signing(EVP_MD_CTX_new());
    // Setting up still works after the removal. The key is needed only for the signature itself,
    // so that is the call that must fail.
    ASSERT_EQ(EVP_DigestSignInit(signing.get(), nullptr, EVP_sha256(), nullptr, storeKey.get()), 1);
    size = block.size();
    EXPECT_NE(EVP_DigestSign(signing.get(), block.data(), &size, bytes(content).data(), content.size()), 1);
}
