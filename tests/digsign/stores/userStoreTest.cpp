/*
 * Imports PKCS#12 containers into the user's certificate stores and checks what PDFCertWinStore
 * finds there afterwards. The fixture imports through addPfx, which also hands back a certificate
 * whose fingerprint later lookups use. Keys from the store are tried out by signing and
 * decrypting, with the openssl tool as the other side. Further tests cover containers with more
 * than one key, refused key types, searches by fingerprint and name, and the choice by dialog. The
 * stores lie in a folder that the tests also look into and change directly.
 */
#include <gmock/gmock.h>
#include <openssl/pkcs7.h>

#include <filesystem>
#include <sstream>

#include "digsign/certificates/certificateDialogs.h"
#include "digsign/certificates/loadedCertificate.h"
#include "digsign/stores/PDFCertWinStore.h"
#include "support/runTool.h"
#include "support/testPki.h"
#include "support/userStores.h"

using PDF_DigSign::PDFCert;
using PDF_DigSign::PDFCertWinStore;

namespace {

constexpr int personal = 0, addressBook = 1, trustedRoots = 2;

class UserStoreTest : public testing::Test {
protected:
    bool import(const std::string& container, const char16_t* password = u"secret") {
        std::istringstream in(container);
        return store.addPfx(in, password, imported);
    }

    std::string importedHash() const {
        std::string hash;
        EXPECT_TRUE(imported.getHashHex(hash));
        return hash;
    }

    // The empty name matches every certificate, so this is the size of the store: 2 after
    // importing a signer with its intermediate.
    int count(int storeType) {
        std::vector<PDFCert> found;
        return store.getByName(found, u"", storeType);
    }

    // Declared before store, so it is set up first and torn down last.
    UserStores stores;
    PDFCertWinStore store;
    PDFCert imported;
};

// Computes the fingerprint from the identity itself rather than from a store, so it can be used to
// check which certificate a store returned.
std::string hashOf(const TestIdentity& identity) {
    std::string hash;
    load(identity).getHashHex(hash);
    return hash;
}

// PKCS7_PARTIAL leaves the structure open, so the signer can be added with the wanted digest
// before PKCS7_final reads the content and signs. PKCS7_DETACHED keeps the content out of the
// result, so a verifier needs it separately. The result is empty if a step fails.
quillmark::Pkcs7Owner sign(const PDFCert& certificate, BIO* content, const EVP_MD* digest) {
    const int flags = PKCS7_BINARY | PKCS7_DETACHED;
    quillmark::Pkcs7Owner made(PKCS7_sign(nullptr, nullptr, nullptr, content, flags | PKCS7_PARTIAL));
    if (!made ||
        !PKCS7_sign_add_signer(made.get(), reinterpret_cast<X509*>(certificate.getX509()),
                               reinterpret_cast<EVP_PKEY*>(certificate.getPKey()), digest, flags) ||
        PKCS7_final(made.get(), content, flags) != 1) {
        return nullptr;
    }
    return made;
}

}  // namespace

TEST_F(UserStoreTest, SignsAndDecryptsWithAnImportedKey) {
    const std::string container =
        makePkcs12(TestPki::signer(), "secret", {&TestPki::intermediate()}, Pkcs12Cipher::rc2With40Bits);
    // A wrong password must leave nothing behind, which the count of 0 confirms.
    EXPECT_FALSE(import(container, u"wrong"));
    EXPECT_EQ(count(personal), 0);
    ASSERT_TRUE(import(container));
    EXPECT_EQ(count(personal), 2);
    EXPECT_EQ(count(7), 2);  // unknown types mean the personal store

    PDFCert found;
    ASSERT_TRUE(store.getByHash(found, importedHash(), personal));
    EXPECT_TRUE(found.isWindowsCert());
    const std::string text = "the content";
    writeFile(stores.folder.file("content"), text);
    writeFile(stores.folder.file("issuers.pem"),
              TestPki::root().certificatePem() + TestPki::intermediate().certificatePem());
    for (const EVP_MD* digest : {EVP_sha1(), EVP_sha256()}) {
        // Signing reads this BIO to its end, so each digest needs a new one.
        const quillmark::BioOwner content(BIO_new_mem_buf(text.data(), static_cast<int>(text.size())));
        const quillmark::Pkcs7Owner signature = sign(found, content.get(), digest);
        ASSERT_TRUE(signature);
        const quillmark::BioOwner file(BIO_new_file(stores.folder.file("signature").c_str(), "wb"));
        ASSERT_EQ(i2d_PKCS7_bio(file.get(), signature.get()), 1);
        // The BIO is still open when the tool runs, so the bytes have to reach the file now.
        ASSERT_EQ(BIO_flush(file.get()), 1);
        // The signature carries the signer's certificate but not the intermediate, so the issuers
        // file supplies that along with the root. Purpose "any" drops the tool's default demand
        // for a certificate meant for S/MIME signing.
        const ToolResult judged =
            runTool({"openssl", "cms", "-verify", "-binary", "-inform", "DER", "-purpose", "any", "-in",
                     stores.folder.file("signature"), "-content", stores.folder.file("content"), "-CAfile",
                     stores.folder.file("issuers.pem")});
        EXPECT_EQ(judged.exitCode, 0) << judged.errors;
        EXPECT_EQ(judged.output, text);
    }

    writeFile(stores.folder.file("signer.pem"), TestPki::signer().certificatePem());
    // The tool needs only the public certificate to encrypt. Reading the text back therefore
    // proves that the key behind found belongs to that certificate.
    const std::string envelope = runTool({"openssl", "smime", "-encrypt", "-binary", "-aes128", "-outform",
                                          "DER", stores.folder.file("signer.pem")},
                                         text)
                                     .output;
    const quillmark::BioOwner encoded(BIO_new_mem_buf(envelope.data(), static_cast<int>(envelope.size()))),
        decrypted(BIO_new(BIO_s_mem()));
    const quillmark::Pkcs7Owner parsed(d2i_PKCS7_bio(encoded.get(), nullptr));
    ASSERT_TRUE(parsed);
    ASSERT_EQ(PKCS7_decrypt(parsed.get(), reinterpret_cast<EVP_PKEY*>(found.getPKey()),
                            reinterpret_cast<X509*>(found.getX509()), decrypted.get(), 0),
              1);
    char* data = nullptr;
    // The data belongs to the BIO and has no terminating zero, so the string is built from the
    // returned size.
    const long size = BIO_get_mem_data(decrypted.get(), &data);
    EXPECT_EQ(std::string(data, static_cast<std::size_t>(size)), text);

    // The object doesn't hold the private key itself, so it can't write a container with the key.
    std::ostringstream saved;
    EXPECT_FALSE(found.savePkcs12(saved, "secret", "name"));
    EXPECT_EQ(saved.str(), "");

    EXPECT_TRUE(store.delCert(found));
    // The first call removed the certificate, so a second one has nothing to delete. The imported
    // object still yields its hash for the lookup below.
    EXPECT_FALSE(store.delCert(found));
    EXPECT_FALSE(store.getByHash(found, importedHash(), personal));
}

TEST_F(UserStoreTest, ImportsTheKeysOfAllCertificates) {
    // Both extra certificates have the same subject, so the name alone can't tell which key
    // belongs to which.
    const TestIdentity encryption = issueCertificate({.subject = {{"CN", "Test Signer"}},
                                                      .extensions = {{"keyUsage", "keyEncipherment"}},
                                                      .storedKey = "secondSigner"}),
                       login = issueCertificate({.subject = {{"CN", "Test Signer"}}, .curve = "P-256"});
    const std::string container =
        withKey(makePkcs12(TestPki::signer(), "secret", {&encryption, &login, &TestPki::intermediate()}),
                "secret", encryption.keyDer());
    // Each withKey adds one more key to the container. The EC key of login is left out without
    // failing the import, and login itself is still stored, only without a key.
    ASSERT_TRUE(import(withKey(container, "secret", login.keyDer())));  // the store can't take the last key
    for (const auto& [identity, hasKey] :
         {std::pair(&TestPki::signer(), true), {&encryption, true}, {&login, false}}) {
        PDFCert found;
        ASSERT_TRUE(store.getByHash(found, hashOf(*identity), personal));
        EXPECT_EQ(found.getPKey() != 0, hasKey);
    }
    // Of the four certificates in the container, the signer is the one handed back.
    EXPECT_EQ(importedHash(), hashOf(TestPki::signer()));
}

TEST_F(UserStoreTest, ImportsOnlyRsaKeys) {
    const std::string file = stores.folder.file("ec.p12"), key = stores.folder.file("key.pem"),
                      certificate = stores.folder.file("ec.pem");
    ASSERT_EQ(runTool({"openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1",
                       "-nodes", "-subj", "/CN=ec", "-keyout", key, "-out", certificate})
                  .exitCode,
              0);
    ASSERT_EQ(runTool({"openssl", "pkcs12", "-export", "-passout", "pass:secret", "-inkey", key, "-in",
                       certificate, "-out", file})
                  .exitCode,
              0);
    // Here the EC key is the only one, so the whole import fails, unlike above where usable keys
    // came along. Not even the MY folder may appear.
    EXPECT_FALSE(import(readFile(file)));
    EXPECT_FALSE(std::filesystem::exists(stores.folder.file("MY")));
}

TEST_F(UserStoreTest, FindsByFingerprintAndSubject) {
    // The password lies outside ASCII and is given as a narrow string to make the container and as
    // UTF-16 to import it; both forms must open the same container.
    ASSERT_TRUE(import(makePkcs12(TestPki::japaneseName(), "山田"), u"山田"));
    const std::string hash = importedHash();
    // Copying the folder puts the same certificate into the address book without an import.
    std::filesystem::copy(stores.folder.file("MY"), stores.folder.file("ADDRESSBOOK"));
    PDFCert found;
    ASSERT_TRUE(store.getByHash(found, hash, addressBook));
    EXPECT_EQ(found.getPKey(), 0u);  // keys are for the personal store alone
    EXPECT_EQ(store.isTrusted(found, addressBook), 1);
    EXPECT_EQ(store.isTrusted(found, trustedRoots), 0);
    // These are empty, too short, two digits short, two digits too long, a path and a non-hex
    // digit at the right length. Used as part of a file name, "../MY/" would lead back to the
    // stored certificate, so the text must be checked first.
    const std::string wrong[] = {"", "0", hash.substr(2), hash + "00", "../MY/" + hash, "x" + hash.substr(1)};
    for (const std::string& text : wrong) {
        EXPECT_FALSE(store.getByHash(found, text, personal)) << text;
    }

    // Starts with three elements to show that a search replaces what the vector held; without a
    // match it ends up empty.
    std::vector<PDFCert> certificates(3);
    EXPECT_EQ(store.getByName(certificates, u"太郎", personal), 1);
    EXPECT_NE(certificates.at(0).getPKey(), 0u);
    EXPECT_EQ(store.getByName(certificates, u"nobody", personal), 0);
    EXPECT_TRUE(certificates.empty());

    // No dialog is set yet, so nothing can be chosen.
    EXPECT_FALSE(store.getByDlg(found, u"", u"", 0, nullptr, personal));
    // Stands in for the user: with columns 0 it picks the last certificate offered, otherwise it
    // cancels. size() - 1 needs at least one offered certificate.
    PDF_DigSign::setCertificateDialogs({.select = [](const auto& offered, auto&, auto&, int columns, void*) {
        return columns == 0 ? std::optional(offered.size() - 1) : std::nullopt;
    }});
    PDFCert chosen;
    EXPECT_FALSE(store.getByDlg(chosen, u"", u"", 1, nullptr, personal));
    EXPECT_TRUE(store.getByDlg(chosen, u"", u"", 0, nullptr, personal));
    EXPECT_FALSE(store.getByDlg(chosen, u"", u"", 0, nullptr, trustedRoots));  // nothing to choose from
    // The dialogs are set for the whole program, not for this store, so they are reset for later
    // tests. Only EXPECT checks come before this, so a failed one can't skip it.
    PDF_DigSign::setCertificateDialogs({});
    // The failed call on the trusted roots must have left the earlier choice and its key in place.
    EXPECT_NE(chosen.getPKey(), 0u);
}
