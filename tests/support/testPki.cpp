/*
 * Makes keys, certificates, CRLs, time stamp tokens and PKCS#12 containers for tests with
 * libcrypto. issueCertificate() builds and signs the certificates; the TestPki functions call it,
 * mostly through issueToEnd(), and keep each result in a static variable. Asking for a signer
 * therefore first makes the intermediate authority and, before that, the root. The remaining
 * functions take such identities and return encoded bytes as a string. Where require() checks a
 * step, a failure becomes an exception with libcrypto's newest error.
 */
#include "support/testPki.h"

#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/rsa.h>

#include <atomic>
#include <stdexcept>

#include "platform/cryptoStartup.h"
#include "platform/digest.h"

using namespace quillmark;

namespace {

constexpr long secondsOfDay = 24 * 60 * 60;

// Reads the newest entry of libcrypto's error queue without removing it. The text names the step
// in `what`, so a failed test shows which part of the request was refused.
void require(bool success, const char* what) {
    if (!success) {
        throw std::runtime_error(std::string("test certificates: ") + what + ": " +
                                 ERR_error_string(ERR_peek_last_error(), nullptr));
    }
}

// Runs one of libcrypto's functions that write to a BIO and returns what it wrote. `write` is a
// template argument, and the BIO is put before the other arguments.
template <auto write, typename... Arguments>
std::string written(Arguments... arguments) {
    BioOwner memory(BIO_new(BIO_s_mem()));
    require(write(memory.get(), arguments...) == 1, "writing");
    char* data = nullptr;
    const long size = BIO_get_mem_data(memory.get(), &data);
    // `data` points into the BIO's own buffer, so the bytes are copied before `memory` frees it.
    // The explicit size keeps zero bytes, which DER often contains.
    return std::string(data, static_cast<std::size_t>(size));
}

// A stored key wins over a curve, and a curve over `keyBits`. A key file that cannot be opened
// gives an empty owner, which issueCertificate() reports as "key".
KeyOwner keyFor(const TestCertificate& request) {
    if (!request.storedKey) {
        return KeyOwner(request.curve ? EVP_EC_gen(request.curve)
                                      : EVP_RSA_gen(static_cast<std::size_t>(request.keyBits)));
    }
    const std::string path = std::string(TEST_KEYS "/") + request.storedKey + ".pem";
    const BioOwner file(BIO_new_file(path.c_str(), "r"));
    return KeyOwner(file ? PEM_read_bio_PrivateKey(file.get(), nullptr, nullptr, nullptr) : nullptr);
}

void setSerial(X509* certificate, const std::string& hexadecimal) {
    // Certificates without a requested serial number get 0x1000, 0x1001 and so on, in the order in
    // which they are made. The counter is atomic, so two threads cannot get the same number.
    static std::atomic<int> next = 0x1000;
    BIGNUM* parsed = nullptr;
    if (!hexadecimal.empty()) {
        BN_hex2bn(&parsed, hexadecimal.c_str());
    } else if ((parsed = BN_new())) {
        BN_set_word(parsed, static_cast<BN_ULONG>(next++));
    }
    const BignumOwner number(parsed);
    require(BN_to_ASN1_INTEGER(number.get(), X509_get_serialNumber(certificate)), "serial number");
}

// A given text wins over the offset. For example, an empty `notBefore` comes with -86400 seconds
// and gives the same time yesterday.
void setTime(ASN1_TIME* time, const std::string& text, long secondsFromNow) {
    require(text.empty() ? X509_gmtime_adj(time, secondsFromNow) != nullptr
                         : ASN1_TIME_set_string_X509(time, text.c_str()) == 1,
            "date");
}

TestIdentity issueByRoot(TestCertificate request) {
    request.issuer = &TestPki::root();
    return issueCertificate(request);
}

// Puts the extensions that end certificates share before those of the request. `hash` derives the
// subject's identifier from its public key, and `keyid` copies the identifier of the issuer, so
// the intermediate certificate must have one.
TestIdentity issueToEnd(TestCertificate request) {
    request.issuer = &TestPki::intermediate();
    request.extensions.insert(request.extensions.begin(), {{"basicConstraints", "CA:FALSE"},
                                                           {"subjectKeyIdentifier", "hash"},
                                                           {"authorityKeyIdentifier", "keyid"}});
    return issueCertificate(request);
}

// Leaves out keyCertSign and cRLSign, which only the two authorities have. The mark "critical" is
// part of the value, as in an openssl configuration.
const TestExtension signerUsage = {
    "keyUsage", "critical,digitalSignature,nonRepudiation,keyEncipherment,dataEncipherment"};

std::vector<TestNameEntry> named(const std::string& commonName) {
    return {{"C", "JP"}, {"O", "QuillMark Tests"}, {"CN", commonName}};
}

}  // namespace

std::string TestIdentity::certificateDer() const {
    return written<i2d_X509_bio>(certificate.get());
}

std::string TestIdentity::certificatePem() const {
    return written<PEM_write_bio_X509>(certificate.get());
}

std::string TestIdentity::keyDer() const {
    return written<i2d_PKCS8PrivateKeyInfo_bio>(key.get());
}

// Without a cipher and a password the key is written unencrypted, so the openssl program can read
// it without asking for a password.
std::string TestIdentity::keyPem() const {
    return written<PEM_write_bio_PKCS8PrivateKey>(key.get(), nullptr, nullptr, 0, nullptr, nullptr);
}

// Fills the certificate in an order that matters: the key and the subject come before the issuer's
// name and the extensions that are derived from them, and the signature comes last because it
// covers all of these.
TestIdentity issueCertificate(const TestCertificate& request) {
    startCrypto();
    TestIdentity made{X509Owner(X509_new()), keyFor(request)};
    require(made.certificate && made.key, "key");
    X509* certificate = made.certificate.get();
    // Extensions are only allowed in version 3.
    X509_set_version(certificate, X509_VERSION_3);
    setSerial(certificate, request.serial);
    setTime(X509_getm_notBefore(certificate), request.notBefore, -secondsOfDay);
    setTime(X509_getm_notAfter(certificate), request.notAfter, 3650 * secondsOfDay);
    X509_set_pubkey(certificate, made.key.get());

    X509_NAME* subject = X509_get_subject_name(certificate);
    for (const auto& [type, value, stringType] : request.subject) {
        // The size is passed, so raw values may contain zero bytes. With -1 and 0 each entry goes
        // to the end as a name part of its own, which keeps the order of the request.
        require(X509_NAME_add_entry_by_txt(subject, type.c_str(), stringType,
                                           reinterpret_cast<const unsigned char*>(value.data()),
                                           static_cast<int>(value.size()), -1, 0),
                "name");
    }
    // Without an issuer the certificate refers to itself. Its subject is complete by now, so the
    // next line copies the full name, and the signature below uses its own key.
    const TestIdentity& issuer = request.issuer ? *request.issuer : made;
    X509_set_issuer_name(certificate, X509_get_subject_name(issuer.certificate.get()));

    X509V3_CTX context;
    // Extension values such as `hash` and `keyid` are computed from the two certificates in this
    // context. It has no configuration database, since a request has no sections that a value
    // could refer to.
    X509V3_set_ctx(&context, issuer.certificate.get(), certificate, nullptr, nullptr, 0);
    X509V3_set_ctx_nodb(&context);
    for (const auto& [name, value] : request.extensions) {
        const CryptoOwner<X509_EXTENSION, X509_EXTENSION_free> extension(
            X509V3_EXT_nconf(nullptr, &context, name.c_str(), value.c_str()));
        // X509_add_ext() adds a copy, so `extension` still frees its own object.
        require(extension && X509_add_ext(certificate, extension.get(), -1), name.c_str());
    }
    // X509_sign() returns the size of the signature, and 0 when it fails.
    require(X509_sign(certificate, issuer.key.get(), EVP_get_digestbyname(request.digest)) > 0, "signing");
    return made;
}

// The static variable is initialized once, even when several threads ask at the same time, and the
// reference stays valid until the program ends. If making it throws, the next call tries again.
// The other functions of TestPki work in the same way.
const TestIdentity& TestPki::root() {
    static const TestIdentity made =
        issueCertificate({.subject = named("Test Root"),
                          .extensions = {{"basicConstraints", "critical,CA:TRUE"},
                                         {"keyUsage", "critical,keyCertSign,cRLSign"},
                                         {"subjectKeyIdentifier", "hash"}},
                          .storedKey = "root"});
    return made;
}

const TestIdentity& TestPki::intermediate() {
    static const TestIdentity made = issueByRoot({.subject = named("Test Intermediate"),
                                                  .extensions = {{"basicConstraints", "critical,CA:TRUE"},
                                                                 {"keyUsage", "critical,keyCertSign,cRLSign"},
                                                                 {"subjectKeyIdentifier", "hash"},
                                                                 {"authorityKeyIdentifier", "keyid"}},
                                                  .storedKey = "intermediate"});
    return made;
}

const TestIdentity& TestPki::signer() {
    static const TestIdentity made =
        issueToEnd({.subject = named("Test Signer"), .extensions = {signerUsage}, .storedKey = "signer"});
    return made;
}

const TestIdentity& TestPki::secondSigner() {
    static const TestIdentity made = issueToEnd(
        {.subject = named("Second Signer"), .extensions = {signerUsage}, .storedKey = "secondSigner"});
    return made;
}

// Time stamping must be the only extended usage and critical; otherwise libcrypto refuses the
// certificate in makeTimeStampToken().
const TestIdentity& TestPki::timeStamper() {
    static const TestIdentity made =
        issueToEnd({.subject = named("Test Time Stamping"),
                    .extensions = {{"keyUsage", "critical,digitalSignature,nonRepudiation"},
                                   {"extendedKeyUsage", "critical,timeStamping"}},
                    .storedKey = "timeStamper"});
    return made;
}

const TestIdentity& TestPki::ocspSigner() {
    static const TestIdentity made = issueToEnd({.subject = named("Test OCSP"),
                                                 .extensions = {{"keyUsage", "critical,digitalSignature"},
                                                                {"extendedKeyUsage", "OCSPSigning"},
                                                                {"noCheck", "ignored"}},
                                                 .storedKey = "ocspSigner"});
    return made;
}

const TestIdentity& TestPki::expired() {
    static const TestIdentity made = issueToEnd({.subject = named("Expired Signer"),
                                                 .extensions = {signerUsage},
                                                 .notBefore = "20200101000000Z",
                                                 .notAfter = "20210101000000Z",
                                                 .storedKey = "expired"});
    return made;
}

const TestIdentity& TestPki::longSerial() {
    static const TestIdentity made = issueToEnd({.subject = named("Long Serial"),
                                                 .extensions = {signerUsage},
                                                 .serial = "0102030405",
                                                 .storedKey = "longSerial"});
    return made;
}

// The explicit type stores the UTF-8 bytes as a UTF8String. With the default of TestNameEntry
// libcrypto would choose the string type itself.
const TestIdentity& TestPki::japaneseName() {
    static const TestIdentity made =
        issueToEnd({.subject = {{"C", "JP"}, {"CN", "山田太郎", V_ASN1_UTF8STRING}},
                    .extensions = {signerUsage},
                    .storedKey = "japaneseName"});
    return made;
}

// A BMPString has two bytes for each character, the high byte first: 5C 71 is U+5C71, the first of
// four characters. None of the eight bytes is zero, so the literal reaches std::string in full.
const TestIdentity& TestPki::bmpName() {
    static const TestIdentity made =
        issueToEnd({.subject = {{"C", "JP"}, {"CN", "\x5C\x71\x75\x30\x59\x2A\x90\xCE", V_ASN1_BMPSTRING}},
                    .extensions = {signerUsage},
                    .storedKey = "bmpName"});
    return made;
}

// Turns the plain list into a TestCrl in which each certificate was revoked at the start of 2020,
// with no reason and no issuer named.
std::string makeCrl(const TestIdentity& issuer, const std::vector<const TestIdentity*>& revoked, int days) {
    TestCrl request{.issuer = &issuer, .days = days};
    for (const TestIdentity* identity : revoked) {
        request.revoked.push_back({identity, "200101000000Z"});
    }
    return makeCrl(request);
}

// Builds the list entry by entry, then adds the extensions, sorts and signs. The signature must
// come last, since it covers everything before it.
std::string makeCrl(const TestCrl& request) {
    const TestIdentity& issuer = *request.issuer;
    const X509CrlOwner crl(X509_CRL_new());
    X509_CRL_set_version(crl.get(), X509_CRL_VERSION_2);
    X509_CRL_set_issuer_name(crl.get(), X509_get_subject_name(issuer.certificate.get()));
    using Time = CryptoOwner<ASN1_TIME, ASN1_TIME_free>;
    const long nextUpdate = request.days * secondsOfDay;
    // Keeps the start a day before the end even for an outdated list. With 30 days it is one day
    // ago; with -1 the end is one day ago and the start two days ago.
    const Time from(X509_gmtime_adj(nullptr, std::min(0L, nextUpdate) - secondsOfDay));
    const Time until(X509_gmtime_adj(nullptr, nextUpdate));
    X509_CRL_set1_lastUpdate(crl.get(), from.get());
    if (nextUpdate != 0) {
        X509_CRL_set1_nextUpdate(crl.get(), until.get());
    }
    // `named` is the identity whose subject the entry names as issuer; inside this loop it hides
    // the function named().
    for (const auto& [identity, date, reason, named] : request.revoked) {
        const Time since(ASN1_STRING_type_new(V_ASN1_UTCTIME));
        // Setting the string directly skips the check of the date, so a test can put a malformed
        // date into the list.
        ASN1_STRING_set(since.get(), date.data(), static_cast<int>(date.size()));
        CryptoOwner<X509_REVOKED, X509_REVOKED_free> entry(X509_REVOKED_new());
        X509_REVOKED_set_serialNumber(entry.get(), X509_get_serialNumber(identity->certificate.get()));
        X509_REVOKED_set_revocationDate(entry.get(), since.get());
        const CryptoOwner<ASN1_ENUMERATED, ASN1_ENUMERATED_free> stated(ASN1_ENUMERATED_new());
        ASN1_ENUMERATED_set(stated.get(), reason);
        // For a negative reason the left side is already true, so the extension is not added; 0 is
        // a reason like the others.
        require(reason < 0 || X509_REVOKED_add1_ext_i2d(entry.get(), NID_crl_reason, stated.get(), 0, 0) == 1,
                "reason");
        if (named) {
            const CryptoOwner<GENERAL_NAMES, GENERAL_NAMES_free> names(sk_GENERAL_NAME_new_null());
            GENERAL_NAME* const name = GENERAL_NAME_new();
            // Ownership moves inwards: the copied name belongs to `name`, and `name` belongs to
            // `names` after the push. The extension below takes only their encoding, so `names`
            // still frees them.
            GENERAL_NAME_set0_value(name, GEN_DIRNAME,
                                    X509_NAME_dup(X509_get_subject_name(named->certificate.get())));
            sk_GENERAL_NAME_push(names.get(), name);
            require(X509_REVOKED_add1_ext_i2d(entry.get(), NID_certificate_issuer, names.get(), 1, 0) == 1,
                    "issuer");
        }
        require(X509_CRL_add0_revoked(crl.get(), entry.get()), "CRL entry");
        // The list owns the entry only once it has been added. Releasing it after the check means
        // that a failure still frees it, and a success does not free it twice.
        entry.release();
    }
    for (const auto& [name, value] : request.extensions) {
        // There is no context here, so a value must be complete in itself; `keyid`, for instance,
        // would need an issuer's certificate.
        const ExtensionOwner extension(X509V3_EXT_nconf(nullptr, nullptr, name.c_str(), value.c_str()));
        require(extension && X509_CRL_add_ext(crl.get(), extension.get(), -1), name.c_str());
    }
    // Orders the entries by serial number, so the order in the request is not kept.
    X509_CRL_sort(crl.get());
    require(X509_CRL_sign(crl.get(), issuer.key.get(), EVP_sha256()) > 0, "CRL");
    return written<i2d_X509_CRL_bio>(crl.get());
}

// Plays both sides of the protocol in memory: it builds a request for the digest, lets libcrypto
// answer it as the authority, and returns only the token from the response.
std::string makeTimeStampToken(const std::string& digest, const TestIdentity& authority, long time) {
    // The length of the digest alone selects the algorithm that the request names.
    const EVP_MD* algorithm = digestBySize(digest.size());
    const CryptoOwner<X509_ALGOR, X509_ALGOR_free> algorithmId(X509_ALGOR_new());
    X509_ALGOR_set_md(algorithmId.get(), algorithm);
    const CryptoOwner<TS_MSG_IMPRINT, TS_MSG_IMPRINT_free> imprint(TS_MSG_IMPRINT_new());
    TS_MSG_IMPRINT_set_algo(imprint.get(), algorithmId.get());
    std::string copy = digest;
    TS_MSG_IMPRINT_set_msg(imprint.get(), reinterpret_cast<unsigned char*>(copy.data()),
                           static_cast<int>(copy.size()));
    const TimeStampRequestOwner request(TS_REQ_new());
    TS_REQ_set_version(request.get(), 1);
    TS_REQ_set_msg_imprint(request.get(), imprint.get());
    // Asks for the authority's certificate to be put into the token.
    TS_REQ_set_cert_req(request.get(), 1);

    const CryptoOwner<TS_RESP_CTX, TS_RESP_CTX_free> context(TS_RESP_CTX_new());
    const CryptoOwner<ASN1_OBJECT, ASN1_OBJECT_free> policy(OBJ_txt2obj("1.2.3.4.1", 1));
    require(TS_RESP_CTX_set_signer_cert(context.get(), authority.certificate.get()), "time stamping");
    TS_RESP_CTX_set_signer_key(context.get(), authority.key.get());
    TS_RESP_CTX_set_signer_digest(context.get(), EVP_sha256());
    // The request names no policy, so the response takes this one.
    TS_RESP_CTX_set_def_policy(context.get(), policy.get());
    // The context refuses digest algorithms that were not added to it.
    TS_RESP_CTX_add_md(context.get(), algorithm);
    if (time != 0) {
        // Replaces the clock. The callback gets a pointer to the parameter `time`, which is still
        // alive because the response is created before this function returns.
        TS_RESP_CTX_set_time_cb(
            context.get(),
            [](TS_RESP_CTX*, void* wanted, long* seconds, long* microseconds) {
                *seconds = *static_cast<long*>(wanted);
                *microseconds = 0;
                return 1;
            },
            &time);
    }
    const BioOwner encoded(BIO_new(BIO_s_mem()));
    i2d_TS_REQ_bio(encoded.get(), request.get());
    const TimeStampResponseOwner response(TS_RESP_create_response(context.get(), encoded.get()));
    // A refused request also gives a response, but one without a token, so both are checked.
    require(response && TS_RESP_get_token(response.get()), "time stamping");
    return written<i2d_PKCS7_bio>(TS_RESP_get_token(response.get()));
}

std::string makePkcs12(const TestIdentity& identity, const std::string& passwordInUtf8,
                       const std::vector<const TestIdentity*>& chain, Pkcs12Cipher cipher) {
    // Frees only the stack. The certificates in it still belong to the identities of `chain`.
    const CryptoOwner<STACK_OF(X509), [](STACK_OF(X509) * stack) { sk_X509_free(stack); }> others(
        sk_X509_new_null());
    for (const TestIdentity* other : chain) {
        sk_X509_push(others.get(), other->certificate.get());
    }
    const bool old = cipher == Pkcs12Cipher::rc2With40Bits;
    // A cipher of 0 means libcrypto's default. The old form encrypts the key with Triple DES and
    // the certificates with 40-bit RC2, which libcrypto 3 has only in its legacy provider.
    const Pkcs12Owner container(PKCS12_create(passwordInUtf8.c_str(), "test", identity.key.get(),
                                              identity.certificate.get(), others.get(),
                                              old ? NID_pbe_WithSHA1And3_Key_TripleDES_CBC : 0,
                                              old ? NID_pbe_WithSHA1And40BitRC2_CBC : 0, 0, 0, 0));
    require(container != nullptr, "PKCS#12");
    return written<i2d_PKCS12_bio>(container.get());
}

// Unpacks the container, adds a part with the new key, packs it again and renews its MAC.
// `password` should be that of the container, so that one password opens both the old and the new
// parts.
std::string withKey(const std::string& container, const char* password, const std::string& keyDer) {
    const auto* start = reinterpret_cast<const unsigned char*>(container.data());
    const Pkcs12Owner all(d2i_PKCS12(nullptr, &start, static_cast<long>(container.size())));
    // d2i_PKCS12() has moved `start` behind what it read, so it is set anew for the key.
    start = reinterpret_cast<const unsigned char*>(keyDer.data());
    const CryptoOwner<PKCS8_PRIV_KEY_INFO, PKCS8_PRIV_KEY_INFO_free> key(
        d2i_PKCS8_PRIV_KEY_INFO(nullptr, &start, static_cast<long>(keyDer.size())));
    require(all && key, "key");
    STACK_OF(PKCS7)* parts = PKCS12_unpack_authsafes(all.get());
    STACK_OF(PKCS12_SAFEBAG)* bags = sk_PKCS12_SAFEBAG_new_null();
    sk_PKCS12_SAFEBAG_push(bags, PKCS12_SAFEBAG_create_pkcs8_encrypt(NID_aes_256_cbc, password, -1, nullptr,
                                                                     0, 1000, key.get()));
    // The bag already holds an encrypted key; -1 adds it without encrypting the part around it
    // again.
    PKCS12_add_safe(&parts, bags, -1, 0, nullptr);
    PKCS12_pack_authsafes(all.get(), parts);
    // The MAC covers the packed parts, so the old one no longer fits after the line above.
    PKCS12_set_mac(all.get(), password, -1, nullptr, 0, 1000, nullptr);
    // Packing stored encoded copies, so both stacks and their elements are still owned here.
    sk_PKCS12_SAFEBAG_pop_free(bags, PKCS12_SAFEBAG_free);
    sk_PKCS7_pop_free(parts, PKCS7_free);
    return written<i2d_PKCS12_bio>(all.get());
}
